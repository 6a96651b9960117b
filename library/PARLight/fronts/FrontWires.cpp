#include "FrontWires.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <utility>

#include "ParallelChecks.h"
#include "TracedNodes.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrBoxTree.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrGeoFactory.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrMathSegment.h"
#include "VyrShellGaps.h"
#include "VyrSurface.h"
#include "VyrUnitedSets.h"

namespace {

using Nodes = std::vector<VyrTraceNode>;

constexpr double kBow = 0.02;  // of a curve beside its chord
constexpr double kBetween[] = {0.5, 0.25, 0.75};

VyrTraceNode EvalBetween(const ShellRays& rays, int face, const Nodes& nodes, double at) {
  const int before = std::clamp(static_cast<int>(at), 0, static_cast<int>(nodes.size()) - 2);
  const double ratio = at - before;
  if (ratio <= 0) return nodes[before];
  if (ratio >= 1) return nodes[before + 1];
  VyrTraceNode node = GetNodeBetween(nodes[before], nodes[before + 1], ratio);
  node.point = rays.EvalPoint(face, GetUV(node));
  return node;
}

// Its distance from the chords, and where that is, as the number of a node with a ratio.
std::pair<double, double> FindNearest(const Nodes& nodes, const VyrMathPoint& place) {
  std::pair<double, double> nearest(VyrMathInfinite, 0);
  for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
    VyrMathPoint foot;
    double ratio;
    const double length = DistanceMinToSegment(place, nodes[i].point, nodes[i + 1].point, foot, ratio);
    nearest = std::min(nearest, {length, i + ratio});
  }
  return nearest;
}

// Where two curves cross between these nodes, as numbers of nodes with a ratio; false when they do not.
bool FindCrossing(const Nodes& a, std::size_t i, const Nodes& b, std::size_t k, double& atA, double& atB) {
  const VyrMathPoint2D a0 = GetUV(a[i]), a1 = GetUV(a[i + 1]), b0 = GetUV(b[k]), b1 = GetUV(b[k + 1]);
  const VyrMathVector2D da = a1 - a0, db = b1 - b0;
  const auto areApart = [room = kBow * (da.Norm() + db.Norm())](double p, double q, double r, double s) {
    return std::max(p, q) + room < std::min(r, s) || std::max(r, s) + room < std::min(p, q);
  };
  if (areApart(a0.GetX(), a1.GetX(), b0.GetX(), b1.GetX()) || areApart(a0.GetY(), a1.GetY(), b0.GetY(), b1.GetY()))
    return false;
  const double area = da ^ db;
  if (std::abs(area) <= 1e-12 * da.Norm() * db.Norm()) return false;
  double x = std::clamp(((b0 - a0) ^ db) / area, 0.0, 1.0), y = std::clamp(((b0 - a0) ^ da) / area, 0.0, 1.0);
  // On the curves themselves.
  for (int pass = 0; pass < 8; ++pass) {
    const auto eval = [&](const Nodes& nodes, std::size_t n, double ratio) {
      VyrTraceNode node;
      VyrInterpolate(nodes[n], nodes[n + 1], ratio, node);
      return GetUV(node);
    };
    constexpr double kStep = 1e-5;
    const VyrMathPoint2D p = eval(a, i, x), q = eval(b, k, y);
    const VyrMathVector2D dp = (eval(a, i, x + kStep) - p) * (1 / kStep),
                          dq = (eval(b, k, y + kStep) - q) * (1 / kStep);
    const double slant = dp ^ dq;
    if (slant == 0) return false;
    const double moveX = ((q - p) ^ dq) / slant, moveY = ((q - p) ^ dp) / slant;
    x += moveX, y += moveY;
    constexpr double kFar = 2;
    if (std::abs(x) > kFar || std::abs(y) > kFar) return false;
    if (std::abs(moveX) + std::abs(moveY) < 1e-12) break;
  }
  constexpr double kAtNode = 1e-7;
  if (std::min(x, y) < -kAtNode || std::max(x, y) > 1 + kAtNode) return false;
  atA = i + x, atB = k + y;
  return true;
}

bool EndsOnBorder(const ShellRays::Ray& ray) {
  return !ray.isWhole && !ray.isLost;
}

// Not where it is closed only by what was left out between its ends.
bool ComesBack(const FrontWires::Chain& chain) {
  double length = 0;
  for (const FrontWires::Piece& piece : chain.pieces) length += MeasureLength(piece.nodes);
  const VyrMathPoint &start = chain.pieces.front().nodes.front().point, &end = chain.pieces.back().nodes.back().point;
  return 2 * end.DistanceTo(start) < length;
}

// What two neighbouring strings sweep in one face.
struct Strip {
  const ShellRays::Leg &one, &other;
  double baseOne, baseOther;  // lengths at which they start
  double slantOne, slantOther, distance;
  double bow = 0;  // of the front between them, on a bent face

