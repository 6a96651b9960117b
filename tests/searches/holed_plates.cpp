// Parallels along plates with holes and notches, over which no way leads from the wire: behind them there is no line.
// All is known from the plan. BENT=1 bends the plates a little, FACES sets into how many faces they are cut; GUIDE=0 to
// 6 takes one kind of wire for all seeds, CORNERS=0 round corners and 1 sharp ones, VERBOSE=1 tells what was built.
// A line also ends where a way round a hole is shorter than the distance.
#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>

#include "BodyMeasures.h"
#include "CreateExtrapolParallelTool.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "JoinedSheets.h"
#include "PatchBody.h"
#include "Search.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCircle.h"
#include "VyrCreateTopParallel.h"
#include "VyrCylinder.h"
#include "VyrDistanceTool.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrGeoFactory.h"
#include "VyrHybSplit.h"
#include "VyrInterpolatedLaw.h"
#include "VyrLayDownOperator.h"
#include "VyrLine.h"
#include "VyrMathConstants.h"
#include "VyrMathVector2D.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrTopGeodesicDistanceTool.h"
#include "VyrTopParallel.h"

namespace {
using Place = VyrMathPoint2D;
using Way = VyrMathVector2D;

// A quarter turn to the left: (1, 0) becomes (0, 1). Times the side, 1 or -1, it points from the
// wire to where the parallel lies.
Way Turn(const Way& way) {
  return {-way.GetY(), way.GetX()};
}
// Positive when b points to the left of a.
double Cross(const Way& a, const Way& b) {
  return a.GetX() * b.GetY() - a.GetY() * b.GetX();
}
double Dot(const Way& a, const Way& b) {
  return a.GetX() * b.GetX() + a.GetY() * b.GetY();
}
Way Point(double angle) {
  return {std::cos(angle), std::sin(angle)};
}

// A side of a border or of a wire: straight, or an arc with a turn to the left when positive.
struct Side {
  Place from, to, centre;
  // A radius of 0 marks a straight side, and the methods choose their formula by it. Angles are in
  // radians; from and to of an arc follow from them, so change them together.
  double radius = 0, start = 0, turn = 0;

