// Where branches begin and end when the surfaces are parallel there: the equations do not tell the way then.
#include <algorithm>
#include <cmath>

#include "VyrSurSurSearch.h"
#include "VyrTouchGrowth.h"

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
  double ahead = std::sqrt(2 * kTogether * resolution_ / std::abs(growth.curvature[0])), limit = 0;
  int reached = -1;
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&a_.GetView(), &b_.GetView()});
  for (int i = 0; i < 4; ++i) {
    if (axes[i].period > 0 || end.dx[i] == 0) continue;
    const double bound = end.dx[i] > 0 ? axes[i].high : axes[i].low, way = (bound - end.x[i]) / end.dx[i];
    if (way >= ahead) continue;
    ahead = way, limit = bound, reached = i;
  }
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
