/*
 * Declares the domain of dimension 3 in space: the type and dimension queries answer with
 * constants, and an image is made through a clone manager.
 */
#pragma once
#include "VyrDomain.h"

// Volumes that belong together.
class VyrLump : public VyrDomain {
public:
  VYR_META_CLASS(VyrLump, VyrDomain)
  static constexpr int kTypeId = 0x8133005;
  explicit VyrLump(VyrGeoFactory* factory);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 3; }
  int GetSpaceDimension() const override { return 3; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
