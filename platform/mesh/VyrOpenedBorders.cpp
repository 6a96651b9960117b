/*
 * Cuts open a face that goes round a periodic surface, so that its border becomes one closed line
 * in the parameter plane. Lines with turns are moved to the front: a single one is opened to a
 * pole, two are joined to each other. Without any, a frame from pole to pole is added if the
 * borders can only be holes. A cut runs there and back one turn apart, with equal points and seam
 * numbers on both sides. The caller's lines are changed in place.
 */
#include "VyrOpenedBorders.h"

#include <algorithm>

#include "VyrBoxTree.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {
using Line = VyrFaceLoops::Line;
using Points = std::vector<VyrFaceBorderPoint>;

// The ends of each segment must lie on different sides of the other's line. A product of 0 passes,
// so touching counts as meeting, and so do two segments on one common line, even with a gap
// between them.
bool AreMeeting(const VyrMathPoint2D& a, const VyrMathPoint2D& b, const VyrMathPoint2D& c, const VyrMathPoint2D& d) {
  return ((b - a) ^ (c - a)) * ((b - a) ^ (d - a)) <= 0 && ((d - c) ^ (a - c)) * ((d - c) ^ (b - c)) <= 0;
}

class BorderOpener {
public:
  BorderOpener(const VyrFace& face, const VyrTessSettings& settings, std::vector<Line>& lines)
      : surface_(*face.GetSurface()),
        side_(face.GetGeometryOrientation()),
        resolution_(face.GetTolerance().GetResolution()),
        settings_(settings),
        lines_(lines) {
    surface_.GetLimits().GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  }

  bool Run() {
    const auto isRound = [](const Line& line) { return !(line.turns == VyrMathVector2D()); };
    const auto first = std::stable_partition(lines_.begin(), lines_.end(), isRound);
    // Without round lines the face is closed in the plane already, unless it holds both poles. The
    // order matters: HoldsBothPoles also chooses the direction that AddFrame works with.
    if (first == lines_.begin()) return !HoldsBothPoles() || AddFrame();
    Choose(lines_.front().turns.GetX() != 0 ? 0 : 1);
    Points open;
    // Three or more round lines leave open empty and fail. The lines have then changed their
    // order, but none is lost.
    if (first - lines_.begin() == 1) {
      open = OpenToPole(lines_[0]);
    } else if (first - lines_.begin() == 2) {
      open = OpenBetween(lines_[0], lines_[1]);
    }
    if (open.empty()) return false;
    lines_.erase(lines_.begin(), first);
    // The new line has no turns left: it closes in the plane, and it goes first.
    lines_.insert(lines_.begin(), {std::move(open), true, {}});
    return true;
  }

private:
  // Round the surface, and from pole to pole.
  void Choose(int around) {
    around_ = around;
    period_ = surface_.GetPeriod(around + 1);
    turn_ = around == 0 ? VyrMathVector2D(period_, 0) : VyrMathVector2D(0, period_);
  }
  double Along(const VyrMathPoint2D& uv) const { return around_ == 0 ? uv.GetX() : uv.GetY(); }
  double Height(const VyrMathPoint2D& uv) const { return around_ == 0 ? uv.GetY() : uv.GetX(); }
  VyrMathPoint2D At(double along, double height) const {
    return around_ == 0 ? VyrMathPoint2D(along, height) : VyrMathPoint2D(height, along);
  }
  VyrMathPoint Eval(const VyrMathPoint2D& uv) const { return surface_.EvalPoint({uv.GetX(), uv.GetY()}); }

  // A place is a pole when the points at 0, a quarter and a half turn coincide within the
  // resolution. Unbounded heights are refused before anything is evaluated there.
  bool IsPole(double height) const {
    if (std::abs(height) >= VyrMathInfinite) return false;
    const VyrMathPoint here = Eval(At(0, height));
    return std::ranges::all_of(std::initializer_list<double>{0.25, 0.5}, [&](double part) {
      return Eval(At(part * period_, height)).DistanceTo(here) <= resolution_;
    });
  }