  // The two places must differ, since EvalAlong and FindFeet divide by the length.
  static Side Line(const Place& a, const Place& b) { return {a, b, {}}; }
  static Side Arc(const Place& centre, double radius, double start, double turn) {
    return {centre + Point(start) * radius, centre + Point(start + turn) * radius, centre, radius, start, turn};
  }
  double GetLength() const { return radius ? radius * std::abs(turn) : (to - from).Norm(); }
  Place Eval(double t) const { return radius ? centre + Point(start + t * turn) * radius : from + (to - from) * t; }
  // A unit vector in the direction of travel. The quarter turn fits an arc to the left, so one to
  // the right has it reversed.
  Way EvalAlong(double t) const {
    if (radius) return Turn(Point(start + t * turn)) * (turn < 0 ? -1 : 1);
    return (to - from) * (1 / (to - from).Norm());
  }
  // How it turns to the left for each unit of length.
  double GetCurvature() const { return radius ? (turn < 0 ? -1 : 1) / radius : 0; }
  bool Holds(double angle) const {
    // Measured from the middle of the arc and brought to within half a turn, so whole turns do not
    // matter. With start 3 and turn 1, the angle -2.9 is 0.12 from the middle at 3.5 and is held.
    const double by = std::remainder(angle - start - turn / 2, Vyr2PI);
    return std::abs(by) <= std::abs(turn) / 2;
  }
  // Feet inside of it.
  std::vector<Place> FindFeet(const Place& at) const {
    if (radius) {
      std::vector<Place> feet;
      const double angle = std::atan2(at.GetY() - centre.GetY(), at.GetX() - centre.GetX());
      // The line through the centre meets the circle on the near and on the far side. Both feet
      // are given, as the near one may be off the arc or out of sight.
      for (const double way : {angle, angle + VyrPI}) {
        if (Holds(way)) feet.push_back(centre + Point(way) * radius);
      }
      return feet;
    }
    const Way way = to - from;
    const double t = Dot(at - from, way) / Dot(way, way);
    // Past the ends there is no foot; callers that care for the ends look at them separately.
    return t >= 0 && t <= 1 ? std::vector<Place>{from + way * t} : std::vector<Place>{};
  }
  // Ratios of the way from a to b.
  void AddCrossings(const Place& a, const Place& b, std::vector<double>& ratios) const {
    // The line through a and b has no ends here, so ratios below 0 and above 1 come out too. Sees
    // drops them, while IsWithin needs those above 1 for its ray.
    const Way way = b - a;
    if (!radius) {
      const Way own = to - from;
      const double area = Cross(way, own);
      if (std::abs(area) < 1e-12) return;
      // Solves a + way * t = from + own * s. From (0, 0) to (4, 0) across a side from (1, -1) to
      // (1, 1) the area is 8, t is 0.25 and s is 0.5.
      const double t = Cross(from - a, own) / area, s = Cross(from - a, way) / area;
      if (s >= 0 && s <= 1) ratios.push_back(t);
      return;
    }
    const Way off = a - centre;
    // The roots of t * t + 2 * p * t + q = 0. For radius 3 about the origin, from (-5, 0) to (5,
    // 0), p is -0.5 and q 0.16, which gives 0.2 and 0.8. A line that merely touches counts as no
    // crossing.
    const double p = Dot(off, way) / Dot(way, way), q = (Dot(off, off) - radius * radius) / Dot(way, way);
    if (p * p <= q) return;
    for (const double t : {-p - std::sqrt(p * p - q), -p + std::sqrt(p * p - q)}) {
      const Way there = a + way * t - centre;
      if (Holds(std::atan2(there.GetY(), there.GetX()))) ratios.push_back(t);
    }
  }
};
using Sides = std::vector<Side>;

Sides MakePolygon(const std::vector<Place>& places, bool isClosed = true) {
  Sides sides;
  // A closed polygon has one side more, and the remainder leads it back to the first place: four
  // places give four sides, or three when open.
  for (std::size_t i = 1; i < places.size() + isClosed; ++i)
    sides.push_back(Side::Line(places[i - 1], places[i % places.size()]));
  return sides;
}

// To the left, in two halves.
Sides MakeCircle(const Place& centre, double radius, double start = 0) {
  return {Side::Arc(centre, radius, start, VyrPI), Side::Arc(centre, radius, start + VyrPI, VyrPI)};
}

// With corners in the place of arcs.
Sides Straighten(const Sides& sides) {
  constexpr double kStep = 0.4;
  std::vector<Place> places;
  for (const Side& side : sides) {
    // A half circle gives ceil(3.14 / 0.4) = 8 sides. A straight side adds just its start, since
    // the next one brings its end.
    const int count = side.radius ? static_cast<int>(std::ceil(std::abs(side.turn) / kStep)) : 1;
    for (int i = 0; i < count; ++i) places.push_back(side.Eval(double(i) / count));
  }
  // A closed row must not get its last place, which is the first again and would make a side
  // without length.
  const bool isClosed = (sides.back().to - sides.front().from).Norm() < 1e-9;
  if (!isClosed) places.push_back(sides.back().to);
  return MakePolygon(places, isClosed);
}

// Places are sampled on the first argument only, so a sharp corner of the other can fall between
// two of them. That is why IsFree asks both ways round.
double MeasureApart(const Sides& one, const Sides& other) {
  constexpr int kSteps = 60;
  double least = 1e9;
  for (const Side& a : one) {
    for (int i = 0; i <= kSteps; ++i) {
      const Place at = a.Eval(double(i) / kSteps);
      for (const Side& b : other) {
        for (const Place& foot : b.FindFeet(at)) least = std::min(least, (foot - at).Norm());
        least = std::min({least, (b.from - at).Norm(), (b.to - at).Norm()});
      }
    }
  }
  return least;
}

// A plate in its plan: the outer border runs to the left, holes as well.
class Plan {
public:
  Sides outer;
  std::vector<Sides> holes;

