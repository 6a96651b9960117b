/*
 * Lines up a second pipe with a first where their middle lines nearly touch, so that two surfaces
 * less than the resolution apart fit together there. VyrFitPipe reduces both surfaces to canonical
 * shapes, finds the nearest places on their middle lines, and derives a move, a turn and a
 * widening that carry the second pipe onto the first. The result is a view over the second pipe's
 * own view, which bends its points near that place and leaves them alone further off. A null
 * result means that no fit applies or none is needed, and the caller keeps the view it has.
 */
#include "VyrFittedPipe.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrExactBranches.h"
#include "VyrMathLine.h"
#include "VyrMathTransformation.h"

namespace {

using Shape = VyrCanonicalShape;

// A place on the middle line of a pipe.
struct OnMiddle {
  VyrMathPoint point;
  // Unit tangent of the middle line; its sign carries no meaning until VyrFitPipe makes the two
  // agree.
  VyrMathVector along;
};

// Where two middle lines touch.
struct Touch {
  OnMiddle first, second;

  double GetGap() const { return first.point.DistanceTo(second.point); }
};

// A torus counts only while its tube stays clear of its own axis.
bool IsPipe(const Shape& shape) {
  return shape.kind == Shape::Cylinder || (shape.kind == Shape::Torus && shape.minor < shape.radius);
}

// For a torus, radius is that of the middle circle, so the thickness of the tube is in minor.
double GetRadius(const Shape& pipe) {
  return pipe.kind == Shape::Torus ? pipe.minor : pipe.radius;
}

// The direction may have any length and may lean out of the plane of the ring: its part along the
// axis is dropped before it is normalized.
OnMiddle GetOnRing(const Shape& ring, const VyrMathVector& towards) {
  const VyrMathVector& axis = ring.frame.GetThirdDirection();
  VyrMathVector out = towards - axis * (towards * axis);
  out.Normalize();
  return {ring.frame.GetOrigin() + out * ring.radius, axis ^ out};
}

// The ring is nearest to the line where its tangent runs along the line's projection into the
// ring's plane, so the part of the direction along that projection is removed. With a ring of
// radius 50 about z and a line along x at y = 50.001, the places are (0, 50, 0) and (0, 50.001,
// 0), a gap of 0.001.
Touch FindTouch(const Shape& ring, const Shape& straight) {
  const VyrMathPoint &origin = ring.frame.GetOrigin(), &start = straight.frame.GetOrigin();
  const VyrMathVector &axis = ring.frame.GetThirdDirection(), &along = straight.frame.GetThirdDirection();
  const auto getFoot = [&](const VyrMathPoint& point) { return start + along * ((point - start) * along); };
  VyrMathVector level = along - axis * (along * axis), towards = getFoot(origin) - origin;
  level.Normalize();
  towards -= level * (towards * level);
  const OnMiddle onRing = GetOnRing(ring, towards);
  return {onRing, {getFoot(onRing.point), along}};
}

// In one plane rings touch on the line through their centres, else where the planes cross.
Touch FindTouchOfRings(const Shape& a, const Shape& b) {
  constexpr double kOnePlane = 1e-3;  // sine
  const VyrMathVector &ofA = a.frame.GetThirdDirection(), &ofB = b.frame.GetThirdDirection();
  const VyrMathVector common = ofA ^ ofB, between = b.frame.GetOrigin() - a.frame.GetOrigin();
  const bool isOnePlane = common.Norm() < kOnePlane;
  // Square to the common line of the planes within each ring's own plane, which makes both
  // tangents parallel to that line.
  const VyrMathVector towardsA = isOnePlane ? between : common ^ ofA, towardsB = isOnePlane ? between : common ^ ofB;
  std::optional<Touch> nearest;
  // Both sides of both rings are tried, since rings may touch from outside or inside. Radii 60 and
  // 40 touch on facing sides with centres 100 apart, and on the same side with centres 20 apart.
  for (const double sideA : {1., -1.}) {
    for (const double sideB : {1., -1.}) {
      const Touch touch{GetOnRing(a, towardsA * sideA), GetOnRing(b, towardsB * sideB)};
      if (!nearest || touch.GetGap() < nearest->GetGap()) nearest = touch;
    }
  }
  return *nearest;
}

// The end of a pipe next to the place, where there is one.
OnMiddle MoveToEnd(const Shape& pipe, const VyrGeoView& view, const OnMiddle& at, double resolution) {
  const bool isRing = pipe.kind == Shape::Torus;
  // The parameter that runs along the middle line: the first on a torus, the second on a cylinder.
  const int direction = isRing ? 0 : 1;
  const VyrGeoRange& range = view.GetRange();
  if (view.IsWholeTurn(direction)) return at;
  for (const double end : {range.low[direction], range.high[direction]}) {
    double place[2] = {range.low[0], range.low[1]};
    place[direction] = end;
    const VyrMathVector way = view.EvalPoint(place) - pipe.frame.GetOrigin();
    const VyrMathVector& axis = pipe.frame.GetThirdDirection();
    const OnMiddle there =
        isRing ? GetOnRing(pipe, way) : OnMiddle{pipe.frame.GetOrigin() + axis * (way * axis), at.along};
    // A touch this close to an end is taken to be the end itself, so that the pipes are joined
    // where they stop.
    if (there.point.DistanceTo(at.point) < resolution) return there;
  }
  return at;
}

// Makes what is square to a direction longer or shorter.
VyrMath3x3Matrix MakeWidening(const VyrMathVector& along, double ratio) {
  // Needs a unit direction. The matrix is symmetric, so it is the same by rows or columns. A ratio
  // of 1.0001 takes a radius of 10 to 10.001 and keeps lengths along the direction.
  const auto widen = [&](const VyrMathVector& way) { return way + (way - along * (way * along)) * (ratio - 1); };
  return {widen({1, 0, 0}), widen({0, 1, 0}), widen({0, 0, 1})};
}

class FittedView : public VyrGeoView {
public:
  // The move is that of the place; the turn about it may also widen the pipe.
  FittedView(const VyrGeoView& pipe, const VyrMathPoint& place, const VyrMathVector& move, const VyrMath3x3Matrix& turn,
             double reach, double most)
      : VyrGeoView(2), pipe_(pipe), place_(place), move_(move), turn_(turn), reach_(reach), most_(most) {
    // Only points move, not parameters, so what is found on this view holds for the pipe at the
    // same parameters.
    range_ = pipe.GetRange();
    for (const int k : {0, 1}) {
      period_[k] = pipe.GetPeriod(k);
      breaks_[k] = pipe.GetBreaks(k);
      corners_[k] = pipe.GetCorners(k);
    }
  }

