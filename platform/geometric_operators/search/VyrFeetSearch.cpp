#include "VyrGeoViews.h"
#include "VyrPlaceFinder.h"
#include "VyrSearchSides.h"
#include "VyrShapeFeet.h"
#include "VyrTolerance.h"
#include "VyrTouchGrowth.h"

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
      : wholeA_(a),
        wholeB_(b),
        bound_(maxDistance),
        kind_(kind),
        resolution_(resolution),
        limit_(a.GetView().GetDimension(), b.GetView().GetDimension()) {}

  // The surfaces part so slowly there that the search would hardly come to an end.
  void AddTouch(const VyrGeoPlace& touch) {
    VyrTouchGrowth growth;
    const double at[4] = {touch.a[0], touch.a[1], touch.b[0], touch.b[1]};
    if (!VyrGetTouchGrowth(wholeA_.GetView(), wholeB_.GetView(), at, growth)) return;
    const double clear = 20 * resolution_, steep = std::abs(growth.curvature[0]);
    if (steep > 0) touches_.push_back({touch.onA, std::sqrt(2 * clear / steep)});
  }

  void Run(std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches) {
    // Between two surfaces a foot on a border line is found from the inside: the line itself may run beside the other
    // surface in endless ways.
    const bool betweenSurfaces = wholeA_.GetView().GetDimension() == 2 && wholeB_.GetView().GetDimension() == 2;
    const auto isLeftOut = [&](const VyrSearchSide& side) {
      return betweenSurfaces && side.GetDimension() == 1 && side.held[0].side != 0;
    };
    if (wholeA_.GetView().GetDimension() == 1 && wholeB_.GetView().GetDimension() == 2) LookForCentres();
    const std::vector<VyrSearchSide> ofB = VyrGetSearchSides(wholeB_);
    for (const VyrSearchSide& a : VyrGetSearchSides(wholeA_)) {
      for (const VyrSearchSide& b : ofB) {
        if (!isLeftOut(a) && !isLeftOut(b)) Look(a, b);
      }
    }
    JoinParts(stretches);
    if (wholeA_.GetView().GetDimension() == 0 && wholeB_.GetView().GetDimension() == 2) JoinRoundPlaces();
    places = std::move(places_);
  }

