/*
 * Tells whether two points are within a tolerance of each other, and keeps the answer for the
 * operators built on this one. A negative answer means not computed yet: IsConfused then calls
 * Run, and later calls reuse the result.
 */
#include "VyrConfusion.h"

#include "VyrIsMissing.h"
#include "VyrMakeOperator.h"
#include "VyrPoint.h"

VyrConfusion::VyrConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& a,
                           const VyrMathPoint& b, double tolerance)
    : VyrGeoOperator(factory, configuration), tolerance_(tolerance), a_(a), b_(b) {}

VyrConfusion::VyrConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, double tolerance)
    : VyrGeoOperator(factory, configuration), tolerance_(tolerance) {}

int VyrConfusion::Run() {
  // A distance equal to the tolerance still counts as confused.
  answer_ = a_.DistanceTo(b_) <= tolerance_;
  return 0;
}

int VyrConfusion::IsConfused() {
  if (answer_ < 0) Run();
  return answer_;
}

VyrConfusion* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPoint* a,
                                 VyrPoint* b, double tolerance, VyrSkillValue skill) {
  if (VyrIsMissing({a, b})) return nullptr;
  return VyrMakeOperator<VyrConfusion>(skill, {}, factory, configuration, a->GetMathPoint(), b->GetMathPoint(),
                                       tolerance);
}
