#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrTolerance.h"

namespace {

// Pieces of two surfaces are halved until their normals tell more than this.
constexpr double kSharpTurn = 0.5;

// Next to a pole the surface is flat, though its parameters do not tell.
double GetTurn(VyrPieceTree& tree, int piece) {
  double farthest = 0;
  const VyrGeoRange& range = tree[piece].range;
  return tree[piece].turn > kSharpTurn && tree.FindPole(range.low, range.high, farthest) ? 0 : tree[piece].turn;
}

class FeetSearch {
public:
  FeetSearch(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrFeetKind kind, double resolution)
      : wholeA_(a), wholeB_(b), bound_(maxDistance), kind_(kind), resolution_(resolution) {}

  void Run(std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches) {
    for (const VyrSearchSide& a : VyrGetSearchSides(wholeA_)) {
      for (const VyrSearchSide& b : VyrGetSearchSides(wholeB_)) Look(a, b);
    }
    JoinParts(stretches);
    places = std::move(places_);
  }

private:
  // A part along which the inputs stay at one distance.
  struct Part {
    VyrGeoPlace place;
    VyrPairRange range;
  };

  // Of a large piece the slopes are only known when it was looked through down to its patches: no gain where the bound
  // leaves next to none of them.
  bool MayBeStationary(VyrPieceTree& a, int i, VyrPieceTree& b, int j) const {
    const auto isWorth = [this](const VyrPiece& piece) { return piece.smooth || piece.box.GetSize().Norm() < bound_; };
    return !isWorth(a[i]) || !isWorth(b[j]) || VyrMayBeStationary(a, i, b, j);
  }

  void Look(const VyrSearchSide& a, const VyrSearchSide& b) {
    sideBySide_ = false;
    if (a.GetDimension() + b.GetDimension() == 0) {
      VyrGeoPlace place;
      place.onA = (*a.tree)[VyrPieceTree::kWhole].middle.point;
      place.onB = (*b.tree)[VyrPieceTree::kWhole].middle.point;
      place.distance = place.onA.DistanceTo(place.onB);
      if (place.distance <= bound_) Take({place, true, {}}, a, b);
      return;
    }
    VyrVisitPairs(*a.tree, *b.tree, bound_, [&](int i, int j) {
      if (!MayBeStationary(*a.tree, i, *b.tree, j)) return VyrPairFate::Drop;
      if (a.GetDimension() == 2 && b.GetDimension() == 2) {
        // Where surfaces cross there is no end of places: only those count at which they are parallel. Surfaces side by
        // side are not searched any further: they are as near as anywhere.
        if (!parts_.empty()) return VyrPairFate::Drop;
        if (!VyrMayBeParallel((*a.tree)[i], (*b.tree)[j])) return VyrPairFate::Drop;
        if (GetTurn(*a.tree, i) + GetTurn(*b.tree, j) > kSharpTurn) return VyrPairFate::Split;
      }
      if (!VyrIsReadyForFinder((*a.tree)[i]) || !VyrIsReadyForFinder((*b.tree)[j])) return VyrPairFate::Split;
      VyrPlaceFinder finder(a.tree->GetView(), b.tree->GetView());
      VyrPlaceFinder::Wishes wishes;
      wishes.bound = &bound_;
      wishes.minimaOnly = kind_ != VyrFeetKind::All;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Take(found, a, b); };
      wishes.isKnown = [&](const VyrPairRange& range) {
        if ((a.GetDimension() == 2 && !parts_.empty()) || sideBySide_) return true;
        VyrGeoPlace place;
        if (!VyrSettlesAtPole(a, b, range, resolution_, place)) return false;
        if (place.distance >= 0 && finder.Refine(place) && place.distance <= bound_ &&
            (!wishes.minimaOnly || finder.IsMinimum(place))) {
          Take({place, true, {}}, a, b);
        }
        return true;
      };
      finder.Find((*a.tree)[i], (*b.tree)[j], wishes);
      return VyrPairFate::Drop;
    });
  }

