#include "VyrIntersectionSurSurWithInits.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VyrAs.h"
#include "VyrCurveFoot.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrMoveToPole.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrSetOfSurParams.h"
#include "VyrShapeFeet.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTracedInPlane.h"

namespace {

// Moves a place of a surface below a point close by.
void MoveToFoot(const VyrGeoView& view, const VyrMathPoint& point, double* at) {
  constexpr int kSteps = 4;
  VyrGeoJet jet;
  double du = 0, dv = 0;
  for (int i = 0; i < kSteps; ++i) {
    VyrEvalTurned(view, at, 1, jet);
    if (!VyrSolveInTangentPlane(jet, point - jet.point, du, dv)) return;
    at[0] += du;
    at[1] += dv;
  }
}

// The same for any point, also beside the pole of a round surface. Of the turns that lead there the one next to `near`.
void MoveToFoot(const VyrGeoView& view, const VyrMathPoint& point, const double* near, double* at) {
  const auto* const shape = dynamic_cast<const VyrShapeFeet*>(&view);
  const std::vector<VyrShapeFoot> feet = shape ? shape->FindFeet(point) : std::vector<VyrShapeFoot>();
  if (feet.empty()) return MoveToFoot(view, point, at);
  double least = VyrMathInfinite;
  for (const VyrShapeFoot& foot : feet) {
    double place[2];
    for (const int i : {0, 1}) {
      const double turns = foot.turn[i] > 0 ? std::round((near[i] - foot.at[i]) / foot.turn[i]) : 0;
      place[i] = foot.isRound[i] ? near[i] : foot.at[i] + turns * foot.turn[i];
    }
    VyrGeoJet jet;
    VyrEvalTurned(view, place, 0, jet);
    // Each place has a second pair of parameters, beyond the pole. A closed direction has none.
    const VyrGeoRange& range = view.GetRange();
    const double beyond =
        view.GetPeriod(1) > 0 ? 0 : std::max({0.0, range.low[1] - place[1], place[1] - range.high[1]});
    const double distance = jet.point.DistanceTo(point) + beyond;
    if (distance >= least) continue;
    least = distance;
    std::copy(place, place + 2, at);
  }
}

// A refinement may end beyond a pole, from where a curve would run the wrong way round it.
void ComeBackOverPole(const VyrGeoView& view, double* at) {
  const VyrGeoRange& range = view.GetRange();
  if (view.GetPeriod(1) > 0 || (at[1] >= range.low[1] && at[1] <= range.high[1])) return;
  const double near[2] = {at[0], at[1]};
  VyrGeoJet jet;
  VyrEvalTurned(view, at, 0, jet);
  MoveToFoot(view, jet.point, near, at);
}

// The same place, which was told whole turns beside the domain: from outside no curve leads in. A rounding error beside
// a seam leaves it on its turn. Older models are built without.
void ComeIntoDomain(const VyrGeoView& view, double* at) {
  const VyrGeoRange& range = view.GetRange();
  for (const int i : {0, 1}) {
    const double period = view.GetPeriod(i), hair = 1e-9 * period;
    if (period <= 0 || (at[i] >= range.low[i] - hair && at[i] <= range.high[i] + hair)) continue;
    const double turned = at[i] - std::floor((at[i] - range.low[i]) / period) * period;
    if (turned <= range.high[i]) at[i] = turned;
  }
}

VyrMathPoint GetMiddle(const VyrGeoView& a, const VyrGeoView& b, const double* x) {
  VyrGeoJet jets[2];
  VyrEvalTurned(a, x, 0, jets[0]);
  VyrEvalTurned(b, x + 2, 0, jets[1]);
  return jets[0].point + (jets[1].point - jets[0].point) / 2;
}

// Only the gap along the normals is left between the two places.
void LayAboveEachOther(const VyrGeoView& a, const VyrGeoView& b, VyrTraceNode& node) {
  const VyrMathPoint middle = GetMiddle(a, b, node.x);
  MoveToFoot(a, middle, node.x);
  MoveToFoot(b, middle, node.x + 2);
  VyrGeoJet jet;
  VyrEvalTurned(a, node.x, 0, jet);
  node.point = jet.point;
}

VyrMathVector GetNormal(const VyrGeoView& view, const double* at) {
  VyrGeoJet jet;
  VyrEvalTurned(view, at, 1, jet);
  return jet.d[0] ^ jet.d[1];
}

// By how much two surfaces come nearer on the way from one node to another, at which they run level.
double GetNearer(const VyrGeoView& a, const VyrGeoView& b, const VyrTraceNode& from, const VyrTraceNode& level) {
  VyrMathVector first = GetNormal(a, from.x), second = GetNormal(b, from.x + 2);
  if (first.Normalize() == 0 || second.Normalize() == 0) return VyrMathInfinite;
  return (first ^ second).Norm() * from.point.DistanceTo(level.point) / 2;
}

// Two planes meet in one line: between two inits inside the domain there is nothing to trace. Empty elsewhere.
template <class Init>
std::vector<VyrTraceNode> JoinOnPlanes(const std::vector<Init>& inits, const VyrSurface* const (&surfaces)[2],
                                       const VyrGeoView* const (&views)[2], const VyrTracer& tracer,
                                       double resolution) {
  if (inits.size() != 2) return {};
  for (const int i : {0, 1}) {
    if (!VyrAs<VyrPlane>(surfaces[i]->GetBasicSurface())) return {};
    const VyrGeoRange& range = views[i]->GetRange();
    for (const Init& init : inits) {
      if (init.tangent.Norm() == 0) return {};
      for (const int k : {0, 1}) {
        if (init.x[2 * i + k] < range.low[k] || init.x[2 * i + k] > range.high[k]) return {};
      }
    }
  }
  VyrMathVector way = inits[1].point - inits[0].point;
  if (way.Norm() < resolution) return {};
  std::vector<VyrTraceNode> nodes{inits[0], inits[0], inits[1]};
  for (int i = 0; i < 4; ++i) nodes[1].x[i] = std::midpoint(inits[0].x[i], inits[1].x[i]);
  if (way * inits[0].tangent < 0) std::swap(nodes.front(), nodes.back()), way = -way;
  for (VyrTraceNode& node : nodes) {
    if (!tracer.SetTangent(node, &way)) return {};
  }
  return nodes;
}

}  // namespace

