#include "VyrTracer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"

namespace {

constexpr int kMostNodes = 100000;
const double kLargestTurn = VyrPI / 18;
// Nor does an unknown that moves the equations by less than this share of what others do: it is rounding.
constexpr double kStill = 1e-8;
// An unknown that changes by less than this share of the others only grazes a break on which it lies.
constexpr double kGrazing = 1e-3;

// Rounding of a parameter.
double GetEpsilon(double x) {
  return 1e-11 * (1 + std::abs(x));
}

double GetFastest(const double* dx, int unknowns) {
  double fastest = 0;
  for (int i = 0; i < unknowns; ++i) fastest = std::max(fastest, std::abs(dx[i]));
  return fastest;
}

// Whether the derivatives of two nodes at one place differ by more than rounding. Over a crease the unknowns may run on
// evenly where the curve turns in space.
bool IsCorner(const VyrTraceNode& before, const VyrTraceNode& behind, int unknowns) {
  if ((before.tangent - behind.tangent).Norm() > VyrMathh2) return true;
  for (int i = 0; i < unknowns; ++i) {
    if (std::abs(before.dx[i] - behind.dx[i]) > VyrMathh2 * (1 + std::abs(before.dx[i]))) return true;
  }
  return false;
}

// A curve is carried on by its last span. One that is hardly longer than rounding would lead anywhere: the next one
// takes its place, where it leads to the same end.
void DropShortEnds(std::vector<VyrTraceNode>& nodes, double resolution) {
  const auto isNeedless = [&](const VyrTraceNode& end, const VyrTraceNode& next, const VyrTraceNode& after) {
    const double own = VyrGetSpanLength(end, next), rest = VyrGetSpanLength(next, after);
    if (own > resolution || rest < own) return false;
    const double room = resolution / 100;
    VyrTraceNode with, without;
    VyrInterpolate(next, after, 0.5 * (rest - own) / rest, with);
    VyrInterpolate(end, after, 0.5, without);
    for (int i = 0; i < VyrEquations::kMost; ++i) {
      if (std::abs(with.x[i] - without.x[i]) > room * (1 + std::abs(end.dx[i]))) return false;
    }
    return with.point.DistanceTo(without.point) < room;
  };
  for (int end = 0; end < 2; ++end) {
    while (nodes.size() > 2 && isNeedless(nodes[0], nodes[1], nodes[2])) nodes.erase(nodes.begin() + 1);
    VyrReverse(nodes);
  }
}

void Turn(VyrTraceNode& node) {
  node.tangent = -node.tangent;
  for (double& d : node.dx) d = -d;
}

}  // namespace

double VyrTraceAxis::GetNextStop(double x, int side, bool& limit) const {
  const double epsilon = GetEpsilon(x);
  const auto lies = [&](double place) { return side > 0 ? place > x + epsilon : place < x - epsilon; };
  limit = period == 0;
  double next = period > 0 ? side * std::numeric_limits<double>::infinity() : side > 0 ? high : low;
  if (!lies(next)) return next;
  const auto consider = [&](double place) {
    if (!lies(place) || (side > 0 ? place >= next : place <= next)) return;
    next = place;
    limit = false;
  };
  // Of the breaks only those around x count.
  const auto considerBreaks = [&](double shift) {
    const auto behind = std::ranges::lower_bound(breaks, x + side * epsilon - shift);
    const auto first = behind - std::min<std::ptrdiff_t>(2, behind - breaks.begin());
    const auto last = behind + std::min<std::ptrdiff_t>(2, breaks.end() - behind);
    for (auto place = first; place != last; ++place) consider(*place + shift);
  };
  if (period == 0) {
    considerBreaks(0);
    return next;
  }
  // The turn that holds x, and the ones beside it.
  const double turn = std::floor((x - low) / period);
  for (int k = -1; k <= 2; ++k) {
    const double shift = (turn + k) * period;
    consider(low + shift);
    considerBreaks(shift);
  }
  return next;
}