  void Take(VyrPlaceFinder::Found found, const VyrSearchSide& a, const VyrSearchSide& b) {
    a.Lift(found.place.a);
    b.Lift(found.place.b);
    const VyrMathVector between = found.place.onA - found.place.onB;
    if (!IsAnswerOn(a, wholeA_.GetView(), found.place.a, between)) return;
    if (!IsAnswerOn(b, wholeB_.GetView(), found.place.b, -between)) return;
    if (kind_ != VyrFeetKind::All && a.held.empty() && !b.held.empty() && !IsLeastAlong(found.place)) return;
    if (!found.isolated && a.held.empty() && b.held.empty()) {
      parts_.push_back({found.place, found.range});
    } else if (found.isolated || !sideBySide_) {
      // Of a border that runs beside the other input one place is enough.
      sideBySide_ = !found.isolated;
      VyrAddPlace(wholeA_.GetView(), wholeB_.GetView(), found.place, resolution_, places_);
    }
  }

  // A foot right on a border of the second input may be least there and fall off both ways along the first one, when
  // the second one follows.
  bool IsLeastAlong(const VyrGeoPlace& place) const {
    const VyrGeoView& a = wholeA_.GetView();
    if (a.GetDimension() != 1) return true;
    VyrGeoJet jet;
    a.Eval(place.a, 1, jet);
    const double step = 10 * resolution_ / (jet.d[0].Norm() + 1e-300);
    for (double t : {place.a[0] - step, place.a[0] + step}) {
      double b[2] = {place.b[0], place.b[1]};
      if (t < a.GetRange().low[0] || t > a.GetRange().high[0]) continue;
      if (VyrFindNear(wholeB_.GetView(), a.EvalPoint(&t), b) < place.distance - 1e-9 * (1 + place.distance))
        return false;
    }
    return true;
  }

  // A smooth pole has a way out in every direction, and some of them are always square to the gap: all must be. True for
  // other places.
  static bool IsSquareAtPole(const VyrGeoView& view, const double* at, int k, const VyrMathVector& gap) {
    const int round = 1 - k;
    if (!view.IsWholeTurn(round)) return true;
    VyrMathVector ways[4];
    for (int i = 0; i < 4; ++i) {
      double place[2] = {at[0], at[1]};
      place[round] = view.GetRange().low[round] + 0.25 * i * view.GetPeriod(round);
      VyrGeoJet jet;
      view.Eval(place, 1, jet);
      ways[i] = jet.d[k];
      if (ways[i].Normalize() == 0 || jet.d[round].Norm() > 1e-9) return true;
    }
    if ((ways[0] + ways[2]).Norm() > 1e-6) return true;  // an apex
    return std::abs(gap * ways[0]) <= 1e-6 * gap.Norm() && std::abs(gap * ways[1]) <= 1e-6 * gap.Norm();
  }

  // Whether a place on a border answers for the whole input.
  bool IsAnswerOn(const VyrSearchSide& side, const VyrGeoView& view, const double* at, const VyrMathVector& gap) const {
    if (view.GetDimension() == 2 && gap.Norm() > resolution_) {
      if (!IsSquareAtPole(view, at, 0, gap) || !IsSquareAtPole(view, at, 1, gap)) return false;
    }
    for (const VyrSearchSide::Held& held : side.held) {
      const int k = held.direction;
      // At a corner the input is square to a whole fan of ways.
      if (held.side == 0 || (kind_ == VyrFeetKind::Minima && view.GetDimension() == 1)) {
        // Going inwards must not shorten the gap. A corner has two inner sides, seen from a little way off.
        for (int inwards : {-1, 1}) {
          if (inwards == held.side) continue;
          double place[2] = {at[0], at[1]};
          if (held.side == 0) place[k] += inwards * 1e-8 * (1 + std::abs(place[k]));
          VyrGeoJet jet;
          view.Eval(place, 1, jet);
          const double rise = inwards * (gap * jet.d[k]);
          if (rise < -1e-9 * (1 + gap.Norm()) * jet.d[k].Norm()) return false;
        }
        continue;
      }
      if (gap.Norm() <= resolution_) continue;
      VyrGeoJet jet;
      view.Eval(at, 2, jet);
      const double speed = jet.d[k].SquareNorm(), slope = speed + gap * jet.dd[2 * k];
      const double shift = -(gap * jet.d[k]) / (std::abs(slope) > 1e-6 * speed ? slope : speed);
      const double outwards = held.side * shift * std::sqrt(speed);
      if (!(outwards >= -1e-9 * (1 + gap.Norm()) && outwards <= resolution_)) return false;
    }
    return true;
  }