  // All borders are holes then. Which way a sliver runs tells nothing.
  bool HoldsBothPoles() {
    const auto isPeriodic = [this](int k) { return surface_.GetPeriod(k + 1) > 0; };
    // Exactly one direction must be periodic; a torus, periodic in both, has no poles.
    if (isPeriodic(0) == isPeriodic(1)) return false;
    Choose(isPeriodic(0) ? 0 : 1);
    if (!IsPole(low_[1 - around_]) || !IsPole(high_[1 - around_])) return false;
    return std::ranges::all_of(lines_, [this](const Line& line) {
      // Signed area as a fan of triangles from the first point. A hole runs against the side of
      // the face: the unit square (0,0), (0,1), (1,1), (1,0) has area -1 and length 4, so with
      // side 1 it passes while 1 exceeds 40 resolutions.
      double area = 0, length = 0;
      for (std::size_t i = 0; i < line.points.size(); ++i) {
        const VyrMathPoint2D &a = line.points[i].uv, &b = line.points[(i + 1) % line.points.size()].uv;
        area += ((a - line.points[0].uv) ^ (b - line.points[0].uv)) / 2;
        length += (b - a).Norm();
      }
      return !line.isBorder || -side_ * area > 10 * resolution_ * length;
    });
  }

  // It may begin and end at points of the borders.
  bool IsClear(const VyrMathPoint2D& from, const VyrMathPoint2D& to) const {
    // The way starts on a border, so segments that touch its ends there must not count as
    // crossings.
    const auto isEnd = [&](const VyrMathPoint2D& at) {
      constexpr double kRounding = 1e-12;
      return std::min((at - from).Norm(), (at - to).Norm()) <= kRounding * period_;
    };
    for (const Line& line : lines_) {
      const std::size_t count = line.points.size();
      for (std::size_t i = 0; i < count; ++i) {
        // A line that is no border is not closed, so it has no segment from its last point to its
        // first.
        if (i + 1 == count && !line.isBorder) continue;
        const VyrMathPoint2D a = line.points[i].uv;
        const VyrMathPoint2D b = i + 1 < count ? line.points[i + 1].uv : line.points[0].uv + line.turns;
        // Lines may lie whole turns away from the way. With period 6, a way at 13 and a point at
        // 1, the nearest copy is 2 turns on; its neighbours are tried too, since a segment can
        // reach across.
        const double nearest = std::round((Along(from) - Along(a)) / period_);
        for (const double turns : {nearest - 1, nearest, nearest + 1}) {
          const VyrMathPoint2D start = a + turn_ * turns, end = b + turn_ * turns;
          if (!isEnd(start) && !isEnd(end) && AreMeeting(from, to, start, end)) return false;
        }
      }
    }
    return true;
  }

  // Places between two of the parameter plane, as close as the limits of the mesh ask for.
  void AddBetween(const VyrMathPoint2D& from, const VyrMathPoint2D& to, std::vector<VyrMathPoint2D>& way,
                  int depth = 0) const {
    // Two halvings are made regardless, since the middle of an S-shaped curve can lie on its
    // chord. That gives at least 3 places, and at most 4095, in order from one end to the other.
    constexpr int kFirstHalves = 2, kMostHalves = 12;
    const VyrMathPoint2D middle = from + (to - from) * 0.5;
    const VyrMathPoint start = Eval(from), end = Eval(to), between = Eval(middle);
    VyrMathPoint nearest;
    double ratio;
    VyrMathVector normals[2];
    // Where the surface has no normal at an end, the angle is not tested.
    const bool hasNormals = surface_.EvalNormal({from.GetX(), from.GetY()}, normals[0]) &&
                            surface_.EvalNormal({to.GetX(), to.GetY()}, normals[1]);
    const bool isFine = DistanceMinToSegment(between, start, end, nearest, ratio) <= settings_.GetSag() &&
                        start.DistanceTo(end) <= settings_.GetStep() &&
                        (!hasNormals || normals[0].GetAngleTo(normals[1]) <= settings_.GetMaxAngle());
    if (depth >= kMostHalves || (isFine && depth >= kFirstHalves)) return;
    AddBetween(from, middle, way, depth + 1);
    way.push_back(middle);
    AddBetween(middle, to, way, depth + 1);
  }