VyrIntersectionSurSurWithInits::VyrIntersectionSurSurWithInits(VyrGeoFactory* factory,
                                                               VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                                                               VyrSurface* s2)
    : VyrIntersectionSurSur(factory, configuration, s1, s2) {}

// ---- Settings

void VyrIntersectionSurSurWithInits::SetStartingPoints(VyrSetOfSurParams* on1, VyrSetOfSurParams* on2, const int* signs,
                                                       const double*, bool betweenInits) {
  if (on1 && on2 && on1->GetNumberOfPoints() != on2->GetNumberOfPoints()) {
    throw VyrKroInputError("GeoOpInputInits_ERR_111");
  }
  on1_ = on2 ? on1 : nullptr;
  on2_ = on1 ? on2 : nullptr;
  sign_ = signs ? signs[0] : 0;
  betweenInits_ = betweenInits;
  ForgetRun();
}

void VyrIntersectionSurSurWithInits::SetNonCutting(bool on) {
  isCut_ = !on;
  ForgetRun();
}

void VyrIntersectionSurSurWithInits::SetOnlyTangentComputation(bool on) {
  isTangent_ = on;
  ForgetRun();
}

void VyrIntersectionSurSurWithInits::UseGuidePCurves(VyrPCurve* g1, VyrPCurve* g2, const VyrCrvLimits& limits1,
                                                     const VyrCrvLimits& limits2, int orientationProduct, double,
                                                     int initAtStart, int initAtEnd, const double*, int) {
  if (VyrIsMissing({g1, g2})) return;
  guides_.push_back({{g1, g2}, {limits1, limits2}, orientationProduct < 0, initAtStart, initAtEnd});
  ForgetRun();
}

// ---- Following

