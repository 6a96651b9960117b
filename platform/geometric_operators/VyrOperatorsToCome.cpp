#include "VyrCheckCurve.h"
#include "VyrConnectCheckerInterfaceOfSurfaces.h"
#include "VyrCurveAffineSupport.h"
#include "VyrCurveClosure.h"
#include "VyrDeviationLnCrv.h"
#include "VyrDistanceSurSur.h"
#include "VyrDynMassProperties1DOnEdge.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrErrors.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrIsBoxIntersecting.h"
#include "VyrKroDiagnosis.h"
#include "VyrLocalAnalysis1D.h"
#include "VyrLocalAnalysis2D.h"
#include "VyrMathLine.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPositionPtLoop.h"

// Operators whose turn has not come.

struct VyrCheckCurve::Data {};
VyrCheckCurve::VyrCheckCurve(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*) : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
VyrCheckCurve::~VyrCheckCurve() = default;
void VyrCheckCurve::SetLimits(const VyrCrvLimits&) {
  VyrThrowNotImplemented();
}
void VyrCheckCurve::SetEdgeCurveLimits(VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*) {
  VyrThrowNotImplemented();
}
void VyrCheckCurve::SetOnlyErrors() {
  VyrThrowNotImplemented();
}
void VyrCheckCurve::SetCheckEdgeGap(bool) {
  VyrThrowNotImplemented();
}
int VyrCheckCurve::Run() {
  VyrThrowNotImplemented();
}
int VyrCheckCurve::GetNumberOfErrors() {
  VyrThrowNotImplemented();
}
int VyrCheckCurve::GetNumberOfWarnings() {
  VyrThrowNotImplemented();
}
int VyrCheckCurve::GetCheckResult(VyrListPtr<VyrError>&) {
  VyrThrowNotImplemented();
}
void VyrCheckCurve::setOnlyTangentDiagnostic() {
  VyrThrowNotImplemented();
}
int VyrCheckCurve::GetTangentDiagnostic(int&, VyrSurface*&, VyrSurface*&) {
  VyrThrowNotImplemented();
}
VyrCheckCurve* VyrCreateCheckCurve(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*) {
  VyrThrowNotImplemented();
}
struct VyrConnectCheckerInterfaceOfSurfaces::Data {};
VyrConnectCheckerInterfaceOfSurfaces::VyrConnectCheckerInterfaceOfSurfaces(VyrGeoFactory*, VyrSoftwareConfiguration*,
                                                                           VyrEdgeCurve*, VyrSurface*, VyrSurface*,
                                                                           const VyrSurLimits&, const VyrSurLimits&,
                                                                           VyrPointOnEdgeCurve*, VyrPointOnEdgeCurve*,
                                                                           VyrPCurve*, VyrPCurve*, short, short, bool)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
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
void VyrConnectCheckerInterfaceOfSurfaces::GetSnapping(double&, double&) {
  VyrThrowNotImplemented();
}
VyrConnectCheckerInterfaceOfSurfaces* VyrCreateConnectChecker(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrEdgeCurve*,
                                                              VyrSurface*, VyrSurface*, const VyrSurLimits&,
                                                              const VyrSurLimits&, VyrPointOnEdgeCurve*,
                                                              VyrPointOnEdgeCurve*, VyrPCurve*, VyrPCurve*, short,
                                                              short, bool) {
  VyrThrowNotImplemented();
}
VyrCurveAffineSupport::VyrCurveAffineSupport(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*) : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
int VyrCurveAffineSupport::Run() {
  VyrThrowNotImplemented();
}
int VyrCurveAffineSupport::GetDimension() {
  VyrThrowNotImplemented();
}
VyrCurveAffineSupport* VyrCreateCurveAffineSupport(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrCurve*,
                                                   VyrSkillValue) {
  VyrThrowNotImplemented();
}
VyrCurveClosure::VyrCurveClosure(VyrCurve*, const VyrCrvLimits&) {
  VyrThrowNotImplemented();
}
VyrDeviationLnCrv::VyrDeviationLnCrv(VyrGeoFactory*, const VyrMathLine&, VyrCurve*)
    : VyrGeoSolutions(nullptr, nullptr) {
  VyrThrowNotImplemented();
}
void VyrDeviationLnCrv::Solve() {
  VyrThrowNotImplemented();
}
VyrDeviationLnCrv* CreateDeviationLnCrv(VyrGeoFactory*, const VyrMathLine&, VyrCurve*, VyrSkillValue) {
  VyrThrowNotImplemented();
}
VyrDistanceSurSur::VyrDistanceSurSur(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, VyrSurface*)
    : VyrGeoSolutions(nullptr, nullptr) {
  VyrThrowNotImplemented();
}
void VyrDistanceSurSur::Solve() {
  VyrThrowNotImplemented();
}
VyrDistanceSurSur* VyrCreateDistance(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, VyrSurface*, int,
                                     VyrSkillValue) {
  VyrThrowNotImplemented();
}
VyrDynMassProperties1DOnEdge* VyrDynCreateMassProperties1DOnEdge(VyrTopData*, VyrEdge*) {
  VyrThrowNotImplemented();
}
VyrEdgeCurveQuality::VyrEdgeCurveQuality(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrEdgeCurve*, VyrPointOnEdgeCurve*,
                                         VyrPointOnEdgeCurve*, VyrCurve*, VyrCurve*)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