  // From the end of a line to a place, without either: there, and the same places a turn away for the way back.
  struct Way {
    Points there, back;
  };
  Way MakeWay(const VyrMathPoint2D& from, const VyrMathPoint2D& to, const VyrMathVector2D& turnBack) {
    std::vector<VyrMathPoint2D> places;
    AddBetween(from, to, places);
    Way way;
    for (const VyrMathPoint2D& uv : places) {
      VyrFaceBorderPoint point;
      point.uv = uv;
      point.point = Eval(uv);
      // One number for both copies of a place, and a new one for each place: 1, 2, 3 there come
      // back as 3, 2, 1.
      point.seam = ++seams_;
      way.there.push_back(point);
      point.uv = uv + turnBack;
      way.back.push_back(point);
    }
    std::ranges::reverse(way.back);
    return way;
  }

  // The pole is one point in space but a whole side in the plane, so all its entries share point
  // and seam number and differ in parameters only. A greatest angle of a quarter pi gives 8 steps,
  // hence 9 entries with both ends.
  void AddPole(const VyrMathPoint2D& from, const VyrMathVector2D& round, Points& line) {
    const int count = std::max(4, static_cast<int>(std::ceil(Vyr2PI / settings_.GetMaxAngle())));
    VyrFaceBorderPoint point;
    point.point = Eval(from);
    point.freeDirection = around_ + 1;
    point.seam = ++seams_;
    for (int i = 0; i <= count; ++i) {
      point.uv = from + round * (static_cast<double>(i) / count);
      line.push_back(point);
    }
  }

  // Once round, beginning at one of its points, which comes again in the end.
  static Points GoRound(const Line& line, std::size_t from) {
    Points round;
    // Points past the end of the list belong to the next turn: from 2 in a line of 4 come 2, 3, 0,
    // 1, 2, the last three moved by the turns.
    for (std::size_t i = from; i <= from + line.points.size(); ++i) {
      round.push_back(line.points[i % line.points.size()]);
      if (i >= line.points.size()) round.back().uv = round.back().uv + line.turns;
    }
    return round;
  }
  static void Append(const Points& next, Points& line) { line.insert(line.end(), next.begin(), next.end()); }

  Points OpenToPole(const Line& round) {
    // The face lies to the left of its border, seen on the side of the surface's normal.
    const bool isLeftUp = (round.turns * turn_ > 0) == (around_ == 0), isUp = isLeftUp == (side_ > 0);
    // With the first parameter periodic, a line running up in it on side 1 has the face above and
    // takes the high pole. Side -1 turns that round, and so does a periodic second parameter,
    // where left of the line means lower heights.
    const double pole = isUp ? high_[1 - around_] : low_[1 - around_];
    if (!IsPole(pole)) return {};
    std::vector<std::size_t> starts(round.points.size());
    for (std::size_t i = 0; i < starts.size(); ++i) starts[i] = i;
    const auto isNearer = [&](std::size_t a, std::size_t b) {
      return std::abs(pole - Height(round.points[a].uv)) < std::abs(pole - Height(round.points[b].uv));
    };
    // Points nearest to the pole in height are tried first, and the first one with a clear
    // straight way is taken.
    std::ranges::stable_sort(starts, isNearer);
    const auto above = [&](const VyrMathPoint2D& uv) { return At(Along(uv), pole); };
    const auto start = std::ranges::find_if(
        starts, [&](std::size_t i) { return IsClear(round.points[i].uv, above(round.points[i].uv)); });
    if (start == starts.end()) return {};
    Points open = GoRound(round, *start);
    const VyrMathPoint2D end = open.back().uv;
    // With a start at 1 and a turn of 6, the border ends at 7, the way climbs there, the pole
    // leads from 7 back to 1, and the way back descends at 1 to the start.
    const Way way = MakeWay(end, above(end), round.turns * -1);
    Append(way.there, open);
    AddPole(above(end), round.turns * -1, open);
    Append(way.back, open);
    return open;
  }

