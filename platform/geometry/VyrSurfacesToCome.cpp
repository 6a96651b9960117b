// Operations of surfaces and laws whose turn has not come.
#include "VyrBlendSurface.h"
#include "VyrCanonicalSurface.h"
#include "VyrChamferSurface.h"
#include "VyrCompositeLaw.h"
#include "VyrComputeUVTolerance.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrFilletSurface.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLaw.h"
#include "VyrLawUtilities.h"
#include "VyrMathBox.h"
#include "VyrNurbsSurface.h"
#include "VyrOffsetSurface.h"
#include "VyrPiecewiseConstantLaw.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrSphere.h"
#include "VyrSurface.h"
#include "VyrTorus.h"

// Gives operations of surfaces and laws a definition that refuses the call instead of returning a
// made-up result. Apart from the constructor of VyrLawUtilities, each body is one call to
// VyrThrowNotImplemented and reads none of its arguments. Bodies with a result type have no return
// statement, so they rely on that call never coming back: running off their end would be undefined
// behaviour. Arguments meant for results stay as the caller passed them. The constructors of
// surfaces and laws first build their base with the factory and then leave the same way, so they
// complete no object.
VyrGeometry* VyrPlane::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrNurbsSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
// The base is complete before the body runs. When the body leaves by an exception, the language
// destroys the base again but does not run the destructor of VyrOffsetSurface, so anything the
// base did with the factory is for the base alone to undo.
VyrOffsetSurface::VyrOffsetSurface(VyrGeoFactory* factory, VyrSurface*, double) : VyrSurface(factory) {
  VyrThrowNotImplemented();
}
// The search in VyrSearchFoot asks for orders 0, 1 and 2 and reuses one VyrSurDerivatives for many
// places. It therefore counts on every entry up to the order asked for being written anew at each
// call.
void VyrOffsetSurface::EvalAt(double, double, int, VyrSurDerivatives&) const {
  VyrThrowNotImplemented();
}
// VyrSearchFoot counts directions from 1 here and takes only a result above 0 for a period. A
// direction is then closed when the limits span the whole period: with period 10, limits from 0 to
// 10 close it and limits from 0 to 9 do not. It asks this before it evaluates a point.
double VyrOffsetSurface::GetPeriod(int) const {
  VyrThrowNotImplemented();
}
// GetGridLines passes a vector that already holds the low end and adds the high end afterwards, so
// breaks have to be appended, in rising order, without clearing it. One break makes 2 spans of
// max(2, 8 / 2) = 4 cells each, which gives 9 grid lines.
void VyrOffsetSurface::GetBreaks(int, double, double, std::vector<double>&) const {
  VyrThrowNotImplemented();
}
bool VyrOffsetSurface::GetNbArcs(int&, int&) const {
  VyrThrowNotImplemented();
}
void VyrOffsetSurface::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrOffsetSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrSurLimits VyrOffsetSurface::Grow(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}
void VyrOffsetSurface::AddPieceTo(VyrMathBox&, const VyrSurLimits&) const {
  VyrThrowNotImplemented();
}
bool VyrOffsetSurface::IsSameShape(const VyrSurface&, const VyrMathTransformation&, VyrMathTransformation2D*) const {
  VyrThrowNotImplemented();
}
VyrExtrusionSurface::VyrExtrusionSurface(VyrGeoFactory* factory, VyrCurve*, const VyrMathDirection&, double, double)
    : VyrSurface(factory) {
  VyrThrowNotImplemented();
}
void VyrExtrusionSurface::EvalAt(double, double, int, VyrSurDerivatives&) const {
  VyrThrowNotImplemented();
}
double VyrExtrusionSurface::GetPeriod(int) const {
  VyrThrowNotImplemented();
}
void VyrExtrusionSurface::GetBreaks(int, double, double, std::vector<double>&) const {
  VyrThrowNotImplemented();
}
VyrMathCurve* VyrExtrusionSurface::CreateIsoCurve(const VyrSurParam&, VyrIsoParameter) const {
  VyrThrowNotImplemented();
}
void VyrExtrusionSurface::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrExtrusionSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrSurLimits VyrExtrusionSurface::Grow(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}
void VyrExtrusionSurface::AddPieceTo(VyrMathBox&, const VyrSurLimits&) const {
  VyrThrowNotImplemented();
}
bool VyrExtrusionSurface::IsSameShape(const VyrSurface&, const VyrMathTransformation&, VyrMathTransformation2D*) const {
  VyrThrowNotImplemented();
}
VyrRevolutionSurface::VyrRevolutionSurface(VyrGeoFactory* factory, VyrCurve*, const VyrMathAxis&, double, double,
                                           double)
    : VyrSurface(factory) {
  VyrThrowNotImplemented();
}
// GetCreases takes the profile of a revolution to run along the second parameter, and that of
// other swept surfaces along the first. The order of the two numbers here is tied to that choice.
void VyrRevolutionSurface::EvalAt(double, double, int, VyrSurDerivatives&) const {
  VyrThrowNotImplemented();
}
double VyrRevolutionSurface::GetPeriod(int) const {
  VyrThrowNotImplemented();
}
void VyrRevolutionSurface::GetBreaks(int, double, double, std::vector<double>&) const {
  VyrThrowNotImplemented();
}
VyrMathCurve* VyrRevolutionSurface::CreateIsoCurve(const VyrSurParam&, VyrIsoParameter) const {
  VyrThrowNotImplemented();
}
void VyrRevolutionSurface::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrRevolutionSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrSurLimits VyrRevolutionSurface::Grow(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}
void VyrRevolutionSurface::AddPieceTo(VyrMathBox&, const VyrSurLimits&) const {
  VyrThrowNotImplemented();
}
bool VyrRevolutionSurface::IsSameShape(const VyrSurface&, const VyrMathTransformation&,
                                       VyrMathTransformation2D*) const {
  VyrThrowNotImplemented();
}
VyrSurface* VyrBlendSurface::GetSupportSurface(int, int&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrBlendSurface::GetSupportGeometry(int) const {
  VyrThrowNotImplemented();
}
void VyrBlendSurface::EvalAt(double, double, int, VyrSurDerivatives&) const {
  VyrThrowNotImplemented();
}
// VyrIsPointedSurface reads the vector only after true, and sets its flag to 1 then. It calls this
// before it raises its count, so an exception leaves a place written in params that the count does
// not include.
bool VyrBlendSurface::EvalNormal(const VyrSurParam&, VyrMathVector&) const {
  VyrThrowNotImplemented();
}
double VyrBlendSurface::GetPeriod(int) const {
  VyrThrowNotImplemented();
}
void VyrBlendSurface::GetBreaks(int, double, double, std::vector<double>&) const {
  VyrThrowNotImplemented();
}
bool VyrBlendSurface::GetNbArcs(int&, int&) const {
  VyrThrowNotImplemented();
}
int VyrBlendSurface::GetParam(const VyrMathPoint&, VyrSurParam&) const {
  VyrThrowNotImplemented();
}
// GetSurfaceValidMaxBox has overwritten its limits argument by the time it asks for the basic
// surface, and it catches nothing: an exception from that question reaches its caller with the
// limits already changed. A null answer is fine there, since the cast to a torus then gives null
// too.
VyrSurface* VyrBlendSurface::GetBasicSurface() const {
  VyrThrowNotImplemented();
}
VyrMathCurve* VyrBlendSurface::CreateIsoCurve(const VyrSurParam&, VyrIsoParameter) const {
  VyrThrowNotImplemented();
}
void VyrBlendSurface::GetChildren(VyrListPtrVyrGeometry&, int) const {
  VyrThrowNotImplemented();
}
VyrBlendSurface::VyrBlendSurface(VyrGeoFactory* factory, VyrSurface*, const VyrBlendData&) : VyrSurface(factory) {
  VyrThrowNotImplemented();
}
VyrSurLimits VyrBlendSurface::Grow(const VyrSurLimits&) {
  VyrThrowNotImplemented();
}
void VyrBlendSurface::AddPieceTo(VyrMathBox&, const VyrSurLimits&) const {
  VyrThrowNotImplemented();
}
VyrBlendData VyrBlendSurface::CopyData(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrPCurve* VyrFilletSurface::GetPCurveOnSupport(int) const {
  VyrThrowNotImplemented();
}
void VyrFilletSurface::GetDefinitionCurves(int&, VyrCurve**&) const {
  VyrThrowNotImplemented();
}
VyrIsoParameter VyrFilletSurface::GetIsoParameter() const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrFilletSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrChamferSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
double VyrLaw::Eval(double, int) const {
  VyrThrowNotImplemented();
}
void VyrLaw::GetExtrema(double&, double&) const {
  VyrThrowNotImplemented();
}
void VyrLaw::GetParameterRange(double&, double&) const {
  VyrThrowNotImplemented();
}
int VyrLaw::Solve(double, double, VyrRawColldouble&) const {
  VyrThrowNotImplemented();
}
void VyrLaw::GetPieces(VyrRawCollPV&) {
  VyrThrowNotImplemented();
}
// VyrInterpolatedLaw and VyrCompositeLaw define their own Scale below, so a change here does not
// carry over to them.
void VyrLaw::Scale(double) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrLaw::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
// The count and both arrays are unnamed, so nothing is read from them before the exception.
VyrPiecewiseConstantLaw::VyrPiecewiseConstantLaw(VyrGeoFactory* factory, int, const double*, const double*)
    : VyrLaw(factory) {
  VyrThrowNotImplemented();
}
VyrLaw* VyrPiecewiseConstantLaw::Copy(VyrGeoFactory*) const {
  VyrThrowNotImplemented();
}
VyrInterpolatedLaw::VyrInterpolatedLaw(VyrGeoFactory* factory, int, const double*, const double*) : VyrLaw(factory) {
  VyrThrowNotImplemented();
}
void VyrInterpolatedLaw::SetFirstDerivative(int, double) {
  VyrThrowNotImplemented();
}
void VyrInterpolatedLaw::SetSecondDerivative(int, double) {
  VyrThrowNotImplemented();
}
void VyrInterpolatedLaw::SetPeriodic(int) {
  VyrThrowNotImplemented();
}
void VyrInterpolatedLaw::Scale(double) {
  VyrThrowNotImplemented();
}
VyrLaw* VyrInterpolatedLaw::Copy(VyrGeoFactory*) const {
  VyrThrowNotImplemented();
}
void VyrInterpolatedLaw::Interpolate() {
  VyrThrowNotImplemented();
}
VyrCompositeLaw::VyrCompositeLaw(VyrGeoFactory* factory, const VyrRawCollPV&) : VyrLaw(factory) {
  VyrThrowNotImplemented();
}
double VyrCompositeLaw::GetBreakParameter(int) const {
  VyrThrowNotImplemented();
}
int VyrCompositeLaw::GetContinuityAt(int, double) const {
  VyrThrowNotImplemented();
}
bool VyrCompositeLaw::HasPointDiscontinuities() const {
  VyrThrowNotImplemented();
}
void VyrCompositeLaw::GetPieces(VyrRawCollPV&) {
  VyrThrowNotImplemented();
}
void VyrCompositeLaw::Scale(double) {
  VyrThrowNotImplemented();
}
VyrLaw* VyrCompositeLaw::Copy(VyrGeoFactory*) const {
  VyrThrowNotImplemented();
}
// Unlike the other constructors here, this one completes its object. It keeps the factory without
// checking it for null, and ignores the configuration.
VyrLawUtilities::VyrLawUtilities(VyrGeoFactory* factory, VyrSoftwareConfiguration*) : factory_(factory) {}
VyrLaw* VyrLawUtilities::CreatePiecewiseConstantLaw(int, const double*, const double*) {
  VyrThrowNotImplemented();
}
VyrCompositeLaw* VyrLawUtilities::CreateCompositeLaw(const VyrRawCollPV&) {
  VyrThrowNotImplemented();
}
// Both resulting laws come back through references to pointers. After the exception they hold what
// the caller had put there, so they need a value beforehand if they are read later.
void VyrLawUtilities::SplitALaw(VyrLaw*, double, double, VyrLaw*&, VyrLaw*&) {
  VyrThrowNotImplemented();
}
VyrLaw* VyrLawUtilities::Stream(VyrLaw*, VyrKroStream&, double, int) {
  VyrThrowNotImplemented();
}
void VyrLawUtilities::SetScaleOption(VyrLaw*, int, int, int) {
  VyrThrowNotImplemented();
}
// The tolerance and the two flags are results by reference and stay untouched when this throws.
void VyrComputeUVTolerance::VyrGetUVTolerance(VyrSoftwareConfiguration*, VyrSurface*, const VyrSurParam&, double,
                                              double&, bool&, bool&) {
  VyrThrowNotImplemented();
}
VyrGeometry* VyrCanonicalSurface::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}
