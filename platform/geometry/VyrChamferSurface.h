#pragma once
#include "VyrBlendSurface.h"

// Chamfer that remembers the two sides that it joins.
class VyrChamferSurface : public VyrBlendSurface {
public:
  VYR_META_CLASS(VyrChamferSurface, VyrBlendSurface)
  VyrChamferSurface(VyrGeoFactory* factory, VyrSurface* shape, const VyrBlendData& data)
      : VyrBlendSurface(factory, shape, data) {}
  int GetTypeId() const override { return 0x6010004; }

  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