  void Eval(const double* at, int order, VyrGeoJet& jet) const override {
    pipe_.Eval(at, order, jet);
    const VyrMathVector way = jet.point - place_;
    // Runs from 0 at the reach to 1 at twice the reach. With a reach of 15 the width is 675, and a
    // distance of 30 gives (900 - 225) / 675 = 1.
    const double width = 3 * reach_ * reach_, t = (way.SquareNorm() - reach_ * reach_) / width;
    if (t >= 1) return;
    const VyrMathVector moved = move_ + Turn(way);
    if (t <= 0) {
      jet.point += moved;
      for (VyrMathVector& d : jet.d) d += order > 0 ? Turn(d) : VyrMathVector();
      for (VyrMathVector& dd : jet.dd) dd += order > 1 ? Turn(dd) : VyrMathVector();
      return;
    }
    // The share falls from 1 to 0 with first and second derivatives of zero at both ends, so the
    // view stays smooth to second order where the move starts and stops. Halfway, at t = 0.5, it
    // is 0.5. Slope and bend are its derivatives by t.
    const double share = 1 - t * t * t * (10 - 15 * t + 6 * t * t), slope = -30 * t * t * (1 - t) * (1 - t),
                 bend = -60 * t * (1 - t) * (1 - 2 * t);
    // The product rule below needs the pipe's own derivatives after those in jet have been
    // changed.
    const VyrGeoJet own = jet;
    jet.point += moved * share;
    if (order == 0) return;
    const double dt[2] = {2 * (way * own.d[0]) / width, 2 * (way * own.d[1]) / width};
    for (const int i : {0, 1}) jet.d[i] += moved * (slope * dt[i]) + Turn(own.d[i]) * share;
    if (order == 1) return;
    for (int k = 0; k < 3; ++k) {
      // Second derivatives are stored as uu, uv, vv: k = 1 gives i = 0 and j = 1.
      const int i = k / 2, j = (k + 1) / 2;
      const double ddt = 2 * (own.d[i] * own.d[j] + way * own.dd[k]) / width;
      jet.dd[k] += moved * (bend * dt[i] * dt[j] + slope * ddt) + Turn(own.d[j]) * (slope * dt[i]) +
                   Turn(own.d[i]) * (slope * dt[j]) + Turn(own.dd[k]) * share;
    }
  }

