/*
 * Makes a parallel in three stages: shift every segment and join the shifted ones at the corners,
 * find where this raw line crosses itself, then split it there and keep the parts that stay far
 * enough from the polyline. The kept parts are chained into pieces by the places where their ends
 * meet. The stages share raw_ and have to run in this order, since each uses what the one before
 * left there. Until the end a source is an index into the cleaned guide; Compute turns it back
 * into a segment of the caller's polyline.
 */
#include "VyrPolylineOffset.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace {

using Segment = VyrPolylineOffset::Segment;

// A segment of the raw parallel with the places where it is crossed.
struct RawSegment {
  Segment segment;
  double lowest;             // that a true piece may come near to the polyline
  std::vector<double> cuts;  // places from 0 to 1
};

VyrMathPoint2D Eval(const Segment& segment, double t) {
  return segment.start + (segment.end - segment.start) * t;
}

// Clamping the foot point to the segment makes the ends count beyond it. The division needs two
// different ends, which Compute sees to for the guide.
double GetDistance(const VyrMathPoint2D& point, const VyrMathPoint2D& a, const VyrMathPoint2D& b) {
  const VyrMathVector2D along = b - a;
  const double t = std::clamp((point - a) * along / along.SquareNorm(), 0.0, 1.0);
  return (point - a - along * t).Norm();
}

// Segments by their range along x, so that only near ones are looked at.
class Slabs {
public:
  explicit Slabs(const std::vector<Segment>& segments) : segments_(segments) {
    for (std::size_t i = 0; i < segments.size(); ++i) {
      const auto [low, high] = std::minmax({segments[i].start.GetX(), segments[i].end.GetX()});
      order_.push_back({low, high, static_cast<int>(i)});
      widest_ = std::max(widest_, high - low);
    }
    std::sort(order_.begin(), order_.end(), [](const Range& a, const Range& b) { return a.low < b.low; });
  }
  // The ranges are sorted by their low end, so one that still reaches low cannot start before low
  // - widest_. With a widest range of 4 and a search from 10, the walk starts at 6 and passes over
  // a range from 7 to 8 by its high end.
  template <class Visit>
  void ForNear(double low, double high, Visit visit) const {
    auto at = std::lower_bound(order_.begin(), order_.end(), low - widest_,
                               [](const Range& range, double x) { return range.low < x; });
    for (; at != order_.end() && at->low <= high; ++at) {
      if (at->high >= low) visit(at->segment);
    }
  }
  // A point at exactly the distance is not nearer.
  bool IsNearer(const VyrMathPoint2D& point, double distance) const {
    bool found = false;
    ForNear(point.GetX() - distance, point.GetX() + distance,
            [&](int i) { found = found || GetDistance(point, segments_[i].start, segments_[i].end) < distance; });
    return found;
  }

private:
  struct Range {
    double low, high;
    int segment;
  };
  // Held by reference, so the segments must outlive this object and stay unchanged.
  const std::vector<Segment>& segments_;
  std::vector<Range> order_;
  double widest_ = 0;
};

class Offset {
public:
  Offset(std::vector<Segment> guide, bool isClosed, double distance, bool isRounded, double deviation)
      : guide_(std::move(guide)), isClosed_(isClosed), distance_(distance), isRounded_(isRounded) {
    const double radius = std::abs(distance);
    // Lengths up to this count as nothing, and ends this close count as one place.
    slack_ = 1e-6 * radius;
    // The largest angle whose chord leaves the arc by no more than the deviation. For radius 10
    // and deviation 0.1 it is 2 * acos(0.99), about 0.283, so a quarter turn takes 6 chords. The
    // bound of 0.5 holds a step to 120 degrees at most.
    step_ = 2 * std::acos(std::max(0.5, 1 - std::min(deviation, 0.5 * radius) / radius));
  }

