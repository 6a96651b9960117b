#include "VyrContactCurveNodes.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"
#include "VyrTouchGrowth.h"

namespace {

struct TouchingPair {
  const VyrGeoView &a, &b;
  double size, resolution;
};

VyrMathVector GetAcross(const TouchingPair& surfaces, const VyrTraceNode& node) {
  VyrGeoJet jet;
  VyrEvalTurned(surfaces.a, node.x, 1, jet);
  VyrMathVector across = (jet.d[0] ^ jet.d[1]) ^ node.tangent;
  across.Normalize();
  return across;
}

// A place on the contact, and the difference of the curvatures across it.
struct BendAt {
  VyrTraceNode node;
  double bend;
};

// Nothing at a pole or an apex.
std::optional<BendAt> MeasureBend(const TouchingPair& surfaces, const VyrTraceNode& node) {
  VyrTouchGrowth growth;
  if (!VyrGetTouchGrowth(surfaces.a, surfaces.b, node.x, growth)) return std::nullopt;
  return BendAt{node, growth.GetAlong(GetAcross(surfaces, node))};
}

// Half of the contact bends less: beside an apex it has no limits, and close to a node there are many samples.
double GetUsualBend(const std::vector<BendAt>& samples) {
  std::vector<std::pair<double, double>> stretches;  // the bend of each, and its length
  double rest = 0;
  for (std::size_t i = 1; i < samples.size(); ++i) {
    const double length = samples[i].node.point.DistanceTo(samples[i - 1].node.point);
    stretches.emplace_back((std::abs(samples[i - 1].bend) + std::abs(samples[i].bend)) / 2, length);
    rest += length / 2;
  }
  std::ranges::sort(stretches);
  for (const auto& [bend, length] : stretches) {
    rest -= length;
    if (rest <= 0) return bend;
  }
  return 0;
}

// That of a contact at a place between two nodes. Close to a node of the section the equations tell any.
VyrMathVector FindWayBetween(const VyrTraceNode& start, const VyrTraceNode& end, const VyrMathPoint& place) {
  constexpr double kBeside = 0.01;
  const double behind = place.DistanceTo(start.point), ahead = place.DistanceTo(end.point);
  const double ratio = behind / (behind + ahead);
  VyrTraceNode sides[2];
  VyrInterpolate(start, end, ratio - kBeside, sides[0]);
  VyrInterpolate(start, end, ratio + kBeside, sides[1]);
  VyrMathVector way = sides[1].point - sides[0].point;
  way.Normalize();
  return way;
}

// Rounding may put a node on a limit a little beyond, where no branch ends, and one on a break beside it, along which
// the other branch may run.
void MoveInside(const TouchingPair& surfaces, VyrTraceNode& node) {
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&surfaces.a, &surfaces.b});
  for (int i = 0; i < 4; ++i) {
    for (const double end : axes[i].breaks) {
      if (std::abs(node.x[i] - end) < surfaces.resolution / 10) node.x[i] = end;
    }
    const double inside = std::clamp(node.x[i], axes[i].low, axes[i].high);
    if (axes[i].period == 0 && std::abs(node.x[i] - inside) < surfaces.resolution / 100) node.x[i] = inside;
  }
}

// The node between two samples that bend to opposite sides. Close to it the equations of the contact fail too: the rest
// is as good as straight.
VyrTraceNode FindNode(const TouchingPair& surfaces, const VyrTracer& tracer, BendAt low, BendAt high) {
  const VyrTraceNode start = low.node, end = high.node;
  VyrTraceNode between;
  while (low.node.point.DistanceTo(high.node.point) > surfaces.resolution &&
         tracer.FindBetween(low.node, high.node, 0.5, between)) {
    const std::optional<BendAt> middle = MeasureBend(surfaces, between);
    if (!middle || middle->bend == 0) return between;
    (middle->bend * low.bend > 0 ? low : high) = *middle;
  }
  VyrInterpolate(low.node, high.node, low.bend / (low.bend - high.bend), between);
  VyrRefine(VyrMeetingEquations(surfaces.a, surfaces.b), between.x);
  MoveInside(surfaces, between);
  VyrGeoJet jet;
  VyrEvalTurned(surfaces.a, between.x, 0, jet);
  between.point = jet.point;
  between.tangent = FindWayBetween(start, end, between.point);
  return between;
}