  VyrGeoBounds GetBounds(const VyrGeoRange& range) const override {
    VyrGeoBounds most = pipe_.GetBounds(range);
    // Of the derivatives of what is moved, by the way in space.
    const double first = 4 * most_ / reach_, second = 5 * first / reach_, third = 12 * second / reach_;
    const double d = *std::ranges::max_element(most.d), dd = *std::ranges::max_element(most.dd),
                 ddd = *std::ranges::max_element(most.ddd);
    // Chain rule with the largest bound of each order, as a turn mixes the directions.
    for (double& one : most.d) one += first * d;
    for (double& one : most.dd) one += first * dd + second * d * d;
    for (double& one : most.ddd) one += first * ddd + 3 * second * d * dd + third * d * d * d;
    return most;
  }

  bool GetBox(const VyrGeoRange& range, VyrMathBox& box) const override {
    if (!pipe_.GetBox(range, box)) return false;
    box.Inflate(most_);
    return true;
  }

private:
  VyrMathVector Turn(const VyrMathVector& way) const { return turn_ * way - way; }

  // Held by reference, so the pipe's view must outlive this one.
  const VyrGeoView& pipe_;
  const VyrMathPoint place_;
  const VyrMathVector move_;
  const VyrMath3x3Matrix turn_;
  const double reach_;  // the whole move up to there, none at twice the distance
  const double most_;
};

}  // namespace

std::unique_ptr<VyrGeoView> VyrFitPipe(const VyrSurface* first, const VyrGeoView& inFirst, const VyrSurface* second,
                                       const VyrGeoView& inSecond, double resolution) {
  constexpr double kReach = 1.5, kNone = 1e-6;  // in radii; in resolutions
  const Shape a = VyrGetCanonicalShape(first), b = VyrGetCanonicalShape(second);
  if (!IsPipe(a) || !IsPipe(b) || (a.kind == Shape::Cylinder && b.kind == Shape::Cylinder)) return nullptr;
  // The points of the pipe around the place lie one radius from it, within the reach of 1.5 radii,
  // so that whole cross-section gets the full move. Beyond 3 radii nothing moves.
  const double radius = GetRadius(b), reach = kReach * radius, play = std::abs(GetRadius(a) - radius);
  if (play >= resolution) return nullptr;
  Touch touch;
  if (a.kind == b.kind) {
    touch = FindTouchOfRings(a, b);
  } else if (a.kind == Shape::Torus) {
    touch = FindTouch(a, b);
  } else {
    touch = FindTouch(b, a);
    // FindTouch takes the ring first; the swap puts the place on the first surface back in front.
    std::swap(touch.first, touch.second);
  }
  touch.first = MoveToEnd(a, inFirst, touch.first, resolution);
  touch.second = MoveToEnd(b, inSecond, touch.second, resolution);
  // Without this the turn could be close to half a turn, which the sine alone would not tell.
  if (touch.first.along * touch.second.along < 0) touch.second.along = -touch.second.along;
  const VyrMathVector move = touch.first.point - touch.second.point;
  VyrMathVector axis = touch.second.along ^ touch.first.along;
  const double sine = axis.Normalize(), most = move.Norm() + 2 * reach * (sine + play / radius);
  // A fit must stay below the resolution, and one that would hardly move anything is not worth a
  // view. The negated comparison also refuses a result that is not a number.
  if (!(most < resolution) || most < kNone * resolution) return nullptr;
  VyrMath3x3Matrix turn;
  if (sine > 0) VyrMathTransformation(std::asin(sine), VyrMathLine(touch.second.point, axis)).GetMatrix(turn);
  // The widening stands on the right so that it acts first, while the pipe still runs along its
  // own direction.
  if (play > 0) turn = turn * MakeWidening(touch.second.along, GetRadius(a) / radius);
  return std::make_unique<FittedView>(inSecond, touch.second.point, move, turn, reach, most);
}
