#include "VyrGeoSearch.h"

#include <queue>

#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrShapeFeet.h"
#include "VyrTolerance.h"

void VyrSearchLimit::Refuse() {
  throw VyrGeoObIntError("GeoOpEndlessSolutions_ERR_101");
}

namespace {

// ---- The nearest place

class NearestSearch {
public:
  NearestSearch(VyrPieceTree& a, VyrPieceTree& b, double maxDistance)
      : a_(VyrGetSearchSides(a)), b_(VyrGetSearchSides(b)), maxDistance_(maxDistance), bound_(maxDistance) {}

  bool Run(VyrGeoPlace& place) {
    for (int i = 0; i < static_cast<int>(a_.size()); ++i) {
      for (int j = 0; j < static_cast<int>(b_.size()); ++j) Push({0, i, j, VyrPieceTree::kWhole, VyrPieceTree::kWhole});
    }
    while (!open_.empty()) {
      const Pair pair = open_.top();
      open_.pop();
      if (IsBeaten(pair.lower)) break;
      Look(pair);
    }
    place = best_;
    return found_;
  }

private:
  struct Pair {
    double lower;
    int sideA, sideB, i, j;
    // Nearest first; the other numbers only settle the order.
    bool operator<(const Pair& o) const {
      return std::tie(lower, sideA, sideB, i, j) > std::tie(o.lower, o.sideA, o.sideB, o.i, o.j);
    }
  };

  bool IsBeaten(double lower) const { return lower > bound_; }

  void Push(Pair pair) {
    const VyrPiece &a = (*a_[pair.sideA].tree)[pair.i], &b = (*b_[pair.sideB].tree)[pair.j];
    pair.lower = VyrLowerDistance(a, b);
    if (IsBeaten(pair.lower)) return;
    // The middle of the pair is a place of the inputs, so nothing farther apart can be the nearest.
    if (a.smooth && b.smooth) {
      const double sample = a.middle.point.DistanceTo(b.middle.point);
      const double bound = sample + VyrGetDefaultTolerance().GetLengthTolerance();
      if (bound < bound_) bound_ = bound, sample_ = pair;
    }
    open_.push(pair);
  }

  // Places that are nearer than the best one by less than this are not looked for any more: nothing to speak of. Only
  // where inputs run side by side, so that endless places compete, does it grow with the work: the answer is then the
  // nearest of all places looked at, or none when they all keep the greatest distance wanted.
  void LowerBound() {
    const double steps = looked_ / 200 + (found_ ? 1 : 0), resolution = VyrGetDefaultTolerance().GetResolution();
    bound_ = std::min(bound_, (found_ ? best_.distance : maxDistance_) - 1e-4 * steps * steps * resolution);
  }
  // True every now and then.
  bool CountLook() {
    if (++looked_ % 64 != 0) return false;
    if (!found_ && sample_.i >= 0) {
      KeepNear(a_[sample_.sideA], (*a_[sample_.sideA].tree)[sample_.i].range, b_[sample_.sideB],
               (*b_[sample_.sideB].tree)[sample_.j].range);
    }
    LowerBound();
    return true;
  }

  // Where surfaces touch along a line the finder may settle nowhere: what lies opposite a middle is a place as well.
  void KeepNear(const VyrSearchSide& sideA, const VyrGeoRange& rangeA, const VyrSearchSide& sideB,
                const VyrGeoRange& rangeB) {
    const VyrGeoView &a = sideA.tree->GetView(), &b = sideB.tree->GetView();
    VyrGeoPlace place;
    for (int k = 0; k < a.GetDimension(); ++k) place.a[k] = rangeA.Middle(k);
    for (int k = 0; k < b.GetDimension(); ++k) place.b[k] = rangeB.Middle(k);
    VyrFindNear(b, a.EvalPoint(place.a), place.b);
    place.onB = b.EvalPoint(place.b);
    place.distance = VyrFindNear(a, place.onB, place.a);
    place.onA = a.EvalPoint(place.a);
    Keep(place, sideA, sideB);
  }

  void Keep(const VyrGeoPlace& place, const VyrSearchSide& sideA, const VyrSearchSide& sideB) {
    if (place.distance > bound_ || (found_ && place.distance >= best_.distance)) return;
    found_ = true;
    best_ = place;
    sideA.Lift(best_.a);
    sideB.Lift(best_.b);
    LowerBound();
  }