// A contact that has to stop in a node, as on a seam, is lost just before it: it goes on into it.
bool EndInNode(const TouchingPair& surfaces, double usual, std::vector<VyrTraceNode>& nodes) {
  constexpr double kLevel = 0.01, kNear = 1e-3;
  // Nodes crowd where it is lost: those differ by rounding only.
  const auto isClear = [&](const VyrTraceNode& node) {
    return node.point.DistanceTo(nodes.back().point) > surfaces.resolution;
  };
  const auto clear = std::find_if(nodes.rbegin(), nodes.rend(), isClear);
  if (clear == nodes.rend()) return false;
  const auto last = MeasureBend(surfaces, nodes.back()), before = MeasureBend(surfaces, *clear);
  if (!last || !before || std::abs(last->bend) > kLevel * usual || before->bend == last->bend) return false;
  VyrTraceNode end = nodes.back();
  const double ahead = last->bend / (before->bend - last->bend) * end.point.DistanceTo(before->node.point);
  if (std::abs(ahead) > kNear * surfaces.size) return false;
  for (int i = 0; i < 4; ++i) end.x[i] += ahead * end.dx[i];
  end.point += end.tangent * ahead;
  MoveInside(surfaces, end);
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&surfaces.a, &surfaces.b});
  for (int i = 0; i < 4; ++i) {
    if (axes[i].period == 0 && (end.x[i] < axes[i].low || end.x[i] > axes[i].high)) return false;
  }
  nodes.back() = end;
  return true;
}

// A place beside a node on the first surface, its foot on the second one, and the signed gap between them.
struct Beside {
  double x[4];
  VyrMathPoint point;
  double gap;
};

std::optional<Beside> MeasureBeside(const TouchingPair& surfaces, const VyrTraceNode& node, const VyrMathVector& way) {
  constexpr int kTurns = 8;  // each leaves hardly more than the share that the gap is of the radii
  Beside beside;
  VyrGeoJet a, b;
  double step[2];
  VyrEvalTurned(surfaces.a, node.x, 1, a);
  if (!VyrSolveInTangentPlane(a, way, step[0], step[1])) return std::nullopt;
  for (const int i : {0, 1}) beside.x[i] = node.x[i] + step[i], beside.x[2 + i] = node.x[2 + i];
  VyrEvalTurned(surfaces.a, beside.x, 0, a);
  beside.point = a.point;
  for (int turn = 0; turn < kTurns; ++turn) {
    VyrEvalTurned(surfaces.b, beside.x + 2, 1, b);
    if (!VyrSolveInTangentPlane(b, a.point - b.point, step[0], step[1])) return std::nullopt;
    for (const int i : {0, 1}) beside.x[2 + i] += step[i];
  }
  VyrEvalTurned(surfaces.b, beside.x + 2, 1, b);
  VyrMathVector normal = b.d[0] ^ b.d[1];
  normal.Normalize();
  beside.gap = (a.point - b.point) * normal;
  return beside;
}

