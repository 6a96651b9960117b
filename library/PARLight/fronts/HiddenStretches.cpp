/*
 * Finds the stretches of parallel wires from which the way back over a shell to the guide wire is
 * barred by the shell's border, and builds wires without them. LeaveOut asks Find for the
 * stretches of a wire, Find searches edge by edge, and SettleAtGap then reconciles the results on
 * both sides of a joint. For one edge, feet of the border mark where the answer may change, Look
 * shoots a ray between two such places, and bisection sharpens the ends found. Stretches are pairs
 * of curve parameters, sorted and rising whichever way the wire runs, and MakeSeen relies on that
 * order.
 */
#include "HiddenStretches.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "EdgeCarriers.h"
#include "ParallelChecks.h"
#include "ShellFront.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrGeoFactory.h"
#include "VyrKroJournalList.h"
#include "VyrMacroPoint.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShellGaps.h"
#include "VyrSubstitution.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"

// Along one edge of the parallel.
class HiddenStretches::Look {
public:
  Look(const HiddenStretches& owner, const VyrWire& parallel, int position) : owner_(owner) {
    auto* const edge = static_cast<VyrEdge*>(parallel.GetCell(position));
    const VyrCrvLimits limits = edge->GetLimits();
    low_ = limits.GetLow().GetParam(), high_ = limits.GetHigh().GetParam();
    // A mean length per unit of parameter: an edge of length 20 over parameters 0 to 4 gives 5.
    // Measure and the tolerances of FindEnd and Find rest on it, so they are exact only on evenly
    // parametrised curves.
    speed_ = edge->GetLength() / (high_ - low_);
    // At the wire the way back may lie on the border.
    margin_ = std::min(owner.distance_ / 2, 3 * owner.resolution_ + owner.gap_);
    // The ray stops short of the wire by the margin. With distance 10, resolution 0.01 and gap
    // 0.05 the margin is min(5, 0.08) = 0.08, so the ray is 9.92 long.
    start_ =
        ShellFront::LeaveEdge(owner.rays_, owner.shell_, parallel, position, -owner.side_, owner.distance_ - margin_);
    // Over a gap it may lie on nothing.
    isBeyondBorder_ = !start_ && VyrAs<VyrEdge>(FindCarriers(edge, owner.shell_)[1]);
  }

  double GetLow() const { return low_; }
  double GetHigh() const { return high_; }
  double Measure(double from, double to) const { return speed_ * (to - from); }

  // With isFromCorner set, the answer comes from a second ray aimed at a corner of the guide. Find
  // then samples more densely, as its places were made for the straight way back.
  struct View {
    bool isHidden, isFromCorner;
  };
  // Where the way back would end beside the wire, the place lies at a sharp tip: that is seen from its corner, too.
  View LookFrom(double at) const {
    // Without a start no ray can be shot, and the whole edge gets the same answer.
    if (!start_) return {isBeyondBorder_, false};
    ShellRays::Start start = start_(at);
    const ShellRays::Ray back = owner_.rays_.Shoot(start);
    if (!IsBarred(back, start.length)) return {false, false};
    const std::optional<VyrMathPoint> corner = owner_.FindCorner(
        owner_.rays_.EvalPoint(start.face, start.uv), FindFoot(back, start.length), back.GetLast().ahead, 2 * margin_);
    if (!corner) return {true, false};
    // This changes the direction and length of start, so the foot for FindCorner has to be worked
    // out before.
    Aim(start, *corner);
    return {IsBarred(owner_.rays_.Shoot(start), start.length), true};
  }
  bool IsHidden(double at) const { return LookFrom(at).isHidden; }

  // Between two places of which only one is hidden. Most often it is the one that is expected.
  double FindEnd(double from, double expected, double to, bool isHidden) const {
    // The tolerance is a length, a tenth of the resolution, turned into a step of the parameter.
    const double close = kExact * owner_.resolution_ / speed_;
    // Two looks settle it if the answer flips right at the expected place, which spares the
    // bisection.
    if (IsHidden(expected - close) == isHidden && IsHidden(expected + close) != isHidden) return expected;
    // isHidden is the answer at from, and to must have the other one. Each halving keeps it so,
    // and the change stays enclosed.
    while (to - from > close) {
      const double middle = (from + to) / 2;
      (IsHidden(middle) == isHidden ? from : to) = middle;
    }
    return (from + to) / 2;
  }

private:
  static constexpr double kExact = 0.1;  // in resolutions