  std::vector<VyrPolylineOffset::Piece> Run() {
    MakeRaw();
    FindCrossings();
    return ChainTruePieces();
  }

private:
  // The direction turned a quarter to the left, with the sign of the distance: a segment along x
  // with distance 2 is shifted by (0, 2), with -2 by (0, -2).
  VyrMathVector2D GetShift(const Segment& segment) const {
    VyrMathVector2D along = segment.end - segment.start;
    along.Normalize();
    return VyrMathVector2D(-along.GetY(), along.GetX()) * distance_;
  }
  void Add(const VyrMathPoint2D& from, const VyrMathPoint2D& to, int source, double lowest) {
    // The limit is lowered by the slack, since a true parallel lies just at the distance and
    // rounding would otherwise throw it out.
    if ((to - from).Norm() > slack_) raw_.push_back({{from, to, source}, lowest - slack_, {}});
  }

  void MakeRaw() {
    const double radius = std::abs(distance_);
    const int count = static_cast<int>(guide_.size());
    for (int i = 0; i < count; ++i) {
      const VyrMathVector2D shift = GetShift(guide_[i]);
      Add(guide_[i].start + shift, guide_[i].end + shift, i, radius);
      // An open polyline has no corner after its last segment, so the parallel simply stops there.
      if (i + 1 == count && !isClosed_) break;
      AddCorner(i, shift, GetShift(guide_[(i + 1) % count]));
    }
  }

  void AddCorner(int i, const VyrMathVector2D& before, const VyrMathVector2D& after) {
    const double radius = std::abs(distance_);
    const VyrMathPoint2D corner = guide_[i].end;
    const double turn = std::atan2(before ^ after, before * after);
    // A gap opens on the outer side of a turn, as for a left turn with the parallel on the right.
    // On the inner side the shifted segments overlap, and a straight link keeps the raw line
    // connected.
    const bool isGap = turn * distance_ < 0;
    const double half = std::abs(turn) / 2;
    // The tip lies at radius / cos(half), already about 14 times the radius at this limit. A full
    // reversal has to take the rounded way, because 1 + cos(turn) below would be zero.
    constexpr double kSharpest = 1.5;  // beyond that half turn the tip would lie far away
    if (!isGap) {
      // Cut off later on.
      Add(corner + before, corner + after, i, radius);
    } else if (isRounded_ || half > kSharpest) {
      const int steps = std::max(1, static_cast<int>(std::ceil(std::abs(turn) / step_)));
      // The middle of a chord is nearer to the corner than the radius. With the 6 chords for
      // radius 10 it is 10 * cos(0.131), about 9.91; tested against the full radius, the chords
      // would be dropped.
      const double lowest = radius * std::cos(half / steps);
      VyrMathVector2D from = before;
      for (int k = 1; k <= steps; ++k) {
        const double angle = turn * k / steps, c = std::cos(angle), s = std::sin(angle);
        // The last chord ends at the given shift itself, not at a rotated copy, so that the next
        // segment meets it exactly.
        const VyrMathVector2D to =
            k == steps ? after
                       : VyrMathVector2D(c * before.GetX() - s * before.GetY(), s * before.GetX() + c * before.GetY());
        Add(corner + from, corner + to, i, lowest);
        from = to;
      }
    } else {
      // Where both shifted lines meet. For shifts (0, -2) and (2, 0) the turn is a quarter, the
      // cosine is 0 and the tip is (2, -2).
      const VyrMathVector2D tip = (before + after) * (1 / (1 + std::cos(turn)));
      Add(corner + before, corner + tip, i, radius);
      // From the tip on, the line runs along the next segment, which after the last one is the
      // first again.
      Add(corner + tip, corner + after, i + 1 == static_cast<int>(guide_.size()) ? 0 : i + 1, radius);
    }
  }