void VyrJoinCrowded(std::vector<VyrTraceNode>& nodes, double resolution) {
  std::vector<VyrTraceNode> apart;
  for (VyrTraceNode& node : nodes) {
    if (!apart.empty() && node.point.DistanceTo(apart.back().point) < resolution / 1000) {
      // A corner is the way in and the way out: what turns between them goes.
      if (apart.size() > 1 && apart[apart.size() - 2].point.DistanceTo(apart.back().point) == 0) apart.pop_back();
      if (!IsCorner(apart.back(), node, VyrEquations::kMost)) {
        if (&node == &nodes.back() && apart.size() > 1) apart.back() = node;
        continue;
      }
      std::copy(std::begin(apart.back().x), std::end(apart.back().x), std::begin(node.x));
      node.point = apart.back().point;
    }
    apart.push_back(node);
  }
  nodes = std::move(apart);
  DropShortEnds(nodes, resolution);
}

void VyrDropEndCorners(std::vector<VyrTraceNode>& nodes) {
  while (nodes.size() > 1 && VyrGetSpanLength(nodes[0], nodes[1]) <= 0) nodes.erase(nodes.begin());
  while (nodes.size() > 1 && VyrGetSpanLength(nodes[nodes.size() - 2], nodes.back()) <= 0) nodes.pop_back();
}

void VyrReverse(std::vector<VyrTraceNode>& nodes) {
  std::reverse(nodes.begin(), nodes.end());
  for (VyrTraceNode& node : nodes) Turn(node);
}

void VyrSetSmoothDerivatives(std::vector<VyrTraceNode>& nodes, int unknowns) {
  // Parabolas through each three neighbours, over the length of the chords.
  std::vector<double> t(nodes.size(), 0);
  for (std::size_t k = 1; k < nodes.size(); ++k) t[k] = t[k - 1] + nodes[k].point.DistanceTo(nodes[k - 1].point);
  const std::size_t last = nodes.size() - 1;
  for (std::size_t k = 0; k <= last; ++k) {
    const std::size_t b = std::clamp<std::size_t>(k, 1, std::max<std::size_t>(last, 2) - 1), a = b - 1,
                      c = std::min(b + 1, last);
    // Weights of the three places in the derivative at t[k].
    const double ab = t[b] - t[a], bc = t[c] - t[b], ac = t[c] - t[a];
    double weights[3] = {-1 / ac, 0, 1 / ac};
    if (ab > 0 && bc > 0) {
      weights[0] = (2 * t[k] - t[b] - t[c]) / (ab * ac);
      weights[1] = -(2 * t[k] - t[a] - t[c]) / (ab * bc);
      weights[2] = (2 * t[k] - t[a] - t[b]) / (ac * bc);
    }
    for (int i = 0; i < unknowns; ++i) {
      nodes[k].dx[i] = weights[0] * nodes[a].x[i] + weights[1] * nodes[b].x[i] + weights[2] * nodes[c].x[i];
    }
    nodes[k].tangent = (nodes[a].point - VyrMathPoint()) * weights[0] + (nodes[b].point - VyrMathPoint()) * weights[1] +
                       (nodes[c].point - VyrMathPoint()) * weights[2];
    nodes[k].tangent.Normalize();
  }
}

double VyrGetLength(const std::vector<VyrTraceNode>& nodes) {
  double length = 0;
  for (std::size_t i = 1; i < nodes.size(); ++i) length += nodes[i].point.DistanceTo(nodes[i - 1].point);
  return length;
}

double VyrGetSpanLength(const VyrTraceNode& a, const VyrTraceNode& b) {
  const double half = a.tangent.GetAngleTo(b.tangent) / 2;
  return a.point.DistanceTo(b.point) * (half > VyrMathh2 ? half / std::sin(half) : 1.0);
}

void VyrInterpolate(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) {
  const double length = VyrGetSpanLength(a, b), t = ratio, s = 1 - t;
  const double fromA = s * s * (1 + 2 * t), fromB = t * t * (3 - 2 * t), outA = t * s * s * length,
               inB = -t * t * s * length;
  for (int i = 0; i < VyrEquations::kMost; ++i) {
    between.x[i] = a.x[i] * fromA + b.x[i] * fromB + a.dx[i] * outA + b.dx[i] * inB;
  }
  between.point = a.point * fromA + b.point * fromB + (a.tangent * outA + b.tangent * inB);
}