  // The straight way does not leave the plate.
  bool Sees(const Place& a, const Place& b) const {
    constexpr double kAtEnd = 1e-7;
    // The 1 closes the last stretch, so the way from the last crossing to b is tested as well.
    std::vector<double> ratios{0, 1};
    const auto add = [&](const Sides& loop) {
      for (const Side& side : loop) side.AddCrossings(a, b, ratios);
    };
    add(outer);
    for (const Sides& hole : holes) add(hole);
    std::ranges::sort(ratios);
    // A length turned into a ratio. Stretches under twice that are not tested, so a way may start
    // or end on the border, as it does when the wire is the border itself.
    const double room = kAtEnd / std::max((b - a).Norm(), 1e-9);
    double last = 0;
    for (const double ratio : ratios) {
      if (ratio <= 0 || ratio > 1) continue;
      // The middle of a stretch between crossings speaks for all of it. With crossings at 0.3 and
      // 0.5 the tests fall on 0.15, 0.4 and 0.75, and a hole in between shows at 0.4.
      if (ratio - last > 2 * room && !IsInside(a + (b - a) * ((last + ratio) / 2))) return false;
      last = ratio;
    }
    return true;
  }
  bool IsInside(const Place& at) const {
    return IsWithin(outer, at) && std::ranges::none_of(holes, [&](const Sides& hole) { return IsWithin(hole, at); });
  }

private:
  static bool IsWithin(const Sides& loop, const Place& at) {
    std::vector<double> ratios;
    // The ray is slanted, so it does not run along the level and upright sides of the outer
    // border. An odd number of crossings ahead means inside, whichever way the loop runs.
    for (const Side& side : loop) side.AddCrossings(at, at + Way(0.8317, 0.5553), ratios);
    return std::ranges::count_if(ratios, [](double ratio) { return ratio > 0; }) % 2 == 1;
  }
};

// What the plan says of the parallel: places to which an unhindered way of that length leads that leaves the wire
// square or about a corner, and no shorter one.
class Judge {
public:
  // The guide must not be empty. Plan and guide are held by reference, so they have to outlive the
  // judge and stay as they are.
  Judge(const Plan& plan, const Sides& guide, double distance, int side, bool isSharp)
      : plan_(plan), guide_(guide), distance_(distance), side_(side), isSharp_(isSharp) {
    const std::size_t count = guide.size();
    isClosed_ = (guide.back().to - guide.front().from).Norm() < 1e-9;
    for (std::size_t i = 0; i < count; ++i) {
      if (i + 1 == count && !isClosed_) break;
      const Way before = guide[i].EvalAlong(1), after = guide[(i + 1) % count].EvalAlong(0);
      const double turn = -side * std::atan2(Cross(before, after), Dot(before, after));
      // Only a corner where the wire turns away from the chosen side opens a gap in the parallel.
      // On the left side, a right turn by 90 degrees gives +1.57 and is kept; a left turn comes
      // out negative, as the two lines cross there.
      if (turn > 1e-6) corners_.push_back({guide[i].to, Turn(before) * side, turn});
    }
  }

  double MeasureLength() {
    double length = 0;
    const auto add = [&](bool isSeen, const Place& at, double step) {
      // The place's own foot gives distance_ up to rounding, and without kRoom that rounding could
      // drop it. Anything shorter means that another part of the wire is nearer.
      if (isSeen && Measure(at) > distance_ - kRoom) length += step;
    };
    for (const Side& side : guide_) {
      // How long the parallel is for each unit of the wire. An arc of radius 10 to the left gives
      // 0.6 at a distance of 4 on its left and 1.4 on its right; at zero or below, the line has
      // reached the centre and there is none.
      const double whole = side.GetLength(), speed = 1 - side_ * side.GetCurvature() * distance_;
      if (speed <= 0) continue;
      for (int i = 0; i < kSteps; ++i) {
        const double t = (i + 0.5) / kSteps;
        const Place from = side.Eval(t), at = from + Turn(side.EvalAlong(t)) * (side_ * distance_);
        add(plan_.Sees(from, at), at, whole * speed / kSteps);
      }
    }
    for (const Corner& corner : corners_) {
      for (int i = 0; i < kSteps; ++i) {
        const double angle = corner.turn * (i + 0.5) / kSteps, out = GetStretch(corner, angle);
        const Place at = corner.at + Rotate(corner.first, -side_ * angle) * (distance_ * out);
        // Along a straight line at distance d the length grows by d / cos² for each unit of angle,
        // hence out twice. A sharp right angle at distance 2 adds 2 + 2 = 4, a round one 3.14.
        add(SeesTip(corner, angle, at) && !IsCounted(at, corner), at, distance_ * out * out * corner.turn / kSteps);
      }
    }
    return length;
  }

  // The shortest way from the wire, also round holes and notches.
  double Measure(const Place& at) {
    // Filled at the first call and kept for later ones. The lengths found hold for this judge's
    // distance_.
    if (turns_.empty()) FindTurns();
    double least = MeasureStraight(at);
    for (const auto& [place, before] : turns_) {
      const double length = before + (at - place).Norm();
      // Lengths are compared first, because Sees has to go through all borders.
      if (length < least && plan_.Sees(place, at)) least = length;
    }
    return least;
  }

private:
  struct Corner {
    Place at;
    Way first;  // square to the side before
    // Greater than zero: the angle from first to the square of the side after, away from the wire.
    double turn;
  };