  // What the shape itself tells about a point. False when it has no closed form.
  bool KeepFeetOfShape(const VyrSearchSide& sideA, const VyrSearchSide& sideB) {
    const VyrGeoView& view = sideB.tree->GetView();
    VyrGeoPlace place;
    place.onA = sideA.tree->GetView().EvalPoint(nullptr);
    std::vector<VyrFootInRange> feet;
    if (!VyrFindFeetInRange(view, place.onA, feet)) return false;
    for (const VyrFootInRange& foot : feet) {
      std::copy(foot.at, foot.at + 2, place.b);
      place.onB = view.EvalPoint(place.b);
      place.distance = place.onA.DistanceTo(place.onB);
      Keep(place, sideA, sideB);
    }
    return true;
  }

  void Look(const Pair& pair) {
    CountLook();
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
    if (treeA.GetView().GetDimension() == 0 && KeepFeetOfShape(sideA, sideB)) return;
    if (VyrIsReadyForFinder(a) && VyrIsReadyForFinder(b)) {
      VyrPlaceFinder finder(treeA.GetView(), treeB.GetView());
      VyrPlaceFinder::Wishes wishes;
      wishes.bound = &bound_;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Keep(found.place, sideA, sideB); };
      wishes.tried = [&](const VyrGeoPlace& place) { Keep(place, sideA, sideB); };
      wishes.isKnown = [&](const VyrPairRange& range) {
        if (CountLook()) {
          VyrGeoRange ranges[2];
          for (int k = 0; k < dimensions; ++k) {
            const int onA = treeA.GetView().GetDimension(), side = k < onA ? 0 : 1, direction = k - side * onA;
            ranges[side].low[direction] = range.low[k], ranges[side].high[direction] = range.high[k];
          }
          KeepNear(sideA, ranges[0], sideB, ranges[1]);
        }
        VyrGeoPlace place;
        if (!VyrSettlesAtPole(sideA, sideB, range, true, VyrGetDefaultTolerance().GetSmallLength(), place))
          return false;
        if (place.distance >= 0 && finder.Refine(place)) Keep(place, sideA, sideB);
        return true;
      };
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
  const double maxDistance_;
  double bound_;
  Pair sample_{0, 0, 0, -1, -1};  // whose middles are nearest
  VyrGeoPlace best_;
  bool found_ = false;
  int looked_ = 0;
};

}  // namespace

int VyrSplitPair(VyrPieceTree& a, int i, VyrPieceTree& b, int j) {
  const auto measure = [](const VyrPieceTree& tree, const VyrPiece& piece) {
    if (tree.GetView().GetDimension() == 0) return -1.0;
    if (!piece.smooth) return 1e30 + piece.box.GetSize().Norm();
    // A piece that is flat already is only halved to follow the other one.
    return piece.box.GetSize().Norm() * (VyrIsReadyForFinder(piece) ? 1 : 1e3);
  };
  const bool first = measure(a, a[i]) >= measure(b, b[j]);
  if (first ? a.Split(i) : b.Split(j)) return first ? 1 : 2;
  if (first ? b.Split(j) : a.Split(i)) return first ? 2 : 1;
  return 0;
}

bool VyrFindCorner(const VyrGeoView& view, int direction, double from, double to, double& corner) {
  const std::vector<double>& corners = view.GetCorners(direction);
  const double period = view.IsWholeTurn(direction) ? view.GetPeriod(direction) : 0, sense = to < from ? -1 : 1;
  const double turn = period > 0 ? period * std::floor((from - view.GetRange().low[direction]) / period) : 0;
  for (const double shift : {turn, turn + sense * period}) {
    const auto behind = sense > 0 ? std::lower_bound(corners.begin(), corners.end(), from - shift)
                                  : std::upper_bound(corners.begin(), corners.end(), from - shift);
    if (behind == (sense > 0 ? corners.end() : corners.begin())) continue;
    corner = (sense > 0 ? *behind : *(behind - 1)) + shift;
    if ((to - corner) * sense >= 0) return true;
  }
  return false;
}

namespace {

// The walk of a place on one input to the point nearest to it.
class NearWalk {
public:
  NearWalk(const VyrGeoView& view, const VyrMathPoint& point, double* at)
      : view_(view), n_(view.GetDimension()), point_(point), at_(at) {
    view_.Eval(at_, 2, jet_);
    gap_ = jet_.point - point_;
  }