void VyrIntersectionSurSurWithInits::Solve() {
  const bool hasInits = on1_ && on1_->GetNumberOfPoints() > 0;
  inits_.clear();
  if (!hasInits) return VyrIntersectionSurSur::Solve();
  branches_.clear();
  sameArea_ = false;
  if (isTangent_ && !guides_.empty()) {
    FollowGuides();
  } else {
    FollowInits();
  }
}

// The two points of an init may lie apart: the nearest place of the intersection is meant.
void VyrIntersectionSurSurWithInits::ConvergeInits() {
  const VyrGeoView &a = GetTree(0).GetView(), &b = GetTree(1).GetView();
  const VyrMeetingEquations equations(a, b);
  const VyrTracer tracer = MakeTracer(equations);
  const bool mayTurn = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopHeal_NearestRim);
  for (int i = 0; i < on1_->GetNumberOfPoints(); ++i) {
    Init init;
    on1_->GetPoint(i).GetParams(init.x[0], init.x[1]);
    on2_->GetPoint(i).GetParams(init.x[2], init.x[3]);
    const VyrRefinement refined = VyrRefine(equations, init.x);
    ComeBackOverPole(a, init.x);
    ComeBackOverPole(b, init.x + 2);
    if (mayTurn) {
      ComeIntoDomain(a, init.x);
      ComeIntoDomain(b, init.x + 2);
    }
    init.isOnCurve = refined.residual <= GetResolution() / 100;
    if (!init.isOnCurve || !tracer.SetTangent(init)) {
      init.point = GetMiddle(a, b, init.x);
      init.tangent = VyrMathVector();
    }
    inits_.push_back(init);
  }
}

void VyrIntersectionSurSurWithInits::FollowInits() {
  ConvergeInits();
  const VyrMeetingEquations equations(GetTree(0).GetView(), GetTree(1).GetView());
  const VyrTracer tracer = MakeTracer(equations);
  if (betweenInits_) {
    VyrSurSurBranch line;
    line.nodes = JoinOnPlanes(inits_, {inputs_[0].surface, inputs_[1].surface},
                              {&GetTree(0).GetView(), &GetTree(1).GetView()}, tracer, GetResolution());
    if (!line.nodes.empty()) return AddBranches({line});
  }
  std::vector<bool> isDone(inits_.size(), false);
  std::vector<VyrSurSurBranch> found;
  for (std::size_t i = 0; i < inits_.size(); ++i) {
    if (isDone[i] || inits_[i].tangent.Norm() == 0) continue;
    VyrSurSurBranch branch;
    branch.closed = tracer.TraceBothWays(inits_[i], branch.nodes);
    if (branch.nodes.size() < 2) continue;
    for (VyrSurSurBranch& part : CutAtInits(tracer, std::move(branch))) {
      for (const Exit& exit : FindExits(part.nodes)) isDone[exit.init] = true;
      VyrAddNodes(part.nodes, {inputs_[0].surface, inputs_[1].surface}, 0, GetResolution() / 20,
                  [&](const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
                    return tracer.FindBetween(a, b, ratio, between);
                  });
      found.push_back(std::move(part));
    }
  }
  AddBranches(std::move(found));
}

// The inits in the order in which the nodes pass them.
std::vector<VyrIntersectionSurSurWithInits::Exit> VyrIntersectionSurSurWithInits::FindExits(
    const std::vector<VyrTraceNode>& nodes) const {
  std::vector<Exit> exits;
  for (std::size_t k = 0; k < nodes.size(); ++k) {
    for (std::size_t i = 0; i < inits_.size(); ++i) {
      const bool isRepeated = !exits.empty() && exits.back().init == static_cast<int>(i) &&
                              nodes[exits.back().node].point.DistanceTo(nodes[k].point) < GetResolution();
      if (inits_[i].isOnCurve && !isRepeated && nodes[k].point.DistanceTo(inits_[i].point) < GetResolution() / 100) {
        exits.push_back({static_cast<int>(i), k});
      }
    }
  }
  return exits;
}

