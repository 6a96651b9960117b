/*
 * Finds where a curve and another input come within the tolerance of each other, as single places
 * or as stretches they share. Run pairs the sides of both inputs, and Look settles each pair
 * directly, by the shape of a surface, or by splitting pieces until the finder can take over.
 * Finds grow into entries of known_, which all pairs share, so what one pair has surveyed is not
 * searched again by the next. Input a must be the curve, since the entries are followed along its
 * first parameter.
 */
#include "VyrCommonStretch.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrShapeFeet.h"

namespace {

// Every common place found is surveyed at once: what runs together around it needs no more search.
class CommonSearch {
public:
  CommonSearch(VyrPieceTree& a, VyrPieceTree& b, double tolerance, double resolution, double shortest)
      : a_(a),
        b_(b),
        tolerance_(tolerance),
        resolution_(resolution),
        shortest_(shortest),
        limit_(a.GetView().GetDimension(), b.GetView().GetDimension()) {}

  // Appends to both lists without clearing them. Output waits until all pairs are done, and an
  // entry that counts as a point may still yield several places.
  void Run(std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches) {
    if (VyrAreApart(a_[VyrPieceTree::kWhole], b_[VyrPieceTree::kWhole], tolerance_)) return;
    const std::vector<VyrSearchSide> ofB = VyrGetSearchSides(b_);
    for (const VyrSearchSide& a : VyrGetSearchSides(a_)) {
      for (const VyrSearchSide& b : ofB) Look(a, b);
    }
    for (const VyrCommonStretch& common : known_) {
      if (common.IsPoint()) {
        std::ranges::copy(common.FindPlaces(), std::back_inserter(places));
      } else {
        stretches.push_back(common.GetStretch());
      }
    }
  }

private:
  void Look(const VyrSearchSide& a, const VyrSearchSide& b) {
    if (a.GetDimension() + b.GetDimension() == 0) {
      VyrGeoPlace place;
      place.onA = (*a.tree)[VyrPieceTree::kWhole].middle.point;
      place.onB = (*b.tree)[VyrPieceTree::kWhole].middle.point;
      place.distance = place.onA.DistanceTo(place.onB);
      Take(place, a, b);
      return;
    }
    if (TakeOnLine(a, b)) return;
    VyrVisitPairs(*a.tree, *b.tree, tolerance_, limit_, [&](int i, int j) {
      const VyrPiece &pieceA = (*a.tree)[i], &pieceB = (*b.tree)[j];
      if (!VyrIsReadyForFinder(pieceA) || !VyrIsReadyForFinder(pieceB)) return VyrPairFate::Split;
      // The finder sees one joint range, with a's parameters first and b's after them: for a curve
      // against a surface, index 0 is the curve and 1 and 2 are the surface.
      VyrPairRange whole;
      for (int k = 0; k < a.GetDimension(); ++k)
        whole.low[k] = pieceA.range.low[k], whole.high[k] = pieceA.range.high[k];
      for (int k = 0; k < b.GetDimension(); ++k) {
        whole.low[a.GetDimension() + k] = pieceB.range.low[k];
        whole.high[a.GetDimension() + k] = pieceB.range.high[k];
      }
      // After TakeAlong has added an entry the range is tested again, because the new entry may
      // end inside it. Only when it is covered entirely can the search skip it.
      const auto isKnown = [&](const VyrPairRange& range, bool alsoPoints) {
        return IsKnown(range, a, b) || (TakeAlong(range, a, b, alsoPoints) && IsKnown(range, a, b));
      };
      // For the whole pair only real stretches are added here; entries that are mere points wait
      // until the finder asks about its smaller ranges.
      if (isKnown(whole, false)) return VyrPairFate::Drop;
      VyrPlaceFinder finder(a.tree->GetView(), b.tree->GetView());
      VyrPlaceFinder::Wishes wishes;
      wishes.limit = &limit_;
      wishes.bound = &tolerance_;
      wishes.tryParallel = true;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Take(found.place, a, b); };
      wishes.tried = [&](const VyrGeoPlace& place) { Take(place, a, b); };
      wishes.isKnown = [&](const VyrPairRange& range) { return isKnown(range, true); };
      finder.Find(pieceA, pieceB, wishes);
      return VyrPairFate::Drop;
    });
  }

  // A line that touches a round surface at a flat angle stays beside it for long: there is no end to halving that. What
  // it has in common with the inside of a surface lies around the places that the shape tells.
  bool TakeOnLine(const VyrSearchSide& a, const VyrSearchSide& b) {
    if (a.GetDimension() != 1 || b.GetDimension() != 2) return false;
    const VyrGeoView &line = a.tree->GetView(), &surface = b.tree->GetView();
    const auto* const shape = line.IsStraight() ? dynamic_cast<const VyrShapeFeet*>(&surface) : nullptr;
    if (!shape) return false;
    VyrGeoJet start;
    const VyrGeoRange& range = line.GetRange();
    const double middle = range.Middle(0);
    line.Eval(&middle, 1, start);
    // The ways count in parameter steps from the middle. With a range of 0 to 10, -2 leads to 3,
    // while 7 leads to 12 and is skipped below. An empty list still settles the pair; no list at
    // all sends it back to splitting.
    const auto places = shape->FindOnLine(start.point, start.d[0]);
    if (!places) return false;
    for (const double way : *places) {
      VyrGeoPlace place;
      place.a[0] = middle + way;
      if (!(place.a[0] >= range.low[0] && place.a[0] <= range.high[0])) continue;
      place.onA = line.EvalPoint(place.a);
      std::vector<VyrFootInRange> feet;
      VyrFindFeetInRange(surface, place.onA, feet);
      for (const VyrFootInRange& foot : feet) {
        std::copy(foot.at, foot.at + 2, place.b);
        place.onB = surface.EvalPoint(place.b);
        place.distance = place.onA.DistanceTo(place.onB);
        Take(place, a, b);
      }
    }
    return true;
  }