  // The greatest length at which a string between the two may pass the place; none where that lies beside them.
  std::optional<double> Measure(const VyrMathPoint2D& at, bool isFlat) const {
    const std::optional<double> length = Interpolate(at);
    if (!length) return length;
    if (!isFlat) return *length + bow;
    if (slantOne != 0 || slantOther != 0) {
      double share = 1;
      const double miss = MeasureToFront(other.to, share) - baseOther - other.end + distance * GetSurplus(1);
      const double measured = MeasureToFront(at, share);
      return measured - share * miss;
    }
    return MeasureFromOne(at) + std::abs(MeasureFromOne(other.to) - baseOther - other.end);
  }

private:
  // By which a string to a sharp corner is longer than the distance, as a share of that.
  double GetSurplus(double share) const { return 1 / std::cos(slantOne + share * (slantOther - slantOne)) - 1; }
  // The same less the surplus; the share tells which string between the two passes there.
  double MeasureToFront(const VyrMathPoint2D& at, double& share) const {
    const VyrMathVector2D a = one.to - one.from, b = other.to - other.from;
    VyrMathVector2D way = at - (one.from + a * (((other.from - one.from) ^ b) / (a ^ b)));
    if (way * a < 0) way = -way;
    const double turn = a.GetAngleTo(b);
    share = turn > 0 ? std::min(a.GetAngleTo(way) / turn, 1.0) : 0;
    return MeasureFromOne(at) - distance * GetSurplus(share);
  }
  // As if the strings ran as from one centre, or side by side.
  double MeasureFromOne(const VyrMathPoint2D& at) const {
    const VyrMathVector2D a = (one.to - one.from) * (1 / (one.end - one.start)),
                          b = (other.to - other.from) * (1 / (other.end - other.start));
    const double turn = a ^ b;
    constexpr double kParallel = 1e-7;
    if (std::abs(turn) < kParallel) return baseOne + one.start + (at - one.from) * a;
    const double toCentre = ((other.from - one.from) ^ b) / turn;
    const VyrMathVector2D way = at - (one.from + a * toCentre);
    return baseOne + one.start + toCentre + (way * a < 0 ? -way.Norm() : way.Norm());
  }
  std::optional<double> Interpolate(const VyrMathPoint2D& at) const {
    const std::optional<double> first =
        Interpolate(at, {one.from, one.to, other.to}, {baseOne + one.start, baseOne + one.end, baseOther + other.end});
    if (first) return first;
    return Interpolate(at, {one.from, other.to, other.from},
                       {baseOne + one.start, baseOther + other.end, baseOther + other.start});
  }
  static std::optional<double> Interpolate(const VyrMathPoint2D& at, const VyrMathPoint2D (&p)[3],
                                           const double (&lengths)[3]) {
    const double area = (p[1] - p[0]) ^ (p[2] - p[0]);
    if (area == 0) return std::nullopt;
    const double y = ((at - p[0]) ^ (p[2] - p[0])) / area, z = ((p[1] - p[0]) ^ (at - p[0])) / area, x = 1 - y - z;
    if (std::min({x, y, z}) < 0) return std::nullopt;
    return x * lengths[0] + y * lengths[1] + z * lengths[2];
  }
};

}  // namespace

// What all strings of a front sweep inside the shell.
class SweptBand {
public:
  SweptBand(const ShellFront& front, double distance) : rays_(front.GetRays()) {
    AddStrips(front, front.GetStrings(), distance);
    for (const std::vector<ShellFront::String>& strings : front.GetStringsRoundHoles())
      AddStrips(front, strings, distance);
    for (auto& [face, on] : faces_) on.tree = VyrBoxTree(on.boxes);
  }

  // The least length at which a string passes the place.
  double MeasureDepth(int face, const VyrMathPoint2D& at) const {
    double least = VyrMathInfinite;
    const auto found = faces_.find(face);
    if (found == faces_.end()) return least;
    for (const int i : found->second.tree.Find({Lift(at), Lift(at)})) {
      if (const std::optional<double> length = found->second.strips[i].Measure(at, rays_.IsFlat(face)))
        least = std::min(least, *length);
    }
    return least;
  }

private:
  struct OnFace {
    std::vector<Strip> strips;
    std::vector<VyrMathBox> boxes;  // of their parameters
    VyrBoxTree tree;
  };
  void AddStrips(const ShellFront& front, const std::vector<ShellFront::String>& strings, double distance) {
    const auto getBase = [&](const ShellFront::String& string) {
      return string.slant != 0 || !string.ray.isWhole ? string.before : distance - string.ray.GetLast().end;
    };
    for (std::size_t i = 1; i < strings.size(); ++i) {
      const ShellFront::String &a = strings[i - 1], &b = strings[i];
      if (a.family != b.family) continue;
      if (b.link != ShellFront::kSmooth && (a.ray.isWhole || b.ray.isWhole)) continue;
      const double bow = MeasureBow(a, b, distance);
      for (const auto& [first, second] : PairLegs(front.GetLegs(a), front.GetLegs(b))) {
        const ShellRays::Leg &one = *first, &other = *second;
        if (one.face != other.face || PassPole(one, other)) continue;
        OnFace& on = faces_[one.face];
        on.strips.push_back({one, other, getBase(a), getBase(b), a.slant, b.slant, distance, bow});
        VyrMathBox& box = on.boxes.emplace_back();
        box.SetEmpty();
        for (const VyrMathPoint2D& at : {one.from, one.to, other.from, other.to}) box.AddInside(Lift(at));
      }
    }
  }
  // How much too near the front seems to be, where strings between these two count as if the face were flat.
  double MeasureBow(const ShellFront::String& a, const ShellFront::String& b, double distance) const {
    if (b.link != ShellFront::kSmooth || rays_.IsFlat(b.face) || a.slant != 0 || b.slant != 0) return 0;
    VyrTraceNode from = a.end, to = b.end, middle;
    const double way = (to.point - from.point) * from.tangent < 0 ? -1 : 1;
    for (VyrTraceNode* const node : {&from, &to}) {
      node->tangent *= way;
      for (double& change : node->dx) change *= way;
    }
    VyrInterpolate(from, to, 0.5, middle);
    const ShellRays::Leg &one = a.ray.GetLast(), &other = b.ray.GetLast();
    const Strip last{one, other, distance - one.end, distance - other.end, 0, 0, distance};
    return std::max(distance - last.Measure(GetUV(middle), false).value_or(distance), 0.0);
  }