// The parts of a branch that are wanted, each with the inits that it passes among its nodes.
std::vector<VyrSurSurBranch> VyrIntersectionSurSurWithInits::CutAtInits(const VyrTracer& tracer,
                                                                        VyrSurSurBranch branch) const {
  std::vector<VyrTraceNode> nodes{branch.nodes.front()};
  for (std::size_t k = 1; k < branch.nodes.size(); ++k) {
    std::vector<VyrTraceNode> passed;
    for (const Init& init : inits_) {
      VyrTraceNode at;
      const bool isEnd = init.point.DistanceTo(branch.nodes[k - 1].point) < GetResolution() / 100 ||
                         init.point.DistanceTo(branch.nodes[k].point) < GetResolution() / 100;
      // One just beyond a node belongs to the next step, one farther aside than the step is long to another part of a
      // curve that turns round in little more than the resolution.
      const VyrMathVector step = branch.nodes[k].point - branch.nodes[k - 1].point;
      const VyrMathVector ahead = init.point - branch.nodes[k - 1].point;
      const double way = ahead * step;
      const bool isBeside = way > 0 && way < step.SquareNorm() && (ahead ^ step).Norm() < step.SquareNorm();
      if (init.isOnCurve && !isEnd && isBeside && tracer.Passes(branch.nodes[k - 1], branch.nodes[k], init, at)) {
        passed.push_back(at);
      }
    }
    const VyrMathPoint& from = branch.nodes[k - 1].point;
    std::sort(passed.begin(), passed.end(), [&](const VyrTraceNode& a, const VyrTraceNode& b) {
      return from.SquareDistanceTo(a.point) < from.SquareDistanceTo(b.point);
    });
    nodes.insert(nodes.end(), passed.begin(), passed.end());
    nodes.push_back(branch.nodes[k]);
  }

  if (branch.closed) {
    // The start is an init already; the signs tell the way round.
    const VyrMathVector wanted =
        GetNormal(GetTree(0).GetView(), nodes[0].x) ^ GetNormal(GetTree(1).GetView(), nodes[0].x + 2);
    if (sign_ * (wanted * nodes[0].tangent) < 0) VyrReverse(nodes);
  }
  std::vector<Exit> exits = FindExits(nodes);
  // Round a loop two ways lead from init to init: without a sign none of them is meant.
  const bool staysWhole = branch.closed && sign_ == 0;
  if (betweenInits_ && !staysWhole && exits.size() > 1) {
    // A loop with one init stays whole; with more it ends at the last one, not at the start again.
    const bool comesBack = branch.closed && exits.size() > 2 && exits.front().init == exits.back().init;
    const std::size_t last = exits[exits.size() - (comesBack ? 2 : 1)].node;
    nodes = std::vector<VyrTraceNode>(nodes.begin() + exits.front().node, nodes.begin() + last + 1);
    branch.closed = branch.closed && !comesBack;
    exits = FindExits(nodes);
  }
  branch.nodes = nodes;
  if (!isCut_ || exits.size() < 3) return {branch};
  std::vector<VyrSurSurBranch> parts;
  std::size_t from = 0;
  for (std::size_t k = 0; k <= exits.size(); ++k) {
    const std::size_t to = k < exits.size() ? exits[k].node : nodes.size() - 1;
    if (to > from) {
      parts.push_back({{nodes.begin() + from, nodes.begin() + to + 1}, false, branch.touches});
      from = to;
    }
  }
  return parts;
}

// ---- Contact curves along guides

void VyrIntersectionSurSurWithInits::FollowGuides() {
  // The chain runs from init to init; a piece with a higher start index runs backwards.
  std::vector<Guide> guides = guides_;
  std::stable_sort(guides.begin(), guides.end(), [](const Guide& a, const Guide& b) {
    return std::min(a.initAtStart, a.initAtEnd) < std::min(b.initAtStart, b.initAtEnd);
  });
  VyrSurSurBranch branch;
  branch.touches = true;
  for (const Guide& guide : guides) {
    std::vector<VyrTraceNode> nodes;
    if (!FollowGuide(guide, nodes)) return;
    if (guide.initAtStart > guide.initAtEnd) VyrReverse(nodes);
    if (!branch.nodes.empty()) nodes.front() = branch.nodes.back();
    branch.nodes.insert(branch.nodes.end(), nodes.begin() + (branch.nodes.empty() ? 0 : 1), nodes.end());
  }
  for (int i = 0; i < on1_->GetNumberOfPoints(); ++i) {
    Init init;
    on1_->GetPoint(i).GetParams(init.x[0], init.x[1]);
    on2_->GetPoint(i).GetParams(init.x[2], init.x[3]);
    init.isOnCurve = true;
    init.point = inputs_[0].surface->EvalPoint(on1_->GetPoint(i));
    init.tangent = branch.nodes.front().tangent;
    inits_.push_back(init);
  }
  AddBranches({branch});
}

