/*
 * Decides whether a point on an edge is a single meeting with a surface, rather than part of a
 * stretch where the two run together, and offers the nearest meeting if the point is not one
 * itself. The constructor settles the curve to search, its limits and the point's parameter; Run
 * searches and fills isIsolated_ and other_. Both getters start Run if it has not run yet, then
 * read these results.
 */
#include "VyrReportEdgeCrvSur.h"

#include <algorithm>
#include <cmath>

#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"

VyrReportEdgeCrvSur::VyrReportEdgeCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrEdgeCurve* edgeCurve, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end,
                                         VyrPCurve* p1, VyrPCurve* p2, VyrSurface* surface, VyrPointOnEdgeCurve* point,
                                         const VyrSurParam&, double tolerance)
    : VyrGeoOperator(factory, configuration),
      edgeCurve_(edgeCurve),
      met_(p2 ? static_cast<VyrCurve*>(p2) : edgeCurve),
      p1_(p1),
      p2_(p2),
      surface_(surface),
      tolerance_(tolerance) {
  if (!edgeCurve || !surface || !point) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  limits_ = met_->GetLimits();
  VyrCrvParam low, high;
  // Start and end narrow the search only if both have a parameter on met_; they may come in either
  // order.
  if (start && end && start->GetCrvParamOn(met_, low) && end->GetCrvParamOn(met_, high)) {
    if (high < low) std::swap(low, high);
    limits_ = VyrCrvLimits(low, high);
  }
  point->GetCrvParamOn(met_, at_);
}

int VyrReportEdgeCrvSur::Run() {
  done_ = true;
  isIsolated_ = false;
  other_ = VyrCrvParam();
  VyrPieceTree curve(VyrMakeView(met_, &limits_)), surface(VyrMakeView(surface_));
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  const double resolution = surface_->GetTolerance().GetResolution(), at = at_.GetParam();
  VyrFindCommon(curve, surface, tolerance_, resolution, places, stretches);
  for (const VyrGeoStretch& stretch : stretches) {
    // Within a stretch there is neither an isolated point nor another one to offer. With tolerance
    // 0.01 and a stretch from 2 to 5, 5.005 still counts as inside.
    if (at > stretch.start.a[0] - tolerance_ && at < stretch.end.a[0] + tolerance_) return 0;
  }
  // Nearest goes by parameter, not by distance in space: for a point at 3 and places at 1 and 4.5,
  // the choice is 4.5.
  const VyrGeoPlace* nearest = nullptr;
  for (const VyrGeoPlace& place : places) {
    if (!nearest || std::abs(place.a[0] - at) < std::abs(nearest->a[0] - at)) nearest = &place;
  }
  if (!nearest) return 0;
  isIsolated_ = nearest->onA.DistanceTo(met_->EvalPoint(at_)) <= tolerance_;
  if (!isIsolated_) other_ = VyrCrvParam(nearest->a[0], met_->GetParamOwner());
  return 0;
}

bool VyrReportEdgeCrvSur::IsIsolated() {
  if (!done_) Run();
  return isIsolated_;
}

VyrPointOnEdgeCurve* VyrReportEdgeCrvSur::GetOutputPoint() {
  if (!done_) Run();
  // Unset if the point is isolated, lies in a stretch, or no place was found.
  if (other_.IsUnset() || !GetFactory()) return nullptr;
  std::vector<VyrCurve*> curves;
  std::vector<VyrCrvParam> params;
  for (VyrPCurve* const on : {p1_, p2_}) {
    const VyrCrvParam param = on ? edgeCurve_->ConvertParam(other_, on) : VyrCrvParam();
    if (param.IsUnset()) continue;
    curves.push_back(on);
    params.push_back(param);
  }
  // Neither p-curve gave a parameter, so the point is set on met_, where other_ was measured.
  if (curves.empty()) return GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, met_, other_);
  return GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, static_cast<int>(curves.size()), curves.data(),
                                              params.data());
}
