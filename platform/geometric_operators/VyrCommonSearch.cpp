/*
 * Finds where two geometries come within a tolerance of each other, and sorts the finds into
 * single places and stretches where both run together. Run pairs the sides of one with those of
 * the other, Look splits pairs of pieces until the finder can take them, and Take turns a find
 * into an entry of known_. That list serves all pairs of sides, so what one pair has found spares
 * later ones the search. Results are handed out after the last pair.
 */
#include "VyrCommonStretch.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"

namespace {

// Every common place found is surveyed at once: what runs together around it needs no more search.
class CommonSearch {
public:
  CommonSearch(VyrPieceTree& a, VyrPieceTree& b, double tolerance, double resolution, double shortest)
      : a_(a), b_(b), tolerance_(tolerance), resolution_(resolution), shortest_(shortest) {}

  void Run(std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches) {
    for (const VyrSearchSide& a : VyrGetSearchSides(a_)) {
      for (const VyrSearchSide& b : VyrGetSearchSides(b_)) Look(a, b);
    }
    for (const VyrCommonStretch& common : known_) {
      if (common.IsPoint()) {
        places.push_back(common.GetClosest());
      } else {
        stretches.push_back(common.GetStretch());
      }
    }
  }

private:
  void Look(const VyrSearchSide& a, const VyrSearchSide& b) {
    // Two points have no range to split, so their distance is measured directly.
    if (a.GetDimension() + b.GetDimension() == 0) {
      VyrGeoPlace place;
      place.onA = (*a.tree)[VyrPieceTree::kWhole].middle.point;
      place.onB = (*b.tree)[VyrPieceTree::kWhole].middle.point;
      place.distance = place.onA.DistanceTo(place.onB);
      Take(place, a, b);
      return;
    }
    VyrVisitPairs(*a.tree, *b.tree, tolerance_, [&](int i, int j) {
      const VyrPiece &pieceA = (*a.tree)[i], &pieceB = (*b.tree)[j];
      if (!VyrIsReadyForFinder(pieceA) || !VyrIsReadyForFinder(pieceB)) return VyrPairFate::Split;
      // The parameters of a come first, then those of b: for a curve against a surface, index 0 is
      // the curve's, 1 and 2 are the surface's.
      VyrPairRange whole;
      for (int k = 0; k < a.GetDimension(); ++k)
        whole.low[k] = pieceA.range.low[k], whole.high[k] = pieceA.range.high[k];
      for (int k = 0; k < b.GetDimension(); ++k) {
        whole.low[a.GetDimension() + k] = pieceB.range.low[k];
        whole.high[a.GetDimension() + k] = pieceB.range.high[k];
      }
      if (IsKnown(whole, a, b)) return VyrPairFate::Drop;
      TakeParallel(pieceA, pieceB, a, b);
      // TakeParallel may just have added a stretch that covers this pair, which makes the finder
      // needless.
      if (IsKnown(whole, a, b)) return VyrPairFate::Drop;
      VyrPlaceFinder finder(a.tree->GetView(), b.tree->GetView());
      VyrPlaceFinder::Wishes wishes;
      wishes.bound = &tolerance_;
      wishes.tryParallel = true;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Take(found.place, a, b); };
      // Places that were merely tried are offered too; Take drops those beyond the tolerance or
      // already covered.
      wishes.tried = [&](const VyrGeoPlace& place) { Take(place, a, b); };
      wishes.isKnown = [&](const VyrPairRange& range) { return IsKnown(range, a, b); };
      finder.Find(pieceA, pieceB, wishes);
      return VyrPairFate::Drop;
    });
  }

  // Curves that part by hardly anything have no sharp place that the finder could settle on.
  void TakeParallel(const VyrPiece& pieceA, const VyrPiece& pieceB, const VyrSearchSide& a, const VyrSearchSide& b) {
    if (a.GetDimension() != 1 || b.GetDimension() != 1) return;
    const VyrGeoView &onA = a.tree->GetView(), &onB = b.tree->GetView();
    // Length of the piece, estimated from the speed at its middle: with a tolerance of 0.01,
    // pieces shorter than 0.1 are left to the finder.
    if (pieceA.range.Size(0) * pieceA.middle.d[0].Norm() < 10 * tolerance_) return;
    VyrGeoPlace place;
    // The middle comes last because place keeps its values after the loop and becomes the seed of
    // the stretch. One sample beyond the tolerance ends the attempt.
    for (const double at : {pieceA.range.low[0], pieceA.range.high[0], pieceA.range.Middle(0)}) {
      place.a[0] = at;
      place.b[0] = pieceB.range.Middle(0);
      place.onA = onA.EvalPoint(place.a);
      place.distance = VyrFindNear(onB, place.onA, place.b);
      if (place.distance > tolerance_) return;
    }
    place.onB = onB.EvalPoint(place.b);
    a.Lift(place.a);
    b.Lift(place.b);
    if (IsCovered(place)) return;
    VyrCommonStretch common(a_.GetView(), b_.GetView(), place, tolerance_, resolution_, shortest_);
    // A mere point is not kept here; the finder still gets the pair and can settle on it.
    if (!common.IsPoint()) known_.push_back(std::move(common));
  }

  bool IsKnown(const VyrPairRange& range, const VyrSearchSide& a, const VyrSearchSide& b) const {
    double lowA[2] = {range.low[0], 0}, highA[2] = {range.high[0], 0}, lowB[2], highB[2];
    const int from = a.GetDimension();
    for (int k = 0; k < 2; ++k) {
      lowB[k] = range.low[std::min(from + k, 3)];
      highB[k] = range.high[std::min(from + k, 3)];
    }
    // Sides count in their own parameters, while known_ is kept in those of the whole geometries,
    // so ranges are lifted before they are compared.
    a.Lift(lowA), a.Lift(highA), b.Lift(lowB), b.Lift(highB);
    return std::any_of(known_.begin(), known_.end(),
                       [&](const VyrCommonStretch& common) { return common.Covers(lowA[0], highA[0], lowB, highB); });
  }

  bool IsCovered(const VyrGeoPlace& place) const {
    return std::any_of(known_.begin(), known_.end(), [&](const VyrCommonStretch& common) {
      return common.Covers(place.a[0], place.a[0], place.b, place.b);
    });
  }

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
};

}  // namespace

void VyrFindCommon(VyrPieceTree& a, VyrPieceTree& b, double tolerance, double resolution,
                   std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches, double shortest) {
  // A negative shortest length stands for ten resolutions: 0.01 for a resolution of 0.001.
  CommonSearch(a, b, tolerance, resolution, shortest < 0 ? 10 * resolution : shortest).Run(places, stretches);
}