  static VyrMathPoint Lift(const VyrMathPoint2D& at) { return {at.GetX(), at.GetY(), 0}; }
  using Legs = std::span<const ShellRays::Leg>;
  using Pairs = std::vector<std::pair<const ShellRays::Leg*, const ShellRays::Leg*>>;

  // Those that run side by side. On bent faces one string may have taken more steps than its neighbour: then both are
  // cut where either has taken one.
  Pairs PairLegs(Legs one, Legs other) {
    Pairs pairs;
    if (one.size() == other.size()) {
      for (std::size_t i = 0; i < one.size(); ++i) pairs.emplace_back(&one[i], &other[i]);
      return pairs;
    }
    for (std::size_t i = 0, k = 0; i < one.size() && k < other.size();) {
      const std::size_t ends[] = {FindEndOnFace(one, i), FindEndOnFace(other, k)};
      if (one[i].face != other[k].face) return {};
      const double starts[] = {one[i].start, other[k].start},
                   lengths[] = {one[ends[0] - 1].end - starts[0], other[ends[1] - 1].end - starts[1]};
      double done = 0;
      while (i < ends[0] && k < ends[1]) {
        const double next[] = {i + 1 < ends[0] && lengths[0] > 0 ? (one[i].end - starts[0]) / lengths[0] : 1,
                               k + 1 < ends[1] && lengths[1] > 0 ? (other[k].end - starts[1]) / lengths[1] : 1};
        const double to = std::min(next[0], next[1]);
        pairs.emplace_back(&Cut(one[i], starts[0] + done * lengths[0], starts[0] + to * lengths[0]),
                           &Cut(other[k], starts[1] + done * lengths[1], starts[1] + to * lengths[1]));
        done = to;
        i += next[0] <= to, k += next[1] <= to;
      }
      i = ends[0], k = ends[1];
    }
    return pairs;
  }
  static std::size_t FindEndOnFace(Legs legs, std::size_t first) {
    while (first + 1 < legs.size() && !legs[first].exit) ++first;
    return first + 1;
  }
  const ShellRays::Leg& Cut(const ShellRays::Leg& leg, double start, double end) {
    ShellRays::Leg& part = cut_.emplace_back(leg);
    const VyrMathVector2D way = (leg.to - leg.from) * (leg.end > leg.start ? 1 / (leg.end - leg.start) : 0);
    part.from = leg.from + way * (start - leg.start), part.to = leg.from + way * (end - leg.start);
    part.start = start, part.end = end;
    return part;
  }

  // On either side of it: between their parameters lies what is nowhere near them.
  bool PassPole(const ShellRays::Leg& one, const ShellRays::Leg& other) const {
    constexpr double kAside = 0.25;  // of a turn
    if (rays_.IsFlat(one.face)) return false;
    const VyrMathVector2D starts = other.from - one.from, ends = other.to - one.to;
    const auto isFar = [&](double atStart, double atEnd, int direction) {
      const double period = rays_.GetPeriod(one.face, direction);
      return period > 0 && std::max(std::abs(atStart), std::abs(atEnd)) > kAside * period;
    };
    return isFar(starts.GetX(), ends.GetX(), 1) || isFar(starts.GetY(), ends.GetY(), 2);
  }

  const ShellRays& rays_;
  std::map<int, OnFace> faces_;
  std::deque<ShellRays::Leg> cut_;
};

FrontWires::FrontWires(VyrBody* shell, const ShellFront& front, double distance)
    : shell_(shell),
      front_(front),
      band_(std::make_unique<const SweptBand>(front, distance)),
      distance_(distance),
      resolution_(shell->GetFactory()->GetResolution()),
      gap_(GetWidestGap(shell)) {
  if (gap_ <= resolution_) gap_ = 0;
}

FrontWires::~FrontWires() = default;