// Along one pair of guides: the contact of the surfaces beside each place, or the middle between the guides where
// surfaces that lie on each other touch nowhere or everywhere. The curve is moved so that it meets the inits at both
// ends.
bool VyrIntersectionSurSurWithInits::FollowGuide(const Guide& guide, std::vector<VyrTraceNode>& nodes) {
  const VyrGeoView &a = GetTree(0).GetView(), &b = GetTree(1).GetView();
  // Where both surfaces are one the equations say nothing: the guide itself is the curve.
  const bool isOneSurface = inputs_[0].surface == inputs_[1].surface;
  const int steps = isOneSurface && guide.curves[0]->IsStraight() && guide.curves[1]->IsStraight() ? 2 : 32;
  nodes.resize(steps + 1);
  const double ends[2] = {guide.limits[1].GetLow().GetParam(), guide.limits[1].GetHigh().GetParam()};
  for (int k = 0; k <= steps; ++k) {
    VyrTraceNode& node = nodes[k];
    const double ratio = double(k) / steps;
    VyrCrvParam at;
    at.SetParam(ratio, guide.limits[0]);
    guide.curves[0]->EvalSurParam(at).GetParams(node.x[0], node.x[1]);
    node.point = guide.curves[0]->EvalPoint(at);
    node.tangent = guide.curves[0]->EvalFirstDerivative(at);
    if (node.tangent.Normalize() == 0) return false;
    double beside = std::lerp(ends[0], ends[1], guide.isOpposite ? 1 - ratio : ratio);
    if (!isOneSurface) beside = VyrFindFoot(VyrGetEvaluator(*guide.curves[1]), node.point, beside, ends[0], ends[1]);
    guide.curves[1]->EvalSurParam({beside, guide.curves[1]}).GetParams(node.x[2], node.x[3]);
  }
  const bool poles[2] = {IsPole(guide.initAtStart), IsPole(guide.initAtEnd)};
  if (!isOneSurface && (poles[0] || poles[1])) {
    MoveBesidePole(guide, nodes);
    VyrSetSmoothDerivatives(nodes, 4);
    return true;
  }
  if (!isOneSurface) {
    std::vector<VyrTraceNode> contacts = nodes;
    for (VyrTraceNode& node : nodes) LayAboveEachOther(a, b, node);
    if (FindContacts(contacts) && AreNearer(contacts, nodes)) nodes = std::move(contacts);
  }
  const int inits[2] = {guide.initAtStart, guide.initAtEnd};
  double moves[2][4];
  for (int end = 0; end < 2; ++end) {
    double x[4];
    on1_->GetPoint(inits[end]).GetParams(x[0], x[1]);
    on2_->GetPoint(inits[end]).GetParams(x[2], x[3]);
    VyrTraceNode& node = end == 0 ? nodes.front() : nodes.back();
    if (poles[end]) {
      EndInPole(x, end == 0 ? nodes[1] : nodes[steps - 1], node);
      std::copy(node.x, node.x + 4, x);
    }
    for (int i = 0; i < 4; ++i) {
      // The init may have been told whole turns away.
      const double period = inputs_[i / 2].surface->GetPeriod(i % 2 + 1), move = x[i] - node.x[i];
      moves[end][i] = period > 0 ? std::remainder(move, period) : move;
    }
  }
  for (int k = 0; k <= steps; ++k) {
    for (int i = 0; i < 4; ++i) nodes[k].x[i] += std::lerp(moves[0][i], moves[1][i], double(k) / steps);
    nodes[k].point = inputs_[0].surface->EvalPoint({nodes[k].x[0], nodes[k].x[1], inputs_[0].surface});
    if (!isOneSurface && k > 0 && k < steps) LayAboveEachOther(a, b, nodes[k]);
  }
  VyrSetSmoothDerivatives(nodes, 4);
  return true;
}

