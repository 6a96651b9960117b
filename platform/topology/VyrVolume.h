#pragma once
#include "VyrCell.h"

// Cell of dimension 3. Its domains are shells: location 1 outer, -1 void.
class VyrVolume : public VyrCell {
public:
  VYR_META_CLASS(VyrVolume, VyrCell)
  static constexpr int kTypeId = 0x8013005;
  VyrVolume(VyrGeoFactory* factory, VyrBody* maker);

  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 3; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

  VyrShell* GetDomain(int i, short* location = nullptr) const;
};