// Follows the ends of the strings. A part ends where the front comes over an edge, turns back or has a corner, and
// between two families, so that lines and circles are seen as such. What is too short for a curve is left out; its
// neighbours meet there.
class FrontWires::PartFinder {
public:
  PartFinder(FrontWires& owner, const std::vector<ShellFront::String>& strings, End start)
      : owner_(owner), strings_(strings) {
    Begin(owner_.joints_++, start);
  }

  void Add(std::size_t i) {
    const ShellFront::String& string = strings_[i];
    if (i > 0 && string.link != ShellFront::kSmooth) {
      if (string.link != ShellFront::kBroken) {
        Finish(true);
      } else {
        Finish(false, owner_.JudgeEnd(strings_[i - 1], string), owner_.JudgeEnd(string, strings_[i - 1]));
      }
      way_ = 0;
    }
    if (!string.ray.isWhole || (!part_.nodes.empty() && !GoesOn(i))) return;
    part_.face = string.face, part_.family = string.family;
    // Places of a tip are seen from beside the corner, too.
    part_.isHidden = string.slant == 0 && owner_.front_.GetLegs(string).size() < string.ray.legs.size();
    part_.nodes.push_back(string.end);
    // Where the front jumps by a little over an edge or a corner, its parts meet all the same.
    if (part_.nodes.size() == 1 && string.link > ShellFront::kSmooth &&
        string.end.point.DistanceTo(strings_[i - 1].end.point) > owner_.resolution_ / 2) {
      part_.nodes[0] = owner_.MoveTo(strings_[i - 1].end.point, part_.face, part_.nodes[0]);
    }
  }

  // Where the front does not go on, both the end there and the start of the next part are judged.
  void Finish(bool goesOn, End end = {}, End next = {}) {
    std::vector<Part>& parts = owner_.parts_;
    int joint = part_.joints[0];
    if (part_.nodes.size() > 1 && MeasureLength(part_.nodes) > owner_.resolution_) {
      part_.joints[1] = joint = owner_.joints_++;
      parts.push_back(part_);
    }
    if (!goesOn && !parts.empty() && parts.back().joints[1] == joint) {
      parts.back().isFree[1] = end.isFree;
      parts.back().isTorn[1] = end.isTorn;
    }
    if (goesOn) {
      Begin(joint, joint == part_.joints[0] ? End{part_.isFree[0], part_.isTorn[0]} : End());
    } else {
      Begin(owner_.joints_++, next);
    }
  }

private:
  void Begin(int joint, End start) {
    part_ = Part();
    part_.joints[0] = joint;
    part_.isFree[0] = start.isFree;
    part_.isTorn[0] = start.isTorn;
  }

  // Whether the end of this string is another node. Where it turns back, a part begins before it.
  bool GoesOn(std::size_t i) {
    const VyrTraceNode &end = strings_[i].end, &before = strings_[i - 1].end;
    const VyrMathVector move = end.point - before.point;
    if (move.Norm() <= owner_.resolution_ / 100) {
      if (i + 1 == strings_.size() || strings_[i + 1].link != ShellFront::kSmooth) part_.nodes.back() = end;
      return false;
    }
    const int now = move * (end.tangent + before.tangent) < 0 ? -1 : 1;
    if (way_ && now != way_) {
      const VyrTraceNode turn = part_.nodes.back();
      Finish(true);
      part_.nodes = {turn};
    }
    way_ = now;
    // The first one may have been moved beyond it.
    return (end.point - part_.nodes.back().point) * end.tangent * now > 0;
  }

  FrontWires& owner_;
  const std::vector<ShellFront::String>& strings_;
  Part part_;
  int way_ = 0;  // in which the ends move along the front; 0 when none has yet
};

// Of the front with the string, where the next one does not go on. Only a border ends it: that lies between the two, or
// the string runs along it, as beside a wire that does so. No line leads behind a hole along which the string begins.
FrontWires::End FrontWires::JudgeEnd(const ShellFront::String& string, const ShellFront::String& next) const {
  if (!string.ray.isWhole || !next.ray.isWhole) return {EndsOnBorder(string.ray) || EndsOnBorder(next.ray)};
  if (!string.isPastBorder && !next.isPastBorder) return {};
  const ShellRays& rays = front_.GetRays();
  const auto isBesideBorder = [&](int face, const VyrMathPoint2D& at, const VyrMathVector& aside) {
    return EndsOnBorder(rays.Shoot({face, at, aside, resolution_})) ||
           EndsOnBorder(rays.Shoot({face, at, -aside, resolution_}));
  };
  const auto beginsBesideHole = [&] {
    constexpr double kFromStart = 10;  // in resolutions
    const ShellRays::Leg& first = string.ray.legs.front();
    const double ratio = kFromStart * resolution_ / first.end;
    const VyrMathPoint2D at = first.from + (first.to - first.from) * ratio;
    return front_.GoesRoundHoles() && ratio < 1 &&
           isBesideBorder(first.face, at, first.ahead ^ rays.EvalNormal(first.face, at));
  };
  const bool isFree = isBesideBorder(string.face, GetUV(string.end), string.end.tangent) || beginsBesideHole();
  return {isFree, !isFree};
}