  // Places beside the corners and round sides of the border, with the shortest ways there.
  void FindTurns() {
    constexpr int kPlaces = 100;
    constexpr double kBeside = 1e-5;
    const auto add = [&](const Place& place) {
      // Of the places around a corner those outside the plate fall away, so the rest can serve as
      // points where a way bends.
      if (plan_.IsInside(place)) turns_.emplace_back(place, MeasureStraight(place));
    };
    std::vector<Sides> loops = plan_.holes;
    loops.push_back(plan_.outer);
    for (const Sides& loop : loops) {
      for (const Side& side : loop) {
        // So far out that one sees the next.
        const double out = 1.1 / std::cos(VyrPI / 2 / kPlaces) - 0.1;
        // Round sides of the border are half circles, so neighbours are pi / 100 apart, and a
        // chord clears the circle from 1 / cos(pi / 200) = 1.000123 times the radius. The factor
        // goes a tenth beyond that.
        for (int i = 0; side.radius && i < kPlaces; ++i)
          add(side.centre + (side.Eval(double(i) / kPlaces) - side.centre) * out);
        // Six directions around the start of a side; its end is the start of the next one, as the
        // loops are closed. Lying a little off the corner, the places have a clear answer from
        // IsInside.
        for (int i = 0; !side.radius && i < 6; ++i) add(side.from + Point(0.3 + i * VyrPI / 3) * kBeside);
      }
    }
    std::vector<bool> isDone(turns_.size());
    for (;;) {
      int next = -1;
      for (std::size_t i = 0; i < turns_.size(); ++i) {
        // The nearest place not yet done is final, since going on from others only adds length.
        // Places at distance_ or beyond are not gone on from, as they can give no way shorter than
        // it.
        if (!isDone[i] && turns_[i].second < distance_ && (next < 0 || turns_[i].second < turns_[next].second))
          next = static_cast<int>(i);
      }
      if (next < 0) break;
      isDone[next] = true;
      for (auto& [place, least] : turns_) {
        const double length = turns_[next].second + (place - turns_[next].first).Norm();
        if (length < least && plan_.Sees(turns_[next].first, place)) least = length;
      }
    }
    // Too far away to shorten anything, it keeps the list from being empty; otherwise Measure
    // would search again at each call.
    turns_.emplace_back(Place(), 1e9);
  }

  // The line to a sharp tip may run along that of a side or of another tip.
  bool IsCounted(const Place& at, const Corner& corner) const {
    if (!isSharp_) return false;
    const auto isSame = [&](double length) { return std::abs(length - distance_) < kRoom; };
    for (const Side& side : guide_) {
      for (const Place& foot : side.FindFeet(at)) {
        // A side already gives this place at the same distance, and MeasureLength has counted it
        // there.
        if (isSame((at - foot).Norm()) && plan_.Sees(foot, at)) return true;
      }
    }
    // Looks just at the corners before this one, so the first of two equal tips counts and the
    // second does not. The argument must be an element of corners_, not a copy, since its address
    // ends the search.
    return std::any_of(corners_.data(), &corner, [&](const Corner& other) {
      const std::optional<double> length = MeasureToTip(other, at);
      return length && isSame(*length);
    });
  }
  // None beside it.
  std::optional<double> MeasureToTip(const Corner& corner, const Place& at) const {
    const Way way = at - corner.at;
    const double angle = -side_ * std::atan2(Cross(corner.first, way), Dot(corner.first, way));
    if (angle < 0 || angle > corner.turn || !SeesTip(corner, angle, at)) return std::nullopt;
    // Turns the slanted way back into the distance square to the prolonged side. On the middle
    // line of a sharp right angle, 2.83 / 1.414 = 2. For round corners it divides by 1.
    return way.Norm() / GetStretch(corner, angle);
  }

  double MeasureStraight(const Place& at) const {
    double least = 1e9;
    const auto look = [&](const Place& foot, double length) {
      if (length < least && plan_.Sees(foot, at)) least = length;
    };
    for (const Side& side : guide_) {
      for (const Place& foot : side.FindFeet(at)) look(foot, (at - foot).Norm());
    }
    for (const Corner& corner : corners_) least = std::min(least, MeasureToTip(corner, at).value_or(least));
    if (isClosed_) return least;
    // The ends of an open wire count for places behind the start or beyond the end. They can make
    // a way shorter, but MeasureLength adds no arc about them.
    if (Dot(at - guide_.front().from, guide_.front().EvalAlong(0)) <= 0)
      look(guide_.front().from, (at - guide_.front().from).Norm());
    if (Dot(at - guide_.back().to, guide_.back().EvalAlong(1)) >= 0)
      look(guide_.back().to, (at - guide_.back().to).Norm());
    return least;
  }

