/*
 * A best-first search over pairs of pieces from two inputs, and a Newton descent from a point to
 * one input. The search keeps pairs in a queue ordered by a lower bound of their distance, and
 * looks at a pair by halving it or by handing it to the place finder. Sampled and found distances
 * lower one shared bound, which discards further pairs both before they are queued and when they
 * are taken out. The descent stands apart from this and works on a single view.
 */
#include "VyrGeoSearch.h"

#include <queue>

#include "VyrMathConstants.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrTolerance.h"

namespace {

// ---- The nearest place

class NearestSearch {
public:
  NearestSearch(VyrPieceTree& a, VyrPieceTree& b, double maxDistance)
      : a_(VyrGetSearchSides(a)), b_(VyrGetSearchSides(b)), bound_(maxDistance) {}

  bool Run(VyrGeoPlace& place) {
    for (int i = 0; i < static_cast<int>(a_.size()); ++i) {
      for (int j = 0; j < static_cast<int>(b_.size()); ++j) Push({0, i, j, VyrPieceTree::kWhole, VyrPieceTree::kWhole});
    }
    while (!open_.empty()) {
      const Pair pair = open_.top();
      open_.pop();
      // The queue yields the smallest lower bound first, so once this pair is beaten all that
      // still wait are beaten too.
      if (IsBeaten(pair.lower)) break;
      Look(pair);
    }
    // Written even when nothing was found; the caller then gets the default values along with
    // false.
    place = best_;
    return found_;
  }

private:
  struct Pair {
    double lower;
    int sideA, sideB, i, j;
    // Nearest first; the other numbers only settle the order.
    bool operator<(const Pair& o) const {
      // A priority_queue hands out its greatest element, hence the reversed comparison.
      return std::tie(lower, sideA, sideB, i, j) > std::tie(o.lower, o.sideA, o.sideB, o.i, o.j);
    }
  };

  // Places that are nearer by less than this are not looked for any more.
  bool IsBeaten(double lower) const {
    const double same = found_ ? 1e-2 * VyrGetDefaultTolerance().GetLengthTolerance() : 0;
    // Strict against the bound, so that a place exactly at the greatest distance allowed still
    // counts.
    return lower > bound_ || (found_ && lower >= best_.distance - same);
  }

  void Push(Pair pair) {
    const VyrPiece &a = (*a_[pair.sideA].tree)[pair.i], &b = (*b_[pair.sideB].tree)[pair.j];
    pair.lower = VyrLowerDistance(a, b);
    if (IsBeaten(pair.lower)) return;
    // The middle of the pair is a place of the inputs, so nothing farther apart can be the nearest.
    if (a.smooth && b.smooth) {
      const double sample = a.middle.point.DistanceTo(b.middle.point);
      // Widened a little, or rounding could discard the very pair that holds this sample. The
      // bound may thus fall before any place has been kept.
      bound_ = std::min(bound_, sample * (1 + 1e-12) + 1e-12);
    }
    open_.push(pair);
  }

  void Keep(const VyrGeoPlace& place, const VyrSearchSide& sideA, const VyrSearchSide& sideB) {
    // The slack lets in a place that came out slightly farther than the sample that set the bound.
    // Of equally near places the first one stays.
    if (place.distance > bound_ * (1 + 1e-9) + 1e-9 || (found_ && place.distance >= best_.distance)) return;
    found_ = true;
    best_ = place;
    sideA.Lift(best_.a);
    sideB.Lift(best_.b);
    bound_ = std::min(bound_, place.distance);
  }

  void Look(const Pair& pair) {
    const VyrSearchSide &sideA = a_[pair.sideA], &sideB = b_[pair.sideB];
    VyrPieceTree &treeA = *sideA.tree, &treeB = *sideB.tree;
    const VyrPiece &a = treeA[pair.i], &b = treeB[pair.j];
    const int dimensions = treeA.GetView().GetDimension() + treeB.GetView().GetDimension();
    if (dimensions == 0) {
      VyrGeoPlace place;
      place.onA = a.middle.point;
      place.onB = b.middle.point;
      place.distance = place.onA.DistanceTo(place.onB);
      Keep(place, sideA, sideB);
      return;
    }
    if (VyrIsReadyForFinder(a, b)) {
      VyrPlaceFinder finder(treeA.GetView(), treeB.GetView());
      VyrPlaceFinder::Wishes wishes;
      // Passed by address because Keep lowers the bound while the finder is still running.
      wishes.bound = &bound_;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Keep(found.place, sideA, sideB); };
      finder.Find(a, b, wishes);
      return;
    }
    const int halved = VyrSplitPair(treeA, pair.i, treeB, pair.j);
    if (halved == 1) {
      Push({0, pair.sideA, pair.sideB, a.firstHalf, pair.j});
      Push({0, pair.sideA, pair.sideB, a.secondHalf, pair.j});
    } else if (halved == 2) {
      Push({0, pair.sideA, pair.sideB, pair.i, b.firstHalf});
      Push({0, pair.sideA, pair.sideB, pair.i, b.secondHalf});
    }
  }

  std::vector<VyrSearchSide> a_, b_;
  std::priority_queue<Pair> open_;
  double bound_;
  VyrGeoPlace best_;
  bool found_ = false;
};

}  // namespace

