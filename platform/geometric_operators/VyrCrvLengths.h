#pragma once
#include "VyrCrvParam.h"
#include "VyrGeoOperator.h"

// Map from the parameter of a curve to its arc length along an interval.
class VyrCrvLengths : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrCrvLengths, VyrGeoOperator)
  VyrCrvLengths(VyrSoftwareConfiguration* configuration, VyrCurve* curve);
  int Run() override { return 0; }
  // a at most b.
  void SetCurveInterval(const VyrCrvParam& a, const VyrCrvParam& b);
  // Monotone law from parameter to arc length, scaled so that a gives u0 and b gives u1; falling when u0 is above u1.
  // It lives in the factory.
  VyrLaw* GetLawMapping(double u0, double u1);

private:
  VyrCurve* curve_;
  VyrCrvParam a_, b_;
};

VyrCrvLengths* VyrCreateVyrCrvLengths(VyrSoftwareConfiguration* configuration, VyrCurve* curve, int = 1);
