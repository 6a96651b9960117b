#include "VyrGeodesicParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VyrConnectSolution.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrMathQuickDiscretizeFunctionX.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrGeodesicParallelComputer::VyrGeodesicParallelComputer(VyrSoftwareConfiguration*, VyrGeoFactory* factory,
                                                         VyrCurve* guide, VyrCrvLimits& guideLimits, int, unsigned char,
                                                         VyrSurface* surface, VyrSurLimits& surfaceLimits, int,
                                                         unsigned char, VyrMathSetOfPointsND* initialPoints,
                                                         VyrMathQuickDiscretizeFunctionX* function, unsigned char)
    : VyrParallelComputer(factory, guide, guideLimits, surface, surfaceLimits), function_(function) {
  if (!function) throw VyrKroInputError("GeoOpInputMissing_ERR_110");
  for (int i = 0; initialPoints && i < initialPoints->GetNumberOfPoints(); ++i) {
    starts_.push_back(initialPoints->GetPoint(i)[0]);
  }
}

VyrGeodesicParallelComputer::~VyrGeodesicParallelComputer() = default;

// The function's answer at a guide parameter; false where it has none, or one outside the limits.
bool VyrGeodesicParallelComputer::FindNode(double t, VyrTraceNode& node) const {
  double uv[kMostValues] = {};
  VyrPointLocation location = VyrPointElsewhere;
  if (!function_->EvalPoint(t, uv, &location) || location == VyrNoValidPoint) return false;
  if (!surfaceLimits_.IsContaining({uv[0], uv[1], surface_}, surface_->GetTolerance().GetResolution())) return false;
  node.x[0] = t;
  node.x[1] = uv[0];
  node.x[2] = uv[1];
  node.point = surface_->EvalPoint({uv[0], uv[1], surface_});
  return true;
}

// The last parameter with an answer, between one with and one without.
VyrTraceNode VyrGeodesicParallelComputer::FindEnd(VyrTraceNode inside, double outside) const {
  const VyrTraceNode from = inside;
  const double exactness = surface_->GetTolerance().GetResolution() / 100;
  while (std::abs(outside - inside.x[0]) > exactness && function_->ContinueDichotomy(inside.x[0], outside)) {
    const double middle = (inside.x[0] + outside) / 2;
    if (!FindNode(middle, inside)) outside = middle;
  }
  return LeadToSide(from, inside);
}

// Lines that come over a border within the resolution of its corner are taken to end on the face behind that: so much
// is missing from a parallel that runs through the corner.
VyrTraceNode VyrGeodesicParallelComputer::LeadToSide(const VyrTraceNode& from, VyrTraceNode end) const {
  const double length = from.point.DistanceTo(end.point), resolution = surface_->GetTolerance().GetResolution();
  if (length <= resolution || IsAcrossSeam(from, end)) return end;
  double low[2], high[2], least = resolution / length;
  surfaceLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  bool isBeside = false;
  for (const int k : {0, 1}) {
    const double way = end.x[k + 1] - from.x[k + 1], left = (way > 0 ? high : low)[k] - end.x[k + 1];
    if (way == 0 || left / way < 0 || left / way > least) continue;
    least = left / way;
    isBeside = true;
  }
  if (!isBeside) return end;
  for (const int k : {0, 1, 2}) end.x[k] += least * (end.x[k] - from.x[k]);
  end.x[0] = std::clamp(end.x[0], guideLimits_.GetLow().GetParam(), guideLimits_.GetHigh().GetParam());
  end.point = surface_->EvalPoint({end.x[1], end.x[2], surface_});
  return end;
}

// The function's derivative leads on as the guide does; where its lines have crossed each other their ends run back. In
// space this cannot be told: there may be a fold between.
bool VyrGeodesicParallelComputer::RunsBack(const VyrTraceNode& node) const {
  double ahead[kMostValues] = {};
  if (!function_->EvalDerivAtPoint(node.x[0], ahead)) return false;
  VyrMathVector du, dv;
  surface_->EvalFirstDerivatives({node.x[1], node.x[2], surface_}, du, dv);
  return node.tangent * (du * ahead[0] + dv * ahead[1]) < 0;
}