  static constexpr int kSteps = 600;
  static constexpr double kRoom = 1e-6;
  static Way Rotate(const Way& way, double angle) { return way * std::cos(angle) + Turn(way) * std::sin(angle); }
  // From the corner or, at a sharp one, from where its side would go on.
  bool SeesTip(const Corner& corner, double angle, const Place& at) const {
    if (plan_.Sees(corner.at, at)) return true;
    if (!isSharp_) return false;
    // Up to the middle of the turn the tip belongs to the side before, then to the side after. The
    // way starts at the foot on that side's prolongation, which can be in sight where the corner
    // is not.
    const Way out = Rotate(corner.first, angle < corner.turn / 2 ? 0 : -side_ * corner.turn);
    return plan_.Sees(at - out * Dot(at - corner.at, out), at);
  }
  // Of the ways about a sharp corner.
  double GetStretch(const Corner& corner, double angle) const {
    // The angle is taken from the nearer of the two squares, so the stretch is greatest in the
    // middle: 1.414 for a right angle.
    return isSharp_ ? 1 / std::cos(std::min(angle, corner.turn - angle)) : 1;
  }

  const Plan& plan_;
  const Sides& guide_;
  double distance_;
  int side_;
  bool isSharp_, isClosed_;
  std::vector<Corner> corners_;
  // A place beside the border and the shortest way from the wire known so far.
  std::vector<std::pair<Place, double>> turns_;
};

class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {
    // One of 0.1, 1 and 10. The plan and the judge work without it: lengths are multiplied on the
    // way into the geometry and divided on the way back.
    scale_ = std::pow(10, dice_.Below(3) - 1);
    isBent_ = GetSetting("BENT", 0) > 0;
    // Lift and Flatten do not scale bent plates, so the factor has to be 1 for them.
    if (isBent_) scale_ = 1;
  }

