/*
 * Tells whether two parameters of one curve are confused: both their points and the stretch of
 * curve between them must keep within the tolerance. New parameters drop the answer, so the next
 * query runs again.
 */
#include "VyrConfusionPtCrv.h"

#include "VyrCurve.h"
#include "VyrLengthTable.h"
#include "VyrMakeOperator.h"

VyrConfusionPtCrv::VyrConfusionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     const VyrCrvParam& a, const VyrCrvParam& b, VyrCurve* curve, double tolerance)
    : VyrConfusion(factory, configuration, tolerance), curve_(curve), a_(a), b_(b) {}

void VyrConfusionPtCrv::SetParams(const VyrCrvParam& a, const VyrCrvParam& b) {
  a_ = a;
  b_ = b;
  answer_ = -1;
}

int VyrConfusionPtCrv::Run() {
  // Read as plain numbers to be compared and put in order. The length matters where a curve comes
  // back near itself: ends 0.001 apart on a stretch 6 long are not confused at a tolerance of
  // 0.01.
  const double a = curve_->ReadParam(a_), b = curve_->ReadParam(b_);
  // The stretch is no shorter than the chord, which mostly settles it.
  answer_ =
      curve_->EvalPoint(a_).DistanceTo(curve_->EvalPoint(b_)) <= tolerance_ &&
      (a == b ||
       VyrLengthTable(*curve_, std::min(a, b), std::max(a, b)).GetLength(std::min(a, b), std::max(a, b)) <= tolerance_);
  return 0;
}

VyrConfusionPtCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrCrvParam& a, const VyrCrvParam& b, VyrCurve* curve, double tolerance,
                                      VyrSkillValue skill) {
  return VyrMakeOperator<VyrConfusionPtCrv>(skill, {curve}, factory, configuration, a, b, curve, tolerance);
}