  // A wire on the border bars no way: over joints whose sheets have slipped it may come there early. Nor does a border
  // that the way leaves by less than a gap, or than it is off over a bent shell.
  bool IsBarred(const ShellRays::Ray& back, double length) const {
    constexpr double kOff = 1e-3;  // for each unit of length
    // With gap 0.05, margin 0.08 and length 10 this is max(0.1, 0.09) = 0.1. On a longer way the
    // second term takes over.
    const double leeway = std::max(2 * owner_.gap_, margin_ + kOff * length);
    const ShellRays::Leg* const exit = owner_.rays_.FindWayOut(back);
    // A way that leaves the shell within two margins of the guide has practically arrived and
    // counts as free.
    if (!exit || owner_.guide_.FindWay(exit->exitAt).length <= 2 * margin_) return false;
    const VyrMathVector rest = FindFoot(back, length) - exit->exitAt;
    constexpr int kSteps = 4;
    // Four places from the exit to the foot are tried, not just the foot, since the way may swing
    // off the border and come back to it. One place beyond the leeway is enough to bar it.
    for (int i = 1; i <= kSteps; ++i) {
      const VyrMathPoint place = exit->exitAt + rest * (static_cast<double>(i) / kSteps);
      if (VyrGetDistanceFrom(*exit->exit, place) > leeway) return true;
    }
    return false;
  }
  // Beyond the border as the surface goes on there.
  VyrMathPoint FindFoot(const ShellRays::Ray& back, double length) const {
    // The length not used up by the last leg is laid off straight in the parameter plane of its
    // face. For length 10 and a last leg that ends at 7, the foot lies 3 further on.
    const ShellRays::Leg& last = back.GetLast();
    const VyrMathVector2D way = owner_.rays_.Flatten(last.face, last.to, last.ahead);
    return owner_.rays_.EvalPoint(last.face, last.to + way * (length - last.end));
  }
  // Nearly up to there. On bent shells that is not quite the way in space.
  void Aim(ShellRays::Start& start, const VyrMathPoint& at) const {
    constexpr int kPasses = 8;
    // Each pass takes the way into the tangent plane at the start, shoots, and adds the miss to
    // the way for the next pass. It stops once the miss is below the resolution, or after eight
    // passes.
    const VyrMathVector normal = owner_.rays_.EvalNormal(start.face, start.uv);
    VyrMathVector way = at - owner_.rays_.EvalPoint(start.face, start.uv);
    for (int i = 0; i < kPasses; ++i) {
      way -= normal * (way * normal);
      start.length = way.Norm();
      start.direction = way * (1 / start.length);
      const ShellRays::Ray ray = owner_.rays_.Shoot(start);
      // A ray without legs has no last leg from which FindFoot could go on.
      if (ray.legs.empty()) break;
      const VyrMathVector miss = at - FindFoot(ray, start.length);
      if (miss.Norm() < owner_.resolution_) break;
      way += miss;
    }
    // As with the straight way, the ray must end before the wire, or a border there would count as
    // a bar.
    start.length -= margin_;
  }

  // Held by reference, so a Look must not outlive its owner.
  const HiddenStretches& owner_;
  std::function<ShellRays::Start(double)> start_;  // none where the shell does not reach on that side
  bool isBeyondBorder_;
  double low_, high_, speed_, margin_;
};

HiddenStretches::HiddenStretches(const ShellRays& rays, VyrBody* shell, const VyrWire& guide, int side, double distance)
    : rays_(rays),
      shell_(shell),
      guide_(&guide),
      side_(side),
      distance_(distance),
      resolution_(shell->GetFactory()->GetResolution()),
      gap_(GetWidestGap(shell)),
      border_(rays.GetBorder()) {
  for (const VyrVertex* const vertex : VyrCellsOf<VyrVertex>(&guide)) corners_.push_back(vertex->GetMathPoint());
  // Box i belongs to border_[i], and the tree hands these numbers back to Find. The order of
  // border_ must therefore not change once the tree is built.
  std::vector<VyrMathBox> boxes(border_.size());
  for (std::size_t i = 0; i < boxes.size(); ++i) border_[i]->GetBoundingBox(boxes[i]);
  tree_ = VyrBoxTree(boxes);
}

