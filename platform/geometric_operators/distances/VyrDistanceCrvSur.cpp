/*
 * Finds where a curve comes nearest to a surface, either from given start parameters or by a
 * search over both. With starts set, Solve refines each one and keeps the results within
 * maxDistance_. Without them, FindMinima first looks for stretches that curve and surface have in
 * common, then for minima in the gaps between. Setting or dropping the starts forgets the previous
 * run.
 */
#include "VyrDistanceCrvSur.h"

#include "VyrCurve.h"
#include "VyrGeoViews.h"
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

// Replaces the earlier starts. A count of 0 still sets hasInits_, so Solve then does no full
// search and ends with diagnostic 7.
void VyrDistanceCrvSur::SetInits(int count, const double* t, const double* u, const double* v) {
  inits_.clear();
  for (int i = 0; i < count; ++i) inits_.push_back({t[i], u[i], v[i]});
  hasInits_ = true;
  ForgetRun();
}

void VyrDistanceCrvSur::ResetInits() {
  inits_.clear();
  hasInits_ = false;
  ForgetRun();
}

// Tells what the last Solve left: 7 when starts were set and none gave a kept place, else 0. It
// starts no run itself.
int VyrDistanceCrvSur::GetDiagnostic() const {
  return diagnostic_;
}

// Where the curve runs in the surface nothing else is to be found.
void VyrDistanceCrvSur::FindMinima(VyrPieceTree& curve, VyrPieceTree& surface, std::vector<VyrGeoPlace>& places,
                                   std::vector<VyrGeoStretch>& stretches) const {
  const double resolution = GetResolution();
  std::vector<VyrGeoPlace> common;
  VyrFindCommon(curve, surface, resolution, resolution, common, stretches);
  if (stretches.empty()) {
    return VyrFindFeet(curve, surface, maxDistance_, VyrFeetKind::Minima, resolution, places, stretches);
  }
  places = common;
  std::vector<double> ends{curve.GetView().GetRange().low[0]};
  // The gaps are read off as pairs below, which needs the stretches in order along the curve.
  std::stable_sort(stretches.begin(), stretches.end(), [](const VyrGeoStretch& one, const VyrGeoStretch& other) {
    return one.start.a[0] < other.start.a[0];
  });
  for (const VyrGeoStretch& stretch : stretches) ends.insert(ends.end(), {stretch.start.a[0], stretch.end.a[0]});
  ends.push_back(curve.GetView().GetRange().high[0]);
  // Each pair is a gap. A curve from 0 to 10 with stretches 2 to 4 and 6 to 7 gives 0, 2, 4, 6, 7,
  // 10, so the gaps are 0 to 2, 4 to 6 and 7 to 10. Where stretches overlap the difference is
  // negative and the pair is skipped.
  for (std::size_t i = 0; i < ends.size(); i += 2) {
    if (ends[i + 1] - ends[i] <= resolution) continue;
    VyrGeoRange between;
    between.low[0] = ends[i], between.high[0] = ends[i + 1];
    VyrPieceTree part(VyrMakeView(inputs_[0].curve, between));
    std::vector<VyrGeoPlace> found;
    VyrFindFeet(part, surface, maxDistance_, VyrFeetKind::Minima, resolution, found, stretches);
    // A gap ends where a stretch begins, so a place within the resolution there belongs to the
    // stretch and would repeat it.
    std::copy_if(found.begin(), found.end(), std::back_inserter(places),
                 [&](const VyrGeoPlace& place) { return place.distance > resolution; });
  }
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
      if (!VyrFindNearPair(curve.GetView(), surface.GetView(), place) || place.distance > maxDistance_) continue;
      VyrAddPlace(curve.GetView(), surface.GetView(), place, GetResolution(), places);
    }
    if (places.empty()) diagnostic_ = kInitsDidNotServe;
  } else {
    FindMinima(curve, surface, places, stretches);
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
