/*
 * Follows the narrow strip along which two surfaces stay within about the resolution of each
 * other, starting from one touching place. Tracing comes first: it fills the curve and the growth
 * whose sign orients every gap, and measures how far from the start the surfaces part. Trimming
 * then cuts penetrating ends off that curve.
 */
#include "VyrContactValley.h"

#include <algorithm>
#include <cmath>

#include "VyrLevelRun.h"
#include "VyrMathConstants.h"
#include "VyrSurSurEquations.h"

namespace {

// Shares of the resolution: a gap that is none, one that is as good as none, and one at which a valley is left.
constexpr double kNoGap = 1e-8, kTogether = 0.02, kLeaving = 0.99;

}  // namespace

bool VyrContactValley::Trace(const VyrTraceNode& touch, const VyrTouchGrowth& there) {
  constexpr double kSlight = 0.05;  // of the difference of the curvatures across it
  VyrTraceNode at = touch;
  // The growth has to be stored before any gap is measured. With a difference of 2 across, one of
  // 0.09 along passes as a valley and one of 0.2 is refused.
  if (!tracer_.PutOnCurve(at, there.direction[1]) || !VyrGetTouchGrowth(a_, b_, at.x, growth) ||
      std::abs(growth.curvature[1]) >= kSlight * std::abs(growth.curvature[0]) ||
      !tracer_.SetTangent(at, &growth.direction[1])) {
    return false;
  }
  std::vector<VyrTraceNode>& nodes = curve.nodes;
  curve.touches = true;
  curve.closed = tracer_.TraceBothWays(at, nodes);
  for (const VyrTraceNode* const end : {&nodes.front(), &nodes.back()}) {
    const double gap = GetGap(*end);
    if (std::abs(gap) < kLeaving * resolution_) continue;
    parting = std::max(parting, end->point.DistanceTo(at.point));
    if (gap < 0) penetrates = true;
  }
  // Neither end has left the valley, so the remaining measures keep their former values.
  if (parting == 0) return true;
  isLevel = VyrRunsLevel(SampleGaps(), resolution_);
  const auto isTogether = [&](const VyrTraceNode& node) { return std::abs(GetGap(node)) <= kTogether * resolution_; };
  if (!isTogether(at)) return true;
  together = resolution_;
  for (std::size_t i = 1; i < nodes.size(); ++i) {
    for (const double ratio : {0.0, 0.25, 0.5, 0.75}) {
      VyrTraceNode node;
      if (tracer_.FindBetween(nodes[i - 1], nodes[i], ratio, node) && isTogether(node)) {
        together = std::max(together, node.point.DistanceTo(at.point));
      }
    }
  }
  return true;
}

// Negative where the surfaces penetrate. Without a normal it is the plain distance, which never
// counts as penetration.
double VyrContactValley::GetGap(const VyrTraceNode& node) const {
  VyrGeoJet a, b;
  VyrEvalTurned(a_, node.x, 1, a);
  VyrEvalTurned(b_, node.x + 2, 0, b);
  VyrMathVector normal = (a.d[0] ^ a.d[1]) * std::copysign(1.0, growth.curvature[0]);
  return normal.Normalize() > 0 ? (a.point - b.point) * normal : a.point.DistanceTo(b.point);
}

// Samples sit in the middle of equal steps, the remainder carried over from chord to chord: with a
// step of 2, chords of 3 and 5 give 1, 3, 5 and 7. A step of zero would never advance.
std::vector<double> VyrContactValley::SampleGaps() const {
  const double step = VyrGetLength(curve.nodes) / kVyrLevelSteps;
  std::vector<double> gaps;
  double ahead = step / 2;
  for (std::size_t i = 1; step > 0 && i < curve.nodes.size(); ++i) {
    const VyrTraceNode &from = curve.nodes[i - 1], &to = curve.nodes[i];
    const double length = from.point.DistanceTo(to.point);
    for (VyrTraceNode node; ahead < length; ahead += step) {
      if (tracer_.FindBetween(from, to, ahead / length, node)) gaps.push_back(GetGap(node));
    }
    ahead -= length;
  }
  return gaps;
}

bool VyrContactValley::PenetratesAt(const VyrTraceNode& node) const {
  return GetGap(node) < -kNoGap * resolution_;
}

// Trims the back only; penetration between two clear nodes stays. An empty list returns at the
// first test.
void VyrContactValley::EndWherePenetrating(std::vector<VyrTraceNode>& nodes) const {
  const auto isBelow = [&](const VyrTraceNode& node) { return PenetratesAt(node); };
  const auto last = std::find_if_not(nodes.rbegin(), nodes.rend(), isBelow);
  if (last == nodes.rbegin()) return;
  if (last == nodes.rend()) return nodes.clear();
  double low = 0, high = 1;
  VyrTraceNode end = *last, middle;
  // In reverse order, last - 1 is the penetrating node that follows the last clear one.
  while (high - low > VyrMathh2 && tracer_.FindBetween(*last, *(last - 1), (low + high) / 2, middle)) {
    (isBelow(middle) ? high : low) = (low + high) / 2;
    end = middle;
  }
  nodes.erase(last.base(), nodes.end());
  nodes.push_back(end);
}

// Two reversals bring each end to the back once and restore the direction.
void VyrContactValley::EndWherePenetrating() {
  for (int end = 0; penetrates && end < 2; ++end) {
    EndWherePenetrating(curve.nodes);
    VyrReverse(curve.nodes);
  }
}
