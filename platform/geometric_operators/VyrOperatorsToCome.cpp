/*
 * Defines the members and creator functions of two operators, a connection checker between
 * surfaces and a similar-curve operator. Apart from the checker's defaulted destructor, each body
 * consists of a call to VyrThrowNotImplemented. Both constructors throw as well, so no finished
 * object of either class comes out of them, and control goes straight back to the nearest handler
 * of the caller.
 */
#include "VyrConnectCheckerInterfaceOfSurfaces.h"
#include "VyrErrors.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrKroDiagnosis.h"
#include "VyrMathLine.h"
#include "VyrMathSetOfPointsND.h"

// Operators whose turn has not come.

struct VyrConnectCheckerInterfaceOfSurfaces::Data {};
// The exception leaves the constructor after the base part was built, so unwinding destroys that
// base, while the destructor of this class does not run.
VyrConnectCheckerInterfaceOfSurfaces::VyrConnectCheckerInterfaceOfSurfaces(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                                           VyrEdgeCurve*, VyrSurface*, VyrSurface*,
                                                                           const VyrSurLimits&, const VyrSurLimits&,
                                                                           VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*,
                                                                           VyrPCurve*, VyrPCurve*, short, short, bool)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
// Data is a complete type from its definition above onwards, as deleting one through a smart
// pointer requires.
VyrConnectCheckerInterfaceOfSurfaces::~VyrConnectCheckerInterfaceOfSurfaces() = default;
void VyrConnectCheckerInterfaceOfSurfaces::SetOptimalSamplingMode() {
  VyrThrowNotImplemented();
}
int VyrConnectCheckerInterfaceOfSurfaces::Run() {
  VyrThrowNotImplemented();
}
double VyrConnectCheckerInterfaceOfSurfaces::GetMaxTgtGap(int) {
  VyrThrowNotImplemented();
}
double VyrConnectCheckerInterfaceOfSurfaces::GetMinTgtGap(int) {
  VyrThrowNotImplemented();
}
double VyrConnectCheckerInterfaceOfSurfaces::GetMaxNoGap(int) {
  VyrThrowNotImplemented();
}
// Both references are left unwritten, so a caller that catches the exception still holds its
// earlier values.
void VyrConnectCheckerInterfaceOfSurfaces::GetSnapping(double&, double&) {
  VyrThrowNotImplemented();
}
// Throws by itself without reaching the constructor, so nothing is allocated that a caller would
// have to release.
VyrConnectCheckerInterfaceOfSurfaces* VyrCreateConnectChecker(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrEdgeCurve*,
                                                              VyrSurface*, VyrSurface*, const VyrSurLimits&,
                                                              const VyrSurLimits&, VyrPointOnEdgeCurve*,
                                                              VyrPointOnEdgeCurve*, VyrPCurve*, VyrPCurve*, short,
                                                              short, bool) {
  VyrThrowNotImplemented();
}
VyrIPGMFrFSimilarCurve::VyrIPGMFrFSimilarCurve(const VyrListPtr<VyrPCurve>&, const VyrListPtr<VyrCrvLimits>&,
                                               const VyrRawCollint&, int)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
// Throws instead of returning a count, so it must not be called from a destructor or other
// noexcept code, where the exception would end the program.
int VyrIPGMFrFSimilarCurve::Release() {
  VyrThrowNotImplemented();
}
void VyrIPGMFrFSimilarCurve::SetTargetEnds(const VyrSurParam&, const VyrSurParam&) {
  VyrThrowNotImplemented();
}
int VyrIPGMFrFSimilarCurve::Run() {
  VyrThrowNotImplemented();
}
// The two lists keep the content they came with, because the exception precedes any write.
void VyrIPGMFrFSimilarCurve::GetResult(VyrListPtr<VyrPCurve>&, VyrListPtr<VyrCrvLimits>&) {
  VyrThrowNotImplemented();
}
VyrIPGMFrFSimilarCurve* VyrPGMCreateFrFSimilarCurve(const VyrListPtr<VyrPCurve>&, const VyrListPtr<VyrCrvLimits>&,
                                                    const VyrRawCollint&, int) {
  VyrThrowNotImplemented();
}