void FrontWires::FindParts() {
  const auto follow = [&](const std::vector<ShellFront::String>& some, End start, End end) {
    PartFinder finder(*this, some, start);
    for (std::size_t i = 0; i < some.size(); ++i) finder.Add(i);
    finder.Finish(false, end);
  };
  const std::vector<ShellFront::String>& strings = front_.GetStrings();
  // That of a closed wire is whole, or parted where strings end on a border.
  const bool isOpen = front_.IsOfOpenWire() || strings.size() < 2;
  follow(strings, isOpen ? End{true} : JudgeEnd(strings.front(), strings.back()),
         isOpen ? End{true} : JudgeEnd(strings.back(), strings.front()));
  if (front_.IsClosed() && !parts_.empty()) CloseRing();
  for (const std::vector<ShellFront::String>& some : front_.GetStringsRoundHoles()) follow(some, {true}, {true});
  for (Part& one : parts_) MarkTurned(one);
}

void FrontWires::CloseRing() {
  Part &first = parts_.front(), &last = parts_.back();
  const int joint = last.joints[1];
  for (Part& part : parts_) {
    if (part.joints[1] == joint) part.joints[1] = first.joints[0];
  }
  first.isFree[0] = last.isFree[1] = first.isTorn[0] = last.isTorn[1] = false;
}

void FrontWires::MarkTurned(Part& part) {
  const VyrTraceNode &start = part.nodes[0], &next = part.nodes[1];
  part.isTurned = (next.point - start.point) * (start.tangent + next.tangent) < 0;
  if (!part.isTurned) return;
  for (VyrTraceNode& node : part.nodes) {
    node.tangent *= -1;
    for (double& change : node.dx) change *= -1;
  }
}

// Where the front turns back on a part that goes, what is left may end just beside the part that goes on, as behind a
// round edge that the wire meets square. Lines to sharp tips may also run along one another.
void FrontWires::AddCutsAtEnds(const VyrBoxTree& tree, std::vector<std::vector<Cut>>& cuts) const {
  constexpr double kAlong = 1e-4;
  std::set<int> cusps;
  for (const Part& part : parts_) {
    if (part.isTurned) cusps.insert({part.joints[0], part.joints[1]});
  }
  for (const Part& part : parts_) {
    for (const int side : {0, 1}) {
      const int joint = part.joints[side];
      const bool isCusp = cusps.contains(joint), isAboutCorner = front_.GetOrigins(part.family).Size() > 1;
      if (part.isTurned || (!isCusp && !isAboutCorner)) continue;
      const VyrTraceNode& end = side ? part.nodes.back() : part.nodes.front();
      for (const int i : tree.Find({end.point, end.point}, resolution_)) {
        const Part& other = parts_[i];
        if (&other == &part || other.isTurned || other.face != part.face || other.joints[0] == joint ||
            other.joints[1] == joint) {
          continue;
        }
        const auto [distance, at] = FindNearest(other.nodes, end.point);
        if (distance > resolution_ / 2) continue;
        const VyrMathVector along = EvalBetween(front_.GetRays(), other.face, other.nodes, at).tangent;
        if (isCusp || (along ^ end.tangent).Norm() < kAlong) cuts[i].push_back({at, joint});
      }
    }
  }
}

// On the face.
VyrTraceNode FrontWires::MoveTo(const VyrMathPoint& place, int face, VyrTraceNode node) const {
  const VyrMathPoint2D at = front_.GetRays().FindParam(face, place);
  node.point = front_.GetRays().EvalPoint(face, at);
  node.x[0] = at.GetX(), node.x[1] = at.GetY();
  return node;
}

void FrontWires::CutParts() {
  std::vector<std::vector<Cut>> cuts(parts_.size());
  const VyrBoxTree tree = MakeTreeOfParts();
  AddCutsAtCrossings(tree, cuts);
  AddCutsAtEnds(tree, cuts);
  std::vector<Part> all;
  for (std::size_t i = 0; i < parts_.size(); ++i) SplitPart(parts_[i], std::move(cuts[i]), all);
  parts_ = std::move(all);
}

VyrBoxTree FrontWires::MakeTreeOfParts() const {
  std::vector<VyrMathBox> boxes;
  for (const Part& part : parts_) {
    VyrMathBox& box = boxes.emplace_back();
    box.SetEmpty();
    double longest = 0;
    for (std::size_t i = 0; i < part.nodes.size(); ++i) {
      box.AddInside(part.nodes[i].point);
      if (i > 0) longest = std::max(longest, part.nodes[i].point.DistanceTo(part.nodes[i - 1].point));
    }
    box.Inflate(kBow * longest);
  }
  return VyrBoxTree(boxes);
}

