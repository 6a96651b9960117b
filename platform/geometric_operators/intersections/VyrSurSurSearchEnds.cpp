// Where branches begin and end when the surfaces are parallel there: the equations do not tell the way then.
#include <algorithm>
#include <cmath>

#include "VyrSurSurSearch.h"
#include "VyrTouchGrowth.h"

VyrSurSurSearch::LimitAhead VyrSurSurSearch::FindLimitAhead(const VyrTraceNode& from, double farthest) const {
  LimitAhead ahead{farthest, -1, 0};
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  for (int i = 0; i < 4; ++i) {
    if (axes[i].period > 0 || from.dx[i] == 0) continue;
    const double bound = from.dx[i] > 0 ? axes[i].high : axes[i].low, way = (bound - from.x[i]) / from.dx[i];
    if (way < ahead.way) ahead = {way, i, bound};
  }
  return ahead;
}

// Branches that bend past one another may leave the ranges before they come out of the reach of the place.
void VyrSurSurSearch::TracePassing() {
  for (const Touch& touch : touches_) {
    VyrTouchGrowth growth;
    const bool hasBranches = touch.isPassed || (!touch.ways.empty() && !touch.isFlat);
    if (!hasBranches || !VyrGetTouchGrowth(a_.GetView(), b_.GetView(), touch.at.x, growth) || !growth.IsSaddle())
      continue;
    VyrMathVector ways[2];
    growth.GetCrossing(ways);
    for (const VyrMathVector& way : {ways[0], -ways[0], ways[1], -ways[1]}) {
      VyrTraceNode from = touch.at;
      if (!SetDerivatives(from, way)) continue;
      const double ahead = FindLimitAhead(from, touch.reach).way;
      if (ahead < 2 * resolution_) continue;
      VyrTraceNode to = from, start;
      for (int i = 0; i < 4; ++i) to.x[i] += to.dx[i] * ahead;
      to.point += way * ahead;
      constexpr double kNearLimit = 0.9;
      if (!tracer_->FindBetween(from, to, kNearLimit, start) || !tracer_->SetTangent(start, &way) || IsKnown(start))
        continue;
      VyrSurSurBranch branch;
      if (touch.isPassed) {
        branch.closed = tracer_->TraceBothWays(start, branch.nodes);
      } else {
        // Backwards it would bend past the crossing, and follow what begins there.
        tracer_->Trace(start, branch.nodes);
        branch.nodes.insert(branch.nodes.begin(), from);
      }
      if (VyrGetLength(branch.nodes) >= 2 * resolution_) AddBranch(std::move(branch), 0);
    }
  }
}

// Where a limit runs along one of two branches that cross, the other one is lost between their crossing and it: the
// place of the crossing is only known as exactly as the surfaces part around it.
void VyrSurSurSearch::EndOnLimit(std::vector<VyrTraceNode>& nodes) const {
  VyrTraceNode end = nodes.back();
  const auto isCrossing = [&](const Touch& touch) {
    return !touch.ways.empty() && !touch.isFlat && touch.at.point.DistanceTo(end.point) < resolution_ / 1000;
  };
  VyrTouchGrowth growth;
  if (std::ranges::none_of(touches_, isCrossing) || !VyrGetTouchGrowth(a_.GetView(), b_.GetView(), end.x, growth))
    return;
  const double farthest = std::sqrt(2 * kTogether * resolution_ / std::abs(growth.curvature[0]));
  const auto [ahead, reached, limit] = FindLimitAhead(end, farthest);
  const auto runsAlong = [&](const VyrMathVector& way) {
    constexpr double kAlong = 0.01;
    VyrTraceNode other = end;
    return SetDerivatives(other, way) && std::abs(other.dx[reached]) < kAlong;
  };
  const auto touch = std::ranges::find_if(touches_, isCrossing);
  if (reached < 0 || ahead <= 0 || std::ranges::none_of(touch->ways, runsAlong)) return;
  std::vector<VyrTraceNode> traced;
  tracer_->Trace(end, traced);
  if (traced.size() > 1) return;
  for (int i = 0; i < 4; ++i) end.x[i] += end.dx[i] * ahead;
  end.x[reached] = limit;
  end.point += end.tangent * ahead;
  nodes.back() = end;
}

