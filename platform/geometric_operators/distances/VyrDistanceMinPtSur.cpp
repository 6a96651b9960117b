/*
 * Finds places of a surface near a point in one of three ways. With a start set, SolveNearStart
 * refines it, and its success ends the run. Otherwise an operator made with limits takes the
 * single nearest place, and one made without them takes the feet that VyrFindFeet gives.
 */
#include "VyrDistanceMinPtSur.h"

#include "VyrGeoViews.h"
#include "VyrMakeOperator.h"
#include "VyrSurface.h"

VyrDistanceMinPtSur::VyrDistanceMinPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         const VyrMathPoint& point, VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration), point_(point) {
  AddInput(surface);
}

// Sets withBorders_, as the nearest place on a limited surface may lie on its border, where the
// line to the point need not be normal to the surface and a search for feet could miss it.
VyrDistanceMinPtSur::VyrDistanceMinPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         const VyrMathPoint& point, VyrSurface* surface, const VyrSurLimits& limits)
    : VyrGeoSolutions(factory, configuration), point_(point), withBorders_(true) {
  AddInput(surface);
  SetLimits(limits);
}

void VyrDistanceMinPtSur::SetPoint(const VyrMathPoint& point) {
  point_ = point;
  hasStart_ = false;
  ForgetRun();
}

void VyrDistanceMinPtSur::SetInit(const VyrMathPoint& point, const VyrSurParam& start) {
  // Has to come before the start is stored, because SetPoint clears hasStart_.
  SetPoint(point);
  start_ = start;
  hasStart_ = true;
}

void VyrDistanceMinPtSur::SetMode(bool) {}

// The foot near the start, when there is one.
bool VyrDistanceMinPtSur::SolveNearStart() {
  const VyrGeoView& view = GetTree(0).GetView();
  const VyrGeoRange& range = view.GetRange();
  VyrGeoPlace place;
  start_.GetParams(place.b[0], place.b[1]);
  // Each parameter is clamped by itself, so a start outside in u keeps its v.
  for (int k = 0; k < 2; ++k) place.b[k] = std::clamp(place.b[k], range.low[k], range.high[k]);
  bool beyond = false;
  place.distance = VyrFindNear(view, point_, place.b, &beyond);
  place.onB = view.EvalPoint(place.b);
  if (beyond) return false;
  // Solve counts true as done, so a foot farther than maxDistance_ ends the run with no place. The
  // false above sends it on to the full search instead.
  if (place.distance <= maxDistance_) AddPlaces({place}, -1, 0);
  return true;
}

void VyrDistanceMinPtSur::Solve() {
  if (hasStart_ && SolveNearStart()) return;
  VyrPieceTree point(VyrMakeView(point_));
  std::vector<VyrGeoPlace> found;
  if (withBorders_) {
    VyrGeoPlace place;
    if (VyrFindNearest(point, GetTree(0), maxDistance_, place)) found.push_back(place);
  } else {
    std::vector<VyrGeoStretch> round;
    VyrFindFeet(point, GetTree(0), maxDistance_, VyrFeetKind::All, GetResolution(), found, round);
  }
  AddPlaces(found, -1, 0);
}

VyrDistanceMinPtSur* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          const VyrMathPoint& point, VyrSurface* surface, int, VyrSkillValue skill) {
  return VyrMakeOperator<VyrDistanceMinPtSur>(skill, {surface}, factory, configuration, point, surface);
}

VyrDistanceMinPtSur* VyrCreateDistanceMinLim(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             const VyrMathPoint& point, VyrSurface* surface, const VyrSurLimits& limits,
                                             int, VyrSkillValue skill) {
  // The constructor sets the limits itself, so they already hold at whatever moment the operator
  // is run.
  return VyrMakeOperator<VyrDistanceMinPtSur>(skill, {surface}, factory, configuration, point, surface, limits);
}
