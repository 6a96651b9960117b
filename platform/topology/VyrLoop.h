#pragma once
#include "VyrDomain.h"

// Edges around a face, inner loops too in the direction that keeps the face to the left: the sense of a use is the
// edge's side in the face. Location 1 outer, -1 inner, 2 inside the face.
class VyrLoop : public VyrDomain {
public:
  VYR_META_CLASS(VyrLoop, VyrDomain)
  static constexpr int kTypeId = 0x8112005;
  explicit VyrLoop(VyrGeoFactory* factory, int location = 1);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 1; }
  int GetSpaceDimension() const override { return 2; }
  bool IsClosed() const override { return true; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
