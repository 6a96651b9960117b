#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathVector.h"
#include "VyrSkillValue.h"
#include "VyrSurLimits.h"
#include "VyrSurParam.h"
#include "VyrTracer.h"

// Geodesic of one surface from a parameter and a direction. It stops exactly on its length or on the border of the
// limits; a seam inside them is crossed as one curve. It may begin in a pole, but does not lead over one, nor over an
// apex: there it ends, also when it misses it by less than the tolerance.
class VyrGeodesic : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrGeodesic, VyrGeoOperator)
  VyrGeodesic(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
              const VyrSurParam& start, const VyrMathVector& direction, double length, double tolerance);
  void SetLimits(const VyrSurLimits& limits);
  // The last step always lands exactly.
  void SetSafeLastStep(int) {}
  int Run() override;
  // As a rule one, from the start; none when the line leads out of the limits at once.
  void GetPCurves(VyrListPtr<VyrPCurve>& curves);
  // The way of the geodesic itself at a place of its curve, of length 1: the curve is only near to it, and may lean.
  VyrMathVector EvalWayAt(const VyrMathPoint& place) const;
  // First code 1: doubtful precision, else 0.
  const VyrRawCollint& GetResultCodes();

private:
  VyrSurface* surface_;
  VyrSurParam start_;
  VyrMathVector direction_;
  double length_, tolerance_;
  VyrSurLimits limits_;
  std::vector<VyrTraceNode> nodes_;
  VyrRawCollint codes_;
  bool done_ = false, endsInPole_ = false;
};

// The direction is one in space; tolerance -1 is the default one.
VyrGeodesic* CreateGeodesicPointDir(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                    VyrSurface* surface, const VyrSurParam& start, const VyrMathVector& direction,
                                    double length, double tolerance, VyrSkillValue skill = VyrSkillAdvanced);
