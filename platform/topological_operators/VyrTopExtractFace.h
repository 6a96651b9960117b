#pragma once
#include "VyrTopOperator.h"

// Gives a skin body of copies of faces. The journal reports each cell created from the one that it copies. Each face
// has a border of its own, unless they are to be one skin.
class VyrTopExtractFace : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopExtractFace, VyrTopOperator)
  VyrTopExtractFace(VyrGeoFactory* factory, VyrTopData* data, const VyrListPtrVyrCell& faces, int freezeMode);

  // Neighbours stay joined, with their normals on one side.
  virtual void OneBody() { isOneSkin_ = true; }
  int RunOperator() override;

private:
  void Extract(const VyrListPtrVyrCell& faces, VyrBody* into);

  const VyrListPtrVyrCell faces_;
  bool isOneSkin_ = false;
};
