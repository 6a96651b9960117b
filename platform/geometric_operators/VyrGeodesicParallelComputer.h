#pragma once
#include <memory>

#include "VyrParallelComputer.h"

// Samples a function from the guide's parameter to the surface's parameters, which it owns, until the p-curve is within
// the tolerance. The ends of a solution, where the function has no value, are found by halving. A short solution, over
// a corner of the surface, is sure to be found only where an initial point tells its place on the guide.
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
  VyrTraceNode LeadToSide(const VyrTraceNode& from, VyrTraceNode end) const;
  void LeadIntoPole(VyrTraceNode& end, const VyrTraceNode& near, const VyrTraceNode& far) const;
  void Refine(std::vector<VyrTraceNode>& nodes) const;
  bool RunsBack(const VyrTraceNode& node) const;
  // Each part runs one way.
  std::vector<std::vector<VyrTraceNode>> PartAtCusps(const std::vector<VyrTraceNode>& nodes) const;
  bool FindJump(const VyrTraceNode& a, const VyrTraceNode& b, VyrTraceNode (&sides)[2]) const;
  bool IsAcrossSeam(const VyrTraceNode& from, const VyrTraceNode& to) const;
  bool FindSeam(const VyrTraceNode& a, const VyrTraceNode& b, VyrTraceNode (&sides)[2]) const;
  bool FindCusp(double low, double high, bool isBack, VyrTraceNode& cusp) const;
  // A solution that begins or ends near a place of the guide, between two places without an answer; empty without one.
  std::vector<VyrTraceNode> FindShort(double near, double before, double behind) const;

  std::unique_ptr<VyrMathQuickDiscretizeFunctionX> function_;
  std::vector<double> starts_;  // places of the guide near which a solution is expected
};