namespace {

// What is left of an edge, as its wire runs.
std::vector<VyrEdge*> MakeSeen(VyrBody* body, VyrEdge* edge, short sense,
                               const std::vector<std::pair<double, double>>& hidden) {
  // Expects the stretches sorted by rising parameter and apart from one another. An edge's own
  // direction may run against its parameter, and the wire may run against the edge, so both are
  // sorted out here.
  VyrEdgeCurve* const curve = edge->GetCurve();
  VyrCrvParam first, last;
  edge->GetEndParams(first, last);
  const bool isRising = first < last;
  const double low = std::min(first, last).GetParam(), high = std::max(first, last).GetParam();
  struct End {
    VyrVertex* vertex;
    VyrPointOnEdgeCurve* point;
  };
  const auto makeEnd = [&](double at) -> End {
    // At its own ends the edge keeps its vertices. LeaveOut compares vertices by pointer, and new
    // ones here would tear the wire apart at its joints.
    if (at <= low || at >= high)
      return {(at <= low) == isRising ? edge->GetStartVertex() : edge->GetEndVertex(), nullptr};
    VyrPointOnEdgeCurve* const point = body->GetFactory()->CreatePointOnEdgeCurve(curve, curve, {at, curve});
    return {body->CreateVertex(body->GetFactory()->CreateMacroPoint({point})), point};
  };
  std::vector<VyrEdge*> seen;
  const auto add = [&](double from, double to) {
    // Nothing is left before a stretch that begins at the low end, nor behind one that reaches the
    // high end.
    if (from >= to) return;
    End start = makeEnd(from), end = makeEnd(to);
    if (!isRising) std::swap(start, end);
    seen.push_back(VyrMakeEdgeOnSameCurve(body, edge, start.vertex, start.point, end.vertex, end.point));
  };
  double from = low;
  // For an edge from 0 to 10 with 0 to 2 and 5 to 6 hidden, the first add is empty, the next gives
  // 2 to 5, and the one after the loop 6 to 10.
  for (const auto& [start, end] : hidden) {
    add(from, start);
    from = end;
  }
  add(from, high);
  // The pieces were made by rising parameter. The wire runs down the parameter if just one of the
  // two directions is turned, and then their order must be turned as well.
  if (isRising != (sense > 0)) std::ranges::reverse(seen);
  return seen;
}

}  // namespace

