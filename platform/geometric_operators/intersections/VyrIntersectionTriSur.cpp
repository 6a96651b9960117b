/*
 * Finds the points that three surfaces have in common. Solve takes the section curves of one pair
 * and hands each to CutBy, which meets it with the remaining surface and gathers two parameters
 * per surface for each common place. AddPlace refines these six numbers on all three surfaces
 * together, drops places outside the limits or already known, and stores the rest in places_.
 * Surface i keeps its parameters at 2 * i and 2 * i + 1 throughout.
 */
#include "VyrIntersectionTriSur.h"

#include <algorithm>
#include <memory>

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrIsMissing.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurface.h"
#include "VyrThreeSurfaces.h"

VyrIntersectionTriSur::VyrIntersectionTriSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrSurface* s1, VyrSurface* s2, VyrSurface* s3)
    : VyrGeoSolutions(factory, configuration) {
  for (VyrSurface* surface : {s1, s2, s3}) AddInput(surface);
}

void VyrIntersectionTriSur::Solve() {
  // The curves of two of the surfaces are cut by the third one. A pair that is one surface has no curves.
  constexpr int kPairs[3][3] = {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}};
  for (const auto& [a, b, c] : kPairs) {
    VyrIntersectionSurSurGen sections(GetFactory(), GetSoftwareConfiguration(), inputs_[a].surface, inputs_[b].surface);
    sections.HoldDomain(inputs_[a].surfaceLimits, inputs_[b].surfaceLimits);
    sections.Run();
    if (sections.GetDiagnostic() != 0) continue;
    sections.BeginningCurve();
    while (sections.NextCurve()) CutBy(c, a, b, sections.GetEdgeCurve());
    // A point common to all three surfaces lies on the sections of any pair, so the first pair
    // that succeeds is enough, even if it yields no points.
    return;
  }
}

void VyrIntersectionTriSur::CutBy(int third, int a, int b, VyrEdgeCurve* section) {
  if (!section) return;
  const VyrSurLimits& limits = inputs_[third].surfaceLimits;
  VyrPieceTree curve(VyrMakeView(section));
  VyrPieceTree surface(VyrMakeView(inputs_[third].surface, limits.GetState() == 0 ? &limits : nullptr));
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(curve, surface, GetResolution(), GetResolution(), places, stretches);
  for (const VyrGeoPlace& place : places) {
    // For the pair 0 and 2 with third surface 1, the p-curves fill x[0], x[1], x[4] and x[5], and
    // place.b fills x[2] and x[3].
    double x[6];
    for (const int i : {a, b}) {
      const VyrPCurve* const on = section->GetPCurve(inputs_[i].surface);
      const VyrSurParam at = on->EvalSurParam(section->ConvertParam({place.a[0], section->GetParamOwner()}, on));
      at.GetParams(x[2 * i], x[2 * i + 1]);
    }
    std::copy(place.b, place.b + 2, x + 2 * third);
    AddPlace(x);
  }
  // The section served only to find the places; its member curves go with it, so nothing may use
  // it after this.
  VyrRemoveScratch(GetFactory(), section);
}

// Refines a common point, and adds it once for each side of the seams on which it lies.
void VyrIntersectionTriSur::AddPlace(double* x) {
  std::shared_ptr<const VyrGeoView> views[3];
  for (int i = 0; i < 3; ++i) {
    const VyrSurLimits& limits = inputs_[i].surfaceLimits;
    views[i] = VyrMakeView(inputs_[i].surface, limits.GetState() == 0 ? &limits : nullptr);
  }
  VyrRefine(VyrThreeSurfaces(*views[0], *views[1], *views[2]), x);
  std::vector<Place> images(1);
  for (int i = 0; i < 3; ++i) {
    const VyrGeoRange& range = views[i]->GetRange();
    for (int k = 0; k < 2; ++k) {
      const double low = range.low[k], high = range.high[k];
      double at = VyrGetNearestTurn(x[2 * i + k], range.Middle(k), views[i]->GetPeriod(k));
      // A parameter outside by no more than the resolution is pulled onto the border; one farther
      // out ends the place for all three surfaces.
      if (at < low - GetResolution() || at > high + GetResolution()) return;
      at = std::clamp(at, low, high);
      const bool isOnSeam = views[i]->IsWholeTurn(k) && std::min(at - low, high - at) < GetResolution();
      for (Place& image : images) image.at[i][k] = isOnSeam ? low : at;
      if (!isOnSeam) continue;
      // Each seam doubles the images, and the count is taken first so that new copies are not
      // copied again. A place on both seams of one surface ends as (low, low), (high, low), (low,
      // high) and (high, high).
      const std::size_t count = images.size();
      for (std::size_t n = 0; n < count; ++n) {
        images.push_back(images[n]);
        images.back().at[i][k] = high;
      }
    }
  }
  // Compared before any image is stored: the images of one place share a point in space and would
  // shut each other out.
  const VyrMathPoint point = inputs_[0].surface->EvalPoint({x[0], x[1], inputs_[0].surface});
  // Two sections may meet in the point.
  if (std::any_of(places_.begin(), places_.end(),
                  [&](const Place& known) { return known.points[0].DistanceTo(point) < GetResolution(); })) {
    return;
  }
  for (Place& image : images) {
    for (int i = 0; i < 3; ++i) {
      image.points[i] = inputs_[i].surface->EvalPoint({image.at[i][0], image.at[i][1], inputs_[i].surface});
      image.distance = std::max(image.distance, image.points[i].DistanceTo(image.points[0]));
    }
    places_.push_back(image);
  }
}

VyrIntersectionTriSur* VyrCreateIntersectionTriSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrSurface* s1, VyrSurface* s2, VyrSurface* s3,
                                                   VyrSkillValue skill) {
  if (VyrIsMissing({factory, s1, s2, s3})) return nullptr;
  auto operation = std::make_unique<VyrIntersectionTriSur>(factory, configuration, s1, s2, s3);
  // With any other skill the caller gets the operation before it has run.
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
