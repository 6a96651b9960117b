#pragma once
#include <memory>

#include "VyrParallelComputer.h"

// Samples a function from the guide's parameter to the surface's parameters, which it owns, until the p-curve is within
// the tolerance. The ends of a solution, where the function has no value, are found by halving.
class VyrGeodesicParallelComputer : public VyrParallelComputer {
public:
  VYR_META_CLASS(VyrGeodesicParallelComputer, VyrParallelComputer)
  VyrGeodesicParallelComputer(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrCurve* guide,
                              VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
                              VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2,
                              VyrMathSetOfPointsND* initialPoints, VyrMathQuickDiscretizeFunctionX* function,
                              unsigned char flag3);
  ~VyrGeodesicParallelComputer() override;
  void Compute(VyrListPtr<VyrConnectSolution>& solutions) override;

private:
  static constexpr int kMostValues = 16;

  bool FindNode(double t, VyrTraceNode& node) const;
  VyrTraceNode FindEnd(VyrTraceNode inside, double outside) const;
  void Refine(std::vector<VyrTraceNode>& nodes) const;

  std::unique_ptr<VyrMathQuickDiscretizeFunctionX> function_;
};
