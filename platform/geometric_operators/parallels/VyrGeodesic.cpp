#include "VyrGeodesic.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>

#include "VyrAs.h"
#include "VyrCone.h"
#include "VyrErrors.h"
#include "VyrFlatCone.h"
#include "VyrGeoViews.h"
#include "VyrGreatCircle.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSearchSides.h"
#include "VyrSphere.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrWithReason.h"

namespace {

// u, v and their change for each unit of length.
using State = std::array<double, 4>;

class Line {
public:
  // Each step has to end within `exactness` of the geodesic, and the cubic over it to stay within the tolerance.
  Line(const VyrGeoView& view, const VyrSurface& surface, double exactness, double tolerance)
      : surface_(view), sphere_(VyrAs<VyrSphere>(&surface)), exactness_(exactness), tolerance_(tolerance) {
    if (const auto* const cone = VyrAs<VyrCone>(&surface)) cone_.emplace(*cone);
  }

  // Straight on in the surface: the change of direction is square to it. False in a pole that it does not leave or
  // reach along a meridian.
  bool GetChange(const State& state, State& change) const {
    VyrGeoJet jet;
    VyrEvalTurned(surface_, state.data(), 2, jet);
    const double u = state[2], v = state[3];
    const VyrMathVector bend = jet.dd[0] * (u * u) + jet.dd[1] * (2 * u * v) + jet.dd[2] * (v * v);
    double du, dv;
    if (!VyrSolveInTangentPlane(jet, bend, du, dv)) {
      // In a pole only the way along the meridian moves the point.
      const int along = jet.d[0].SquareNorm() > jet.d[1].SquareNorm() ? 0 : 1;
      if (state[3 - along] != 0 || jet.d[along].SquareNorm() == 0) return false;
      const double slower = bend * jet.d[along] / jet.d[along].SquareNorm();
      du = along == 0 ? slower : 0;
      dv = along == 0 ? 0 : slower;
    }
    change = {u, v, -du, -dv};
    return true;
  }

  // Answers the estimated error, or a negative number when it fails.
  double Step(const State& from, double h, State& to) const {
    if (!IsExact()) return Integrate(from, h, to);
    VyrMathPoint2D at(from[0], from[1]);
    VyrMathVector2D way(from[2], from[3]);
    if (!(cone_ ? cone_->GoAlong(h, at, way) : VyrGoAlongGreatCircle(sphere_->GetRadius(), h, at, way))) return -1;
    to = {at.GetX(), at.GetY(), way.GetX(), way.GetY()};
    return 0;
  }
  // How near to a pole the way counts as one into it.
  double GetRoomAtPole() const { return IsExact() ? 10 * exactness_ : tolerance_; }

  // One step of Dormand and Prince.
  double Integrate(const State& from, double h, State& to) const {
    static constexpr double kWeights[7][6] = {{},
                                              {1.0 / 5},
                                              {3.0 / 40, 9.0 / 40},
                                              {44.0 / 45, -56.0 / 15, 32.0 / 9},
                                              {19372.0 / 6561, -25360.0 / 2187, 64448.0 / 6561, -212.0 / 729},
                                              {9017.0 / 3168, -355.0 / 33, 46732.0 / 5247, 49.0 / 176, -5103.0 / 18656},
                                              {35.0 / 384, 0, 500.0 / 1113, 125.0 / 192, -2187.0 / 6784, 11.0 / 84}};
    static constexpr double kErrors[7] = {71.0 / 57600,      0,          -71.0 / 16695, 71.0 / 1920,
                                          -17253.0 / 339200, 22.0 / 525, -1.0 / 40};
    State changes[7];
    State error{};
    for (int stage = 0; stage < 7; ++stage) {
      to = from;
      for (int k = 0; k < stage; ++k) {
        for (int i = 0; i < 4; ++i) to[i] += h * kWeights[stage][k] * changes[k][i];
      }
      if (!GetChange(to, changes[stage])) return -1;
      for (int i = 0; i < 4; ++i) error[i] += h * kErrors[stage] * changes[stage][i];
    }
    KeepSpeed(to);
    return std::max(std::hypot(error[0], error[1]), std::abs(h) * std::hypot(error[2], error[3]));
  }