// The equations inside one cell, carried on straight beyond it, and one more: the plane in which the next solution is
// sought, or the value of one unknown.
class VyrTracer::Step : public VyrEquations {
public:
  Step(const VyrTracedEquations& traced, const Cell& cell)
      : VyrEquations(traced.unknowns, traced.unknowns), traced_(traced), cell_(cell) {}

  void SetPlane(const VyrMathPoint& origin, const VyrMathVector& normal) {
    fixed_ = -1;
    origin_ = origin;
    normal_ = normal;
  }
  void Fix(int unknown, double value) {
    fixed_ = unknown;
    value_ = value;
  }

  bool EvalMotion(const double* x, double* values, double* derivatives, VyrTracedEquations::Motion& motion) const {
    double inside[VyrEquations::kMost], beyond[VyrEquations::kMost];
    for (int i = 0; i < unknowns; ++i) {
      // The limits themselves belong to two cells: the value is taken a trifle inside this one.
      const double low = cell_.low[i] + 0.1 * GetEpsilon(cell_.low[i]);
      const double high = cell_.high[i] - 0.1 * GetEpsilon(cell_.high[i]);
      inside[i] = low < high ? std::clamp(x[i], low, high) : x[i];
      beyond[i] = x[i] - inside[i];
    }
    if (!traced_.EvalMotion(inside, values, derivatives, motion)) return false;
    for (int i = 0; i < unknowns; ++i) {
      if (beyond[i] == 0) continue;
      for (int k = 0; k < traced_.equations; ++k) values[k] += derivatives[k * unknowns + i] * beyond[i];
      motion.point += motion.d[i] * beyond[i];
    }
    return true;
  }

  bool Eval(const double* x, double* values, double* derivatives) const override {
    VyrTracedEquations::Motion motion;
    if (!EvalMotion(x, values, derivatives, motion)) return false;
    const int last = unknowns - 1;
    for (int i = 0; i < unknowns; ++i) {
      derivatives[last * unknowns + i] = fixed_ < 0 ? motion.d[i] * normal_ : i == fixed_ ? 1.0 : 0.0;
    }
    values[last] = fixed_ < 0 ? (motion.point - origin_) * normal_ : x[fixed_] - value_;
    return true;
  }

private:
  const VyrTracedEquations& traced_;
  const Cell& cell_;
  int fixed_ = -1;
  double value_ = 0;
  VyrMathPoint origin_;
  VyrMathVector normal_;
};

VyrTracer::VyrTracer(const VyrTracedEquations& equations, std::vector<VyrTraceAxis> axes, double resolution,
                     double longestStep)
    : equations_(equations), axes_(std::move(axes)), resolution_(resolution), longestStep_(longestStep) {}

VyrTracer::Cell VyrTracer::GetCell(const VyrTraceNode& node, const double* towards, double passed) const {
  Cell cell;
  const double longest = GetFastest(towards, equations_.unknowns);
  for (int i = 0; i < equations_.unknowns; ++i) {
    const VyrTraceAxis& axis = axes_[i];
    // From a break the way leads into the cell on its far side. One that it only grazes does not count: the curve may
    // touch it and turn back.
    const bool grazes = std::abs(towards[i]) <= kGrazing * longest;
    const double epsilon = grazes ? 0 : std::max(2 * GetEpsilon(node.x[i]), passed * std::abs(towards[i]));
    const double inside = node.x[i] + (towards[i] < 0 ? -epsilon : epsilon);
    bool limit;
    cell.low[i] = axis.GetNextStop(inside, -1, limit);
    cell.lowIsLimit[i] = limit;
    cell.high[i] = axis.GetNextStop(inside, 1, limit);
    cell.highIsLimit[i] = limit;
  }
  return cell;
}