// In a pole one parameter tells nothing of the place: it is the one with which the curve arrives there, also where that
// has come past it by a hair.
void VyrGeodesicParallelComputer::LeadIntoPole(VyrTraceNode& end, const VyrTraceNode& near,
                                               const VyrTraceNode& far) const {
  constexpr double kStandsStill = 1e-3;  // elsewhere parameters run about as fast as the place
  const double span = near.point.DistanceTo(far.point), hair = surface_->GetTolerance().GetResolution() / 2;
  if (span == 0) return;
  VyrMathVector d[2];
  surface_->EvalFirstDerivatives({end.x[1], end.x[2], surface_}, d[0], d[1]);
  for (const int k : {1, 2}) {
    const double arriving = near.x[k] + (near.x[k] - far.x[k]) * (end.point.DistanceTo(near.point) / span);
    const double speed = d[k - 1].Norm();
    if (speed < kStandsStill && speed * std::abs(arriving - end.x[k]) < hair) end.x[k] = arriving;
  }
}

// Adds places until the middle of each span lies on the curve through its neighbours.
void VyrGeodesicParallelComputer::Refine(std::vector<VyrTraceNode>& nodes) const {
  constexpr int kDeepest = 8;
  const auto lead = [&] {
    const std::size_t last = nodes.size() - 1;
    if (last > 1) {
      LeadIntoPole(nodes[0], nodes[1], nodes[2]);
      LeadIntoPole(nodes[last], nodes[last - 1], nodes[last - 2]);
    }
    VyrSetSmoothDerivatives(nodes, 3);
  };
  for (int turn = 0; turn < kDeepest; ++turn) {
    lead();
    std::vector<VyrTraceNode> more{nodes.front()};
    for (std::size_t i = 1; i < nodes.size(); ++i) {
      VyrTraceNode guess, middle;
      VyrInterpolate(nodes[i - 1], nodes[i], 0.5, guess);
      const double t = (nodes[i - 1].x[0] + nodes[i].x[0]) / 2;
      // Measured across the curve: places run at their own speed along it.
      // Beside a seam one may come out on its other side.
      if (FindNode(t, middle) && !IsAcrossSeam(nodes[i - 1], middle)) {
        const VyrMathPoint onCurve = surface_->EvalPoint({guess.x[1], guess.x[2], surface_});
        VyrMathVector along = nodes[i].point - nodes[i - 1].point;
        along.Normalize();
        if (((middle.point - onCurve) ^ along).Norm() > GetTolerance() / 2) more.push_back(middle);
      }
      more.push_back(nodes[i]);
    }
    if (more.size() == nodes.size()) return;
    nodes = std::move(more);
  }
  lead();
}

// Lines that a bent fold has turned towards each other cross from some length on: there their ends turn back. Where
// neighbours take different ways, the parallel jumps.
std::vector<std::vector<VyrTraceNode>> VyrGeodesicParallelComputer::PartAtCusps(
    const std::vector<VyrTraceNode>& nodes) const {
  const double resolution = surface_->GetTolerance().GetResolution();
  std::vector<std::vector<VyrTraceNode>> parts(1);
  const auto isShort = [&](const std::vector<VyrTraceNode>& part) {
    return std::ranges::all_of(
        part, [&](const VyrTraceNode& node) { return node.point.DistanceTo(part.front().point) <= resolution; });
  };
  bool isBack = RunsBack(nodes.front());
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    VyrTraceNode cusp, sides[2];
    if (i > 0 && FindJump(nodes[i - 1], nodes[i], sides)) {
      parts.back().push_back(sides[0]);
      parts.push_back({sides[1]});
      isBack = RunsBack(nodes[i]);
    } else if (i > 0 && RunsBack(nodes[i]) != isBack && FindCusp(nodes[i - 1].x[0], nodes[i].x[0], isBack, cusp) &&
               !IsAcrossSeam(nodes[i], cusp)) {
      isBack = !isBack;
      parts.back().push_back(cusp);
      parts.push_back({cusp});
    }
    parts.back().push_back(nodes[i]);
  }
  if (parts.size() == 1) return parts;
  for (std::vector<VyrTraceNode>& part : parts) {
    // Beside a cusp the places crowd.
    if (part.size() < 3) continue;
    std::vector<VyrTraceNode> spread{part.front()};
    for (std::size_t i = 1; i + 1 < part.size(); ++i) {
      if (part[i].point.DistanceTo(spread.back().point) > resolution &&
          part[i].point.DistanceTo(part.back().point) > resolution) {
        spread.push_back(part[i]);
      }
    }
    spread.push_back(part.back());
    part = std::move(spread);
  }
  std::erase_if(parts, isShort);
  for (std::vector<VyrTraceNode>& part : parts) Refine(part);
  return parts;
}

