/*
 * Counts the places where a p-curve meets itself between two limits. The search halves the curve
 * again and again and intersects the two halves at each level, so a crossing shows up at the level
 * where its two parameters are first parted. The operator runs the search on demand and keeps the
 * count.
 */
#include "VyrAutoIntersectionPCrv.h"

#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSearchSides.h"
#include "VyrTolerance.h"

namespace {

// Splits the curve until no part can meet itself, and intersects the two halves of each part with each other.
class SelfSearch {
public:
  SelfSearch(VyrCurve* curve, double low, double high)
      : curve_(curve), low_(low), high_(high), resolution_(curve->GetTolerance().GetResolution()) {}

  int Run() {
    Look(low_, high_);
    return static_cast<int>(places_.size());
  }

private:
  void Look(double low, double high) {
    VyrGeoRange range;
    range.low[0] = low;
    range.high[0] = high;
    const auto whole = VyrMakeView(curve_, range);
    // A curve that turns by less than a right angle to either side does not come back.
    const VyrPieceTree tree(whole);
    const VyrPiece& piece = tree[VyrPieceTree::kWhole];
    if (piece.smooth && piece.turn < VyrPIBY2) return;
    // Ends the descent at a corner, where a part never becomes smooth however short it is.
    if (high - low <= curve_->GetTolerance().GetParametricTolerance()) return;

    double middle = 0.5 * (low + high);
    const std::vector<double>& breaks = whole->GetBreaks(0);
    // Splitting at a break brings corners to the ends of parts, where they no longer hinder the
    // turn test. Of breaks at 1, 2 and 5 the one at 2 is taken.
    if (!breaks.empty()) middle = breaks[breaks.size() / 2];
    VyrGeoRange first = range, second = range;
    first.high[0] = second.low[0] = middle;
    const auto a = VyrMakeView(curve_, first), b = VyrMakeView(curve_, second);
    VyrPieceTree treeA(a), treeB(b);
    std::vector<VyrGeoPlace> places;
    std::vector<VyrGeoStretch> stretches;
    VyrFindCommon(treeA, treeB, resolution_, resolution_, places, stretches);
    // A stretch that the halves have in common counts as one place.
    for (const VyrGeoStretch& stretch : stretches) places.push_back(stretch.closest);
    for (const VyrGeoPlace& place : places) {
      if (!IsOneEnd(place, middle) && !IsClosingPoint(place)) {
        VyrAddPlace(*whole, *whole, place, resolution_, places_);
      }
    }
    Look(low, middle);
    Look(middle, high);
  }

  // The halves always meet where the part was split.
  bool IsOneEnd(const VyrGeoPlace& place, double middle) const {
    const VyrMathPoint split = curve_->EvalPoint({middle, curve_});
    // The place halfway tells a loop from the split itself: a loop that leaves the split at 5 and
    // is back at 9 is away from it at 7, and so it counts.
    const VyrMathPoint between = curve_->EvalPoint({0.5 * (place.a[0] + place.b[0]), curve_});
    return place.onA.DistanceTo(split) <= 2 * resolution_ && between.DistanceTo(split) <= 2 * resolution_;
  }
  bool IsClosingPoint(const VyrGeoPlace& place) const {
    // Where a closed curve ends at its start it doesn't cross itself. For limits 0 and 10,
    // parameters 0.2 and 9.9 leave out 0.3 in all, less than 1, and are dropped; 0 and 5 leave out
    // 5 and stay.
    return place.onA.DistanceTo(curve_->EvalPoint({low_, curve_})) <= 2 * resolution_ &&
           place.onA.DistanceTo(curve_->EvalPoint({high_, curve_})) <= 2 * resolution_ &&
           place.a[0] - low_ + high_ - place.b[0] < 0.1 * (high_ - low_);
  }

  VyrCurve* const curve_;
  const double low_, high_, resolution_;
  std::vector<VyrGeoPlace> places_;
};

}  // namespace

VyrAutoIntersectionPCrv::VyrAutoIntersectionPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrPCurve* curve, const VyrCrvLimits& limits)
    : VyrGeoOperator(factory, configuration), curve_(curve), limits_(limits) {}

int VyrAutoIntersectionPCrv::Run() {
  count_ = SelfSearch(curve_, curve_->ReadParam(limits_.GetLow()), curve_->ReadParam(limits_.GetHigh())).Run();
  return 0;
}

int VyrAutoIntersectionPCrv::GetNumberOfSelfIntersection() {
  // A negative count means that no run has taken place yet.
  if (count_ < 0) Run();
  return count_;
}

VyrAutoIntersectionPCrv* VyrCreateAutoIntersectionPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrPCurve* curve, const VyrCrvLimits& limits) {
  if (VyrIsMissing({curve})) return nullptr;
  return new VyrAutoIntersectionPCrv(factory, configuration, curve, limits);
}