  // A curve that leaves the other input by hardly anything has no sharp place that the finder could settle on. True
  // when the curve's part of the range was found to run along it.
  bool TakeAlong(const VyrPairRange& range, const VyrSearchSide& a, const VyrSearchSide& b, bool alsoPoints) {
    if (a.GetDimension() != 1 || b.GetDimension() == 0) return false;
    const VyrGeoView &onA = a.tree->GetView(), &onB = b.tree->GetView();
    VyrGeoPlace place;
    VyrMathPoint last;
    // The middle comes last so that it is left in place as the seed.
    for (const double at : {range.low[0], range.high[0], 0.5 * (range.low[0] + range.high[0])}) {
      place.a[0] = at;
      for (int k = 0; k < onB.GetDimension(); ++k) place.b[k] = 0.5 * (range.low[k + 1] + range.high[k + 1]);
      place.onA = onA.EvalPoint(place.a);
      // With the ends less than ten tolerances apart, being near at three points says little about
      // running along. At a tolerance of 0.01 that means under 0.1.
      if (at == range.high[0] && place.onA.DistanceTo(last) < 10 * tolerance_) return false;
      last = place.onA;
      place.distance = VyrFindNear(onB, place.onA, place.b);
      if (place.distance > tolerance_) return false;
    }
    place.onB = onB.EvalPoint(place.b);
    // From here on the parameters are those of the whole inputs, as the entries of known_ need
    // them.
    a.Lift(place.a);
    b.Lift(place.b);
    if (IsCovered(place)) return false;
    VyrCommonStretch common(a_.GetView(), b_.GetView(), place, tolerance_, resolution_, shortest_);
    if (!common.IsPoint()) {
      known_.push_back(std::move(common));
      return true;
    }
    if (!alsoPoints) return false;
    place = common.FindClosest();
    VyrGeoPlace sharp = place;
    // The sharper place counts only if it is no farther apart and still lies in the same entry;
    // refining may have led to another one.
    if (VyrPlaceFinder(a_.GetView(), b_.GetView()).Refine(sharp) && sharp.distance <= place.distance &&
        common.Covers(sharp.a[0], sharp.a[0], sharp.b, sharp.b)) {
      place = sharp;
    }
    // Built anew from the best place, because a clean crossing is recognised only from a seed
    // within a thousandth of the tolerance.
    known_.emplace_back(a_.GetView(), b_.GetView(), place, tolerance_, resolution_, shortest_);
    return true;
  }

  bool IsKnown(const VyrPairRange& range, const VyrSearchSide& a, const VyrSearchSide& b) const {
    double lowA[2] = {range.low[0], 0}, highA[2] = {range.high[0], 0}, lowB[2], highB[2];
    const int from = a.GetDimension();
    for (int k = 0; k < 2; ++k) {
      lowB[k] = range.low[std::min(from + k, 3)];
      highB[k] = range.high[std::min(from + k, 3)];
    }
    a.Lift(lowA), a.Lift(highA), b.Lift(lowB), b.Lift(highB);
    // One entry must cover the range alone; two that cover it between them do not count.
    return std::any_of(known_.begin(), known_.end(),
                       [&](const VyrCommonStretch& common) { return common.Covers(lowA[0], highA[0], lowB, highB); });
  }

  bool IsCovered(const VyrGeoPlace& place) const {
    return std::any_of(known_.begin(), known_.end(), [&](const VyrCommonStretch& common) {
      return common.Covers(place.a[0], place.a[0], place.b, place.b);
    });
  }

  // The place is a copy because Lift rewrites its parameters: TakeOnLine passes the same place
  // again for the next foot, and a[0] would be lifted twice.
  void Take(VyrGeoPlace place, const VyrSearchSide& a, const VyrSearchSide& b) {
    if (place.distance > tolerance_) return;
    a.Lift(place.a);
    b.Lift(place.b);
    if (IsCovered(place)) return;
    known_.emplace_back(a_.GetView(), b_.GetView(), place, tolerance_, resolution_, shortest_);
  }

  VyrPieceTree &a_, &b_;
  const double tolerance_, resolution_, shortest_;
  std::vector<VyrCommonStretch> known_;
  VyrSearchLimit limit_;
};

}  // namespace

void VyrFindCommon(VyrPieceTree& a, VyrPieceTree& b, double tolerance, double resolution,
                   std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches, double shortest) {
  // A negative shortest selects the default: a resolution of 0.001 gives 0.01. Zero is passed on
  // as it is.
  CommonSearch(a, b, tolerance, resolution, shortest < 0 ? 10 * resolution : shortest).Run(places, stretches);
}
