/*
 * Builds the intersection operator for two surfaces on top of VyrIntersectionSurSur, to which the
 * constructor passes all its arguments. The calls for inits, guides and exits defined here end in
 * VyrThrowNotImplemented, so callers must expect them to fail rather than be ignored. The creating
 * function checks its arguments, makes the operator and runs it if asked to.
 */
#include "VyrIntersectionSurSurWithInits.h"

#include "VyrErrors.h"
#include "VyrKronull.h"

VyrIntersectionSurSurWithInits::VyrIntersectionSurSurWithInits(VyrGeoFactory* factory,
                                                               VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                                               VyrSurface* s2)
    : VyrIntersectionSurSur(factory, configuration, s1, s2) {}

void VyrIntersectionSurSurWithInits::SetStartingPoints(VyrSetOfSurParams*, VyrSetOfSurParams*, const int*,
                                                       const double*, bool) {
  VyrThrowNotImplemented();
}

void VyrIntersectionSurSurWithInits::SetConvergeInit(bool) {
  VyrThrowNotImplemented();
}

void VyrIntersectionSurSurWithInits::SetNonCutting(bool) {
  VyrThrowNotImplemented();
}

void VyrIntersectionSurSurWithInits::SetCheckSurfsOverlap(bool) {
  VyrThrowNotImplemented();
}

void VyrIntersectionSurSurWithInits::SetOnlyTangentComputation(bool) {
  VyrThrowNotImplemented();
}

void VyrIntersectionSurSurWithInits::UseGuidePCurves(VyrPCurve*, VyrPCurve*, const VyrCrvLimits&, const VyrCrvLimits&,
                                                     int, double, int, int, const double*, int) {
  VyrThrowNotImplemented();
}

const VyrRawCollint* VyrIntersectionSurSurWithInits::GetExitNumero() {
  VyrThrowNotImplemented();
}

VyrCrvParam VyrIntersectionSurSurWithInits::GetExitPoint(int) {
  VyrThrowNotImplemented();
}

int VyrIntersectionSurSurWithInits::ComputeMyUniqueTangentVector(VyrMathDirection*) {
  VyrThrowNotImplemented();
}

VyrIntersectionSurSurWithInits* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                      VyrSurface* s1, VyrSurface* s2, VyrSkillValue skill) {
  // A null factory or surface is reported through VyrKronull and answered with null, before
  // anything is made.
  if (!factory || !s1 || !s2) return VyrKronull(), nullptr;
  // Held by a unique_ptr so that the operator is freed if Run throws.
  auto operation = std::make_unique<VyrIntersectionSurSurWithInits>(factory, configuration, s1, s2);
  // With any other skill the operator comes back without a run, which is then up to the caller.
  if (skill == VyrSkillBasic) operation->Run();
  // From here on the caller holds the only pointer to the operator.
  return operation.release();
}