int VyrTracer::FindBreak(const VyrTraceNode& node, const Cell& cell, int sense) const {
  const double fastest = GetFastest(node.dx, equations_.unknowns);
  for (int i = 0; i < equations_.unknowns; ++i) {
    const double epsilon = 2 * GetEpsilon(node.x[i]);
    const bool isAtLow = !cell.lowIsLimit[i] && node.x[i] <= cell.low[i] + epsilon;
    const bool isAtHigh = !cell.highIsLimit[i] && node.x[i] >= cell.high[i] - epsilon;
    const double inwards = isAtLow == isAtHigh ? 0 : isAtLow ? node.dx[i] : -node.dx[i];
    if (inwards * sense > kGrazing * fastest) return i;
  }
  return -1;
}

bool VyrTracer::SetTangent(VyrTraceNode& node, const VyrMathVector* along) const {
  const double none[VyrEquations::kMost] = {};
  const Cell cell = GetCell(node, none);
  return SetTangent(node, cell, along);
}

bool VyrTracer::SetTangent(VyrTraceNode& node, const Cell& cell, const VyrMathVector* along) const {
  const int n = equations_.unknowns;
  double values[VyrEquations::kMost], derivatives[VyrEquations::kMost * VyrEquations::kMost], step[VyrEquations::kMost],
      free[VyrEquations::kMost];
  VyrTracedEquations::Motion motion;
  if (along) equations_.SetDirection(*along);
  if (!Step(equations_, cell).EvalMotion(node.x, values, derivatives, motion)) return false;
  // Beside a pole one unknown moves the place by very little, and still tells the direction.
  double speeds[VyrEquations::kMost] = {};
  for (int i = 0; i < n; ++i) {
    for (int k = 0; k < n - 1; ++k) speeds[i] = std::hypot(speeds[i], derivatives[k * n + i]);
  }
  const double slowest = kStill * GetFastest(speeds, n);
  if (!(slowest > 0)) return false;
  for (int i = 0; i < n; ++i) {
    speeds[i] = std::max(speeds[i], slowest);
    for (int k = 0; k < n - 1; ++k) derivatives[k * n + i] /= speeds[i];
  }
  const double none[VyrEquations::kMost] = {};
  if (VyrSolveLeast(n - 1, n, derivatives, none, step, equations_.GetAmbiguousRatio(), free) < n - 1) return false;
  for (int i = 0; i < n; ++i) free[i] /= speeds[i];
  VyrMathVector velocity;
  for (int i = 0; i < n; ++i) velocity += motion.d[i] * free[i];
  double speed = velocity.Norm();
  if (!(speed > VyrMathh2)) return false;
  if (along && velocity * *along < 0) speed = -speed;
  node.point = motion.point;
  node.tangent = velocity / speed;
  for (int i = 0; i < n; ++i) node.dx[i] = free[i] / speed;
  return true;
}

// One step of this length from a node. `reached` receives the unknown that came to the end of the cell, or -1.
bool VyrTracer::Advance(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& to,
                        int& reached) const {
  const int n = equations_.unknowns;
  const double snap = resolution_ / 1000;
  // The first end of the cell on the way; one that lies just beyond the step is taken too.
  reached = -1;
  double ratio = 1.1, bound = 0;
  for (int i = 0; i < n; ++i) {
    const double change = length * from.dx[i];
    if (std::abs(change) < snap) continue;
    const double end = change > 0 ? cell.high[i] : cell.low[i];
    const double until = std::max(0.0, (end - from.x[i]) / change);
    if (until < ratio) {
      ratio = until;
      reached = i;
      bound = end;
    }
  }
  if (reached < 0) ratio = 1;

  equations_.SetDirection(from.tangent);
  Step step(equations_, cell);
  for (int tries = 0; tries <= n; ++tries) {
    for (int i = 0; i < n; ++i) to.x[i] = from.x[i] + ratio * length * from.dx[i];
    if (reached >= 0) {
      step.Fix(reached, bound);
    } else {
      step.SetPlane(from.point + from.tangent * length, from.tangent);
    }
    const VyrRefinement refined = VyrRefine(step, to.x);
    if (!refined.converged || refined.residual > snap || refined.turns > 8) return false;
    if (reached >= 0) to.x[reached] = bound;
    // Another unknown may have left the cell instead.
    int outside = -1;
    double farthest = snap;
    for (int i = 0; i < n; ++i) {
      const double past = std::max(to.x[i] - cell.high[i], cell.low[i] - to.x[i]);
      if (i != reached && past > farthest) {
        farthest = past;
        outside = i;
      }
    }
    if (outside < 0) break;
    if (tries == n) return false;
    reached = outside;
    bound = to.x[outside] > cell.high[outside] ? cell.high[outside] : cell.low[outside];
    const double change = to.x[outside] - from.x[outside];
    ratio = std::clamp(change == 0 ? 0.0 : (bound - from.x[outside]) / change, 0.0, 1.0);
  }
  for (int i = 0; i < n; ++i) to.x[i] = std::clamp(to.x[i], cell.low[i], cell.high[i]);
  return LeadsOn(cell, from, length, to, reached >= 0);
}

