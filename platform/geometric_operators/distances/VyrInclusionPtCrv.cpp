/*
 * Finds the places of a curve that lie within a tolerance of a point. Solve first tries
 * SolveOnLine, which projects the point directly onto a straight curve, and otherwise searches for
 * minima and adds the seam images. The creating functions all end in the one constructor; those
 * that take a parameter on a surface turn it into a point first.
 */
#include "VyrInclusionPtCrv.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMakeOperator.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

VyrInclusionPtCrv::VyrInclusionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     const VyrMathPoint& point, VyrCurve* on, double tolerance, VyrCurve* edgeCurve)
    : VyrGeoSolutions(factory, configuration), point_(point) {
  AddInput(on, VyrAs<VyrEdgeCurve>(edgeCurve));
  SetTolerance(tolerance);
}

void VyrInclusionPtCrv::SetPoint(const VyrMathPoint& point) {
  point_ = point;
  ForgetRun();
}

VyrCurveBend VyrInclusionPtCrv::MeasureBend() {
  return VyrCurveBend::Measure(GetTree(0));
}

// A straight line has one nearest place, which needs no search.
bool VyrInclusionPtCrv::SolveOnLine() {
  const VyrCurve& curve = *inputs_[0].curve;
  // Limits set on the operator go before those of the curve. When their low end is not a parameter
  // of this curve, its numbers mean nothing here and the search is used instead.
  const VyrCrvLimits limits = inputs_[0].curveLimits.IsEmpty() ? curve.GetLimits() : inputs_[0].curveLimits;
  if (!curve.IsStraight() || !limits.GetLow().IsOnCurve(&curve)) return false;
  const VyrCrvLimits most = curve.GetMaxLimits();
  // Keeps the limits inside what the curve allows: -5 to 20 on a curve that reaches from 0 to 10
  // becomes 0 to 10.
  const double low = std::max(limits.GetLow().GetParam(), most.GetLow().GetParam());
  const double high = std::min(limits.GetHigh().GetParam(), most.GetHigh().GetParam());
  const VyrMathPoint start = curve.EvalPoint(VyrCrvParam(low, &curve));
  const VyrMathVector way = curve.EvalPoint(VyrCrvParam(high, &curve)) - start;
  const double length = way.SquareNorm();
  // Has to stand before the division below. An empty or zero-length piece is left to the search.
  if (low >= high || length <= 0) return false;

  // Here length is a squared length, so the quotient is the share of the way from start to end.
  // With start (0, 0, 0), end (10, 0, 0) and point (3, 4, 0) it is 30 / 100 = 0.3, which gives the
  // foot (3, 0, 0) at distance 5; for limits 2 to 4 the parameter is 2.6. The clamp puts a point
  // beyond an end onto that end.
  const double ratio = std::clamp((point_ - start) * way / length, 0.0, 1.0);
  Place foot;
  foot.at[0][0] = low + ratio * (high - low);
  foot.points[0] = start + way * ratio;
  foot.distance = foot.points[0].DistanceTo(point_);
  // A foot out of tolerance still answers true: nothing on the line is nearer, so a search would
  // find no more.
  if (foot.distance <= tolerance_) places_.push_back(foot);
  return true;
}

void VyrInclusionPtCrv::Solve() {
  if (SolveOnLine()) return;
  VyrPieceTree point(VyrMakeView(point_));
  std::vector<VyrGeoPlace> found;
  std::vector<VyrGeoStretch> round;
  // The tolerance stands where the distance operators pass maxDistance_.
  VyrFindFeet(point, GetTree(0), tolerance_, VyrFeetKind::Minima, GetResolution(), found, round);
  // About the centre of an arc all its points are as near: its start answers.
  for (const VyrGeoStretch& stretch : round) found.push_back(stretch.start);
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
  // Not run yet, so that the limits count in the first run.
  VyrInclusionPtCrv* made = VyrCreateInclusion(factory, configuration, point, curve, tolerance, VyrSkillAdvanced);
  if (!made) return nullptr;
  made->SetLimits(limits);
  if (skill == VyrSkillBasic) made->Run();
  return made;
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* edgeCurve, VyrCurve* on, double tolerance,
                                      VyrSkillValue skill) {
  // The point is sought on the curve named on; edgeCurve goes along with it into the input. The
  // constructor takes the two in the other order than this function does.
  return VyrMakeOperator<VyrInclusionPtCrv>(skill, {edgeCurve, on}, factory, configuration, point, on, tolerance,
                                            edgeCurve);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrPCurve* curve, double tolerance,
                                      VyrSkillValue skill) {
  // The curve is used for its surface just below, before the called function can test it for null.
  if (VyrIsMissing({curve})) return nullptr;
  return VyrCreateInclusion(factory, configuration, curve->GetSurface()->EvalPoint(param),
                            static_cast<VyrCurve*>(curve), tolerance, skill);
}

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrEdgeCurve* edgeCurve, VyrPCurve* curve,
                                      double tolerance, VyrSkillValue skill) {
  // Both are tested here because the surface of the curve is read before the next function is
  // entered.
  if (VyrIsMissing({curve, edgeCurve})) return nullptr;
  return VyrCreateInclusion(factory, configuration, curve->GetSurface()->EvalPoint(param),
                            static_cast<VyrCurve*>(edgeCurve), static_cast<VyrCurve*>(curve), tolerance, skill);
}