  void FindCrossings() {
    std::vector<Segment> segments;
    for (const RawSegment& raw : raw_) segments.push_back(raw.segment);
    const Slabs slabs(segments);
    for (int i = 0; i < static_cast<int>(raw_.size()); ++i) {
      const auto [low, high] = std::minmax({segments[i].start.GetX(), segments[i].end.GetX()});
      slabs.ForNear(low - slack_, high + slack_, [&](int j) {
        // Each pair is taken once, as Cross enters the cuts on both segments.
        if (j > i) Cross(raw_[i], raw_[j]);
      });
    }
  }

  void Cross(RawSegment& first, RawSegment& second) const {
    const Segment &one = first.segment, &other = second.segment;
    const VyrMathVector2D a = one.end - one.start, b = other.end - other.start, apart = other.start - one.start;
    const double area = a ^ b;
    if (std::abs(area) > 1e-12 * a.Norm() * b.Norm()) {
      // Solves one.start + a * s = other.start + b * t. With a = (4, 0), b = (0, 4) and apart =
      // (1, -1) the area is 16 and both places are 4 / 16 = 0.25.
      const double s = (apart ^ b) / area, t = (apart ^ a) / area;
      if (s < 0 || s > 1 || t < 0 || t > 1) return;
      first.cuts.push_back(s);
      second.cuts.push_back(t);
    } else if (std::abs(apart ^ a) <= slack_ * a.Norm()) {
      // They run along each other: the common stretch gets the same ends on both.
      const auto cut = [](RawSegment& segment, const VyrMathPoint2D& at) {
        const VyrMathVector2D along = segment.segment.end - segment.segment.start;
        const double t = (at - segment.segment.start) * along / along.SquareNorm();
        if (t > 0 && t < 1) segment.cuts.push_back(t);
      };
      cut(first, other.start), cut(first, other.end);
      cut(second, one.start), cut(second, one.end);
    }
  }

  struct Part {
    Segment segment;
    int from = 0, to = 0;
    bool isUsed = false;
  };

  // Cuts at 0, 0.25 and 1 give two parts, judged by their middles at 0.125 and 0.625. Equal cuts
  // give a part without length, which is dropped.
  std::vector<Part> FindTrueParts() {
    std::vector<Part> parts;
    const Slabs slabs(guide_);
    for (RawSegment& raw : raw_) {
      raw.cuts.push_back(0);
      raw.cuts.push_back(1);
      std::sort(raw.cuts.begin(), raw.cuts.end());
      for (std::size_t k = 1; k < raw.cuts.size(); ++k) {
        const double s = raw.cuts[k - 1], t = raw.cuts[k];
        const Segment part{Eval(raw.segment, s), Eval(raw.segment, t), raw.segment.source};
        if ((part.end - part.start).Norm() <= slack_ || slabs.IsNearer(Eval(raw.segment, (s + t) / 2), raw.lowest))
          continue;
        parts.push_back({part});
      }
    }
    return parts;
  }

  // Ends in one place get one number.
  int NumberEnds(std::vector<Part>& parts) const {
    struct End {
      VyrMathPoint2D place;
      // Points into the parts, so the vector must not grow or shrink while the ends are numbered.
      int* number;
    };
    std::vector<End> ends;
    for (Part& part : parts) {
      ends.push_back({part.segment.start, &part.from});
      ends.push_back({part.segment.end, &part.to});
    }
    std::sort(ends.begin(), ends.end(), [](const End& a, const End& b) { return a.place.GetX() < b.place.GetX(); });
    int count = 0;
    for (std::size_t i = 0; i < ends.size(); ++i) {
      *ends[i].number = count++;
      // Sorted by x, the ends that can match lie directly before this one. A match takes over the
      // earlier number, so some numbers stay unused, and the count returned is a bound for them,
      // not the number of places.
      for (std::size_t k = i; k-- > 0 && ends[i].place.GetX() - ends[k].place.GetX() <= slack_;) {
        if ((ends[i].place - ends[k].place).Norm() > slack_) continue;
        *ends[i].number = *ends[k].number;
        break;
      }
    }
    return count;
  }