  // The shortest way that is clear.
  Points OpenBetween(const Line& first, const Line& second) {
    // The two borders must run round in opposite senses, so that after both the line is back in
    // the turn where it began.
    if (!(first.turns + second.turns == VyrMathVector2D())) return {};
    struct Pair {
      double length;
      std::size_t first, second;
    };
    std::vector<VyrMathBox> places;
    for (const VyrFaceBorderPoint& point : second.points) places.emplace_back(point.point, point.point);
    const VyrBoxTree tree(places);
    std::vector<Pair> pairs;
    for (std::size_t i = 0; i < first.points.size(); ++i) {
      const VyrMathPoint& from = first.points[i].point;
      tree.VisitNearest(from, [&](int nearest, double squareDistance) {
        pairs.push_back({std::sqrt(squareDistance), i, static_cast<std::size_t>(nearest)});
        return false;
      });
    }
    // Lengths are measured in space, not in the plane, where distances can be distorted.
    std::ranges::stable_sort(pairs, {}, &Pair::length);
    for (const Pair& pair : pairs) {
      Points open = GoRound(first, pair.first), other = GoRound(second, pair.second);
      const VyrMathPoint2D end = open.back().uv;
      // Brings the second line into the turn nearest to the end of the first: with period 6, an
      // end at 13 and a start at 2, it moves by 12 to 14.
      const VyrMathVector2D shift = turn_ * std::round((Along(end) - Along(other.front().uv)) / period_);
      for (VyrFaceBorderPoint& point : other) point.uv = point.uv + shift;
      if (!IsClear(end, other.front().uv)) continue;
      const Way way = MakeWay(end, other.front().uv, first.turns * -1);
      Append(way.there, open);
      Append(other, open);
      Append(way.back, open);
      return open;
    }
    return {};
  }

  // From pole to pole and back, with all borders as holes in it.
  bool AddFrame() {
    double least = VyrMathInfinite, greatest = -VyrMathInfinite;
    for (const VyrFaceBorderPoint& point : lines_.front().points) {
      least = std::min(least, Along(point.uv));
      greatest = std::max(greatest, Along(point.uv));
    }
    constexpr int kPlaces = 16;
    for (int i = 0; i < kPlaces; ++i) {
      // The first try lies opposite the middle of the first line: a hole from 1 to 3 with period 6
      // gives a frame from -1 to 5. Further tries go round in sixteenths of a turn.
      const double seam = (least + greatest - period_) / 2 + i * period_ / kPlaces;
      const VyrMathPoint2D bottom = At(seam + period_, low_[1 - around_]), top = At(seam + period_, high_[1 - around_]);
      if (!IsClear(bottom, top)) continue;
      Points frame;
      const Way way = MakeWay(bottom, top, turn_ * -1);
      // Along the low pole, up the far side, back along the high pole and down the near side.
      AddPole(bottom - turn_, turn_, frame);
      Append(way.there, frame);
      AddPole(top, turn_ * -1, frame);
      Append(way.back, frame);
      // As built, the frame has its inside on the left if the first parameter is periodic, and on
      // the right if the second is. It is reversed where that does not suit the side of the face.
      if ((around_ == 0) != (side_ > 0)) std::ranges::reverse(frame);
      lines_.insert(lines_.begin(), {std::move(frame), true, {}});
      return true;
    }
    return false;
  }

  const VyrSurface& surface_;
  const int side_;
  const double resolution_;
  const VyrTessSettings& settings_;
  std::vector<Line>& lines_;
  double low_[2], high_[2], period_ = 0;
  VyrMathVector2D turn_;
  // The counter runs on through all ways and poles of a face, so a seam number stands for one
  // place only.
  int around_ = 0, seams_ = 0;
};
}  // namespace

bool VyrOpenBorders(const VyrFace& face, const VyrTessSettings& settings, std::vector<Line>& lines) {
  return BorderOpener(face, settings, lines).Run();
}