bool VyrTracer::LeadsOn(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& to,
                        bool isAtEnd) const {
  const int n = equations_.unknowns;
  // Near a pole a short way may lead far round, but never unseen.
  for (int i = 0; i < n; ++i) {
    if (axes_[i].period > 0 && std::abs(to.x[i] - from.x[i]) > axes_[i].period / 4) return false;
  }
  if (!SetTangent(to, cell, &from.tangent)) return false;
  const VyrMathVector chord = to.point - from.point;
  const double way = chord.Norm();
  if (way < resolution_ / 1000) return isAtEnd;
  // Nor may the cubic between the nodes swing far round, as it does when one of them lies close beside a pole.
  for (int i = 0; way > resolution_ && i < n; ++i) {
    const double fastest = std::max(std::abs(from.dx[i]), std::abs(to.dx[i]));
    const double room = axes_[i].period > 0 ? axes_[i].period / 2 : 2 * (axes_[i].high - axes_[i].low);
    if (way * fastest > room) return false;
  }
  // Where the point only stands still an unknown grows ever faster. A step past that comes back beyond it: the unknown
  // has changed more than where it turns, or against its own derivatives.
  for (int i = 0; i < n; ++i) {
    const auto [low, high] = std::minmax(from.dx[i], to.dx[i]);
    const double change = to.x[i] - from.x[i];
    if (low < 0 && change > way * std::max(high, 0.0) + resolution_) return false;
    if (high > 0 && change < way * std::min(low, 0.0) - resolution_) return false;
  }
  if (way > 1.5 * length || from.tangent.GetAngleTo(to.tangent) > kLargestTurn ||
      from.tangent.GetAngleTo(chord) > kLargestTurn || to.tangent.GetAngleTo(chord) > kLargestTurn) {
    return false;
  }
  // Where two branches pass close to one another the step may have led onto the other one: the cubic between its ends
  // then leaves the curve.
  VyrTraceNode guess, middle;
  VyrInterpolate(from, to, 0.5, guess);
  const bool leavesStop = std::ranges::any_of(
      stops_, [&](const Stop& stop) { return stop.at.point.DistanceTo(from.point) < resolution_ / 1000; });
  const double slack = leavesStop ? GetRoomBesideStop(way) : resolution_ / 10;
  if (way < 10 * resolution_) return true;
  if (!FindBetween(from, to, 0.5, middle) || middle.point.DistanceTo(guess.point) > slack) return false;
  // Branches may also run through the same points, each with other unknowns.
  for (int i = 0; i < n; ++i) {
    const double room = std::max(way, std::abs(to.x[i] - from.x[i])) / 2;
    if (std::abs(middle.x[i] - guess.x[i]) > room) return false;
  }
  return true;
}

bool VyrTracer::FindBetween(const VyrTraceNode& a, const VyrTraceNode& b, double ratio, VyrTraceNode& between) const {
  Cell cell;
  VyrInterpolate(a, b, ratio, between);
  const VyrMathVector chord = b.point - a.point;
  const VyrMathPoint guess = between.point;
  return PutBetween(a, b, between, cell) && SetTangent(between, cell, &chord) &&
         between.point.DistanceTo(guess) < 0.2 * chord.Norm();
}