// Returns null if nothing is hidden, and the journal stays untouched then. Edges without hidden
// stretches are passed on as they are and not reported.
VyrBody* HiddenStretches::LeaveOut(const VyrBody& wires, VyrKroJournalList* journal) const {
  std::map<const VyrCell*, Stretches> hidden;
  for (const VyrDomain* const domain : VyrDomainsOf(&wires)) {
    const auto* const wire = VyrAs<VyrWire>(domain);
    if (!wire) continue;
    std::vector<Stretches> found = Find(*wire);
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      if (!found[i - 1].empty()) hidden[wire->GetCell(i)] = std::move(found[i - 1]);
    }
  }
  if (hidden.empty()) return nullptr;
  VyrUnfinishedBody rest(wires.GetFactory());
  for (const VyrDomain* const wire : VyrDomainsOf(&wires)) {
    // A ring begins behind the first gap.
    const int count = wire->GetNbCells();
    // Starting in the middle of a seen run would split it in two. If a ring has no gap, first ends
    // at count + 1, and the modulo below turns that into 1 again.
    int first = 1;
    while (wire->IsClosed() && first <= count && !hidden.contains(wire->GetCell(first))) ++first;
    VyrWire* part = nullptr;
    VyrVertex* end = nullptr;
    const auto add = [&](VyrEdge* edge, short sense) {
      VyrVertex* const start = sense > 0 ? edge->GetStartVertex() : edge->GetEndVertex();
      // A new wire begins wherever an edge does not start at the vertex where the last one ended,
      // so a hidden stretch splits the wire without further bookkeeping.
      if (!part || start != end) rest.Get()->AddDomain(part = rest.Get()->CreateWire(), 3);
      part->AddCell(edge, sense);
      end = sense > 0 ? edge->GetEndVertex() : edge->GetStartVertex();
    };
    std::pair<VyrEdge*, short> ahead(nullptr, 1);  // of that gap, on the same edge: it comes last
    for (int i = 0; i < count; ++i) {
      short sense = 1;
      auto* const edge = static_cast<VyrEdge*>(wire->GetCell((first - 1 + i) % count + 1, &sense));
      const auto found = hidden.find(edge);
      if (found == hidden.end()) {
        add(edge, sense);
        continue;
      }
      std::vector<VyrEdge*> seen = MakeSeen(rest.Get(), edge, sense, found->second);
      if (journal) {
        // A wholly hidden edge has no pieces and is reported as deleted only.
        for (VyrEdge* const piece : seen) journal->ReportCreation({edge}, piece);
        journal->ReportDeletion({edge});
      }
      const auto getStart = [sense](const VyrEdge* one) {
        return sense > 0 ? one->GetStartVertex() : one->GetEndVertex();
      };
      // If 4 to 6 is hidden on the first edge from 0 to 10 of a ring, the ring begins with 6 to
      // 10. The piece 0 to 4 is held back, so that it can join the end of the last edge.
      if (i == 0 && wire->IsClosed() && !seen.empty() && getStart(seen.front()) == getStart(edge)) {
        ahead = {seen.front(), sense};
        seen.erase(seen.begin());
      }
      for (VyrEdge* const piece : seen) add(piece, sense);
    }
    if (ahead.first) add(ahead.first, ahead.second);
  }
  return rest.Keep();
}

// Tells whether an edge merely leads across a gap between its neighbours. Such an edge is not
// searched by itself; it becomes hidden only if SettleAtGap joins the stretches on both sides.
bool HiddenStretches::IsBridge(const VyrWire& parallel, int position) const {
  // About 0.57 degrees.
  constexpr double kStraight = 0.99995;  // cosine
  const int count = parallel.GetNbCells();
  const bool isBetween = parallel.IsClosed() ? count > 1 : position > 1 && position < count;
  // The first and last edge of an open wire have a neighbour on one side only and cannot be
  // bridges.
  if (gap_ == 0 || !isBetween) return false;
  const double length = static_cast<const VyrEdge&>(*parallel.GetCell(position)).GetLength();
  if (length <= gap_ + resolution_) return true;
  if (length > kVyrLongestWayAcross * (gap_ + resolution_)) return false;
  const int before = position > 1 ? position - 1 : count, after = position < count ? position + 1 : 1;
  const auto goesStraight = [&](int from, int to) {
    return parallel.GetTangentAtEnd(from, -1) * parallel.GetTangentAtEnd(to, 1) > kStraight;
  };
  // The neighbours run in line with each other, but the edge between them kinks at one end at
  // least: a step sideways across the gap.
  return goesStraight(before, after) && !(goesStraight(before, position) && goesStraight(position, after));
}

std::vector<HiddenStretches::Stretches> HiddenStretches::Find(const VyrWire& parallel) const {
  std::vector<Stretches> hidden(parallel.GetNbCells());
  std::vector<int> onFaces;
  for (int i = 1; i <= parallel.GetNbCells(); ++i) {
    if (IsBridge(parallel, i)) continue;
    hidden[i - 1] = Find(parallel, i);
    onFaces.push_back(i);
  }
  // Pairs each searched edge with the one before it, skipping bridges. For edges 1, 3 and 4 of a
  // ring the pairs are 4 and 1, 1 and 3, 3 and 4; an open wire lacks the first of these.
  for (std::size_t k = parallel.IsClosed() ? 0 : 1; k < onFaces.size(); ++k)
    SettleAtGap(parallel, onFaces[k > 0 ? k - 1 : onFaces.size() - 1], onFaces[k], hidden);
  return hidden;
}