double VyrEdgeCurveQuality::ComputeMaxGap(VyrCrvParam*, VyrCrvParam*, double) {
  VyrThrowNotImplemented();
}
double VyrEdgeCurveQuality::ComputeGlobalMaxGap(VyrCrvParam*, VyrCrvParam*, double) {
  VyrThrowNotImplemented();
}
void VyrEdgeCurveQuality::ComputeOrientedMinMaxAngle(short, short, short, double&, double&) {
  VyrThrowNotImplemented();
}
VyrIPGMFrFSimilarCurve::VyrIPGMFrFSimilarCurve(const VyrListPtr<VyrPCurve>&, const VyrListPtr<VyrCrvLimits>&,
                                               const VyrRawCollint&, int)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
int VyrIPGMFrFSimilarCurve::Release() {
  VyrThrowNotImplemented();
}
void VyrIPGMFrFSimilarCurve::SetTargetEnds(const VyrSurParam&, const VyrSurParam&) {
  VyrThrowNotImplemented();
}
int VyrIPGMFrFSimilarCurve::Run() {
  VyrThrowNotImplemented();
}
void VyrIPGMFrFSimilarCurve::GetResult(VyrListPtr<VyrPCurve>&, VyrListPtr<VyrCrvLimits>&) {
  VyrThrowNotImplemented();
}
VyrIPGMFrFSimilarCurve* VyrPGMCreateFrFSimilarCurve(const VyrListPtr<VyrPCurve>&, const VyrListPtr<VyrCrvLimits>&,
                                                    const VyrRawCollint&, int) {
  VyrThrowNotImplemented();
}
VyrLocalAnalysis1D::VyrLocalAnalysis1D(VyrCurve*, const VyrCrvParam&) {
  VyrThrowNotImplemented();
}
VyrLocalAnalysis2D::VyrLocalAnalysis2D(VyrSurface*, const VyrSurParam&) {
  VyrThrowNotImplemented();
}
void VyrLocalAnalysis2D::ProjectVector(const VyrMathVector&, double&, double&) const {
  VyrThrowNotImplemented();
}
double VyrLocalAnalysis2D::GetCurvatureAlongDirection(double, double) const {
  VyrThrowNotImplemented();
}
void VyrLocalAnalysis2D::MovePoint(VyrSurParam&) {
  VyrThrowNotImplemented();
}
struct VyrPositionPtLoop::Data {};
VyrPositionPtLoop::VyrPositionPtLoop(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrSurface*, const VyrSurParam&,
                                     const VyrListPtr<VyrPCurve>&, const VyrListPtr<VyrCrvLimits>&,
                                     const VyrRawCollint&, double)
    : VyrGeoOperator() {
  VyrThrowNotImplemented();
}
VyrPositionPtLoop::~VyrPositionPtLoop() = default;
void VyrPositionPtLoop::SetPoint(const VyrSurParam&) {
  VyrThrowNotImplemented();
}
int VyrPositionPtLoop::Run() {
  VyrThrowNotImplemented();
}
int VyrPositionPtLoop::GetPosition() {
  VyrThrowNotImplemented();
}