private:
  // Nothing but the touch lies within the radius.
  struct Touch {
    VyrMathPoint at;
    double radius;
  };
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
    if (a.GetDimension() == 0 && TakeFeetOfShape(a, b)) return;
    VyrVisitPairs(*a.tree, *b.tree, bound_, limit_, [&](int i, int j) {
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
      wishes.limit = &limit_;
      wishes.bound = &bound_;
      wishes.minimaOnly = kind_ != VyrFeetKind::All;
      wishes.found = [&](const VyrPlaceFinder::Found& found) { Take(found, a, b); };
      wishes.isKnown = [&](const VyrPairRange& range) {
        if ((a.GetDimension() == 2 && !parts_.empty()) || sideBySide_ || IsInTouch(a, range)) return true;
        if (LeadsToCentres(a, b, range)) return true;
        VyrGeoPlace place;
        if (!VyrSettlesAtPole(a, b, range, wishes.minimaOnly, resolution_, place)) return false;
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

  // What the shape itself tells. False when it has no closed form.
  bool TakeFeetOfShape(const VyrSearchSide& a, const VyrSearchSide& b) {
    constexpr double kRound = 1e-3;  // what bends so little less than the way there does not
    const VyrGeoView& view = b.tree->GetView();
    const VyrMathPoint from = a.tree->GetView().EvalPoint(nullptr);
    std::vector<VyrFootInRange> feet;
    if (!VyrFindFeetInRange(view, from, feet)) return false;
    const VyrPlaceFinder finder(a.tree->GetView(), view);
    for (const VyrFootInRange& foot : feet) {
      VyrPlaceFinder::Found found;
      VyrGeoPlace& place = found.place;
      std::copy(foot.at, foot.at + 2, place.b);
      place.onA = from;
      place.onB = view.EvalPoint(place.b);
      place.distance = place.onB.DistanceTo(from);
      if (place.distance > bound_) continue;
      if (kind_ != VyrFeetKind::All && !finder.IsMinimum(place, foot.isRound ? kRound : 1e-9)) continue;
      // All of a circle is a stretch.
      found.isolated = view.GetDimension() == 2 || !foot.isRound;
      found.range.low[0] = view.GetRange().low[0], found.range.high[0] = view.GetRange().high[0];
      Take(found, a, b);
    }
    return true;
  }

  // From the centre of a round surface one place answers for all of it, the nearest one.
  void JoinRoundPlaces() {
    const auto isSame = [&](const VyrGeoPlace& one, const VyrGeoPlace& other) {
      if (!IsAtSameDistance(one, other)) return false;
      const VyrGeoView& surface = wholeB_.GetView();
      for (const double ratio : {0.25, 0.5, 0.75}) {
        double between[2];
        for (int k = 0; k < 2; ++k) {
          const double period = surface.GetPeriod(k), way = other.b[k] - one.b[k];
          between[k] = one.b[k] + ratio * (surface.IsWholeTurn(k) ? std::remainder(way, period) : way);
        }
        if (std::abs(surface.EvalPoint(between).DistanceTo(one.onA) - one.distance) > 0.1 * resolution_) return false;
      }
      return true;
    };
    std::vector<VyrGeoPlace> kept;
    for (const VyrGeoPlace& place : places_) {
      const auto known = std::find_if(kept.begin(), kept.end(), [&](const auto& one) { return isSame(one, place); });
      if (known == kept.end()) {
        kept.push_back(place);
      } else if (place.distance < known->distance) {
        *known = place;
      }
    }
    places_ = std::move(kept);
  }

  bool IsInTouch(const VyrSearchSide& a, const VyrPairRange& range) const {
    if (touches_.empty()) return false;
    double middle[2];
    for (int k = 0; k < a.GetDimension(); ++k) middle[k] = 0.5 * (range.low[k] + range.high[k]);
    VyrGeoJet jet;
    a.tree->GetView().Eval(middle, 1, jet);
    double reach = 0;
    for (int k = 0; k < a.GetDimension(); ++k) reach += 0.5 * (range.high[k] - range.low[k]) * jet.d[k].Norm();
    return std::any_of(touches_.begin(), touches_.end(),
                       [&](const Touch& touch) { return touch.at.DistanceTo(jet.point) + reach < touch.radius; });
  }

  void Take(VyrPlaceFinder::Found found, const VyrSearchSide& a, const VyrSearchSide& b) {
    a.Lift(found.place.a);
    b.Lift(found.place.b);
    const VyrMathVector between = found.place.onA - found.place.onB;
    if (!IsAnswerOn(a, wholeA_, found.place.a, between)) return;
    if (!IsAnswerOn(b, wholeB_, found.place.b, -between)) return;
    if (kind_ != VyrFeetKind::All && a.held.empty() && !b.held.empty() && !IsLeastAlong(found.place)) return;
    if (!found.isolated && a.held.empty() && b.held.empty()) {
      parts_.push_back({found.place, found.range});
      if (wholeA_.GetView().GetDimension() == 1 && wholeB_.GetView().GetDimension() == 2 && centres_.empty()) {
        FollowCentres(found.place);
      }
    } else if (found.isolated || !sideBySide_) {
      // Of a border that runs beside the other input one place is enough.
      sideBySide_ = !found.isolated;
      VyrAddPlace(wholeA_.GetView(), wholeB_.GetView(), found.place, resolution_, places_);
    }
  }

  // A curve may run where the surface has its centres of curvature, as on the axis of a cylinder or in the middle of a
  // torus. All places round it are then nearest: for each parameter of the curve one is enough.
  void FollowCentres(const VyrGeoPlace& from) {
    const VyrGeoRange& range = wholeA_.GetView().GetRange();
    if (!RunsAlongCentres(from)) return;
    constexpr int kSteps = 64, kMostHalvings = 16;
    for (const int way : {1, -1}) {
      VyrGeoPlace last = from;
      double step = range.Size(0) / kSteps;
      for (int halvings = 0; way > 0 ? last.a[0] < range.high[0] : last.a[0] > range.low[0];) {
        if (StepAlongCentres(last, from.distance, std::clamp(last.a[0] + way * step, range.low[0], range.high[0])))
          continue;
        // Where the surface ends, as it is halved there.
        if (++halvings > kMostHalvings) break;
        step /= 2;
      }
    }
  }
  // False where the next place is no centre.
  bool StepAlongCentres(VyrGeoPlace& last, double distance, double next) {
    const VyrGeoPlace between = MoveAlong(last, 0.5 * (last.a[0] + next)), there = MoveAlong(last, next);
    for (const VyrGeoPlace& place : {between, there}) {
      if (std::abs(place.distance - distance) > 0.1 * resolution_ || !IsCentre(place)) return false;
    }
    VyrPairRange part;
    part.low[0] = std::min(last.a[0], next), part.high[0] = std::max(last.a[0], next);
    for (int k = 0; k < 2; ++k) part.low[1 + k] = part.high[1 + k] = between.b[k];
    parts_.push_back({between, part});
    centres_.push_back(parts_.back());
    last = there;
    return true;
  }
  // Closed forms tell them at once, where the search would halve the surface for long. The curve may be longer than it.
  void LookForCentres() {
    const VyrGeoView& curve = wholeA_.GetView();
    for (const double ratio : {0.5, 0.01, 0.99, 0.25, 0.75}) {
      VyrGeoPlace place;
      place.a[0] = std::lerp(curve.GetRange().low[0], curve.GetRange().high[0], ratio);
      std::vector<VyrFootInRange> feet;
      if (!VyrFindFeetInRange(wholeB_.GetView(), curve.EvalPoint(place.a), feet)) return;
      const auto round = std::ranges::find_if(feet, &VyrFootInRange::isRound);
      if (round == feet.end()) continue;
      std::copy(round->at, round->at + 2, place.b);
      place = MoveAlong(place, place.a[0]);
      if (place.distance <= bound_ + 0.1 * resolution_) FollowCentres(place);
      if (!centres_.empty()) return;
    }
  }
  bool IsAtSameDistance(const VyrGeoPlace& one, const VyrGeoPlace& other) const {
    return std::abs(one.distance - other.distance) <= 0.1 * resolution_;
  }
  // A curve that only crosses them is farthest from the surface there, if anything.
  bool RunsAlongCentres(const VyrGeoPlace& place) const {
    if (!IsCentre(place)) return false;
    const VyrGeoView& curve = wholeA_.GetView();
    VyrGeoJet jet;
    curve.Eval(place.a, 1, jet);
    const double least = 10 * resolution_ / jet.d[0].Norm();
    return std::ranges::any_of(std::initializer_list<double>{place.a[0] - least, place.a[0] + least}, [&](double t) {
      if (t < curve.GetRange().low[0] || t > curve.GetRange().high[0]) return false;
      const VyrGeoPlace there = MoveAlong(place, t);
      return IsAtSameDistance(there, place) && IsCentre(there);
    });
  }
  // Seen from the place on the curve, the one on the surface is a foot, and not sharp.
  bool IsCentre(const VyrGeoPlace& place) const {
    if (place.distance <= resolution_) return false;
    VyrGeoJet jet;
    wholeB_.GetView().Eval(place.b, 1, jet);
    for (const VyrMathVector& way : {jet.d[0], jet.d[1]}) {
      if (std::abs((place.onA - place.onB) * way) > resolution_ * way.Norm()) return false;
    }
    const std::shared_ptr<const VyrGeoView> point = VyrMakeView(place.onA);
    return !VyrPlaceFinder(*point, wholeB_.GetView()).IsRegular(place);
  }
  // Whether what is nearest in the range belongs to those places.
  bool LeadsToCentres(const VyrSearchSide& a, const VyrSearchSide& b, const VyrPairRange& range) const {
    if (centres_.empty() || a.GetDimension() != 1 || b.GetDimension() != 2) return false;
    const auto holds = [&](double t) {
      return std::any_of(centres_.begin(), centres_.end(),
                         [&](const Part& part) { return part.range.low[0] <= t && t <= part.range.high[0]; });
    };
    if (!holds(range.low[0]) || !holds(range.high[0])) return false;
    VyrGeoPlace place;
    place.a[0] = 0.5 * (range.low[0] + range.high[0]);
    for (int k = 0; k < 2; ++k) place.b[k] = 0.5 * (range.low[1 + k] + range.high[1 + k]);
    if (!holds(place.a[0])) return false;
    const VyrMathPoint from = wholeB_.GetView().EvalPoint(place.b);
    const double corner[2] = {range.low[1], range.low[2]};
    const double reach = from.DistanceTo(wholeB_.GetView().EvalPoint(corner));
    place = MoveAlong(place, place.a[0]);
    const double along = place.onA.DistanceTo(wholeA_.GetView().EvalPoint(range.low));
    return IsAtSameDistance(place, centres_.front().place) && place.onB.DistanceTo(from) <= 2 * (reach + along);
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

  static const VyrPole* GetPole(VyrPieceTree& tree, const double* at, double reach, double& farthest) {
    const VyrPole* const pole = tree.FindPole(at, at, farthest);
    return pole && farthest <= reach ? pole : nullptr;
  }
  // A pole has a way out in every direction, and some of them are always square to the gap: it is a foot only when the
  // foot on the surface around it is no farther away than the resolution.
  bool IsFootAtPole(const VyrPole& pole, const VyrMathVector& gap) const {
    const double height = gap * pole.normal, beside = (gap - pole.normal * height).Norm();
    return beside <= resolution_ * std::abs(1 + height * 0.5 * (pole.bends[0] + pole.bends[1])) + 1e-9 * gap.Norm();
  }

  // No gap is square to a peak, but it may be the nearest place.
  bool IsMinimumAtPeak(const VyrGeoView& view, const VyrPole& pole, const VyrMathVector& gap, double slack = 0) const {
    constexpr int kWays = 16;
    const int k = pole.direction;
    const VyrGeoRange& range = view.GetRange();
    const double inwards = pole.constant == range.low[k] ? 1 : -1;
    for (int i = 0; i <= kWays; ++i) {
      double at[2] = {pole.constant, pole.constant};
      at[1 - k] = std::lerp(range.low[1 - k], range.high[1 - k], double(i) / kWays);
      VyrGeoJet jet;
      view.Eval(at, 1, jet);
      if (inwards * (gap * jet.d[k]) < -(slack + 1e-9 * (1 + gap.Norm())) * jet.d[k].Norm()) return false;
    }
    return true;
  }

  // How far the foot lies beyond a border line, or a corner, in the direction that is held there.
  static double GetWayToFoot(const VyrGeoView& view, const double* at, int k, bool isCorner, const VyrMathVector& gap) {
    VyrGeoJet jet;
    view.Eval(at, 2, jet);
    VyrMathVector way = jet.d[k], normal = gap;
    if (view.GetDimension() == 2) {
      const VyrMathVector& along = jet.d[1 - k];
      if (!isCorner && along.SquareNorm() > 0) way -= along * (way * along / along.SquareNorm());
      normal = jet.d[0] ^ jet.d[1];
    }
    const double speed = way.Norm();
    if (normal.Normalize() == 0 || speed == 0) return 0;
    const double rest = 1 + (gap * normal) * (jet.dd[2 * k] * normal) / jet.d[k].SquareNorm();
    return -(gap * way) / speed / (std::abs(rest) > 1e-6 ? rest : 1);
  }

  // Whether a place on a border answers for the whole input.
  bool IsAnswerOn(const VyrSearchSide& side, VyrPieceTree& whole, const double* at, const VyrMathVector& gap) const {
    const VyrGeoView& view = whole.GetView();
    double beside = 0;
    if (const VyrPole* const pole = gap.Norm() > resolution_ ? GetPole(whole, at, resolution_ / 4, beside) : nullptr) {
      const bool isPeak = pole->normal.SquareNorm() == 0, isMinimum = kind_ != VyrFeetKind::All;
      if (beside <= VyrGetDefaultTolerance().GetSmallLength()) {
        return isPeak ? isMinimum && IsMinimumAtPeak(view, *pole, gap) : IsFootAtPole(*pole, gap);
      }
      // Nor is a place least from which the distance falls as soon as the peak right beside it is passed.
      if (isPeak && isMinimum && !IsMinimumAtPeak(view, *pole, gap, 2 * beside)) return false;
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
      const double outwards = held.side * GetWayToFoot(view, at, k, side.held.size() == 2, gap);
      if (!(outwards >= -1e-9 * (1 + gap.Norm()) && outwards <= resolution_)) return false;
    }
    return true;
  }

  // Parts along which one image of the curve runs on, in rising parameter.
  struct Chain {
    double low, high;
    VyrGeoPlace first, last;
  };

  // Parts that touch make up one stretch, in order of the first curve. A stretch that is no longer than a place is one;
  // of a surface that stays at one distance a single place answers.
  void JoinParts(std::vector<VyrGeoStretch>& stretches) {
    if (parts_.empty()) return;
    const VyrGeoView &a = wholeA_.GetView(), &b = wholeB_.GetView();
    if ((a.GetDimension() == 1 ? a : b).GetDimension() != 1) {
      const auto nearest = std::min_element(parts_.begin(), parts_.end(), [](const Part& p, const Part& q) {
        return p.place.distance < q.place.distance;
      });
      VyrAddPlace(a, b, nearest->place, resolution_, places_);
      return;
    }
    std::stable_sort(parts_.begin(), parts_.end(),
                     [](const Part& p, const Part& q) { return p.range.low[0] < q.range.low[0]; });
    std::vector<Chain> chains;
    for (const Part& part : parts_) {
      const double low = part.range.low[0], high = part.range.high[0];
      const auto chain =
          std::find_if(chains.begin(), chains.end(), [&](const Chain& one) { return Continues(one, part); });
      if (chain == chains.end()) {
        chains.push_back({low, high, part.place, part.place});
      } else if (high > chain->high) {
        chain->high = high;
        chain->last = part.place;
      }
    }
    for (const Chain& chain : chains) AddStretch(chain, stretches);
  }

  // The inputs at another parameter of the curve, beside the place.
  VyrGeoPlace MoveAlong(VyrGeoPlace place, double t) const {
    const VyrGeoView &a = wholeA_.GetView(), &b = wholeB_.GetView();
    if (a.GetDimension() == 1) {
      place.a[0] = t;
      place.onA = a.EvalPoint(place.a);
      if (b.GetDimension()) VyrFindNear(b, place.onA, place.b);
    } else {
      place.b[0] = t;
    }
    place.onB = b.EvalPoint(place.b);
    place.distance = place.onA.DistanceTo(place.onB);
    return place;
  }

  // The search leaves out what is too short for it between two parts.
  bool Continues(const Chain& chain, const Part& part) const {
    const double low = part.range.low[0];
    if (low > chain.high + 1e-9 * (1 + std::abs(low))) {
      for (const double ratio : {0.25, 0.5, 0.75}) {
        const VyrGeoPlace between = MoveAlong(chain.last, std::lerp(chain.high, low, ratio));
        if (std::abs(between.distance - chain.last.distance) > 0.1 * resolution_) return false;
      }
    }
    const VyrGeoPlace one = MoveAlong(chain.last, low), other = MoveAlong(part.place, low);
    return IsOneImage(one, other);
  }

  // Two places for one parameter of the curve.
  bool IsOneImage(const VyrGeoPlace& one, const VyrGeoPlace& other) const {
    if (one.onB.DistanceTo(other.onB) <= resolution_) return true;
    // On the axis of a round surface every image is as good as the next one.
    double between[2];
    for (int k = 0; k < 2; ++k) {
      const double period = wholeB_.GetView().GetPeriod(k), way = other.b[k] - one.b[k];
      between[k] = one.b[k] + 0.5 * (period > 0 ? std::remainder(way, period) : way);
    }
    const double distance = one.onA.DistanceTo(wholeB_.GetView().EvalPoint(between));
    return std::abs(distance - one.distance) <= 0.1 * resolution_;
  }

  void AddStretch(const Chain& chain, std::vector<VyrGeoStretch>& stretches) {
    const VyrGeoPlace start = MoveAlong(chain.first, chain.low), end = MoveAlong(chain.last, chain.high),
                      middle = MoveAlong(chain.first, 0.5 * (chain.low + chain.high));
    const bool onA = wholeA_.GetView().GetDimension() == 1;
    const double length = onA ? start.onA.DistanceTo(middle.onA) + middle.onA.DistanceTo(end.onA)
                              : start.onB.DistanceTo(middle.onB) + middle.onB.DistanceTo(end.onB);
    if (length <= 10 * resolution_) {
      VyrAddPlace(wholeA_.GetView(), wholeB_.GetView(), chain.first, resolution_, places_);
      return;
    }
    stretches.push_back({start, end, chain.first, std::max(start.distance, end.distance)});
    // Single places found on the way say nothing more.
    std::erase_if(places_, [&](const VyrGeoPlace& place) {
      const double t = onA ? place.a[0] : place.b[0];
      return t >= chain.low && t <= chain.high && IsOneImage(MoveAlong(chain.first, t), place);
    });
  }

  VyrPieceTree &wholeA_, &wholeB_;
  const double bound_;
  const VyrFeetKind kind_;
  const double resolution_;
  std::vector<VyrGeoPlace> places_;
  std::vector<Part> parts_;
  std::vector<Part> centres_;  // those found by following the centres of curvature
  std::vector<Touch> touches_;
  VyrSearchLimit limit_;
  bool sideBySide_ = false;
};

}  // namespace

void VyrFindFeet(VyrPieceTree& a, VyrPieceTree& b, double maxDistance, VyrFeetKind kind, double resolution,
                 std::vector<VyrGeoPlace>& places, std::vector<VyrGeoStretch>& stretches,
                 const std::vector<VyrGeoPlace>& known) {
  FeetSearch search(a, b, maxDistance, kind, resolution);
  for (const VyrGeoPlace& touch : known) search.AddTouch(touch);
  search.Run(places, stretches);
}
