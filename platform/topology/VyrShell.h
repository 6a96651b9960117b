#pragma once
#include <memory>

#include "VyrDomain.h"

class VyrFaceTree;

// Faces with orientations. In a shell that bounds a volume, 1 means that the face's oriented normal looks into the
// matter.
class VyrShell : public VyrDomain {
public:
  VYR_META_CLASS(VyrShell, VyrDomain)
  static constexpr int kTypeId = 0x8123005;
  explicit VyrShell(VyrGeoFactory* factory, int location = 3);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 2; }
  int GetSpaceDimension() const override { return 3; }
  bool IsClosed() const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  friend class VyrFaceTree;
  mutable std::shared_ptr<const VyrFaceTree> faceTree_;
  mutable bool isTreeFinal_ = false;
  mutable unsigned long treeMadeAt_ = 0;
};
