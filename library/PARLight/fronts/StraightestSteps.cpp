/*
 * Follows a geodesic over a surface by integrating place and way together in the parameter plane.
 * The breaks gathered at construction cut that plane into parts, and each step takes its
 * derivatives from a single part. Go picks the part ahead and tries a step; if this ends outside,
 * the step is cut short on the border and the line goes on in the part behind.
 */
#include "StraightestSteps.h"

#include <algorithm>
#include <cmath>

#include "VyrMathConstants.h"
#include "VyrSolveInPlane.h"

StraightestSteps::StraightestSteps(const VyrSurface& surface, const VyrMathPoint2D& low, const VyrMathPoint2D& high)
    : surface_(surface) {
  surface.GetBreaks(1, low.GetX(), high.GetX(), breaks_[0]);
  surface.GetBreaks(2, low.GetY(), high.GetY(), breaks_[1]);
}

double StraightestSteps::FindLength(const VyrMathPoint2D& at, const VyrMathVector2D& way) const {
  const Place place{{at.GetX(), at.GetY()}, {way.GetX(), way.GetY()}};
  return FindLength(FindPart(place, 1), place);
}

double StraightestSteps::FindLength(const Part& part, const Place& place) const {
  constexpr double kTurn = 0.05;
  const VyrSurDerivatives jet = EvalWithin(part, place);
  const double u = place.way[0], v = place.way[1];
  // The second derivative along the way is weighed against how the parameter lines themselves
  // curve, and the largest sets the step. A size of 2 gives 0.05 / 2 = 0.025; where all are 0, the
  // floor of 1e-9 keeps the length finite.
  const double bend = (jet(2, 0) * (u * u) + jet(1, 1) * (2 * u * v) + jet(0, 2) * (v * v)).Norm(),
               size = std::max({jet(2, 0).Norm() / jet(1, 0).SquareNorm(), jet(0, 2).Norm() / jet(0, 1).SquareNorm(),
                                jet(1, 1).Norm() / (jet(1, 0).Norm() * jet(0, 1).Norm()), bend});
  return kTurn / std::max(size, 1e-9);
}

void StraightestSteps::Go(VyrMathPoint2D& at, VyrMathVector2D& way, double length) const {
  constexpr int kMostSteps = 20;  // along a border between two parts a line may come over it again and again
  Place place{{at.GetX(), at.GetY()}, {way.GetX(), way.GetY()}};
  for (int i = 0; std::abs(length) > 0; ++i) {
    const Part part = FindPart(place, length);
    // The last pass takes the whole remaining length without looking for an exit, so length
    // becomes exactly 0 and the loop ends.
    const bool isLast = i == kMostSteps;
    // Behind a border the surface may bend more.
    const double most = i == 0 || isLast ? std::abs(length) : FindLength(part, place);
    // The sign survives, so a line can be followed backwards: length -3 with most 1 gives -1.
    const double step = std::clamp(length, -most, most);
    const Place end = GoWithin(part, place, step);
    const std::optional<Exit> exit = isLast ? std::nullopt : FindExit(part, place, end);
    if (exit) {
      length -= GoUpTo(*exit, part, place, step);
    } else {
      place = end;
      length -= step;
    }
  }
  at = {place.at[0], place.at[1]};
  way = {place.way[0], place.way[1]};
}

// Over which side of the part the line leads first.
std::optional<StraightestSteps::Exit> StraightestSteps::FindExit(const Part& part, const Place& from, const Place& to) {
  std::optional<Exit> first;
  for (const int k : {0, 1}) {
    if (to.at[k] >= part.low[k] && to.at[k] <= part.high[k]) continue;
    const double side = to.at[k] < part.low[k] ? part.low[k] : part.high[k];
    const double ratio = (side - from.at[k]) / (to.at[k] - from.at[k]);
    if (!first || ratio < first->ratio) first = {k, side, ratio};
  }
  return first;
}