// In a pole in which the surfaces touch a branch has no direction, and is lost just before.
void VyrSurSurSearch::EndInContact(std::vector<VyrTraceNode>& nodes) const {
  constexpr double kAhead = 0.99;  // cosine
  const double room = 10 * resolution_, arrived = resolution_ / 1000;
  for (const VyrTraceNode& contact : contacts_) {
    VyrTraceNode end = nodes.back();
    const VyrMathVector way = contact.point - end.point;
    const double distance = way.Norm();
    if (distance > room || distance < arrived || way * end.tangent < kAhead * distance) continue;
    for (int k = 0; k < 4; ++k) end.x[k] += end.dx[k] * distance;
    end.point = contact.point;
    return nodes.push_back(end);
  }
}

// Nor has it where it runs into a curve along which the surfaces touch, maybe just inside a limit: the sine between
// them falls to nothing there, by the square of the way.
void VyrSurSurSearch::EndInTouch(std::vector<VyrTraceNode>& nodes) const {
  constexpr double kSmallRoot = 0.03, kNear = 0.01;
  if (nodes.size() < 2) return;
  const auto getSine = [this](const VyrTraceNode& node) {
    VyrGeoJet a, b;
    VyrEvalTurned(a_.GetView(), node.x, 1, a);
    VyrEvalTurned(b_.GetView(), node.x + 2, 1, b);
    VyrMathVector own = a.d[0] ^ a.d[1], other = b.d[0] ^ b.d[1];
    return own.Normalize() > 0 && other.Normalize() > 0 ? (own ^ other).Norm() : 1.0;
  };
  VyrTraceNode end = nodes.back();
  const VyrTraceNode& before = nodes[nodes.size() - 2];
  const double last = std::sqrt(getSine(end)), earlier = std::sqrt(getSine(before));
  if (last > kSmallRoot || earlier <= last) return;
  const double ahead = last / (earlier - last) * end.point.DistanceTo(before.point);
  if (ahead > kNear * size_) return;
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  for (int i = 0; i < 4; ++i) {
    end.x[i] += end.dx[i] * ahead;
    if (axes[i].period > 0) continue;
    const double inside = std::clamp(end.x[i], axes[i].low, axes[i].high);
    if (std::abs(inside - end.x[i]) > resolution_ / 10) return;
    end.x[i] = inside;
  }
  end.point += end.tangent * ahead;
  if (std::sqrt(getSine(end)) < 1.1 * last) nodes.back() = end;
}

// Where the branch runs level to a limit of the unknown, or nearly so.
VyrTraceNode VyrSurSurSearch::FindLevelPlace(const std::vector<VyrTraceNode>& nodes, int unknown) const {
  const double sense = nodes.front().dx[unknown];
  const auto runsOn = [&](const VyrTraceNode& node) { return node.dx[unknown] * sense > 0; };
  const auto behind = std::ranges::find_if_not(nodes, runsOn);
  if (behind == nodes.end()) return std::abs(sense) < std::abs(nodes.back().dx[unknown]) ? nodes.front() : nodes.back();
  if (behind == nodes.begin()) return nodes.front();
  VyrTraceNode before = *std::prev(behind), beyond = *behind, between;
  constexpr int kHalvings = 30;
  for (int i = 0; i < kHalvings && before.point.DistanceTo(beyond.point) > resolution_ / 10; ++i) {
    if (!tracer_->FindBetween(before, beyond, 0.5, between)) break;
    (runsOn(between) ? before : beyond) = between;
  }
  return before;
}

// A branch that touches a limit from beyond it stays so near for a while that it seems to run along it.
bool VyrSurSurSearch::OnlyTouchesLimit(const VyrSurSurBranch& branch, VyrTraceNode& at) const {
  constexpr double kFlattest = 10;  // radius of the bend between both, in sizes
  const double near = resolution_ / 1000, length = VyrGetLength(branch.nodes);
  // Where the limit has the bend of the branch there, they part with the fourth power of the way.
  const double longest =
      2 * std::max(std::sqrt(2 * near * kFlattest * size_), std::pow(8 * near * std::pow(size_, 3), 0.25));
  if (branch.closed || length > longest) return false;
  const VyrTraceNode &first = branch.nodes.front(), &last = branch.nodes.back();
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  for (int i = 0; i < 4; ++i) {
    for (const double limit : {axes[i].low, axes[i].high}) {
      // Traces end just so far beyond.
      const auto isThere = [&](const VyrTraceNode& node) { return std::abs(node.x[i] - limit) <= 2 * near; };
      if (axes[i].period > 0 || !std::ranges::all_of(branch.nodes, isThere)) continue;
      if (std::abs(first.dx[i] - last.dx[i]) * length < near / 10) return false;
      at = FindLevelPlace(branch.nodes, i);
      return true;
    }
  }
  return false;
}