// Parameters run round a pole however short the way is. Beside one the middle between the guides moves in space, and
// the places lie below it; a pole cannot follow its neighbours aside to where the surfaces touch.
void VyrIntersectionSurSurWithInits::MoveBesidePole(const Guide& guide, std::vector<VyrTraceNode>& nodes) const {
  const VyrGeoView* const views[2] = {&GetTree(0).GetView(), &GetTree(1).GetView()};
  const int last = static_cast<int>(nodes.size()) - 1, inits[2] = {guide.initAtStart, guide.initAtEnd};
  VyrMathVector moves[2];
  VyrTraceNode ends[2];
  for (const int end : {0, 1}) {
    double* const x = ends[end].x;
    on1_->GetPoint(inits[end]).GetParams(x[0], x[1]);
    on2_->GetPoint(inits[end]).GetParams(x[2], x[3]);
    moves[end] = GetMiddle(*views[0], *views[1], x) - GetMiddle(*views[0], *views[1], nodes[end == 0 ? 0 : last].x);
  }
  // From the middle outwards: there the guides tell the turn.
  const int middle = last / 2;
  const auto place = [&](int k, int from) {
    VyrTraceNode& node = nodes[k];
    const double ratio = double(k) / last;
    const VyrMathPoint target = GetMiddle(*views[0], *views[1], node.x) + moves[0] * (1 - ratio) + moves[1] * ratio;
    for (const int side : {0, 1}) {
      double* const x = node.x + 2 * side;
      const double near[2] = {nodes[from].x[2 * side], nodes[from].x[2 * side + 1]};  // the place itself may move
      const bool isEnd = k == 0 || k == last;
      const VyrMathPoint point =
          isEnd ? inputs_[side].surface->EvalPoint(
                      {ends[k == last].x[2 * side], ends[k == last].x[2 * side + 1], inputs_[side].surface})
                : target;
      MoveToFoot(*views[side], point, near, x);
      const int round = isEnd ? VyrMoveToPole(*inputs_[side].surface, GetResolution() / 100, x) : -1;
      if (round >= 0) x[round] = near[round];
    }
    node.point = inputs_[0].surface->EvalPoint({node.x[0], node.x[1], inputs_[0].surface});
  };
  place(middle, middle);
  for (int k = middle + 1; k <= last; ++k) place(k, k - 1);
  for (int k = middle - 1; k >= 0; --k) place(k, k + 1);
}

// Or beside one, where the least step may lead far round it.
bool VyrIntersectionSurSurWithInits::IsPole(int init) const {
  double x[4];
  on1_->GetPoint(init).GetParams(x[0], x[1]);
  on2_->GetPoint(init).GetParams(x[2], x[3]);
  const double reach = 100 * GetResolution();
  return VyrMoveToPole(*inputs_[0].surface, reach, x) >= 0 || VyrMoveToPole(*inputs_[1].surface, reach, x + 2) >= 0;
}

// The end of a curve at an init that is a pole: the parameter that does not count there is that of the neighbour.
void VyrIntersectionSurSurWithInits::EndInPole(const double* init, const VyrTraceNode& neighbour,
                                               VyrTraceNode& end) const {
  std::copy(init, init + 4, end.x);
  for (const int k : {0, 2}) {
    const int round = VyrMoveToPole(*inputs_[k / 2].surface, GetResolution() / 100, end.x + k);
    if (round >= 0) end.x[k + round] = neighbour.x[k + round];
  }
}