// Answers how far that is.
double StraightestSteps::GoUpTo(const Exit& exit, const Part& part, Place& place, double length) const {
  constexpr int kPasses = 4;
  double done = exit.ratio * length;
  Place next = GoWithin(part, place, done);
  for (int pass = 0; pass < kPasses && next.way[exit.direction] != 0; ++pass) {
    // Newton's step: the distance still missing in this direction, divided by the speed there. A
    // result outside the tried step is refused, and dividing by length makes that test hold for
    // negative lengths too.
    const double better = done + (exit.side - next.at[exit.direction]) / next.way[exit.direction];
    if (better == done || !(better / length >= 0 && better / length <= 1)) break;
    done = better;
    next = GoWithin(part, place, done);
  }
  place = next;
  // FindPart compares exactly, so the place must lie on the side itself for the next search to
  // find the part behind it.
  place.at[exit.direction] = exit.side;
  return done;
}

// The one into which the line leads.
StraightestSteps::Part StraightestSteps::FindPart(const Place& from, double length) const {
  Part part;
  for (const int k : {0, 1}) {
    const std::vector<double>& breaks = breaks_[k];
    // A place on a break belongs to the part ahead: with breaks 0, 1, 2 and a place at 1, going up
    // gives 1 to 2, going down 0 to 1.
    const auto next = from.way[k] * length < 0 ? std::ranges::lower_bound(breaks, from.at[k])
                                               : std::ranges::upper_bound(breaks, from.at[k]);
    part.low[k] = next == breaks.begin() ? -VyrMathInfinite : *std::prev(next);
    part.high[k] = next == breaks.end() ? VyrMathInfinite : *next;
  }
  return part;
}

// One step of Runge and Kutta.
StraightestSteps::Place StraightestSteps::GoWithin(const Part& part, const Place& from, double length) const {
  const auto go = [&](const Place& change, double h) {
    Place to = from;
    for (const int k : {0, 1}) to.at[k] += change.at[k] * h, to.way[k] += change.way[k] * h;
    return to;
  };
  const Place a = EvalChange(part, from), b = EvalChange(part, go(a, length / 2)),
              c = EvalChange(part, go(b, length / 2)), d = EvalChange(part, go(c, length));
  Place to = from;
  for (const int k : {0, 1}) {
    to.at[k] += (a.at[k] + b.at[k] * 2 + c.at[k] * 2 + d.at[k]) * (length / 6);
    to.way[k] += (a.way[k] + b.way[k] * 2 + c.way[k] * 2 + d.way[k]) * (length / 6);
  }
  return to;
}

// On a side of the part the surface counts as it is within.
VyrSurDerivatives StraightestSteps::EvalWithin(const Part& part, const Place& place) const {
  constexpr double kWithin = 1e-9;
  double at[2];
  for (const int k : {0, 1}) {
    // Trial places of GoWithin beyond a side are pulled back in as well. The cap of 1 keeps the
    // margin finite in an unbounded part.
    const double room = kWithin * std::min(part.high[k] - part.low[k], 1.0);
    at[k] = std::clamp(place.at[k], part.low[k] + room, part.high[k] - room);
  }
  VyrSurDerivatives jet;
  surface_.EvalAt(at[0], at[1], 2, jet);
  return jet;
}

StraightestSteps::Place StraightestSteps::EvalChange(const Part& part, const Place& place) const {
  const VyrSurDerivatives jet = EvalWithin(part, place);
  const double u = place.way[0], v = place.way[1];
  const VyrMathVector bend = jet(2, 0) * (u * u) + jet(1, 1) * (2 * u * v) + jet(0, 2) * (v * v);
  double a = 0, b = 0;
  VyrSolveInPlane(jet(1, 0), jet(0, 1), bend, a, b);
  // A geodesic's second derivative in space has no share in the tangent plane, so the parameters'
  // acceleration must cancel the share that bend has there.
  return {{u, v}, {-a, -b}};
}