void HiddenStretches::SettleAtGap(const VyrWire& parallel, int before, int after,
                                  std::vector<Stretches>& hidden) const {
  // One edge as seen from the joint: at is its parameter there, other the one at its far end.
  // GetNearest and what builds on it need at least one stretch. As hidden is a reference, changes
  // reach the caller's list even through a const End.
  struct End {
    Stretches& hidden;
    double at, other, length;

    std::pair<double, double>& GetNearest() const { return at > other ? hidden.back() : hidden.front(); }
    double& GetNearSide() const { return at > other ? GetNearest().second : GetNearest().first; }
    double Measure(double from, double to) const { return length * std::abs((to - from) / (at - other)); }
    double MeasureSeen() const { return Measure(at, GetNearSide()); }
    double MeasureHidden() const { return Measure(GetNearest().first, GetNearest().second); }
  };
  const auto getEnd = [&](int position, bool isAtEnd) -> End {
    short sense = 1;
    const auto& edge = static_cast<const VyrEdge&>(*parallel.GetCell(position, &sense));
    VyrCrvParam ends[2];
    edge.GetEndParams(ends[0], ends[1]);
    // An index into the edge's own order of ends, not a sign of the higher parameter. If the wire
    // runs against the edge, it leaves at the edge's start.
    const bool isHigh = isAtEnd == (sense > 0);
    return {hidden[position - 1], ends[isHigh].GetParam(), ends[!isHigh].GetParam(), edge.GetLength()};
  };
  const End last = getEnd(before, true), first = getEnd(after, false);
  // Too little is seen around the joint to be worth keeping, so both stretches are drawn up to it
  // and the bridges between are hidden whole.
  if (!last.hidden.empty() && !first.hidden.empty() && last.MeasureSeen() + first.MeasureSeen() <= GetLeastSeen()) {
    last.GetNearSide() = last.at, first.GetNearSide() = first.at;
    const int count = parallel.GetNbCells();
    // Goes round the ring if need be: with 5 edges, before 4 and after 2, it visits 5 and 1.
    for (int i = before % count + 1; i != after; i = i % count + 1) {
      const VyrCrvLimits limits = static_cast<const VyrEdge*>(parallel.GetCell(i))->GetLimits();
      hidden[i - 1] = {{limits.GetLow().GetParam(), limits.GetHigh().GetParam()}};
    }
    return;
  }
  for (const End& end : {last, first}) {
    // A stretch right at the joint and no longer than the gap is dropped as an effect of the gap.
    // The list is checked anew for each end, since in a ring both may lie on the same edge.
    if (!end.hidden.empty() && end.MeasureSeen() <= resolution_ && end.MeasureHidden() <= gap_ + resolution_) {
      end.hidden.erase(end.at > end.other ? std::prev(end.hidden.end()) : end.hidden.begin());
    }
  }
}

HiddenStretches::Stretches HiddenStretches::Find(const VyrWire& parallel, int position) const {
  const auto& edge = static_cast<const VyrEdge&>(*parallel.GetCell(position));
  VyrMathBox box;
  // An edge without a box counts as wholly seen.
  if (!edge.GetBoundingBox(box)) return {};
  const Look look(*this, parallel, position);
  std::vector<double> places{look.GetLow(), look.GetHigh()};
  for (const int i : tree_.Find(box, distance_)) AddPlacesBehind(*border_[i], edge, places);
  std::ranges::sort(places);
  // The resolution as a step of the parameter: 0.01 at speed 5 gives 0.002. Places closer than
  // half of this are merged.
  const double least = resolution_ / look.Measure(0, 1);
  std::vector<double> apart{places.front()};
  for (const double place : places) {
    if (place - apart.back() > least / 2) apart.push_back(place);
  }
  Stretches hidden;
  double before = 0;
  bool wasHidden = false;
  const auto goOn = [&](double from, double middle, bool isHidden) {
    // The last sample and this one enclose the change, and from is where it is expected. At the
    // low end there is no earlier sample, so the end is taken as it stands.
    const double end =
        from == look.GetLow() || isHidden == wasHidden ? from : look.FindEnd(before, from, middle, wasHidden);
    if (isHidden && !wasHidden) {
      // If too little is seen since the last stretch, that one is opened again instead of starting
      // another.
      if (!hidden.empty() && look.Measure(hidden.back().second, end) <= GetLeastSeen()) {
        hidden.back().second = look.GetHigh();
      } else {
        // A new stretch provisionally reaches to the high end, so one that never closes is already
        // right. Ends within a resolution of the edge's ends snap to them, which spares MakeSeen
        // tiny pieces.
        hidden.emplace_back(end - look.GetLow() < least ? look.GetLow() : end, look.GetHigh());
      }
    } else if (wasHidden && !isHidden) {
      hidden.back().second = look.GetHigh() - end < least ? look.GetHigh() : end;
    }
    before = middle;
    wasHidden = isHidden;
  };
  for (std::size_t i = 1; i < apart.size(); ++i) {
    // One look in the middle stands for the whole span, because the answer is expected to change
    // only at the places collected.
    const double from = apart[i - 1], to = apart[i], middle = (from + to) / 2;
    const Look::View view = look.LookFrom(middle);
    if (!view.isFromCorner) {
      goOn(from, middle, view.isHidden);
      continue;
    }
    // From there the border is seen elsewhere.
    constexpr int kSteps = 10;
    // For a span from 2 to 3 the looks are at 2.05, 2.15 and so on up to 2.95.
    const double step = (to - from) / kSteps;
    for (int k = 0; k < kSteps; ++k) {
      const double at = from + (k + 0.5) * step;
      goOn(from + k * step, at, look.IsHidden(at));
    }
  }
  std::erase_if(hidden, [&](const auto& one) { return one.second - one.first < least; });
  return hidden;
}

