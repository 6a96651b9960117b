/*
 * Finds the places where a curve comes nearest to a point within the tolerance. The constructor
 * registers the curve as input 0 and keeps the point apart; Solve turns the point into a piece
 * tree, searches it against the tree of the curve and hands the feet to the base. The creating
 * functions all lead to that one constructor: a surface parameter is first evaluated to a point in
 * space, and limits are set before the run.
 */
#include "VyrInclusionPtCrv.h"

#include "VyrEdgeCurve.h"
#include "VyrGeoViews.h"
#include "VyrMakeOperator.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

VyrInclusionPtCrv::VyrInclusionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     const VyrMathPoint& point, VyrCurve* on, double tolerance, VyrCurve* edgeCurve)
    : VyrGeoSolutions(factory, configuration), point_(point) {
  // The type test guards the static_cast, which checks nothing itself: without an edge curve, or
  // with a curve of another type, null is passed on.
  AddInput(on, edgeCurve && edgeCurve->IsATypeOf(0x3400003) ? static_cast<VyrEdgeCurve*>(edgeCurve) : nullptr);
  SetTolerance(tolerance);
}

void VyrInclusionPtCrv::SetPoint(const VyrMathPoint& point) {
  point_ = point;
  // Places found for the former point no longer hold, so the run is dropped together with it.
  ForgetRun();
}

void VyrInclusionPtCrv::Solve() {
  VyrPieceTree point(VyrMakeView(point_));
  std::vector<VyrGeoPlace> found;
  std::vector<VyrGeoStretch> round;
  VyrFindFeet(point, GetTree(0), tolerance_, VyrFeetKind::Minima, GetResolution(), found, round);
  // About the centre of an arc all its points are as near: its start answers.
  for (const VyrGeoStretch& stretch : round) found.push_back(stretch.start);
  // The point is no input, hence -1 for the first side of each place; the second side is input 0,
  // the curve.
  AddPlaces(found, -1, 0);
  AddSeamImages(0);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* curve, double tolerance,
                                      VyrSkillValue skill) {
  return VyrMakeOperator<VyrInclusionPtCrv>(skill, {curve}, factory, configuration, point, curve, tolerance);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* curve, double tolerance,
                                      const VyrCrvLimits& limits, VyrSkillValue skill) {
  // Made as advanced whatever the caller asked for, because a basic operator would run before its
  // limits are set. The basic run is made up for below, once they are in place.
  VyrInclusionPtCrv* made = VyrCreateInclusion(factory, configuration, point, curve, tolerance, VyrSkillAdvanced);
  if (!made) return nullptr;
  made->SetLimits(limits);
  if (skill == VyrSkillBasic) made->Run();
  return made;
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* edgeCurve, VyrCurve* on, double tolerance,
                                      VyrSkillValue skill) {
  // The edge curve comes before the curve here but last in the constructor; the parameters found
  // belong to `on`.
  return VyrMakeOperator<VyrInclusionPtCrv>(skill, {edgeCurve, on}, factory, configuration, point, on, tolerance,
                                            edgeCurve);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrPCurve* curve, double tolerance,
                                      VyrSkillValue skill) {
  // Checked here already, since the surface of the curve is needed before the next function could
  // look at it.
  if (!curve) return VyrKronull(), nullptr;
  return VyrCreateInclusion(factory, configuration, curve->GetSurface()->EvalPoint(param),
                            static_cast<VyrCurve*>(curve), tolerance, skill);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrEdgeCurve* edgeCurve, VyrPCurve* curve,
                                      double tolerance, VyrSkillValue skill) {
  if (!curve || !edgeCurve) return VyrKronull(), nullptr;
  // The casts lead to the overload for a point in space with an edge curve.
  return VyrCreateInclusion(factory, configuration, curve->GetSurface()->EvalPoint(param),
                            static_cast<VyrCurve*>(edgeCurve), static_cast<VyrCurve*>(curve), tolerance, skill);
}
