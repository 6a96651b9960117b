#pragma once
#include <vector>

#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrMathSetOfPointsND.h"

// Chordal sampling of curves: chord error at most the sag, turn in one step at most the angle. Both ends of the limits
// are points; no chord of a closed curve is degenerate.
class VyrCurveTessellator : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrCurveTessellator, VyrGeoOperator)
  VyrCurveTessellator(double sag, double angle);
  // Longest chord.
  void SetStep(double step);
  void AddCurve(VyrCurve* curve, const VyrCrvLimits& limits);
  int Run() override;
  // Of dimension 3 and 1, in step, parameters rising. They live as long as the tessellator; null when it did not run.
  const VyrMathSetOfPointsND* GetPoints(int curve = 1) const;
  const VyrMathSetOfPointsND* GetParameters(int curve = 1) const;

protected:
  VyrCurveTessellator(VyrSoftwareConfiguration* configuration, double sag, double angle);

private:
  struct Sampling {
    VyrCurve* curve;
    VyrCrvLimits limits;
    VyrMathSetOfPointsND points{3}, parameters{1};
  };
  double sag_, angle_, step_;
  bool done_ = false;
  std::vector<Sampling> samplings_;
};