// A point is never preferred to a curve or surface, and a piece that is not smooth goes before a
// smooth one. Among smooth pieces a bent one counts a thousandfold: with size 0.01 it measures 10
// and is halved before a flat one of size 5. On a tie the first is tried, and if the chosen piece
// can't be split, the other one is.
int VyrSplitPair(VyrPieceTree& a, int i, VyrPieceTree& b, int j) {
  const auto measure = [](const VyrPieceTree& tree, const VyrPiece& piece) {
    if (tree.GetView().GetDimension() == 0) return -1.0;
    if (!piece.smooth) return 1e30 + piece.box.GetSize().Norm();
    // A piece that is flat already is only halved to follow the other one.
    return piece.box.GetSize().Norm() * (piece.turn > VyrFlatTurn ? 1e3 : 1);
  };
  const bool first = measure(a, a[i]) >= measure(b, b[j]);
  if (first ? a.Split(i) : b.Split(j)) return first ? 1 : 2;
  if (first ? b.Split(j) : a.Split(i)) return first ? 2 : 1;
  return 0;
}

// Minimises half the squared distance, whose gradient is the gap times the first derivatives. `at`
// is both start and result; `jet` and `gap` always belong to its current value.
double VyrFindNear(const VyrGeoView& view, const VyrMathPoint& point, double* at, bool* beyond) {
  constexpr int kMostTurns = 60;
  const VyrGeoRange& range = view.GetRange();
  const int n = view.GetDimension();
  const auto fit = [&](int k, double t) {
    // Directions that make a whole turn are not clamped, so the result may lie outside the range
    // there.
    return view.IsWholeTurn(k) ? t : std::clamp(t, range.low[k], range.high[k]);
  };
  VyrGeoJet jet;
  view.Eval(at, 2, jet);
  VyrMathVector gap = jet.point - point;
  double outwards = 0;
  for (int turn = 0; turn < kMostTurns; ++turn) {
    // A parameter at its limit that would leave it is held.
    bool held[2] = {false, n < 2};
    // The diagonal terms stand at 0 and 2, the mixed one at 1. A curve has its second direction
    // held from the start and so takes the branch for one free parameter.
    double gradient[2] = {}, hessian[3] = {1, 0, 1};
    outwards = 0;
    for (int k = 0; k < n; ++k) {
      gradient[k] = gap * jet.d[k];
      held[k] = !view.IsWholeTurn(k) &&
                ((at[k] <= range.low[k] && gradient[k] > 0) || (at[k] >= range.high[k] && gradient[k] < 0));
      // Dividing by the derivative's length turns the gradient into a length: how far the gap
      // still reaches along the tangent.
      if (held[k]) outwards = std::max(outwards, std::abs(gradient[k]) / (jet.d[k].Norm() + 1e-300));
    }
    double step[2] = {0, 0};
    // First with the second derivatives, then without them if that matrix is not clearly positive,
    // as its step could lead uphill. For one parameter with a squared derivative of 1 and a
    // curvature term of -1.5, the sum -0.5 is refused and the second pass divides by 1.
    for (bool full : {true, false}) {
      for (int k = 0; k < n; ++k) hessian[2 * k] = jet.d[k].SquareNorm() + (full ? gap * jet.dd[2 * k] : 0.0);
      hessian[1] = n == 2 ? jet.d[0] * jet.d[1] + (full ? gap * jet.dd[1] : 0.0) : 0.0;
      const double determinant = hessian[0] * hessian[2] - hessian[1] * hessian[1];
      // The step stays zero, which ends the descent below.
      if (held[0] && held[1]) break;
      if (held[0] || held[1]) {
        const int k = held[0] ? 1 : 0;
        if (hessian[2 * k] <= (full ? 1e-6 * jet.d[k].SquareNorm() : 0)) continue;
        step[k] = -gradient[k] / hessian[2 * k];
        break;
      }
      if (hessian[0] <= 0 || determinant <= 1e-12 * hessian[0] * hessian[2]) continue;
      step[0] = (hessian[1] * gradient[1] - hessian[2] * gradient[0]) / determinant;
      step[1] = (hessian[1] * gradient[0] - hessian[0] * gradient[1]) / determinant;
      break;
    }
    // Shorter steps until the distance falls; when it never does, rounding hides the rest of the way.
    bool moved = false;
    // Tries the full step, then a quarter of it and so on down to 1/4096, seven lengths at most.
    for (double part = 1; part > 1e-4 && !moved; part /= 4) {
      double next[2] = {at[0], at[1]}, length = 0;
      for (int k = 0; k < n; ++k) {
        next[k] = fit(k, at[k] + part * step[k]);
        length = std::max(length, std::abs(next[k] - at[k]));
      }
      if (length <= 1e-15 * (1 + std::abs(at[0]) + (n == 2 ? std::abs(at[1]) : 0))) break;
      VyrGeoJet there;
      view.Eval(next, 2, there);
      const VyrMathVector gapThere = there.point - point;
      // An equal distance is accepted too, so on level ground the vanishing step or the limit on
      // turns ends the loop.
      if (gapThere.SquareNorm() > gap.SquareNorm()) continue;
      moved = true;
      std::copy(next, next + n, at);
      jet = there;
      gap = gapThere;
    }
    if (!moved) break;
  }
  if (beyond) *beyond = outwards > 1e-2 * VyrGetDefaultTolerance().GetLengthTolerance();
  return gap.Norm();
}

bool VyrFindNearest(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrGeoPlace& place) {
  return NearestSearch(a, b, maxDistance).Run(place);
}
