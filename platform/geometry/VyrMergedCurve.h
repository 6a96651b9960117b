#pragma once
#include "VyrEdgeCurve.h"

// Edge curve over the common range of two curves or edge curves that lie within a tolerance of each other, perhaps
// running opposite ways. The first gives parameter and direction. It can be merged again.
class VyrMergedCurve : public VyrEdgeCurve {
public:
  VYR_META_CLASS(VyrMergedCurve, VyrEdgeCurve)
  // `params` holds pairs of parameters along the common range; null computes them.
  VyrMergedCurve(VyrGeoFactory* factory, VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second,
                 const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND* params);
  static constexpr int kTypeId = 0x3420004;
  int GetTypeId() const override { return kTypeId; }

  // Of the two that it was made from, the one that does not contain the given curve.
  VyrCurve* GetOtherCurve(const VyrCurve* curve) const;
  // Made anew in place. Curves that it held before stay known for conversions, so stored parameters keep their places.
  void Rebuild(VyrCurve* first, const VyrCrvLimits& firstLimits, VyrCurve* second, const VyrCrvLimits& secondLimits);

private:
  explicit VyrMergedCurve(VyrGeoFactory* factory) : VyrEdgeCurve(factory) {}
  VyrEdgeCurve* CreateEmpty(VyrGeoFactory* factory) const override;
};