bool VyrTracer::PutBetween(const VyrTraceNode& a, const VyrTraceNode& b, VyrTraceNode& between, Cell& cell) const {
  double towards[VyrEquations::kMost];
  for (int i = 0; i < equations_.unknowns; ++i) towards[i] = between.x[i] - a.x[i];
  // Of nodes that crowd one is left: a break may lie right behind it.
  const double way = between.point.DistanceTo(a.point), crowded = resolution_ / 1000;
  cell = GetCell(a, towards, way > crowded ? crowded / way : 0);
  VyrMathVector normal = b.point - a.point;
  return normal.Normalize() > 0 && PutInPlane(normal, cell, between);
}

bool VyrTracer::PutOnCurve(VyrTraceNode& node, const VyrMathVector& along) const {
  const double none[VyrEquations::kMost] = {};
  const Cell cell = GetCell(node, none);
  return PutInPlane(along, cell, node) && SetTangent(node, &along);
}

// From a place near the curve onto it, in the plane there that is square to the unit vector.
bool VyrTracer::PutInPlane(const VyrMathVector& normal, const Cell& cell, VyrTraceNode& node) const {
  double values[VyrEquations::kMost], derivatives[VyrEquations::kMost * VyrEquations::kMost];
  Step step(equations_, cell);
  equations_.SetDirection(normal);
  step.SetPlane(node.point, normal);
  const VyrRefinement refined = VyrRefine(step, node.x);
  VyrTracedEquations::Motion motion;
  if (!refined.converged || refined.residual > resolution_ / 1000 ||
      !step.EvalMotion(node.x, values, derivatives, motion)) {
    return false;
  }
  node.point = motion.point;
  return true;
}

bool VyrTracer::Passes(const VyrTraceNode& a, const VyrTraceNode& b, const VyrTraceNode& stop,
                       VyrTraceNode& end) const {
  const VyrMathVector chord = b.point - a.point;
  const double length = chord.Norm();
  if (length == 0) return false;
  const double ratio = (stop.point - a.point) * chord / (length * length), room = resolution_ / length;
  if (ratio < -room || ratio > 1 + room) return false;
  VyrInterpolate(a, b, std::clamp(ratio, 0.0, 1.0), end);
  // A step turns by little, so the cubic is nearer to the curve than this.
  if (end.point.DistanceTo(stop.point) > resolution_ + 0.05 * length) return false;

  double towards[VyrEquations::kMost];
  for (int i = 0; i < equations_.unknowns; ++i) towards[i] = b.x[i] - a.x[i];
  const Cell cell = GetCell(a, towards);
  equations_.SetDirection(chord / length);
  Step step(equations_, cell);
  step.SetPlane(stop.point, chord / length);
  VyrTraceNode exact = end;
  const VyrRefinement refined = VyrRefine(step, exact.x);
  VyrTracedEquations::Motion motion;
  double values[VyrEquations::kMost], derivatives[VyrEquations::kMost * VyrEquations::kMost];
  if (refined.converged && step.EvalMotion(exact.x, values, derivatives, motion) &&
      motion.point.DistanceTo(end.point) < 0.05 * length + resolution_) {
    end = exact;
    end.point = motion.point;
  }
  if (end.point.DistanceTo(stop.point) > 2 * resolution_) return false;

  // The same point in space may be another place on the inputs.
  const VyrTraceNode solved = end;
  end.point = stop.point;
  TakeValues(stop, end);
  for (int i = 0; i < equations_.unknowns; ++i) {
    const double slack = (0.5 * length + 10 * resolution_) * (1 + std::abs(b.dx[i]));
    if (std::abs(end.x[i] - solved.x[i]) > slack) return false;
  }
  VyrTraceNode regular = end;
  for (int i = 0; i < equations_.unknowns; ++i) end.dx[i] = b.dx[i];
  end.tangent = b.tangent;
  if (!SetTangent(regular, cell, &chord)) return true;
  // What crosses the curve there lies in the same plane.
  if (regular.tangent.GetAngleTo(chord) > 2 * kLargestTurn) return false;
  end = regular;
  return true;
}

