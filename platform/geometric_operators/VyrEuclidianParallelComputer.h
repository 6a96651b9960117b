#pragma once
#include <memory>

#include "VyrParallelComputer.h"

// Points of a surface at the law's distance in space from the guide, in the plane normal to it. A negative distance
// means the other side.
class VyrEuclidianParallelComputer : public VyrParallelComputer {
public:
  VYR_META_CLASS(VyrEuclidianParallelComputer, VyrParallelComputer)
  // Initial points are (guide parameter, u, v): only the branches through them are then wanted. The sense is -1 where
  // the surface's normal looks to the other side of the shell than that of the surface that carries the guide.
  VyrEuclidianParallelComputer(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrCurve* guide,
                               VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
                               VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2,
                               VyrParallelConnectTool* connectTool, VyrMathSetOfPointsND* initialPoints,
                               unsigned char flag3);
  ~VyrEuclidianParallelComputer() override;
  void Compute(VyrListPtr<VyrConnectSolution>& solutions) override;

private:
  class Search;

  // 1 on the side asked, 0 on the other one, -1 when that is not known.
  int IsOnSide(const VyrTraceNode& node) const;
  int GetSideOnSurface(const VyrTraceNode& node) const;
  bool RunsAgainstGuide(const VyrTraceNode& node) const;

  VyrParallelConnectTool* connectTool_;
  int surfaceSense_;
  std::vector<VyrTraceNode> initialPoints_;
};
