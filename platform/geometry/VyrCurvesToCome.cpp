// Operations of curves whose turn has not come.
#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrCurveTools.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCurve.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSimCurve.h"

VyrGeometry* VyrCartesianPoint::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPointOnCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPointOnEdgeCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPointOnSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrMacroPoint::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrLine::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrCircle::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrNurbsCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrPCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrSimCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrMergedCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrIntersectionCurve::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}

VyrCurve* VyrEdgeCurve::GetCurve(int) const {
  VyrThrowNotImplemented();
}
VyrPCurve* VyrEdgeCurve::GetPCurve(const VyrSurface*, VyrPCurve*) const {
  VyrThrowNotImplemented();
}
bool VyrEdgeCurve::IsContaining(const VyrCurve*, short*) const {
  VyrThrowNotImplemented();
}
short VyrEdgeCurve::GetOrientation(const VyrCurve*) const {
  VyrThrowNotImplemented();
}
VyrEdgeCurve* VyrEdgeCurve::GetContainingCurve() const {
  VyrThrowNotImplemented();
}
VyrCrvParam VyrEdgeCurve::ConvertParam(const VyrCrvParam&, const VyrCurve*) const {
  VyrThrowNotImplemented();
}
VyrCrvLimits VyrEdgeCurve::ConvertLimits(const VyrCrvLimits&, const VyrCurve*) const {
  VyrThrowNotImplemented();
}
int VyrEdgeCurve::GetMappingKind(const VyrCurve*, const VyrCurve*) const {
  VyrThrowNotImplemented();
}
double VyrEdgeCurve::GetGapAt(const VyrCrvParam&) const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::Update() {
  VyrThrowNotImplemented();
}
bool VyrEdgeCurve::CheckValidity() const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::EvalAt(double, int, VyrCrvEvalLocal&) const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::GetBreaks(double, double, std::vector<double>&) const {
  VyrThrowNotImplemented();
}
const VyrCurve* VyrEdgeCurve::GetParamOwner() const {
  VyrThrowNotImplemented();
}
VyrMathCurve* VyrEdgeCurve::GetMathCurve(VyrCrvLimits*, int*) const {
  VyrThrowNotImplemented();
}
VyrCurve* VyrEdgeCurve::GetUnderlyingCurve(VyrCrvLimits&, short*) const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::GetMaxRange(double&, double&) const {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::Grow(double&, double&) {
  VyrThrowNotImplemented();
}
void VyrEdgeCurve::AddPieceTo(VyrMathBox&, double, double) const {
  VyrThrowNotImplemented();
}
double VyrEdgeCurve::ReadParam(const VyrCrvParam&) const {
  VyrThrowNotImplemented();
}

VyrSimCurve::VyrSimCurve(VyrGeoFactory* factory, const VyrListPtrVyrCurve&, const std::vector<VyrCrvLimits>&,
                         const std::vector<short>&, double)
    : VyrEdgeCurve(factory) {
  VyrThrowNotImplemented();
}
void VyrSimCurve::AddCurve(VyrCurve*, double, short) {
  VyrThrowNotImplemented();
}
VyrMergedCurve::VyrMergedCurve(VyrGeoFactory* factory, VyrCurve*, const VyrCrvLimits&, VyrCurve*, const VyrCrvLimits&,
                               const VyrMathSetOfPointsND*, double)
    : VyrEdgeCurve(factory) {
  VyrThrowNotImplemented();
}
VyrCurve* VyrMergedCurve::GetOtherCurve(const VyrCurve*) const {
  VyrThrowNotImplemented();
}
void VyrMergedCurve::Rebuild(VyrCurve*, const VyrCrvLimits&, VyrCurve*, const VyrCrvLimits&) {
  VyrThrowNotImplemented();
}
VyrIntersectionCurve::VyrIntersectionCurve(VyrGeoFactory* factory, VyrPCurve*, const VyrCrvLimits&, VyrPCurve*,
                                           const VyrCrvLimits&, const VyrMathSetOfPointsND&, double)
    : VyrEdgeCurve(factory) {
  VyrThrowNotImplemented();
}
VyrCurve* VyrIntersectionCurve::GetOtherCurve(const VyrCurve*) const {
  VyrThrowNotImplemented();
}
void VyrIntersectionCurve::Rebuild(VyrPCurve*, const VyrCrvLimits&, VyrPCurve*, const VyrCrvLimits&,
                                   const VyrMathSetOfPointsND&, double) {
  VyrThrowNotImplemented();
}
void VyrIntersectionCurve::Grow(double&, double&) {
  VyrThrowNotImplemented();
}

void VyrEdgeCurveIterator::Set(VyrEdgeCurve*) {
  VyrThrowNotImplemented();
}
VyrCurve* VyrEdgeCurveIterator::Next(short*) {
  VyrThrowNotImplemented();
}
int VyrEdgeCurveIterator::GetNbCurves() const {
  VyrThrowNotImplemented();
}

bool TangentToCurve(VyrCurve*, const VyrCrvParam&, VyrMathVector&, bool) {
  VyrThrowNotImplemented();
}

VyrNurbsCurve* VyrGeoFactory::CreateNurbsCurve(int, const VyrRawColldouble&, const VyrRawCollint&,
                                               const std::vector<VyrMathPoint>&, const VyrRawColldouble*) {
  VyrThrowNotImplemented();
}
VyrPNurbsCurve* VyrGeoFactory::CreatePNurbsCurve(VyrSurface*, int, const VyrRawColldouble&, const VyrRawCollint&,
                                                 const std::vector<VyrSurParam>&, const VyrRawColldouble*) {
  VyrThrowNotImplemented();
}
VyrIntersectionCurve* VyrGeoFactory::CreateIntersectionCurve(VyrPCurve*, const VyrCrvLimits&, VyrPCurve*,
                                                             const VyrCrvLimits&, const VyrMathSetOfPointsND&, double) {
  VyrThrowNotImplemented();
}
