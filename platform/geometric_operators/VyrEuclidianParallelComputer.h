#pragma once
#include "VyrParallelComputer.h"

// Points of a surface at the law's distance in space from the guide, in the plane normal to it. A negative distance
// means the other side.
class VyrEuclidianParallelComputer : public VyrParallelComputer {
public:
  VYR_META_CLASS(VyrEuclidianParallelComputer, VyrParallelComputer)
  VyrEuclidianParallelComputer(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrCurve* guide,
                               VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
                               VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2,
                               VyrParallelConnectTool* connectTool, VyrMathSetOfPointsND* initialPoints,
                               unsigned char flag3);
  void Compute(VyrListPtr<VyrConnectSolution>& solutions) override;
};