// Lines that start side by side may take different ways round something. Over a gap of the shell they also jump, but
// not as far.
bool VyrGeodesicParallelComputer::FindJump(const VyrTraceNode& a, const VyrTraceNode& b,
                                           VyrTraceNode (&sides)[2]) const {
  constexpr double kWidestGap = 250;  // in resolutions
  constexpr double kFastest = 10;     // in ways along the guide
  constexpr int kHalvings = 20;
  const double least = kWidestGap * surface_->GetTolerance().GetResolution();
  const auto getPlace = [&](double t) { return guide_->EvalPoint(VyrCrvParam(t, guide_->GetParamOwner())); };
  if (a.point.DistanceTo(b.point) <= std::max(least, kFastest * getPlace(a.x[0]).DistanceTo(getPlace(b.x[0]))))
    return false;
  sides[0] = a, sides[1] = b;
  for (int halving = 0; halving < kHalvings; ++halving) {
    VyrTraceNode middle;
    if (!FindNode(std::midpoint(sides[0].x[0], sides[1].x[0]), middle)) return true;
    const bool isNearFirst = middle.point.DistanceTo(sides[0].point) < middle.point.DistanceTo(sides[1].point);
    sides[isNearFirst ? 0 : 1] = middle;
  }
  return sides[0].point.DistanceTo(sides[1].point) > least;
}

bool VyrGeodesicParallelComputer::FindCusp(double low, double high, bool isBack, VyrTraceNode& cusp) const {
  constexpr int kHalvings = 20;
  for (int halving = 0; halving < kHalvings; ++halving) {
    const double step = (high - low) / 8;
    VyrTraceNode before, behind;
    cusp = {};
    if (!FindNode(std::midpoint(low, high), cusp) || !FindNode(cusp.x[0] - step, before) ||
        !FindNode(cusp.x[0] + step, behind)) {
      return false;
    }
    cusp.tangent = behind.point - before.point;
    (RunsBack(cusp) == isBack ? low : high) = cusp.x[0];
  }
  return true;
}

bool VyrGeodesicParallelComputer::IsAcrossSeam(const VyrTraceNode& from, const VyrTraceNode& to) const {
  const auto isTurned = [&](int k) {
    const double period = surface_->GetPeriod(k);
    return period > 0 && std::abs(to.x[k] - from.x[k]) > period / 2;
  };
  return isTurned(1) || isTurned(2);
}