// The unknowns of a place, in the turns in which the node is.
void VyrTracer::TakeValues(const VyrTraceNode& place, VyrTraceNode& node) const {
  for (int i = 0; i < equations_.unknowns; ++i) {
    node.x[i] = VyrGetNearestTurn(place.x[i], node.x[i], axes_[i].period);
  }
}

// Whether the curve ends in a stop that lies ahead within a step. One in another cell waits until the curve comes
// there.
bool VyrTracer::EndsAt(const Cell& cell, const VyrTraceNode& from, double length, const Stop& stop,
                       VyrTraceNode& end) const {
  // From here on a curve that bends past the stop still runs towards it.
  constexpr double kStraight = 8;
  const VyrMathVector way = stop.at.point - from.point, arriving = -stop.at.tangent;
  const double distance = way.Norm();
  if (distance > std::max(1.2 * length, kStraight * stop.beside) || distance < resolution_) return false;
  if (from.tangent.GetAngleTo(way) > kLargestTurn || arriving.GetAngleTo(way) > kLargestTurn ||
      from.tangent.GetAngleTo(arriving) > kLargestTurn) {
    return false;
  }
  end = from;
  TakeValues(stop.at, end);
  for (int i = 0; i < equations_.unknowns; ++i) {
    if (std::max(end.x[i] - cell.high[i], cell.low[i] - end.x[i]) > resolution_) return false;
  }
  end.point = stop.at.point;
  end.tangent = arriving;
  for (int i = 0; i < equations_.unknowns; ++i) end.dx[i] = -stop.at.dx[i];
  // Another curve may run beside it. So near to the stop the equations may tell the place, but no way.
  Cell around;
  VyrTraceNode guess;
  VyrInterpolate(from, end, 0.5, guess);
  VyrTraceNode middle = guess;
  const double room = std::max(GetRoomBesideStop(distance), stop.beside);
  return PutBetween(from, end, middle, around) && middle.point.DistanceTo(guess.point) < room;
}

// Where branches all but cross, the place at which they are said to lies a little beside them.
double VyrTracer::GetRoomBesideStop(double distance) const {
  return std::max(resolution_, 0.02 * distance);
}

bool VyrTracer::LeadsOut(const VyrTraceNode& node, const Cell& cell) const {
  for (int i = 0; i < equations_.unknowns; ++i) {
    const double ahead = node.dx[i] * longestStep_;
    if (ahead > resolution_ && cell.highIsLimit[i] && node.x[i] >= cell.high[i]) return true;
    if (ahead < -resolution_ && cell.lowIsLimit[i] && node.x[i] <= cell.low[i]) return true;
  }
  return false;
}

int VyrTracer::FindStop(const Cell& cell, const VyrTraceNode& from, double length, VyrTraceNode& end) const {
  for (std::size_t i = 0; i < stops_.size(); ++i) {
    if (EndsAt(cell, from, length, stops_[i], end)) return static_cast<int>(i);
  }
  return -1;
}

bool VyrTracer::GoOn(Cell& cell, const VyrTraceNode& from, double& length, VyrTraceNode& to, int& reached) const {
  double towards[VyrEquations::kMost];
  std::copy(from.dx, from.dx + VyrEquations::kMost, towards);
  while (length >= resolution_ / 1000) {
    if (!Advance(cell, from, length, to, reached)) {
      length /= 2;
      continue;
    }
    const bool turnsBack = reached >= 0 && to.point.DistanceTo(from.point) < resolution_ / 1000;
    const bool isLow = turnsBack && to.x[reached] <= cell.low[reached];
    if (turnsBack && (isLow ? cell.lowIsLimit : cell.highIsLimit)[reached] && isLow == (from.dx[reached] > 0)) {
      // The curve comes in over this limit, and leaves over it within the step.
      length /= 2;
    } else if (turnsBack && towards[reached] != 0) {
      // The curve turns back to the break that it comes from: the step is made across it.
      towards[reached] = 0;
      cell = GetCell(from, towards);
    } else {
      return true;
    }
  }
  return false;
}

