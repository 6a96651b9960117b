#pragma once
#include "VyrCouplingRibbon.h"
#include "VyrCrvParam.h"

// Coupling of a parallel across a gap: the two places of the rolling edge at the law's distance from the guide. Copies
// and owns nothing; the second guide may be null.
class VyrCouplingParallel : public VyrCouplingRibbon {
public:
  VYR_META_CLASS(VyrCouplingParallel, VyrCouplingRibbon)
  VyrCouplingParallel(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* guide1,
                      VyrPointOnEdgeCurve* point1, VyrCurve* guide2, VyrPointOnEdgeCurve* point2, VyrEdgeCurve* rolling,
                      VyrPointOnEdgeCurve* end1, VyrPCurve* on1, VyrPointOnEdgeCurve* end2, VyrPCurve* on2,
                      short orientation, bool edgeInitialisation);

  // Ends of a guide; once for each guide, once more for the guide's track.
  void SetInputLimitsInfo(VyrPointOnEdgeCurve* first, VyrPointOnEdgeCurve* second, int orientation, int track = 0);
  void SetParallelInfo(VyrDistanceTool* tool, VyrSurface* a, VyrSurface* b, double gap, VyrCurve* guide, short sense,
                       const VyrCrvLimits& guideLimits, VyrSurface* guideSupport, short supportSense,
                       const VyrSurLimits& supportLimits, VyrParallelConnectTool* connectTool, VyrCurve* track);
  // Chooses the end of the rolling edge towards which the coupling runs; false gives it up.
  bool DecideGoodPOEC(VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b, double& value, bool edgeInitialisation);
  int Run() override;

  // Ends on the guide, and on the rolling edge curve, where they may be null.
  VyrCrvParam GetStartParam();
  VyrCrvParam GetEndParam();
  VyrPointOnEdgeCurve* GetStartPOEC();
  VyrPointOnEdgeCurve* GetEndPOEC();
  // The gap closes before the coupling ends.
  bool IsEndOfGap();
};