std::optional<VyrMathPoint> HiddenStretches::FindCorner(const VyrMathPoint& place, const VyrMathPoint& foot,
                                                        const VyrMathVector& back, double room) const {
  // A foot this close to the guide has reached it, so no corner is needed.
  if (guide_.FindWay(foot).length <= room) return std::nullopt;
  const WirePlaces::Way way = guide_.FindWay(place);
  // If the guide's nearest point to the place is one of its corners, that corner is the one to aim
  // at.
  const auto isThere = [&](const VyrMathPoint& corner) { return corner.DistanceTo(way.to) <= resolution_; };
  if (std::ranges::any_of(corners_, isThere)) return way.to;
  // Over a bend the foot is known but roughly.
  if (way.length <= distance_ + resolution_) return std::nullopt;
  std::optional<VyrMathPoint> nearest;
  for (const VyrMathPoint& corner : corners_) {
    // Only corners about level with the foot, measured along the way back, come into question; the
    // one closest to the foot wins.
    if (std::abs((corner - foot) * back) > room) continue;
    if (!nearest || corner.DistanceTo(foot) < nearest->DistanceTo(foot)) nearest = corner;
  }
  return nearest;
}

// Collects the feet on the edge of the border's ends and of the places where it turns back
// relative to the edge. There the border reaches furthest along the edge, so a stretch hidden by
// it can begin or end.
void HiddenStretches::AddPlacesBehind(const VyrEdge& border, const VyrEdge& edge, std::vector<double>& places) const {
  constexpr int kSteps = 12, kHalvings = 40;
  const VyrEdgeCurve &curve = *border.GetCurve(), &line = *edge.GetCurve();
  const VyrCrvLimits limits = border.GetLimits();
  const double low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
  const auto findFoot = [&](double t) { return VyrFindFootOn(edge, curve.EvalPoint(VyrCrvParam(t, &curve))); };
  const auto add = [&](double t) { places.push_back(findFoot(t).GetParam()); };
  add(low), add(high);
  if (curve.IsStraight()) return;
  const auto runsWith = [&](double t) {
    return curve.EvalFirstDerivative(VyrCrvParam(t, &curve)) * line.EvalFirstDerivative(findFoot(t)) > 0;
  };
  for (int i = 0; i < kSteps; ++i) {
    double from = low + (high - low) * i / kSteps, to = low + (high - low) * (i + 1) / kSteps;
    // A turn shows as a change of sign between the ends of one twelfth of the border.
    const bool atFrom = runsWith(from);
    if (runsWith(to) == atFrom) continue;
    // Forty halvings narrow the turn to about a millionth of a millionth of that part.
    for (int k = 0; k < kHalvings; ++k) {
      const double middle = (from + to) / 2;
      (runsWith(middle) == atFrom ? from : to) = middle;
    }
    add(to);
  }
}