void FrontWires::AddCutsAtCrossings(const VyrBoxTree& tree, std::vector<std::vector<Cut>>& cuts) {
  constexpr double kRoom = 10;
  for (const auto& [a, b] : tree.FindPairs(tree, kRoom * resolution_)) {
    if (b < a || parts_[a].face != parts_[b].face) continue;
    const Nodes &one = parts_[a].nodes, &next = parts_[b].nodes;
    for (std::size_t i = 0; i + 1 < one.size(); ++i) {
      for (std::size_t k = a == b ? i + 2 : 0; k + 1 < next.size(); ++k) {
        double atA, atB;
        if (!FindCrossing(one, i, next, k, atA, atB)) continue;
        const VyrMathPoint place = EvalBetween(front_.GetRays(), parts_[a].face, one, atA).point;
        if (MeetAtJoint(parts_[a], parts_[b], place)) continue;
        // A node belongs to two spans.
        constexpr double kSame = 1e-6;
        const auto isKnown = [&](const Cut& cut) {
          return std::abs(cut.at - atA) < kSame && std::ranges::any_of(cuts[b], [&](const Cut& other) {
                   return other.joint == cut.joint && std::abs(other.at - atB) < kSame;
                 });
        };
        if (std::ranges::any_of(cuts[a], isKnown)) continue;
        cuts[a].push_back({atA, joints_});
        cuts[b].push_back({atB, joints_});
        ++joints_;
      }
    }
  }
}

// Neighbours do.
bool FrontWires::MeetAtJoint(const Part& a, const Part& b, const VyrMathPoint& place) const {
  const auto isAtEnd = [&](const Part& part) {
    return part.nodes.front().point.DistanceTo(place) < resolution_ ||
           part.nodes.back().point.DistanceTo(place) < resolution_;
  };
  const bool areNeighbours = &a != &b && (a.joints[1] == b.joints[0] || a.joints[0] == b.joints[1]);
  return areNeighbours && isAtEnd(a) && isAtEnd(b);
}

void FrontWires::SplitPart(const Part& whole, std::vector<Cut> cuts, std::vector<Part>& parts) const {
  std::ranges::sort(cuts, {}, &Cut::at);
  cuts.push_back({static_cast<double>(whole.nodes.size() - 1), whole.joints[1]});
  Cut from{0, whole.joints[0]};
  for (std::size_t k = 0; k < cuts.size(); ++k) {
    const Cut& to = cuts[k];
    Part part = whole;
    part.joints[0] = from.joint, part.joints[1] = to.joint;
    part.isFree[0] = whole.isFree[0] && k == 0;
    part.isFree[1] = whole.isFree[1] && k + 1 == cuts.size();
    part.isTorn[0] = whole.isTorn[0] && k == 0;
    part.isTorn[1] = whole.isTorn[1] && k + 1 == cuts.size();
    part.nodes = {EvalBetween(front_.GetRays(), whole.face, whole.nodes, from.at)};
    for (int n = static_cast<int>(from.at) + 1; n < to.at; ++n) part.nodes.push_back(whole.nodes[n]);
    part.nodes.push_back(EvalBetween(front_.GetRays(), whole.face, whole.nodes, to.at));
    parts.push_back(std::move(part));
    from = to;
  }
}

double FrontWires::GetSlack() const {
  return 2 * resolution_ + 5e-4 * distance_ + gap_;
}

double FrontWires::GetJump() const {
  return GetSlack() + gap_;
}

double FrontWires::MeasureDepth(int face, const VyrMathPoint2D& at) const {
  return band_->MeasureDepth(face, at);
}

bool FrontWires::IsSwept(int face, const VyrMathPoint2D& at) const {
  const double room = front_.GetRays().IsFlat(face) ? resolution_ / 5 + gap_ : GetSlack();
  return band_->MeasureDepth(face, at) < distance_ - room;
}

bool FrontWires::IsSwept(const Part& part) const {
  const double last = static_cast<double>(part.nodes.size() - 1);
  return std::ranges::any_of(kBetween, [&](double ratio) {
    return IsSwept(part.face, GetUV(EvalBetween(front_.GetRays(), part.face, part.nodes, ratio * last)));
  });
}

bool FrontWires::Sweeps(const VyrBody* wires, double room) const {
  const ShellRays& rays = front_.GetRays();
  const double least = distance_ - std::max(GetSlack(), room);
  return std::ranges::any_of(VyrCellsOf<VyrEdge>(wires), [&](VyrEdge* edge) {
    VyrListPtrVyrCell carriers;
    edge->GetLyingOnCells(shell_, carriers);
    const int face = carriers.Size() ? rays.FindFace(VyrAs<VyrFace>(carriers[1])) : -1;
    // What was carried on over a round edge is nearest just beside it.
    constexpr double kAtEnd = 1e-3;
    // Of a long edge only a piece as short as the distance may be too near, as where it passes an end of the wire.
    const int steps = static_cast<int>(std::clamp(4 * edge->GetLength() / distance_, 10.0, 1000.0));
    for (int i = 0; i <= steps && face >= 0; ++i) {
      VyrCrvParam at;
      at.SetParam(std::clamp(static_cast<double>(i) / steps, kAtEnd, 1 - kAtEnd), edge->GetLimits());
      if (band_->MeasureDepth(face, rays.FindParam(face, edge->GetCurve()->EvalPoint(at))) < least) return true;
    }
    return false;
  });
}

bool FrontWires::IsBeside(const Piece& piece, const std::vector<VyrTraceNode>& nodes) const {
  const double middle = static_cast<double>(piece.nodes.size() - 1) / 2;
  const VyrTraceNode node = EvalBetween(front_.GetRays(), piece.face, piece.nodes, middle);
  return FindNearest(nodes, node.point).first < resolution_ / 2;
}

