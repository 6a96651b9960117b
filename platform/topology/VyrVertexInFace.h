#pragma once
#include "VyrLoop.h"

// A lone vertex inside a face. Answers to the loop's type too.
class VyrVertexInFace : public VyrLoop {
public:
  VYR_META_CLASS(VyrVertexInFace, VyrLoop)
  static constexpr int kTypeId = 0x8102005;
  explicit VyrVertexInFace(VyrGeoFactory* factory);

  int GetTypeId() const override { return kTypeId; }
  bool IsATypeOf(int typeId) const override;
  int GetDimension() const override { return 0; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  VyrVertex* GetVertex() const;
  VyrFace* GetFace(const VyrBody* body) const;
};