  // A step from a state and its node to the next ones, with the error that it estimates. False when it is too long.
  bool TryStep(const State& from, const VyrTraceNode& start, double h, State& to, VyrTraceNode& end,
               double& error) const {
    error = Step(from, h, to);
    if (!(error >= 0 && error < exactness_)) return false;
    // Over the surroundings of a pole it may look exact, as the errors before and behind it cancel out: two uneven
    // steps have to lead to the same place.
    constexpr double kProbe = 0.3;
    State between, again;
    if (Step(from, kProbe * h, between) < 0 || Step(between, (1 - kProbe) * h, again) < 0) return false;
    end = GetNode(to);
    if (!(end.point.DistanceTo(GetNode(again).point) < exactness_)) return false;
    VyrTraceNode guess;
    VyrInterpolate(start, end, kProbe, guess);
    VyrGeoJet jet;
    VyrEvalTurned(surface_, guess.x, 0, jet);
    constexpr double kLean = 1e-4;  // of the cubic against the geodesic
    return jet.point.DistanceTo(GetNode(between).point) < std::min(tolerance_ / 3, kLean * h);
  }

  // Rounding takes a line that runs along the border off it by a little, the more the longer it is.
  bool IsOutside(const State& at, int i) const { return IsOutside(at, i, IsExact() ? exactness_ : 100 * exactness_); }
  bool IsOutside(const State& at, int i, double little) const {
    const double beyond = GetWayBeyond(at, i);
    return beyond != 0 && Measure(at, i, beyond) > little;
  }
  // So far that it does not only touch the border.
  bool IsFarOutside(const State& at) const { return IsOutside(at, 0, tolerance_) || IsOutside(at, 1, tolerance_); }

  // A line may bow over the border and come back within one step, which is shortened to the farthest place then. By
  // less than the tolerance it runs along the border.
  void EndWhereTurningOutside(const State& from, double& h, State& to) const {
    constexpr int kHalvings = 30;
    for (const int i : {0, 1}) {
      if (from[2 + i] * to[2 + i] >= 0) continue;
      double before = 0, behind = h;
      State turn = to;
      for (int halving = 0; halving < kHalvings; ++halving) {
        const double middle = (before + behind) / 2;
        Step(from, middle, turn);
        (from[2 + i] * turn[2 + i] > 0 ? before : behind) = middle;
      }
      if (!IsFarOutside(turn)) continue;
      h = behind;
      to = turn;
    }
  }

  // Shortens a step that leads out of the limits to one that ends on them, and answers its length. Where it begins just
  // beyond a border, or ends within, the line only touches that.
  double StepOntoBorder(const State& from, double h, State& to) const {
    Step(from, h, to);
    const bool leaves[2] = {!IsOutside(from, 0) && IsOutside(to, 0), !IsOutside(from, 1) && IsOutside(to, 1)};
    const auto hasLeft = [&](int i) { return leaves[i] ? IsOutside(to, i) : IsOutside(to, i, tolerance_); };
    double inside = 0, outside = h;
    for (int halving = 0; halving < 60; ++halving) {
      const double middle = (inside + outside) / 2;
      Step(from, middle, to);
      (hasLeft(0) || hasLeft(1) ? outside : inside) = middle;
    }
    Step(from, inside, to);
    const double aslant = IsExact() ? 1e-6 : 1e-3;
    for (const int i : {0, 1}) {
      const double border = to[i] - GetWayBeyond(to, i);
      // A line that does not run along the border has crossed it just before. Beside a pole it takes more passes to get
      // there.
      constexpr int kPasses = 8;
      const double close = exactness_ / 1e6;
      for (int pass = 0; pass < kPasses && Measure(to, i, to[i] - border) > close && Measure(to, i, to[2 + i]) > aslant;
           ++pass) {
        inside = std::max(inside - (to[i] - border) / to[2 + i], 0.0);
        Step(from, inside, to);
      }
      to[i] = border;
    }
    return inside;
  }

  // Brings the speed in space back to 1.
  void KeepSpeed(State& state) const {
    const double speed = GetNode(state).tangent.Norm();
    if (speed > 0) state[2] /= speed, state[3] /= speed;
  }

  VyrTraceNode GetNode(const State& state) const {
    VyrGeoJet jet;
    VyrEvalTurned(surface_, state.data(), 1, jet);
    VyrTraceNode node;
    node.point = jet.point;
    node.tangent = jet.d[0] * state[2] + jet.d[1] * state[3];
    for (int i = 0; i < 2; ++i) {
      node.x[i] = state[i];
      node.dx[i] = state[2 + i];
    }
    return node;
  }

private:
  // Great circles, and lines of a cone laid out flat, take no steps that add up errors.
  bool IsExact() const { return sphere_ || cone_; }
  // How far the parameter lies beyond the limits.
  double GetWayBeyond(const State& at, int i) const {
    const VyrGeoRange& range = surface_.GetRange();
    return surface_.IsWholeTurn(i) ? 0 : at[i] - std::clamp(at[i], range.low[i], range.high[i]);
  }
  // The length in space of a change of one parameter.
  double Measure(const State& at, int i, double change) const {
    VyrGeoJet jet;
    VyrEvalTurned(surface_, at.data(), 1, jet);
    return std::abs(change) * jet.d[i].Norm();
  }

