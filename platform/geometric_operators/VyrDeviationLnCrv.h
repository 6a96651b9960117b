/*
 * Builds the deviation on the shared solutions base: the class adds the line and its own Solve,
 * and the answer is read through the base's distance.
 */
#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

#include "VyrMathLine.h"

// Greatest distance of a limited curve from a line.
class VyrDeviationLnCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDeviationLnCrv, VyrGeoSolutions)
  VyrDeviationLnCrv(VyrGeoFactory* factory, const VyrMathLine& line, VyrCurve* curve);
  double GetMaxDistance() { return GetDistance(); }

private:
  void Solve() override;

  // Held by value, not through the caller's reference.
  VyrMathLine line_;
};

VyrDeviationLnCrv* CreateDeviationLnCrv(VyrGeoFactory* factory, const VyrMathLine& line, VyrCurve* curve,
                                        VyrSkillValue skill = VyrSkillAdvanced);