VyrTraceEnd VyrTracer::Trace(const VyrTraceNode& start, std::vector<VyrTraceNode>& nodes, int* stop) const {
  nodes.assign(1, start);
  // Where branches cross, the equations hardly tell a way: the one that is given counts.
  const bool isWayGiven = std::ranges::any_of(
      stops_, [&](const Stop& one) { return one.at.point == start.point && one.at.tangent == start.tangent; });
  double length = longestStep_ / 4, traced = 0, turned = 0;
  int startBreak = -1, stillSteps = 0;
  while (nodes.size() < kMostNodes) {
    VyrTraceNode from = nodes.back();
    Cell cell = GetCell(from, from.dx);
    if (LeadsOut(from, cell)) return VyrTraceEnd::Limit;
    // On a break the derivatives of the next cell hold.
    if (!(isWayGiven && nodes.size() == 1) && SetTangent(from, cell, &from.tangent)) {
      // Over a crease the curve may turn by more than a right angle: it goes on into the next cell all the same.
      if (FindBreak(from, cell, -1) >= 0) Turn(from);
      turned += nodes.back().tangent.GetAngleTo(from.tangent);
      if (nodes.size() == 1) {
        nodes.back() = from;
        startBreak = FindBreak(from, cell, 1);
      } else if (IsCorner(nodes.back(), from, equations_.unknowns)) {
        nodes.push_back(from);
      }
    } else {
      from = nodes.back();
    }

    VyrTraceNode to, end;
    const auto endsIn = [&](double ahead) {
      const int number = FindStop(cell, from, ahead, end);
      if (number < 0) return false;
      nodes.push_back(end);
      if (stop) *stop = number;
      return true;
    };
    if (endsIn(length)) return VyrTraceEnd::Stop;
    int reached = -1;
    // Close to a stop the equations may tell the way no more.
    if (!GoOn(cell, from, length, to, reached)) return endsIn(longestStep_) ? VyrTraceEnd::Stop : VyrTraceEnd::Lost;
    const double turn = from.tangent.GetAngleTo(to.tangent);
    turned += turn;
    // A closed curve turns all the way round, however small it is.
    const auto isSameWay = [&] {
      return startBreak < 0 ? end.tangent * start.tangent > 0 : end.dx[startBreak] * nodes.front().dx[startBreak] > 0;
    };
    if (turned > VyrPI && Passes(from, to, start, end) && isSameWay()) {
      nodes.push_back(end);
      return VyrTraceEnd::Closed;
    }
    // Each unknown may come to its end at one place. In a pole one may run to and fro there for ever.
    const bool isStill = to.point.DistanceTo(from.point) < resolution_ / 1000;
    stillSteps = isStill ? stillSteps + 1 : 0;
    if (stillSteps > equations_.unknowns) return VyrTraceEnd::Lost;
    if (isStill) nodes.pop_back();
    nodes.push_back(to);
    traced += VyrGetSpanLength(from, to);
    if (traced >= longest_) return VyrTraceEnd::Length;
    if (reached >= 0 && (to.x[reached] >= cell.high[reached] ? cell.highIsLimit : cell.lowIsLimit)[reached]) {
      return VyrTraceEnd::Limit;
    }
    if (turn < kLargestTurn / 3) length = std::min(longestStep_, 2 * length);
  }
  return VyrTraceEnd::Lost;
}

bool VyrTracer::TraceBothWays(const VyrTraceNode& start, std::vector<VyrTraceNode>& nodes) const {
  if (Trace(start, nodes) == VyrTraceEnd::Closed) return true;
  std::vector<VyrTraceNode> back{nodes.front()}, before;
  VyrReverse(back);
  Trace(back.front(), before);
  VyrReverse(before);
  // The start may lie on a break. One a trifle beside it was brought there on the way back: from outside the cell the
  // equations are carried on straight, and places between this node and the next one would lie off the curve.
  std::copy(before.back().x, before.back().x + equations_.unknowns, nodes.front().x);
  nodes.front().point = before.back().point;
  if (!IsCorner(before.back(), nodes.front(), equations_.unknowns)) before.pop_back();
  nodes.insert(nodes.begin(), before.begin(), before.end());
  return false;
}