  void Run() {
    constexpr int kMostTurns = 60;
    LeaveCorner();
    for (int turn = 0; turn < kMostTurns; ++turn) {
      Hold();
      if (!Move() && !LeavePole() && !LeaveCorner()) return;
    }
  }
  double GetDistance() const { return gap_.Norm(); }
  // How far the point lies outside, seen from the border that holds the place.
  double GetOutside() const {
    double outside = 0;
    for (int k = 0; k < n_; ++k) {
      if (held_[k]) outside = std::max(outside, std::abs(gap_ * jet_.d[k]) / (jet_.d[k].Norm() + 1e-300));
    }
    return outside;
  }

private:
  // A parameter at its limit that would leave it is held.
  void Hold() {
    const VyrGeoRange& range = view_.GetRange();
    for (int k = 0; k < n_; ++k) {
      const double rise = gap_ * jet_.d[k];
      held_[k] =
          !view_.IsWholeTurn(k) && ((at_[k] <= range.low[k] && rise > 0) || (at_[k] >= range.high[k] && rise < 0));
    }
  }

  // Newton with the full second derivatives where they lead downhill, else without those of the input.
  void GetStep(double (&step)[2]) const {
    step[0] = step[1] = 0;
    if (held_[0] && held_[1]) return;
    for (bool full : {true, false}) {
      double slope[2] = {}, second[3] = {};
      for (int k = 0; k < n_; ++k) {
        slope[k] = gap_ * jet_.d[k];
        second[2 * k] = jet_.d[k].SquareNorm() + (full ? gap_ * jet_.dd[2 * k] : 0.0);
      }
      if (held_[0] || held_[1]) {
        const int k = held_[0] ? 1 : 0;
        if (n_ == 2 && IsAtPole(k)) return;
        if (second[2 * k] <= (full ? 1e-6 * jet_.d[k].SquareNorm() : 0.0)) continue;
        step[k] = -slope[k] / second[2 * k];
        return;
      }
      second[1] = jet_.d[0] * jet_.d[1] + (full ? gap_ * jet_.dd[1] : 0.0);
      const double determinant = second[0] * second[2] - second[1] * second[1];
      if (IsAtPole(0) || IsAtPole(1)) break;
      if (second[0] <= 0 || determinant <= 1e-12 * second[0] * second[2]) continue;
      step[0] = (second[1] * slope[1] - second[2] * slope[0]) / determinant;
      step[1] = (second[1] * slope[0] - second[0] * slope[1]) / determinant;
      return;
    }
    // Close to a pole only one direction has an extent.
    const int k = jet_.d[0].SquareNorm() > jet_.d[1].SquareNorm() ? 0 : 1;
    if (jet_.d[k].SquareNorm() > 0) step[k] = -(gap_ * jet_.d[k]) / jet_.d[k].SquareNorm();
  }

  // The parameter runs round the place without leaving it.
  bool IsAtPole(int round) const { return jet_.d[round].Norm() <= 1e-9 * jet_.d[1 - round].Norm(); }

  // Shorter steps until the distance falls. False when it never does: rounding hides the rest of the way.
  bool Move() {
    double step[2];
    GetStep(step);
    const VyrGeoRange& range = view_.GetRange();
    for (double part = 1; part > 1e-4; part /= 4) {
      double next[2] = {at_[0], 0}, length = 0, size = 1;
      for (int k = 0; k < n_; ++k) {
        next[k] = at_[k] + part * step[k];
        if (view_.IsWholeTurn(k)) {
          const double most = 0.25 * view_.GetPeriod(k);
          next[k] = std::clamp(next[k], at_[k] - most, at_[k] + most);
        } else {
          next[k] = std::clamp(next[k], range.low[k], range.high[k]);
        }
        length = std::max(length, std::abs(next[k] - at_[k]));
        size = std::max(size, std::abs(next[k]));
      }
      if (length <= 1e-15 * size) return false;
      if (GoTo(next)) return true;
    }
    return false;
  }

  bool GoTo(const double* next) {
    VyrGeoJet jet;
    view_.Eval(next, 2, jet);
    const VyrMathVector gap = jet.point - point_;
    if (gap.SquareNorm() > gap_.SquareNorm()) return false;
    std::copy(next, next + n_, at_);
    jet_ = jet;
    gap_ = gap;
    return true;
  }

  // Where a curve stands still its slope does not tell that it leads nearer to the point.
  bool LeaveStandstill() {
    const double fall = -(gap_ * jet_.dd[0]);
    if (fall <= 0 || jet_.d[0].SquareNorm() > 1e-4 * fall) return false;
    left_ = true;
    const double start = at_[0], step = std::sqrt(gap_.Norm() / jet_.dd[0].Norm());
    for (const double part : {1.0, -1.0, 0.1, -0.1}) {
      const double next = std::clamp(start + part * step, view_.GetRange().low[0], view_.GetRange().high[0]);
      if (next != start && GoTo(&next)) return true;
    }
    return false;
  }