// One that is missing or far aside belongs to another part of the surfaces: then all stay as they are.
bool VyrIntersectionSurSurWithInits::FindContacts(std::vector<VyrTraceNode>& nodes) const {
  const VyrGeoView &a = GetTree(0).GetView(), &b = GetTree(1).GetView();
  // Square to the direction of a guide at one of its places: the two points, and where the surfaces are nearest to
  // touching there.
  const VyrContactEquations contact(a, b, 1e30, 1);
  VyrTracedInPlane equations(contact);
  std::vector<VyrTraceNode> contacts = nodes;
  for (VyrTraceNode& node : contacts) {
    VyrGeoJet jet;
    VyrEvalTurned(a, node.x, 1, jet);
    const double u = node.x[0], v = node.x[1];
    equations.SetPlane(node.point, node.tangent);
    const VyrRefinement refined = VyrRefine(equations, node.x);
    // Also when it came back to the place round the surface.
    const VyrMathVector way = jet.d[0] * (node.x[0] - u) + jet.d[1] * (node.x[1] - v);
    if (!refined.converged || way.Norm() > 100 * GetResolution()) return false;
    VyrEvalTurned(a, node.x, 0, jet);
    node.point = jet.point;
  }
  nodes = std::move(contacts);
  return true;
}

// Surfaces that go on side by side touch everywhere but for rounding: such contacts lie anywhere.
bool VyrIntersectionSurSurWithInits::AreNearer(const std::vector<VyrTraceNode>& contacts,
                                               const std::vector<VyrTraceNode>& nodes) const {
  constexpr double kLeast = 0.001;  // in resolutions
  const VyrGeoView &a = GetTree(0).GetView(), &b = GetTree(1).GetView();
  double nearer = 0;
  for (std::size_t k = 0; k < nodes.size(); ++k) nearer = std::max(nearer, GetNearer(a, b, nodes[k], contacts[k]));
  return nearer > kLeast * GetResolution();
}

// ---- Results

const VyrRawCollint* VyrIntersectionSurSurWithInits::GetExitNumero() {
  if (GetNumberOfCurves() == 0) return nullptr;
  exitNumbers_.RemoveAll();
  for (const Exit& exit : FindExits(GetBranch().nodes)) exitNumbers_.Append(exit.init);
  return &exitNumbers_;
}

VyrCrvParam VyrIntersectionSurSurWithInits::GetExitPoint(int initNumber) {
  const VyrEdgeCurve* const curve = GetEdgeCurve();
  if (!curve) return {};
  const std::vector<VyrTraceNode>& nodes = GetBranch().nodes;
  for (const Exit& exit : FindExits(nodes)) {
    if (exit.init == initNumber) {
      return VyrGetNodeParam(*curve, inputs_[0].surface, inputs_[1].surface, nodes, exit.node);
    }
  }
  return {};
}

int VyrIntersectionSurSurWithInits::ComputeMyUniqueTangentVector(VyrMathDirection* directions) {
  if (!directions || !on1_ || on1_->GetNumberOfPoints() == 0) return VyrKronull(), 0;
  const VyrGeoView &a = GetTree(0).GetView(), &b = GetTree(1).GetView();
  const VyrMeetingEquations equations(a, b);
  const VyrTracer tracer = MakeTracer(equations);
  VyrTraceNode start;
  on1_->GetPoint(0).GetParams(start.x[0], start.x[1]);
  on2_->GetPoint(0).GetParams(start.x[2], start.x[3]);
  VyrGeoJet jets[2];
  VyrEvalTurned(a, start.x, 1, jets[0]);
  VyrEvalTurned(b, start.x + 2, 1, jets[1]);
  start.point = jets[0].point;
  int count = 0;
  for (int i = 0; i < 2; ++i) {
    const VyrMathDirection candidate = directions[i];
    bool carries = false;
    for (const double side : {1.0, -1.0}) {
      start.tangent = candidate * side;
      std::vector<VyrTraceNode> nodes;
      carries = carries || (VyrSolveInTangentPlane(jets[0], start.tangent, start.dx[0], start.dx[1]) &&
                            VyrSolveInTangentPlane(jets[1], start.tangent, start.dx[2], start.dx[3]) &&
                            (tracer.Trace(start, nodes), nodes.size() > 1));
    }
    if (carries) directions[count++] = candidate;
  }
  return count;
}

VyrIntersectionSurSurWithInits* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                      VyrSurface* s1, VyrSurface* s2, VyrSkillValue skill) {
  if (VyrIsMissing({factory, s1, s2})) return nullptr;
  auto operation = std::make_unique<VyrIntersectionSurSurWithInits>(factory, configuration, s1, s2);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