  std::string Check() {
    const double turn = dice_.Between(0, Vyr2PI);
    if (!isBent_) {
      // The directions are square to each other and of length 1, as 0.36 + 0.64 = 1; otherwise
      // lengths in the plan would not be those on the plate. A bent plate keeps the default frame.
      frame_ = VyrMathAxis({dice_.Between(-100, 100), 7, 3}, {std::cos(turn), std::sin(turn), 0},
                           {-std::sin(turn) * 0.6, std::cos(turn) * 0.6, 0.8});
    }
    MakePlan();
    if (!MakeGuide()) return "";
    const double distance = dice_.Between(1, 25);
    const int side = dice_.Chance(0.5) ? 1 : -1;
    // The default is worked out before the call, so the dice are rolled even when CORNERS is set,
    // and the rest of the seed stays the same. FACES and GUIDE work alike.
    const bool isSharp = GetSetting("CORNERS", dice_.Below(2)) > 0;
    // The dice give 0, 0, 1 or 2 cuts, so half of the seeds keep a single face.
    const int nbCuts = static_cast<int>(GetSetting("FACES", 1 + std::max(dice_.Below(4) - 1, 0))) - 1;
    Judge judge(plan_, guide_, distance, side, isSharp);
    const double expected = judge.MeasureLength();
    if (GetSetting("VERBOSE", 0) > 0) {
      std::printf("distance %g side %d %s, %d cuts, scale %g, expected %.3f\n", distance, side,
                  isSharp ? "sharp" : "round", nbCuts, scale_, expected);
      const auto show = [](const char* what, const Sides& sides) {
        std::printf("%s", what);
        for (const Side& one : sides) {
          std::printf(" (%.3f,%.3f)", one.from.GetX(), one.from.GetY());
          if (one.radius) std::printf("arc r%.3f turn %.3f", one.radius, one.turn);
        }
        std::printf(" to (%.3f,%.3f)\n", sides.back().to.GetX(), sides.back().to.GetY());
      };
      show("outer", plan_.outer);
      for (const Sides& hole : plan_.holes) show("hole", hole);
      show("guide", guide_);
      // Written out before the shell is built, so the plan can be read even if the run breaks off
      // later.
      std::fflush(stdout);
    }
    VyrBody* const shell = MakeShell(nbCuts);
    VyrBody* const line = Offset(MakeWire(shell), shell, distance * scale_, side, isSharp);
    if (line) {
      if (const std::string faults = FindFaults(line); !faults.empty()) return faults;
    }
    // No line counts as length 0, which is right where none is expected and otherwise told as too
    // little.
    const double found = line ? MeasureLength(line) / scale_ : 0;
    if (GetSetting("VERBOSE", 0) > 0 && line) {
      for (const VyrEdge* const edge : VyrCellsOf<VyrEdge>(line)) {
        const Place a = Flatten(Eval(*edge, 0)), b = Flatten(Eval(*edge, 1)), c = Flatten(Eval(*edge, 0.5));
        std::printf("  (%.3f,%.3f) (%.3f,%.3f) (%.3f,%.3f) length %.3f, ways %.3f %.3f %.3f\n", a.GetX(), a.GetY(),
                    c.GetX(), c.GetY(), b.GetX(), b.GetY(), edge->GetLength() / scale_, judge.Measure(a),
                    judge.Measure(c), judge.Measure(b));
      }
      std::fflush(stdout);
    }
    // In units of the plan: for an expected length of 100 it is 0.35.
    const double room = 0.05 + 0.003 * expected;
    if (std::abs(found - expected) > room) {
      return std::string(found > expected ? "too much: " : "too little: ") + std::to_string(found) + ", not " +
             std::to_string(expected);
    }
    for (const VyrEdge* const edge : line ? VyrCellsOf<VyrEdge>(line) : VyrListPtrVyrEdge()) {
      for (const double ratio : {0.1, 0.5, 0.9}) {
        const double way = judge.Measure(Flatten(Eval(*edge, ratio)));
        // Length alone would not show a line in the wrong place. Edges of up to 0.1 in the plan
        // are passed over, and the ends of an edge are not looked at.
        if (edge->GetLength() > 0.1 * scale_ && std::abs(way - distance) > 0.02)
          return "a place " + std::to_string(way) + " away, not " + std::to_string(distance);
      }
    }
    return "";
  }

private:
  static VyrMathPoint Eval(const VyrEdge& edge, double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, edge.GetLimits());
    return edge.GetCurve()->EvalPoint(at);
  }
  static constexpr double kBend = 2000;

  VyrMathPoint Lift(const Place& at) const {
    // The x of the plan becomes a length along the arc, so bending keeps lengths and the judge can
    // go on working in the flat plan. A width of 70 drops by about 1.2 at its far side.
    if (isBent_) return {kBend * std::sin(at.GetX() / kBend), at.GetY(), kBend * (std::cos(at.GetX() / kBend) - 1)};
    return frame_.FromFrame(at.GetX() * scale_, at.GetY() * scale_, 0);
  }
  Place Flatten(const VyrMathPoint& at) const {
    if (isBent_) return {kBend * std::atan2(at.GetX(), at.GetZ() + kBend), at.GetY()};
    // What lies off the plane is lost, so this undoes Lift for places on the plate.
    const VyrMathVector off = at - frame_.GetOrigin();
    return {off * frame_.GetFirstDirection() / scale_, off * frame_.GetSecondDirection() / scale_};
  }

  Place Pick(double margin) {
    return {dice_.Between(margin, width_ - margin), dice_.Between(margin, height_ - margin)};
  }

  void MakePlan() {
    width_ = dice_.Between(40, 70), height_ = dice_.Between(30, 60);
    std::vector<Place> border{{0, 0}};
    // A notch in the lower side, and one in the upper one.
    const auto notch = [&](double y, double in, double from, double to) {
      // The places follow the direction of the border: the lower side runs to greater x, the upper
      // one back. So the upper notch is called with its ends exchanged and a negative depth.
      border.insert(border.end(), {{from, y}, {from, y + in}, {to, y + in}, {to, y}});
    };
    // The notch ends at least 5 before the corner. Two notches reach in by 24 at most, less than
    // the least height of 30, so they do not meet.
    const double at = dice_.Between(5, width_ - 15), to = at + dice_.Between(2, 10), deep = dice_.Between(3, 12);
    // Bit 1 stands for the lower notch and bit 2 for the upper one, so 0 gives none and 3 both.
    const int notches = dice_.Below(4);
    if (notches & 1) notch(0, deep, at, to);
    border.push_back({width_, 0}), border.push_back({width_, height_});
    if (notches & 2) notch(height_, -deep, to, at);
    border.push_back({0, height_});
    plan_.outer = MakePolygon(border);
    // One to five tries; a hole that does not fit is dropped and not drawn again, so the plan may
    // end up without holes.
    for (int i = 1 + dice_.Below(5); i > 0; --i) {
      const Place middle = Pick(6);
      const double size = dice_.Between(1, 6), other = dice_.Between(1, 6),
                   turn = dice_.Chance(0.5) ? 0 : dice_.Between(0, 1.5);
      Sides hole = MakeCircle(middle, size, turn);
      if (dice_.Chance(0.5)) {
        const Way x = Point(turn) * size, y = Turn(Point(turn)) * other;
        hole = MakePolygon({middle - x - y, middle + x - y, middle + x + y, middle - x + y});
      } else if (isBent_) {
        // On a bent plate arcs must go, since MakeLoop draws them as circles in a plane.
        hole = Straighten(hole);
      }
      if (IsFree(hole, 1)) plan_.holes.push_back(hole);
    }
  }

  bool IsFree(const Sides& sides, double margin) const {
    for (const Side& side : sides) {
      for (const double t : {0.0, 0.25, 0.5, 0.75, 1.0}) {
        if (!plan_.IsInside(side.Eval(t))) return false;
      }
    }
    return MeasureApart(sides, plan_.outer) > margin && MeasureApart(plan_.outer, sides) > margin &&
           std::ranges::all_of(plan_.holes, [&](const Sides& hole) {
             return MeasureApart(sides, hole) > margin && MeasureApart(hole, sides) > margin &&
                    plan_.Sees(sides.front().from, sides.front().to);
           });
  }

  bool MakeGuide() {
    const int kind = static_cast<int>(GetSetting("GUIDE", dice_.Below(7)));
    for (int tries = 0; tries < 200; ++tries) {
      guide_ = Draw(kind);
      // Only kind 6 without holes draws nothing, and more tries would not change that.
      if (guide_.empty()) return false;
      if (isBent_) guide_ = Straighten(guide_);
      // Kinds 5 and 6 run along the border itself, where no margin can be kept.
      if (kind > 4 || IsFree(guide_, 0.5)) return true;
    }
    return false;
  }

  Sides Draw(int kind) {
    if (kind == 0) return MakePolygon({Pick(1), Pick(1)}, false);
    if (kind == 1) {  // bent
      std::vector<Place> places{Pick(1)};
      double turn = dice_.Between(0, Vyr2PI);
      for (int i = 2 + dice_.Below(3); i > 0; --i) {
        places.push_back(places.back() + Point(turn) * dice_.Between(4, 25));
        turn += dice_.Between(-1.3, 1.3);
      }
      return MakePolygon(places, false);
    }
    if (kind == 2) return {Side::Arc(Pick(3), dice_.Between(3, 30), dice_.Between(0, Vyr2PI), dice_.Between(-3, 3))};
    if (kind == 3)
      return MakeCircle(plan_.holes.empty() || dice_.Chance(0.3) ? Pick(3) : GetMiddle(), dice_.Between(2, 15));
    if (kind == 4) {
      const Place middle = plan_.holes.empty() || dice_.Chance(0.3) ? Pick(3) : GetMiddle();
      const Way x = Way(dice_.Between(2, 12), 0), y = Way(0, dice_.Between(2, 12));
      return MakePolygon({middle - x - y, middle + x - y, middle + x + y, middle - x + y});
    }
    if (kind == 5) return plan_.outer;
    return plan_.holes.empty() ? Sides() : plan_.holes[dice_.Below(static_cast<int>(plan_.holes.size()))];
  }
  Place GetMiddle() {
    const Sides& hole = plan_.holes[dice_.Below(static_cast<int>(plan_.holes.size()))];
    // Half the number of sides further on lies the opposite place: the second half of a circle,
    // the third corner of a box, or side 8 of 16 for a straightened circle. There must be a hole,
    // which both callers see to.
    const Place& opposite = hole[hole.size() / 2].from;
    return hole[0].from + (opposite - hole[0].from) * 0.5;
  }

  PatchBody::Loop MakeLoop(const PatchBody& parts, VyrSurface* surface, const Sides& sides, bool isOuter) {
    std::vector<VyrSurParam> corners;
    for (const Side& side : sides) corners.emplace_back(side.from.GetX() * scale_, side.from.GetY() * scale_);
    // The first side speaks for the whole loop, as arcs and straight sides are not mixed in one.
    // Arcs occur on flat plates only, so the cast to a plane holds.
    if (sides.front().radius) {
      PatchBody::Loop loop;
      for (const Side& side : sides) {
        const VyrSurParam centre(side.centre.GetX() * scale_, side.centre.GetY() * scale_);
        auto* const plane = static_cast<VyrPlane*>(surface);
        loop.push_back(
            {factory_->CreatePCircle(plane, centre, side.radius * scale_, side.start, side.start + side.turn), -1});
      }
      // Holes run to the left in the plan but are handed over the other way round: here by the
      // sense of -1 and the reversed order, below by reversing the corners.
      std::ranges::reverse(loop);
      return loop;
    }
    if (!isOuter) std::ranges::reverse(corners);
    return parts.MakePolygon(surface, corners);
  }

  VyrBody* MakeShell(int nbCuts) {
    VyrSurface* surface = nullptr;
    // The angle of 0.05 times the radius of 2000 gives 100, more than the greatest width of 70,
    // and the length of 100 covers the greatest height of 60.
    if (isBent_) {
      // Its parameters are lengths: from the top to one side, and along.
      surface = factory_->CreateCylinder(VyrMathAxis({0, 0, -kBend}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), kBend, 0, 0.05,
                                         0, 100);
    } else {
      surface = factory_->CreatePlane(
          VyrMathPlane(frame_.GetOrigin(), frame_.GetFirstDirection(), frame_.GetSecondDirection()));
    }
    PatchBody parts(*factory_);
    std::vector<PatchBody::Loop> loops{MakeLoop(parts, surface, plan_.outer, true)};
    for (const Sides& hole : plan_.holes) loops.push_back(MakeLoop(parts, surface, hole, false));
    parts.AddFace(surface, loops);
    VyrBody* shell = parts.MakeShell();
    for (int i = 0; i < nbCuts; ++i) shell = CutAndJoin(shell);
    return shell;
  }

  // Along a line from side to side.
  VyrBody* CutAndJoin(VyrBody* shell) {
    const bool isAcross = dice_.Chance(0.5);
    const double from = dice_.Between(0.2, 0.8), to = dice_.Between(0.2, 0.8);
    // The ends lie 5 outside the plate, so that the wall cuts through the border on both sides.
    const Place a = isAcross ? Place(from * width_, -5) : Place(-5, from * height_),
                b = isAcross ? Place(to * width_, height_ + 5) : Place(width_ + 5, to * height_);
    const VyrMathVector up = frame_.GetThirdDirection() * (20 * scale_);
    // The wall reaches from 20 below the plate to 20 above, far more than a bent plate drops.
    VyrBody* const wall = MakeSheet(*factory_, Lift(a) - up, Lift(b) - Lift(a), up * 2);
    VyrListPtrVyrBody parts;
    for (const VyrHybSelectionMode side : {POSITIVE_POSITIVE_SIDE, NEGATIVE_POSITIVE_SIDE}) {
      const std::unique_ptr<VyrHybSplit> split(
          VyrCreateTopSplitShell(factory_, &data_, shell, wall, side, NO_EXTRAPOLATION));
      split->Run();
      parts.Append(split->GetResult());
    }
    VyrBody* const joined = JoinSheets(parts, 0.001);
    // When the pieces do not join into one domain, the shell stays uncut, so there may be fewer
    // faces than asked for.
    return joined && joined->GetNbDomains() == 1 ? joined : shell;
  }

  VyrBody* MakeWire(VyrBody* shell) {
    VyrListPtrVyrCurve curves;
    for (const Side& side : guide_) {
      if (!side.radius) {
        curves.Append(factory_->CreateLine(Lift(side.from), Lift(side.to)));
        continue;
      }
      // Circles run to the left.
      const VyrMathVector x = frame_.GetFirstDirection(), y = frame_.GetSecondDirection();
      const double sense = side.turn < 0 ? -1 : 1;
      // For a right turn y is reversed and the angles change sign, which leaves the places as they
      // are but makes the angles grow: start 1 and turn -2 become -1 to 1.
      curves.Append(factory_->CreateCircle(VyrMathPlane(Lift(side.centre), x, y * sense), side.radius * scale_,
                                           sense * side.start, sense * (side.start + side.turn)));
    }
    VyrBody* const wire = MakeWireBody(*factory_, curves);
    if (!isBent_) return wire;
    const std::unique_ptr<VyrLayDownOperator> lay(VyrCreateTopLayDown(factory_, &data_, wire, shell));
    // The wire's straight lines cut below the bent plate, by up to 70 * 70 / (8 * 2000) = 0.31
    // over the full width, so the tolerance has to be wider than that.
    lay->SetTolerance(0.5);
    lay->Run();
    return lay->GetResult();
  }

  VyrBody* Offset(VyrBody* wire, VyrBody* shell, double distance, int side, bool isSharp) {
    const double places[] = {0, 1}, distances[] = {distance, distance};
    // The same distance at both ends makes the law constant along the wire.
    VyrLaw* const law = factory_->CreateInterpolatedLaw(2, places, distances);
    const std::unique_ptr<VyrDistanceTool> tool(VyrCreateTopGeodesicDistanceTool(factory_, &data_, side, law));
    const std::unique_ptr<VyrExtrapolParallelTool> joints(CreateExtrapolParallelTool(
        factory_, &data_, tool.get(), shell, isSharp ? VyrExtrapolTangency : VyrExtrapolCorner));
    // The parallel works with the joints, and these with the distance tool, through plain
    // pointers. All three are owned here, so they have to live until Run is done.
    const std::unique_ptr<VyrTopParallel> parallel(VyrCreateTopParallel(joints.get(), wire));
    parallel->Run();
    return parallel->GetResult();
  }

  double width_ = 0, height_ = 0, scale_ = 1;
  bool isBent_ = false;
  VyrMathAxis frame_;
  Plan plan_;
  // The judge in Check refers to this and to plan_, so neither may change once it is made.
  Sides guide_;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Scene scene(seed);
    return scene.Check();
  });
}
