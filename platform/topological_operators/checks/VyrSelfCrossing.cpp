/*
 * Searches an edge's curve for two parameters at which it passes through the same place. A stretch
 * is halved and its halves are intersected with each other; if no pair counts, each half is
 * searched in the same way. The turn of the tangent rules out most of the work beforehand, as does
 * a line or an arc.
 */
#include "VyrSelfCrossing.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrCurveLength.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

namespace {

// How far the tangent turns on the way; a crossing with itself takes half a turn at least.
double MeasureTurn(const VyrCurve* curve, double from, double to) {
  constexpr int kSteps = 16;
  double turn = 0;
  VyrMathVector last;
  for (int i = 0; i <= kSteps; ++i) {
    VyrMathVector tangent = curve->EvalFirstDerivative({from + (to - from) * i / kSteps, curve});
    if (tangent.Normalize() == 0) continue;
    if (i > 0) turn += std::atan2((last ^ tangent).Norm(), last * tangent);
    last = tangent;
  }
  return turn;
}

std::optional<std::pair<VyrCrvParam, VyrCrvParam>> FindSelfCrossing(VyrCurve* curve, double from, double to,
                                                                    int depth) {
  // Sampled tangents can miss some of the turn but never add to it, so the bound stays a little
  // below half a turn.
  if (depth == 0 || MeasureTurn(curve, from, to) < 0.9 * VyrPI) return std::nullopt;
  const double middle = 0.5 * (from + to);
  const std::unique_ptr<VyrIntersectionCrvCrv> crossing(
      VyrCreateIntersection(curve->GetFactory(), nullptr, curve, curve));
  crossing->SetLimits({{from, curve}, {middle, curve}}, 1);
  crossing->SetLimits({{middle, curve}, {to, curve}}, 2);
  crossing->Run();
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const VyrCrvParam first = crossing->GetCurveParam(1), second = crossing->GetCurveParam(2);
    // The halves share the middle; a closed curve also its ends.
    const double apart = second.GetParam() - first.GetParam();
    const double speed = curve->EvalFirstDerivative({middle, curve}).Norm();
    // With a stretch of 10, speed 2 and resolution 0.001, this is max(0.01, 0.004). At zero speed
    // it becomes huge and no pair passes.
    const double least = std::max(1e-3 * (to - from), 8 * curve->GetTolerance().GetResolution() / (speed + 1e-300));
    if (apart > least && apart < to - from - least) return std::pair(first, second);
  }
  if (const auto found = FindSelfCrossing(curve, from, middle, depth - 1)) return found;
  return FindSelfCrossing(curve, middle, to, depth - 1);
}

}  // namespace

std::optional<std::pair<VyrCrvParam, VyrCrvParam>> VyrFindSelfCrossing(const VyrEdge* edge) {
  if (VyrGetEvenSpeed(*edge->GetCurve()) > 0) return std::nullopt;  // a line or an arc
  VyrCrvParam from, to;
  edge->GetEndParams(from, to);
  const auto [low, high] = std::minmax({from.GetParam(), to.GetParam()});
  // Depth 6 examines stretches down to 1/32 of the edge.
  return FindSelfCrossing(edge->GetCurve(), low, high, 6);
}
