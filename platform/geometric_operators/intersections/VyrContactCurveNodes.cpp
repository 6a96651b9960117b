#include "VyrContactCurveNodes.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"
#include "VyrTouchGrowth.h"
#include "VyrTracedInPlane.h"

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

// Beside an apex it has no limits.
double GetUsualBend(const std::vector<BendAt>& samples) {
  std::vector<double> bends;
  for (const BendAt& sample : samples) bends.push_back(std::abs(sample.bend));
  const auto middle = bends.begin() + bends.size() / 2;
  std::ranges::nth_element(bends, middle);
  return bends.empty() ? 0 : *middle;
}

// The node between two samples that bend to opposite sides. Close to it the equations of the contact fail too: the rest
// is as good as straight.
VyrTraceNode FindNode(const TouchingPair& surfaces, const VyrTracer& tracer, BendAt low, BendAt high) {
  VyrTraceNode between;
  while (low.node.point.DistanceTo(high.node.point) > surfaces.resolution &&
         tracer.FindBetween(low.node, high.node, 0.5, between)) {
    const std::optional<BendAt> middle = MeasureBend(surfaces, between);
    if (!middle || middle->bend == 0) return between;
    (middle->bend * low.bend > 0 ? low : high) = *middle;
  }
  VyrInterpolate(low.node, high.node, low.bend / (low.bend - high.bend), between);
  VyrRefine(VyrMeetingEquations(surfaces.a, surfaces.b), between.x);
  VyrGeoJet jet;
  VyrEvalTurned(surfaces.a, between.x, 0, jet);
  between.point = jet.point;
  return between;
}

// A contact that has to stop in a node, as on a seam, is lost just before it: it goes on into it.
bool EndInNode(const TouchingPair& surfaces, double usual, std::vector<VyrTraceNode>& nodes) {
  constexpr double kNear = 1e-3;
  const auto last = MeasureBend(surfaces, nodes.back()), before = MeasureBend(surfaces, *(nodes.end() - 2));
  if (!last || !before || std::abs(last->bend) > kNear * usual || before->bend == last->bend) return false;
  VyrTraceNode& end = nodes.back();
  const double ahead = last->bend / (before->bend - last->bend) * end.point.DistanceTo(before->node.point);
  if (std::abs(ahead) > kNear * surfaces.size) return false;
  for (int i = 0; i < 4; ++i) end.x[i] += ahead * end.dx[i];
  end.point += end.tangent * ahead;
  return true;
}

// Where the other branch is this far from the contact. It runs nearly straight there, and the equations know it well.
std::optional<VyrMathPoint> FindBeside(const TouchingPair& surfaces, const VyrTraceNode& node,
                                       const VyrMathVector& across, double distance) {
  double x[4], low[4], high[4], step[4];
  VyrGeoJet a, b;
  VyrEvalTurned(surfaces.a, node.x, 1, a);
  VyrEvalTurned(surfaces.b, node.x + 2, 1, b);
  if (!VyrSolveInTangentPlane(a, across, step[0], step[1]) || !VyrSolveInTangentPlane(b, across, step[2], step[3])) {
    return std::nullopt;
  }
  const std::vector<VyrTraceAxis> axes = VyrGetAxes({&surfaces.a, &surfaces.b});
  for (int i = 0; i < 4; ++i) {
    low[i] = axes[i].period > 0 ? -VyrMathInfinite : axes[i].low;
    high[i] = axes[i].period > 0 ? VyrMathInfinite : axes[i].high;
    x[i] = std::clamp(node.x[i] + distance * step[i], low[i], high[i]);
  }
  const VyrMeetingEquations meeting(surfaces.a, surfaces.b);
  VyrTracedInPlane equations(meeting);
  equations.SetPlane(node.point + across * distance, across);
  const VyrRefinement refined = VyrRefine(equations, x, low, high);
  if (!refined.converged || refined.residual > surfaces.resolution / 1000) return std::nullopt;
  VyrEvalTurned(surfaces.a, x, 0, a);
  return a.point;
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
