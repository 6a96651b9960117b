#pragma once
#include "VyrEdgeCurve.h"

// Edge curve that a surface intersection leaves: one p-curve on each surface, or two on one, tied by a table. It takes
// no further curve and does not extend, since its p-curves would drift apart beyond their ends.
class VyrIntersectionCurve : public VyrEdgeCurve {
public:
  VYR_META_CLASS(VyrIntersectionCurve, VyrEdgeCurve)
  VyrIntersectionCurve(VyrGeoFactory* factory, VyrPCurve* first, const VyrCrvLimits& firstLimits, VyrPCurve* second,
                       const VyrCrvLimits& secondLimits, const VyrMathSetOfPointsND& params, double gap);
  static constexpr int kTypeId = 0x3410004;
  int GetTypeId() const override { return kTypeId; }

  // Of its two p-curves, the one that does not contain the given curve.
  VyrCurve* GetOtherCurve(const VyrCurve* curve) const;
  // Made anew in place. Curves that it held before stay known for conversions, so stored parameters keep their places.
  void Rebuild(VyrPCurve* first, const VyrCrvLimits& firstLimits, VyrPCurve* second, const VyrCrvLimits& secondLimits,
               const VyrMathSetOfPointsND& params, double gap);

protected:
  void Grow(double& low, double& high) override;

private:
  explicit VyrIntersectionCurve(VyrGeoFactory* factory) : VyrEdgeCurve(factory) {}
  VyrEdgeCurve* CreateEmpty(VyrGeoFactory* factory) const override;
};
