#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrSurParam.h"

// Where an edge curve meets a surface near a given point, on both of its p-curves at once. Over a gap the second
// p-curve tells the place. Never makes merged curves.
class VyrReportEdgeCrvSur : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrReportEdgeCrvSur, VyrGeoOperator)
  VyrReportEdgeCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdgeCurve* edgeCurve,
                      VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end, VyrPCurve* p1, VyrPCurve* p2,
                      VyrSurface* surface, VyrPointOnEdgeCurve* point, const VyrSurParam& onSurface, double tolerance);
  int Run() override;
  // The curve crosses the surface at the given point.
  bool IsIsolated();
  // Another place when it does not; null when the curve runs along the surface, or never meets it. The caller removes
  // it.
  VyrPointOnEdgeCurve* GetOutputPoint();

private:
  VyrEdgeCurve* edgeCurve_;
  VyrCurve* met_;
  VyrPCurve *p1_, *p2_;
  VyrSurface* surface_;
  VyrCrvLimits limits_;
  VyrCrvParam at_, other_;
  double tolerance_;
  bool done_ = false, isIsolated_ = false;
};