std::vector<FrontWires::Chain> FrontWires::Find() {
  FindParts();
  CutParts();
  const std::vector<Chain> chains = JoinParts(TakeLeft());
  // What is left beside a whole line is the same one: the front runs there twice.
  const auto isDouble = [&](const Piece& piece) {
    return std::ranges::any_of(chains, [&](const Chain& chain) {
      return chain.isWhole && std::ranges::any_of(chain.pieces, [&](const Piece& other) {
               return other.face == piece.face && IsBeside(piece, other.nodes);
             });
    });
  };
  std::vector<Chain> own;
  for (const Chain& chain : chains) {
    if (chain.isWhole || !std::ranges::all_of(chain.pieces, isDouble)) own.push_back(chain);
  }
  return own;
}

// Joints at which parts begin (0) and end (1).
struct FrontWires::Ends {
  Ends(const std::vector<Part>& parts, int joints) : at{std::vector<char>(joints), std::vector<char>(joints)} {
    for (const Part& part : parts) {
      for (const int side : {0, 1}) at[side][part.joints[side]] = 1;
    }
  }
  // No other part leads there, or on from there.
  bool IsLoose(const Part& part, int side) const { return !part.isFree[side] && !at[1 - side][part.joints[side]]; }

  std::vector<char> at[2];
};

// All but what is nearer to the wire, runs there twice or leads nowhere.
std::vector<FrontWires::Part> FrontWires::TakeLeft() {
  // Where it comes too near to an end of the wire the line ends, and where it goes on behind a hole.
  std::set<int> atEnds;
  std::vector<Part> kept;
  for (const Part& part : parts_) {
    if (front_.IsAboutEnd(part.family) || part.isHidden) atEnds.insert({part.joints[0], part.joints[1]});
  }
  for (Part& part : parts_) {
    if (part.isTurned || part.isHidden || front_.IsAboutEnd(part.family) || IsSwept(part)) continue;
    for (const int side : {0, 1}) part.isFree[side] |= atEnds.contains(part.joints[side]);
    kept.push_back(std::move(part));
  }
  isAllSwept_ = kept.empty() && !parts_.empty();
  // Two that run side by side are one.
  std::map<std::pair<int, int>, std::vector<Nodes>> known;
  std::erase_if(kept, [&](const Part& part) {
    std::vector<Nodes>& others = known[{part.joints[0], part.joints[1]}];
    const bool isDouble = std::ranges::any_of(others, [&](const Nodes& nodes) { return IsBeside(part, nodes); });
    if (!isDouble) others.push_back(part.nodes);
    return isDouble;
  });
  JoinOnEdges(kept);
  if (gap_ > 0) JoinInGaps(kept);
  // Ends beyond a crossing at a flat angle lie hardly deeper than the front. What is torn off is no whole line.
  const Ends ends(kept, joints_);
  DropLoose(kept, [&](const Part& part) {
    const bool isTorn = (part.isTorn[0] && ends.IsLoose(part, 0)) || (part.isTorn[1] && ends.IsLoose(part, 1));
    return !isTorn || MeasureLength(part.nodes) <= GetJump();
  });
  return kept;
}

// Those that end where no other one begins, or begin where none ends, until there are none.
template <class Fits>
void FrontWires::DropLoose(std::vector<Part>& parts, Fits fits) const {
  for (std::size_t before = 0; before != parts.size();) {
    before = parts.size();
    const Ends ends(parts, joints_);
    std::erase_if(parts,
                  [&](const Part& part) { return (ends.IsLoose(part, 0) || ends.IsLoose(part, 1)) && fits(part); });
  }
}

// Two lines that cross right on an edge of the shell do so on no face: each ends there where the other one begins.
void FrontWires::JoinOnEdges(std::vector<Part>& parts) const {
  MergeShort(parts, resolution_);
  const Ends ends(parts, joints_);
  for (Part& part : parts) {
    if (!ends.IsLoose(part, 1)) continue;
    const auto next = std::ranges::find_if(parts, [&](const Part& other) {
      return other.face != part.face && ends.IsLoose(other, 0) &&
             other.nodes.front().point.DistanceTo(part.nodes.back().point) < resolution_;
    });
    if (next != parts.end()) part.joints[1] = next->joints[0];
  }
}

// Beside a gap the front may go to and fro by as much, and cross itself: there all is one place.
void FrontWires::MergeShort(std::vector<Part>& parts, double longest) const {
  const auto isShort = [&](const Part& part) {
    return !part.isFree[0] && !part.isFree[1] && MeasureLength(part.nodes) <= longest;
  };
  VyrUnitedSets places(joints_);
  for (const Part& part : parts) {
    if (isShort(part)) places.Unite(part.joints[0], part.joints[1]);
  }
  std::erase_if(parts, isShort);
  for (Part& part : parts) {
    for (int& joint : part.joints) joint = places.Find(joint);
  }
}

