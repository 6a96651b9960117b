// Operations of curves whose turn has not come.
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrIntersectionCurve.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSimCurve.h"

// The call ends in an exception, so a caller gets neither a null nor a half-built image. The
// manager is not consulted, hence its unnamed parameter.
VyrGeometry* VyrCartesianPoint::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPointOnCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPointOnEdgeCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
// This holds whether or not the surface comes along, as that is not asked.
VyrGeometry* VyrPointOnSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrMacroPoint::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrLine::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
// No motion is looked at, so even a plain copy ends here.
VyrGeometry* VyrCircle::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrNurbsCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
// The three curves that hold others refuse by themselves, before any of the curves they hold is
// touched.
VyrGeometry* VyrSimCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrMergedCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrIntersectionCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