  // Parts that touch make up one stretch, in order of the first curve. A stretch that is no longer than a place is one;
  // of a surface that stays at one distance a single place answers.
  void JoinParts(std::vector<VyrGeoStretch>& stretches) {
    if (parts_.empty()) return;
    const VyrGeoView &a = wholeA_.GetView(), &b = wholeB_.GetView();
    const bool onA = a.GetDimension() == 1;
    if ((onA ? a : b).GetDimension() != 1) {
      const auto nearest = std::min_element(parts_.begin(), parts_.end(), [](const Part& p, const Part& q) {
        return p.place.distance < q.place.distance;
      });
      VyrAddPlace(a, b, nearest->place, resolution_, places_);
      return;
    }
    std::stable_sort(parts_.begin(), parts_.end(),
                     [](const Part& p, const Part& q) { return p.range.low[0] < q.range.low[0]; });
    for (std::size_t first = 0; first < parts_.size();) {
      double low = parts_[first].range.low[0], high = parts_[first].range.high[0];
      std::size_t next = first + 1;
      while (next < parts_.size() && parts_[next].range.low[0] <= high + 1e-9 * (1 + std::abs(high))) {
        high = std::max(high, parts_[next++].range.high[0]);
      }
      AddStretch(low, high, parts_[first].place, parts_[next - 1].place, onA, stretches);
      first = next;
    }
  }

  void AddStretch(double low, double high, VyrGeoPlace start, VyrGeoPlace end, bool onA,
                  std::vector<VyrGeoStretch>& stretches) {
    const VyrGeoView &a = wholeA_.GetView(), &b = wholeB_.GetView();
    const auto move = [&](VyrGeoPlace& place, double t) {
      if (onA) {
        place.a[0] = t;
        place.onA = a.EvalPoint(place.a);
        if (b.GetDimension()) VyrFindNear(b, place.onA, place.b);
      } else {
        place.b[0] = t;
      }
      place.onB = b.EvalPoint(place.b);
      place.distance = place.onA.DistanceTo(place.onB);
    };
    const VyrGeoPlace inside = start;
    move(start, low);
    move(end, high);
    const double length = onA ? start.onA.DistanceTo(end.onA) + start.onA.DistanceTo(inside.onA)
                              : start.onB.DistanceTo(end.onB) + start.onB.DistanceTo(inside.onB);
    if (length <= 10 * resolution_) {
      VyrAddPlace(a, b, inside, resolution_, places_);
    } else {
      stretches.push_back({start, end, inside, std::max(start.distance, end.distance)});
    }
  }

  VyrPieceTree &wholeA_, &wholeB_;
  const double bound_;
  const VyrFeetKind kind_;
  const double resolution_;
  std::vector<VyrGeoPlace> places_;
  std::vector<Part> parts_;
  bool sideBySide_ = false;
};

}  // namespace

void VyrFindFeet(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrFeetKind kind, double resolution,
                 std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches) {
  FeetSearch(a, b, maxDistance, kind, resolution).Run(places, stretches);
}
