/*
 * Finds the place of a curve nearest to a point, by refining a given start parameter or else by a
 * search over the whole curve. A run adds one place or none. SetPoint also drops the start, so
 * SetStartingParam has to be called after it.
 */
#include "VyrDistanceMinPtCrv.h"

#include "VyrEdgeCurve.h"
#include "VyrGeoViews.h"
#include "VyrMakeOperator.h"

VyrDistanceMinPtCrv::VyrDistanceMinPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         const VyrMathPoint& point, VyrCurve* curve)
    : VyrGeoSolutions(factory, configuration), point_(point) {
  AddInput(curve);
}

void VyrDistanceMinPtCrv::SetPoint(const VyrMathPoint& point) {
  point_ = point;
  start_ = VyrCrvParam();
  ForgetRun();
}

void VyrDistanceMinPtCrv::SetStartingParam(const VyrCrvParam& start) {
  start_ = start;
  ForgetRun();
}

void VyrDistanceMinPtCrv::Solve() {
  VyrGeoPlace place;
  if (!start_.IsUnset()) {
    const VyrGeoView& view = GetTree(0).GetView();
    // A start outside the range is moved to its nearer end: 12 on a range from 0 to 10 begins at
    // 10. VyrFindNear then writes the refined parameter back into place.b, which the next step
    // evaluates.
    place.b[0] = std::clamp(start_.GetParam(), view.GetRange().low[0], view.GetRange().high[0]);
    place.distance = VyrFindNear(view, point_, place.b);
    place.onB = view.EvalPoint(place.b);
    // Too far from here means no solution; the whole curve is not searched after a start was
    // given.
    if (place.distance > maxDistance_) return;
  } else {
    VyrPieceTree point(VyrMakeView(point_));
    if (!VyrFindNearest(point, GetTree(0), maxDistance_, place)) return;
  }
  AddPlaces({place}, -1, 0);
}

VyrDistanceMinPtCrv* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          const VyrMathPoint& point, VyrCurve* curve, VyrSkillValue skill) {
  return VyrMakeOperator<VyrDistanceMinPtCrv>(skill, {curve}, factory, configuration, point, curve);
}

VyrDistanceMinPtCrv* CreateDistanceMin(VyrGeoFactory* factory, const VyrMathPoint& point, VyrCurve* curve,
                                       VyrSkillValue skill) {
  return VyrCreateDistanceMin(factory, nullptr, point, curve, skill);
}

VyrDistanceMinPtCrv* VyrCreateDistanceMinLim(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             const VyrMathPoint& point, VyrCurve* curve, const VyrCrvLimits& limits,
                                             VyrSkillValue skill) {
  // Made with VyrSkillAdvanced so that the limits are in place before the run that VyrSkillBasic
  // asks for below.
  VyrDistanceMinPtCrv* made = VyrCreateDistanceMin(factory, configuration, point, curve, VyrSkillAdvanced);
  if (!made) return nullptr;
  made->SetLimits(limits);
  if (skill == VyrSkillBasic) made->Run();
  return made;
}