  const VyrGeoView& surface_;
  const VyrSphere* sphere_;  // null for any other surface
  std::optional<VyrFlatCone> cone_;
  double exactness_, tolerance_;
};

// From a pole the line leaves along the meridian that runs its way. That may lie beyond the limits. False elsewhere.
bool LeavePole(VyrPieceTree& tree, const VyrMathVector& direction, double resolution, State& state, bool& leadsOut) {
  double distance = 0;
  const VyrPole* const pole = tree.FindPole(state.data(), state.data(), distance);
  if (!pole || distance > resolution / 1000 || pole->normal.Norm() == 0) return false;
  const int held = pole->direction;
  double speed = 0;
  state[held] = pole->constant;
  state[1 - held] = VyrFindWayFromPole(tree.GetView(), *pole, direction, speed);
  state[2 + held] = 1 / speed;
  state[3 - held] = 0;
  constexpr double kAside = 1e-3;
  VyrGeoJet jet;
  VyrEvalTurned(tree.GetView(), state.data(), 1, jet);
  const VyrMathVector way = jet.d[held] / speed;
  leadsOut = std::abs(std::atan2((way ^ direction) * pole->normal, way * direction)) > kAside;
  return true;
}

// Sets the way at the start. False when it leads out of the limits at once.
bool SetOut(VyrPieceTree& tree, const VyrMathVector& direction, double resolution, State& state) {
  bool leadsOut = false;
  if (LeavePole(tree, direction, resolution, state, leadsOut)) return !leadsOut;
  VyrGeoJet jet;
  VyrEvalTurned(tree.GetView(), state.data(), 1, jet);
  if (!VyrSolveInTangentPlane(jet, direction, state[2], state[3]) || !(std::hypot(state[2], state[3]) > 0)) {
    throw VyrWithReason(VyrGeometricObjectsInternalError("GeoObIntNoNormal_ERR_102"),
                        "the direction does not lead along the surface, or it starts at a tip");
  }
  return true;
}

// The pole that the line meets as nearly as can be told, and how far that is along the meridian.
const VyrPole* FindPoleAhead(VyrPieceTree& tree, const State& state, double room, double& distance) {
  for (const VyrPole& pole : tree.GetPoles()) {
    const int held = pole.direction;
    const double way = pole.constant - state[held];
    if (way * state[2 + held] <= 0) continue;
    VyrGeoJet jet;
    VyrEvalTurned(tree.GetView(), state.data(), 1, jet);
    const VyrMathVector tangent = jet.d[0] * state[2] + jet.d[1] * state[3];
    if (std::abs(way) * (tangent ^ jet.d[held]).Norm() > room) continue;
    distance = std::abs(way) * jet.d[held].Norm();
    return &pole;
  }
  return nullptr;
}

// Where a line has left the limits, unless it came back: it may only touch a border.
class WaysOut {
public:
  explicit WaysOut(const Line& line) : line_(line) {}

  // With the number of nodes before the step.
  void Follow(const State& from, double step, const State& to, std::size_t count) {
    for (const int i : {0, 1}) {
      if (!line_.IsOutside(to, i)) {
        ways_[i].reset();
      } else if (!ways_[i]) {
        ways_[i] = Way{from, step, count};
      }
    }
  }

  void EndOnBorder(double resolution, std::vector<VyrTraceNode>& nodes) const {
    if (!ways_[0] && !ways_[1]) return;
    const bool isFirst = !ways_[1] || (ways_[0] && ways_[0]->count <= ways_[1]->count);
    const Way& way = *ways_[isFirst ? 0 : 1];
    nodes.resize(way.count);
    // What is left of a line that leads out at once is none.
    const double least = nodes.size() == 1 ? resolution : resolution / 1000;
    State end;
    if (line_.StepOntoBorder(way.from, way.step, end) > least) nodes.push_back(line_.GetNode(end));
  }

private:
  struct Way {
    State from;
    double step;
    std::size_t count;
  };

  const Line& line_;
  std::array<std::optional<Way>, 2> ways_;  // over the borders of each parameter
};

}  // namespace

VyrGeodesic::VyrGeodesic(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                         const VyrSurParam& start, const VyrMathVector& direction, double length, double tolerance)
    : VyrGeoOperator(factory, configuration),
      surface_(surface),
      start_(start),
      direction_(direction),
      length_(std::min(length, surface->GetTolerance().GetInfinite())),  // steps are parts of it
      tolerance_(tolerance > 0 ? tolerance : surface->GetTolerance().GetResolution() / 10),
      limits_(surface->GetLimits()) {}