  // What leads nowhere, or runs along another part, is none of a closed parallel.
  void DropSpurs(std::vector<Part>& parts, int nbNodes) const {
    std::vector<int> entering(nbNodes), leaving(nbNodes);
    for (const Part& part : parts) ++leaving[part.from], ++entering[part.to];
    // Dropping one part can leave its neighbour without a predecessor or successor, so the search
    // repeats until nothing changes. For an open polyline it does not start, since its pieces have
    // free ends.
    for (bool isChanged = isClosed_; isChanged;) {
      isChanged = false;
      std::erase_if(parts, [&](const Part& part) {
        if (entering[part.from] && leaving[part.to]) return false;
        --leaving[part.from], --entering[part.to];
        return isChanged = true;
      });
    }
  }

  std::vector<VyrPolylineOffset::Piece> ChainTruePieces() {
    std::vector<Part> parts = FindTrueParts();
    const int nbNodes = NumberEnds(parts);
    std::set<std::pair<int, int>> seen;
    // Of parts with the same start and end, the first one stays; otherwise a stretch covered twice
    // would come out twice.
    std::erase_if(parts, [&](const Part& part) { return !seen.insert({part.from, part.to}).second; });
    DropSpurs(parts, nbNodes);

    std::multimap<int, int> starts;
    std::vector<int> entering(nbNodes);
    for (std::size_t i = 0; i < parts.size(); ++i) {
      starts.emplace(parts[i].from, static_cast<int>(i));
      ++entering[parts[i].to];
    }
    std::vector<VyrPolylineOffset::Piece> pieces;
    const auto walk = [&](std::size_t first) {
      if (parts[first].isUsed) return;
      pieces.emplace_back();
      for (int at = static_cast<int>(first); at >= 0;) {
        parts[at].isUsed = true;
        pieces.back().push_back(parts[at].segment);
        // A closed piece ends where it comes back to its start.
        const auto [low, high] = starts.equal_range(parts[at].to);
        const auto next = std::find_if(low, high, [&](const auto& start) { return !parts[start.second].isUsed; });
        at = next == high || parts[at].to == parts[first].from ? -1 : next->second;
      }
    };
    // Starts that nothing enters go first, so that an open piece is walked from its beginning and
    // not broken in the middle. What is left unused then belongs to rings, which may be entered
    // anywhere.
    for (std::size_t i = 0; i < parts.size(); ++i) {
      if (!entering[parts[i].from]) walk(i);
    }
    for (std::size_t i = 0; i < parts.size(); ++i) walk(i);
    return pieces;
  }

  std::vector<Segment> guide_;
  bool isClosed_;
  double distance_;
  bool isRounded_;
  double slack_, step_;
  std::vector<RawSegment> raw_;
};

}  // namespace

std::vector<VyrPolylineOffset::Piece> VyrPolylineOffset::Compute(const std::vector<VyrMathPoint2D>& points,
                                                                 bool isClosed, double distance, bool isRounded,
                                                                 double deviation) {
  std::vector<Segment> guide;
  const int count = static_cast<int>(points.size());
  for (int i = 0; i < (isClosed ? count : count - 1); ++i) guide.push_back({points[i], points[(i + 1) % count], i});
  // Segments without length have no direction to shift. The others keep the number given above, so
  // the sources may have holes.
  std::erase_if(guide, [](const Segment& segment) { return segment.start == segment.end; });
  if (guide.empty()) return {};
  // The polyline is its own parallel here, and a zero radius would be divided by in Offset.
  if (distance == 0) return {guide};
  std::vector<Piece> pieces = Offset(guide, isClosed, distance, isRounded, deviation).Run();
  for (Piece& piece : pieces) {
    // If segment 1 had no length, the guide holds the sources 0, 2, 3, and index 1 becomes 2.
    for (Segment& segment : piece) segment.source = guide[segment.source].source;
  }
  return pieces;
}
