#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

// Measures along an edge between the curves that its edge curve gathers, at equal parameters of the edge curve.
class VyrEdgeCurveQuality : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrEdgeCurveQuality, VyrGeoOperator)
  VyrEdgeCurveQuality(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* curve,
                      VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, VyrCurve* c1 = nullptr,
                      VyrCurve* c2 = nullptr);
  int Run() override { return 0; }
  // In place of the two points.
  void SetLimits(const VyrCrvLimits& limits) { limits.GetExtremities(start_, end_); }
  // Largest distance of c1 and c2, and where it is.
  double ComputeMaxGap(VyrCrvParam* on1 = nullptr, VyrCrvParam* on2 = nullptr, double = 0.0);
  // The same over all curves of the edge curve.
  double ComputeGlobalMaxGap(VyrCrvParam* on1 = nullptr, VyrCrvParam* on2 = nullptr, double = 0.0);
  // Smallest and largest signed angle between the oriented normals of the surfaces of c1 and c2.
  void ComputeOrientedMinMaxAngle(short side1, short side2, short sign, double& low, double& high);

private:
  double MeasureGap(VyrCurve* a, VyrCurve* b, VyrCrvParam* onA, VyrCrvParam* onB) const;

  VyrEdgeCurve* curve_;
  VyrCrvParam start_, end_;
  VyrCurve *c1_, *c2_;
};