// Where the parallel runs over the seam of a closed surface its parameters begin anew, and over a pole they go on half
// a turn away.
bool VyrGeodesicParallelComputer::FindSeam(const VyrTraceNode& a, const VyrTraceNode& b,
                                           VyrTraceNode (&sides)[2]) const {
  const auto getTurn = [&](const VyrTraceNode& from, const VyrTraceNode& to) {
    double most = 0;
    for (const int k : {1, 2}) {
      if (const double period = surface_->GetPeriod(k)) most = std::max(most, std::abs(to.x[k] - from.x[k]) / period);
    }
    return most;
  };
  constexpr double kLeast = 0.2;  // right in the pole a place may have any parameter between
  if (getTurn(a, b) < kLeast) return false;
  sides[0] = a, sides[1] = b;
  const double exactness = surface_->GetTolerance().GetResolution() / 100;
  while (sides[1].x[0] - sides[0].x[0] > exactness && function_->ContinueDichotomy(sides[0].x[0], sides[1].x[0])) {
    VyrTraceNode middle;
    if (!FindNode(std::midpoint(sides[0].x[0], sides[1].x[0]), middle)) break;
    sides[getTurn(sides[0], middle) > getTurn(middle, sides[1]) ? 1 : 0] = middle;
  }
  return getTurn(sides[0], sides[1]) > kLeast;
}

std::vector<VyrTraceNode> VyrGeodesicParallelComputer::FindShort(double near, double before, double behind) const {
  VyrTraceNode inside;
  for (double step = (behind - before) / 2; function_->ContinueDichotomy(near, near + step); step /= 2) {
    for (const double t : {near - step, near + step}) {
      if (t > before && t < behind && FindNode(t, inside)) return {FindEnd(inside, before), FindEnd(inside, behind)};
    }
  }
  return {};
}

void VyrGeodesicParallelComputer::Compute(VyrListPtr<VyrConnectSolution>& solutions) {
  function_->SetTolerance(GetTolerance());
  constexpr int kSteps = 32;
  const double low = guideLimits_.GetLow().GetParam(), high = guideLimits_.GetHigh().GetParam();
  const double resolution = surface_->GetTolerance().GetResolution();
  Solutions found;
  std::vector<VyrTraceNode> nodes;
  std::vector<bool> hasAnswer;
  const auto finish = [&] {
    double length = 0;
    for (std::size_t i = 1; i < nodes.size(); ++i) length += nodes[i].point.DistanceTo(nodes[i - 1].point);
    if (length > resolution) {
      Refine(nodes);
      for (const std::vector<VyrTraceNode>& part : PartAtCusps(nodes))
        found.list.Append(new VyrConnectSolution(factory_, guide_, surface_, part, RunsBack(part[part.size() / 2])));
    }
    nodes.clear();
  };
  const auto add = [&](const VyrTraceNode& node) {
    VyrTraceNode sides[2];
    if (!nodes.empty() && FindSeam(nodes.back(), node, sides)) {
      if (sides[0].x[0] > nodes.back().x[0]) nodes.push_back(sides[0]);
      finish();
      if (sides[1].x[0] < node.x[0]) nodes.push_back(sides[1]);
    }
    nodes.push_back(node);
  };
  for (int i = 0; i <= kSteps; ++i) {
    const double t = std::lerp(low, high, double(i) / kSteps), before = std::lerp(low, high, double(i - 1) / kSteps);
    VyrTraceNode node;
    hasAnswer.push_back(FindNode(t, node));
    if (hasAnswer.back()) {
      if (nodes.empty() && i > 0) {
        const VyrTraceNode end = FindEnd(node, before);
        if (end.x[0] < t) nodes.push_back(end);
      }
      add(node);
    } else if (!nodes.empty()) {
      const VyrTraceNode end = FindEnd(nodes.back(), t);
      if (end.x[0] > nodes.back().x[0]) add(end);
      finish();
    }
  }
  if (!nodes.empty()) finish();
  for (const double start : starts_) {
    const int i = std::clamp(static_cast<int>((start - low) / (high - low) * kSteps), 0, kSteps - 1);
    if (hasAnswer[i] || hasAnswer[i + 1]) continue;
    for (const VyrTraceNode& end :
         FindShort(start, std::lerp(low, high, double(i) / kSteps), std::lerp(low, high, double(i + 1) / kSteps)))
      add(end);
    if (!nodes.empty()) finish();
  }
  NumberEnds(found.list, resolution);
  found.HandOver(solutions);
}