// Where the other branch is this far across the contact. Along the contact the gap grows evenly there, but so slowly
// that the equations of a meeting lead anywhere.
std::optional<VyrMathPoint> FindBeside(const TouchingPair& surfaces, const VyrTraceNode& node,
                                       const VyrMathVector& across, double distance) {
  constexpr int kMostSteps = 20;
  constexpr double kFarthest = 10, kExact = 1e-7;  // in distances
  const VyrMathVector along = node.tangent;
  double last = 0, next = distance / 4;
  std::optional<Beside> before = MeasureBeside(surfaces, node, across * distance), beside;
  for (int i = 0; i < kMostSteps && before; ++i) {
    beside = MeasureBeside(surfaces, node, across * distance + along * next);
    if (!beside || beside->gap == before->gap) break;
    const double change = -beside->gap * (next - last) / (beside->gap - before->gap);
    if (std::abs(change) < kExact * distance) break;
    last = std::exchange(next, next + change);
    if (!(std::abs(next) < kFarthest * distance)) return std::nullopt;
    before = beside;
  }
  if (!beside || std::abs(beside->gap) > surfaces.resolution / 1000) return std::nullopt;
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&surfaces.a, &surfaces.b});
  for (int i = 0; i < 4; ++i) {
    const double beyond = std::max(axes[i].low - beside->x[i], beside->x[i] - axes[i].high);
    if (axes[i].period == 0 && beyond > surfaces.resolution / 10) return std::nullopt;
  }
  return beside->point;
}

std::vector<VyrMathVector> FindWays(const TouchingPair& surfaces, const VyrTraceNode& node) {
  const double distance = surfaces.size / 1000;
  const VyrMathVector across = GetAcross(surfaces, node);
  std::vector<VyrMathVector> ways;
  for (const VyrMathVector& side : {across, -across}) {
    const auto near = FindBeside(surfaces, node, side, distance / 2), far = FindBeside(surfaces, node, side, distance);
    if (!near || !far) continue;
    // That of the parabola through the three places.
    VyrMathVector way = (*near - node.point) * 4 - (*far - node.point);
    if (way.Normalize() > 0) ways.push_back(way);
  }
  return ways;
}

std::vector<VyrTraceNode> FindAtEnds(const TouchingPair& surfaces, double usual, VyrSurSurBranch& contact) {
  std::vector<VyrTraceNode> found;
  for (int end = 0; !contact.closed && end < 2; ++end) {
    if (EndInNode(surfaces, usual, contact.nodes)) found.push_back(contact.nodes.back());
    VyrReverse(contact.nodes);
  }
  if (found.size() == 2 && found[0].point.DistanceTo(found[1].point) < surfaces.resolution) {
    contact.nodes.back().point = contact.nodes.front().point;
    contact.closed = true;
    found.pop_back();
  }
  return found;
}

}  // namespace

std::vector<VyrContactCurveNode> VyrFindContactCurveNodes(const VyrGeoView& a, const VyrGeoView& b,
                                                          const VyrTracer& tracer, double size, double resolution,
                                                          VyrSurSurBranch& contact) {
  const TouchingPair surfaces{a, b, size, resolution};
  std::vector<VyrTraceNode> places = contact.nodes;
  if (contact.closed) {
    // There may be a node where it begins.
    VyrTraceNode again = places[1];
    for (int i = 0; i < 4; ++i) again.x[i] += places.back().x[i] - places.front().x[i];
    places.push_back(again);
  }
  std::vector<BendAt> samples;
  for (const VyrTraceNode& place : places) {
    if (const std::optional<BendAt> sample = MeasureBend(surfaces, place)) samples.push_back(*sample);
  }
  constexpr double kNone = 1e-6;
  const double usual = GetUsualBend(samples);
  std::erase_if(samples, [&](const BendAt& sample) { return std::abs(sample.bend) <= kNone * usual; });

  std::vector<VyrTraceNode> found = FindAtEnds(surfaces, usual, contact);
  for (std::size_t i = 1; i < samples.size(); ++i) {
    if (samples[i - 1].bend * samples[i].bend > 0) continue;
    found.push_back(FindNode(surfaces, tracer, samples[i - 1], samples[i]));
  }
  std::vector<VyrContactCurveNode> nodes;
  for (const VyrTraceNode& node : found) nodes.push_back({node, FindWays(surfaces, node)});
  return nodes;
}
