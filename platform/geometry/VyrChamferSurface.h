/*
 * Passes shape and blend data straight on to the blend surface base and keeps no data of its own,
 * only its type number and image.
 */
#pragma once
#include "VyrBlendSurface.h"

// Chamfer that remembers the two sides that it joins.
class VyrChamferSurface : public VyrBlendSurface {
public:
  VYR_META_CLASS(VyrChamferSurface, VyrBlendSurface)
  VyrChamferSurface(VyrGeoFactory* factory, VyrSurface* shape, const VyrBlendData& data)
      : VyrBlendSurface(factory, shape, data) {}
  static constexpr int kTypeId = 0x6010004;
  int GetTypeId() const override { return kTypeId; }

  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
