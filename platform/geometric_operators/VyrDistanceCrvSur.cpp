/*
 * Looks for the places where a curve and a surface come nearest, over their whole trees or only
 * from given starting values. The constructor adds the curve as the first input and the surface as
 * the second; Solve fetches their trees as 0 and 1 and hands on its results with the same numbers.
 * Setting or resetting the starting values also forgets the last run.
 */
#include "VyrDistanceCrvSur.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"
#include "VyrNearPair.h"
#include "VyrSearchSides.h"
#include "VyrSurface.h"

VyrDistanceCrvSur::VyrDistanceCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                     VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(curve);
  AddInput(surface);
}

void VyrDistanceCrvSur::SetInits(int count, const double* t, const double* u, const double* v) {
  inits_.clear();
  for (int i = 0; i < count; ++i) inits_.push_back({t[i], u[i], v[i]});
  // Set even for a count of 0, so an empty list still rules out the full search; Solve then ends
  // with no places and diagnostic 7.
  hasInits_ = true;
  ForgetRun();
}

void VyrDistanceCrvSur::ResetInits() {
  inits_.clear();
  hasInits_ = false;
  ForgetRun();
}

int VyrDistanceCrvSur::GetDiagnostic() const {
  return diagnostic_;
}

void VyrDistanceCrvSur::Solve() {
  constexpr int kInitsDidNotServe = 7;
  diagnostic_ = 0;
  VyrPieceTree &curve = GetTree(0), &surface = GetTree(1);
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  if (hasInits_) {
    for (const Init& init : inits_) {
      VyrGeoPlace place{{init.t, 0}, {init.u, init.v}, {}, {}, 0};
      // A start that leads to no pair, or to one beyond the maximum distance, is passed over and
      // the next one tried.
      if (!VyrFindNearPair(curve.GetView(), surface.GetView(), place) || place.distance > maxDistance_) continue;
      VyrAddPlace(curve.GetView(), surface.GetView(), place, GetResolution(), places);
    }
    if (places.empty()) diagnostic_ = kInitsDidNotServe;
  } else {
    VyrFindFeet(curve, surface, maxDistance_, VyrFeetKind::Minima, GetResolution(), places, stretches);
    // A curve that stays at one distance is nearest everywhere: one place of it answers here too.
    for (const VyrGeoStretch& stretch : stretches) places.push_back(stretch.closest);
  }
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrDistanceCrvSur* VyrCreateDistance(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                     VyrSurface* surface, int, VyrSkillValue skill) {
  return VyrMakeOperator<VyrDistanceCrvSur>(skill, {curve, surface}, factory, configuration, curve, surface);
}