  // At a pole the place has no way along the border: look out for the side on which the point lies.
  bool LeavePole() {
    if (left_) return false;
    if (n_ < 2) return LeaveStandstill();
    for (int k = 0; k < 2; ++k) {
      const int round = 1 - k;
      if (!held_[k] || !IsAtPole(round)) continue;
      const VyrGeoRange& range = view_.GetRange();
      const double inwards = at_[k] <= range.low[k] ? 1 : -1;
      const double side = FindSideAtPole(k, inwards);
      double next[2] = {at_[0], at_[1]};
      next[round] = side;
      VyrGeoJet jet;
      view_.Eval(next, 1, jet);
      const double fall = -inwards * (gap_ * jet.d[k]);
      if (fall <= 0) return false;
      left_ = true;
      // The point may stand over a place close to the pole.
      const double way = std::min(fall / jet.d[k].SquareNorm(), 0.1 * range.Size(k));
      for (double part = 1; part > 1e-4; part /= 4) {
        next[k] = at_[k] + inwards * part * way;
        if (GoTo(next)) return true;
      }
      return false;
    }
    return false;
  }

  // The parameter round the pole of direction k at which the way inwards falls most.
  double FindSideAtPole(int k, double inwards) const {
    constexpr int kSides = 16, kHalvings = 24;
    const int round = 1 - k;
    const double low = view_.GetRange().low[round], high = view_.GetRange().high[round];
    const auto getRise = [&](double side) {
      double tried[2] = {at_[0], at_[1]};
      tried[round] = side;
      VyrGeoJet jet;
      view_.Eval(tried, 1, jet);
      return inwards * (gap_ * jet.d[k]);
    };
    double best = low, least = VyrMathInfinite;
    for (int i = 0; i <= kSides; ++i) {
      const double side = std::lerp(low, high, double(i) / kSides), rise = getRise(side);
      if (rise < least) least = rise, best = side;
    }
    double step = (high - low) / kSides;
    for (int i = 0; i < kHalvings; ++i) {
      step /= 2;
      for (const double side : {std::max(best - step, low), std::min(best + step, high)}) {
        const double rise = getRise(side);
        if (rise < least) least = rise, best = side;
      }
    }
    return best;
  }

  // On a corner the derivatives are those of one side. The way on is the steeper one of the two.
  bool LeaveCorner() {
    constexpr double kBeside = 1e-9, kSquare = 1e-6;
    if (gap_.Norm() < 1e-2 * VyrGetDefaultTolerance().GetSmallLength()) return false;
    for (int k = 0; k < n_; ++k) {
      const double room = kBeside * view_.GetRange().Size(k);
      double corner = 0, steepest = kSquare * gap_.Norm(), best[2] = {at_[0], at_[n_ - 1]};
      if (!VyrFindCorner(view_, k, at_[k] - room, at_[k] + room, corner)) continue;
      for (const int side : {-1, 1}) {
        double next[2] = {at_[0], at_[n_ - 1]};
        next[k] = corner + 2 * side * room;
        VyrGeoJet jet;
        view_.Eval(next, 1, jet);
        const double fall = -side * ((jet.point - point_) * jet.d[k]) / (jet.d[k].Norm() + 1e-300);
        if (fall > steepest) steepest = fall, std::copy(next, next + n_, best);
      }
      if (best[k] != at_[k] && GoTo(best)) return true;
    }
    return false;
  }

  const VyrGeoView& view_;
  const int n_;
  const VyrMathPoint point_;
  double* at_;
  VyrGeoJet jet_;
  VyrMathVector gap_;
  bool held_[2] = {false, true};
  bool left_ = false;
};

}  // namespace

double VyrFindNear(const VyrGeoView& view, const VyrMathPoint& point, double* at, bool* beyond) {
  NearWalk walk(view, point, at);
  if (view.GetDimension() > 0) walk.Run();
  if (beyond) *beyond = walk.GetOutside() > 1e-2 * VyrGetDefaultTolerance().GetSmallLength();
  return walk.GetDistance();
}

bool VyrFindNearest(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrGeoPlace& place) {
  return NearestSearch(a, b, maxDistance).Run(place);
}