void VyrGeodesic::SetLimits(const VyrSurLimits& limits) {
  limits_ = limits;
  done_ = false;
}

int VyrGeodesic::Run() {
  done_ = true;
  nodes_.clear();
  endsInPole_ = false;
  codes_ = {0};
  const std::shared_ptr<const VyrGeoView> view = VyrMakeView(surface_, &limits_);
  const double resolution = surface_->GetTolerance().GetResolution(), exactness = resolution / 1000;
  const Line line(*view, *surface_, exactness, tolerance_);
  State state{start_.GetU(), start_.GetV(), 0, 0};
  VyrPieceTree tree(view);
  if (!SetOut(tree, direction_, resolution, state)) return 0;
  line.KeepSpeed(state);

  nodes_.push_back(line.GetNode(state));
  double left = length_, step = std::min(length_, std::max(length_ / 16, resolution));
  WaysOut out(line);
  while (left > exactness / 1000) {
    step = std::min(step, left);
    // Beside a pole rounding would turn the line: it comes near by halves and ends there.
    double toPole = 0;
    const VyrPole* const pole = FindPoleAhead(tree, state, line.GetRoomAtPole(), toPole);
    const bool isThere = toPole <= std::min(left, 10 * resolution);
    if (pole && (toPole <= step || isThere)) {
      if (isThere) {
        state[pole->direction] = pole->constant;
        state[3 - pole->direction] = 0;
        nodes_.push_back(line.GetNode(state));
        endsInPole_ = true;
        return 0;
      }
      step = toPole / 2;
    }
    State next;
    VyrTraceNode node;
    double error = 0;
    if (!line.TryStep(state, nodes_.back(), step, next, node, error)) {
      step /= 2;
      if (step < exactness) {
        codes_ = {1};
        break;
      }
      continue;
    }
    line.EndWhereTurningOutside(state, step, next);
    out.Follow(state, step, next, nodes_.size());
    if (line.IsFarOutside(next)) break;
    state = next;
    nodes_.push_back(node);
    left -= step;
    if (error < exactness / 64) step *= 2;
  }
  out.EndOnBorder(resolution, nodes_);
  return 0;
}

void VyrGeodesic::GetPCurves(VyrListPtr<VyrPCurve>& curves) {
  if (!done_) Run();
  if (nodes_.size() < 2) return;
  if (!GetFactory()) return VyrKronull();
  if (VyrPCurve* const made = VyrMakePCurve(GetFactory(), surface_, VyrGetTrack(nodes_, surface_, 0))) {
    curves.Append(made);
  }
}

VyrMathVector VyrGeodesic::EvalWayAt(const VyrMathPoint& place) const {
  // In a pole the parameters only tell the meridian.
  const VyrTraceNode& last = nodes_.back();
  const VyrTraceNode& from =
      *std::ranges::min_element(nodes_.begin(), nodes_.end() - (endsInPole_ ? 1 : 0), {},
                                [&](const VyrTraceNode& node) { return node.point.DistanceTo(place); });
  VyrMathVector normal;
  if (endsInPole_ && place.DistanceTo(last.point) < surface_->GetTolerance().GetResolution() / 1000 &&
      surface_->EvalNormal({last.x[0], last.x[1], surface_}, normal)) {
    VyrMathVector way = from.tangent - normal * (normal * from.tangent);
    way.Normalize();
    return way;
  }
  const std::shared_ptr<const VyrGeoView> view = VyrMakeView(surface_, &limits_);
  const Line line(*view, *surface_, 0, 0);
  const State start{from.x[0], from.x[1], from.dx[0], from.dx[1]};
  VyrTraceNode at = from;
  double length = 0;
  constexpr int kSteps = 4;
  for (int i = 0; i < kSteps; ++i) {
    length += (place - at.point) * at.tangent;
    State there;
    if (line.Step(start, length, there) < 0) break;
    at = line.GetNode(there);
  }
  at.tangent.Normalize();
  return at.tangent;
}

const VyrRawCollint& VyrGeodesic::GetResultCodes() {
  if (!done_) Run();
  return codes_;
}

VyrGeodesic* CreateGeodesicPointDir(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                    VyrSurface* surface, const VyrSurParam& start, const VyrMathVector& direction,
                                    double length, double tolerance, VyrSkillValue skill) {
  if (VyrIsMissing({factory, surface})) return nullptr;
  auto operation = std::make_unique<VyrGeodesic>(factory, configuration, surface, start, direction, length, tolerance);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