// Two lines that cross between the sides of a gap do so on no face: each ends at one of these, or goes on beyond it.
void FrontWires::JoinInGaps(std::vector<Part>& parts) const {
  const std::shared_ptr<const VyrFaceTree> faces = VyrFaceTree::Get(VyrCellsOf<VyrFace>(shell_));
  // What went on along such a side to its crossing with that.
  DropLoose(parts, [&](const Part& part) {
    return VyrIsAcrossGaps(*faces, part.nodes.front().point, part.nodes.back().point);
  });
  for (const bool onlyLoose : {true, false}) {
    const Ends ends(parts, joints_);
    // Nothing but what is loose itself goes on there.
    const auto isOpen = [&](const Part& other, int side) {
      return std::ranges::all_of(parts, [&](const Part& next) {
        return next.joints[1 - side] != other.joints[side] || (!onlyLoose && ends.IsLoose(next, side));
      });
    };
    for (Part& part : parts) {
      for (const int side : {0, 1}) {
        if (!ends.IsLoose(part, side) || !isOpen(part, side)) continue;
        const Part* const next = FindNextInGap(*faces, parts, part, side, isOpen);
        if (next) part.joints[side] = next->joints[1 - side];
      }
    }
  }
  MergeShort(parts, GetJump());
}

// The nearest part that may go on there. A step of the wire in a gap moves its line aside by as much.
template <class Test>
const FrontWires::Part* FrontWires::FindNextInGap(const VyrFaceTree& faces, const std::vector<Part>& parts,
                                                  const Part& part, int side, Test isOpen) const {
  const auto getEnd = [](const Part& one, int at) { return (at ? one.nodes.back() : one.nodes.front()).point; };
  const VyrMathPoint end = getEnd(part, side);
  const Part* nearest = nullptr;
  double least = VyrMathInfinite;
  for (const Part& other : parts) {
    const VyrMathPoint start = getEnd(other, 1 - side);
    const double away = end.DistanceTo(start);
    if (&other == &part || away >= least || other.isFree[1 - side] || !isOpen(other, 1 - side)) continue;
    if (away > GetJump() && !VyrIsAcrossGaps(faces, end, start)) continue;
    nearest = &other;
    least = away;
  }
  return nearest;
}

std::vector<FrontWires::Chain> FrontWires::JoinParts(std::vector<Part> kept) const {
  std::vector<char> isUsed(kept.size(), 0);
  std::vector<std::vector<int>> atJoints[2];  // by their start, and by their end
  for (const int side : {0, 1}) {
    atJoints[side].resize(joints_);
    for (std::size_t i = 0; i < kept.size(); ++i) atJoints[side][kept[i].joints[side]].push_back(static_cast<int>(i));
  }
  const auto takeNext = [&](int joint, int side) {
    const std::vector<int>& there = atJoints[side][joint];
    const auto next = std::ranges::find_if(there, [&](int i) { return !isUsed[i]; });
    if (next == there.end()) return -1;
    isUsed[*next] = 1;
    return *next;
  };
  std::vector<Chain> chains;
  for (std::size_t i = 0; i < kept.size(); ++i) {
    if (std::exchange(isUsed[i], 1)) continue;
    std::deque<int> order{static_cast<int>(i)};
    for (int next; (next = takeNext(kept[order.back()].joints[1], 0)) >= 0;) order.push_back(next);
    Chain chain;
    chain.isClosed = kept[order.back()].joints[1] == kept[order.front()].joints[0];
    for (int next; !chain.isClosed && (next = takeNext(kept[order.front()].joints[0], 1)) >= 0;) order.push_front(next);
    chain.isWhole = chain.isClosed || (kept[order.front()].isFree[0] && kept[order.back()].isFree[1]);
    for (const int one : order) {
      if (MeasureLength(kept[one].nodes) <= resolution_ && order.size() > 1) continue;
      if (!chain.pieces.empty()) Connect(chain.pieces.back(), kept[one]);
      chain.pieces.push_back(std::move(kept[one]));
    }
    if (chain.pieces.empty() || (chain.isClosed && !ComesBack(chain))) continue;
    if (chain.isClosed && chain.pieces.size() > 1) Connect(chain.pieces.back(), chain.pieces.front());
    chains.push_back(std::move(chain));
  }
  return chains;
}

void FrontWires::Connect(Piece& piece, Piece& next) const {
  VyrTraceNode &end = piece.nodes.back(), &start = next.nodes.front();
  constexpr double kMost = 3;  // what is wider is the gap of a joint, or a tangle beside that
  const double apart = end.point.DistanceTo(start.point);
  const double most = std::max(kMost * resolution_, piece.face == next.face ? 2 * kMost * gap_ : 0);
  if (apart <= resolution_ / 2 || apart > most) return;
  const VyrTraceNode moved = MoveTo(start.point, piece.face, end);
  // Beside a corner both may reach beyond the other one: led back, a short one would be no curve.
  const bool isShorter = piece.face == next.face && MeasureLength(piece.nodes) < MeasureLength(next.nodes);
  if (!isShorter && moved.point.DistanceTo(start.point) < resolution_ / 2) {
    end = moved;
  } else {
    start = MoveTo(end.point, next.face, start);
  }
}
