#include "VyrExactBranches.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNearestTurn.h"
#include "VyrPlane.h"
#include "VyrResultCurves.h"
#include "VyrSphere.h"
#include "VyrSurSurEquations.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {

using Shape = VyrCanonicalShape;

// A canonical surface as the sections need it: its shape, and the view whose range limits them.
struct ShapeInView {
  Shape shape;
  const VyrGeoView* view;
};

struct Plane {
  VyrMathPoint origin;
  VyrMathVector normal;
};

// Place on a curve where something may change. Events that are nearer than the resolution are one, from the first to
// the last of them: a stretch ends before them and begins behind them, inside all the sides that it crosses.
struct Event {
  double t, last;
  bool cuts;  // a pole or an apex
  bool seam;
};

class Carrier {
public:
  explicit Carrier(const VyrExactCurve& curve) : curve_(curve) {}

  bool IsCircle() const { return curve_.isCircle; }
  // Parameters are lengths.
  double GetTurn() const { return Vyr2PI * curve_.radius; }
  VyrMathPoint Eval(double t) const {
    if (!curve_.isCircle) return curve_.frame.FromFrame(0, 0, t);
    const double angle = t / curve_.radius;
    return curve_.frame.FromFrame(curve_.radius * std::cos(angle), curve_.across * std::sin(angle));
  }
  VyrMathVector GetTangent(double t) const {
    if (!curve_.isCircle) return curve_.frame.GetThirdDirection();
    const double angle = t / curve_.radius;
    VyrMathVector way = curve_.frame.GetSecondDirection() * (curve_.across * std::cos(angle)) -
                        curve_.frame.GetFirstDirection() * (curve_.radius * std::sin(angle));
    way.Normalize();
    return way;
  }
  double GetParam(const VyrMathPoint& point) const {
    const VyrMathVector place = curve_.frame.ToFrame(point);
    if (!curve_.isCircle) return place.GetZ();
    const double x = place.GetX() / curve_.radius, y = place.GetY() / curve_.across;
    // A long ellipse mostly runs along its longer side, and places across it say little about the way there.
    const bool runsAlong = curve_.across < curve_.radius && std::abs(y) * curve_.radius > std::abs(x) * curve_.across;
    const double angle = runsAlong ? std::copysign(std::acos(std::clamp(x, -1.0, 1.0)), y) : std::atan2(y, x);
    return curve_.radius * (angle < 0 ? angle + Vyr2PI : angle);
  }
  // Where it crosses a plane; nothing when it lies in a parallel one.
  void Cross(const Plane& plane, std::vector<double>& params) const {
    const double height = (plane.origin - curve_.frame.GetOrigin()) * plane.normal;
    if (!curve_.isCircle) {
      const double slope = curve_.frame.GetThirdDirection() * plane.normal;
      if (std::abs(slope) > kVyrParallel) params.push_back(height / slope);
      return;
    }
    const double x = curve_.frame.GetFirstDirection() * plane.normal;
    const double y = curve_.frame.GetSecondDirection() * plane.normal * (curve_.across / curve_.radius);
    const double length = std::hypot(x, y);
    // Where a torus ends on its highest circle, the plane there touches what runs up to it, whatever rounding says.
    constexpr double kRounding = 1e-9;
    if (length < kVyrParallel || std::abs(height) > length * curve_.radius * (1 + kRounding)) return;
    const double middle = std::atan2(y, x), half = std::acos(std::clamp(height / (length * curve_.radius), -1.0, 1.0));
    for (const double angle : {middle - half, middle + half}) {
      params.push_back(curve_.radius * (angle - Vyr2PI * std::floor(angle / Vyr2PI)));
    }
  }

private:
  const VyrExactCurve& curve_;
};

// Length of one radian in U and V.
void GetRadii(const Shape& shape, double& u, double& v) {
  u = shape.radius;
  v = shape.kind == Shape::Torus ? shape.minor : shape.radius;
}

// How far the tips of a tube that reaches over the axis of its torus lie from the centre; 0 when it does not reach it.
double GetTipHeight(const Shape& shape) {
  const bool hasTips = shape.kind == Shape::Torus && shape.minor > shape.radius;
  return hasTips ? std::sqrt((shape.minor - shape.radius) * (shape.minor + shape.radius)) : 0;
}

void GetParam(const Shape& shape, const VyrMathPoint& point, double* uv) {
  VyrMathVector place = shape.frame.ToFrame(point);
  double out = std::hypot(place.GetX(), place.GetY());
  // Between the tips the tube has passed the axis: U is that of the other side.
  if (place.Norm() < GetTipHeight(shape)) {
    place = VyrMathVector(-place.GetX(), -place.GetY(), place.GetZ());
    out = -out;
  }
  uv[0] = shape.radius * std::atan2(shape.hand * place.GetY(), place.GetX());
  switch (shape.kind) {
    case Shape::Plane:
      uv[0] = place.GetX();
      uv[1] = place.GetY();
      break;
    case Shape::Cylinder:
      uv[1] = place.GetZ();
      break;
    case Shape::Cone:
      uv[1] = place.GetZ() * std::hypot(1, shape.slope);
      break;
    case Shape::Sphere:
      uv[1] = shape.radius * std::atan2(place.GetZ(), out);
      break;
    default:
      uv[1] = shape.minor * std::atan2(place.GetZ(), out - shape.radius);
  }
}

// Where the tube of a torus just reaches the axis, U is that of the meridian: no other line or circle of the surface
// runs through the place.
bool IsAtHeart(const Shape& shape, const VyrMathPoint& point) {
  constexpr double kRounding = 1e-9;
  if (shape.kind != Shape::Torus || shape.minor != shape.radius) return false;
  const VyrMathVector place = shape.frame.ToFrame(point);
  return std::hypot(place.GetX(), place.GetY()) < kRounding;
}

// The places where all values of U are one point.
std::vector<VyrMathPoint> GetPoles(const Shape& shape) {
  if (shape.kind == Shape::Cone) return {shape.frame.FromFrame(0, 0, -shape.radius / shape.slope)};
  if (shape.kind == Shape::Sphere) {
    return {shape.frame.FromFrame(0, 0, -shape.radius), shape.frame.FromFrame(0, 0, shape.radius)};
  }
  if (const double height = GetTipHeight(shape); height > 0) {
    return {shape.frame.FromFrame(0, 0, -height), shape.frame.FromFrame(0, 0, height)};
  }
  return {};
}

// Planes that hold the sides of the range.
std::vector<Plane> GetSidePlanes(const ShapeInView& in, int direction) {
  const Shape& shape = in.shape;
  const VyrMathAxis& frame = shape.frame;
  std::vector<Plane> planes;
  for (const double side : {in.view->GetRange().low[direction], in.view->GetRange().high[direction]}) {
    if (shape.kind == Shape::Plane) {
      if (direction == 0) planes.push_back({frame.FromFrame(side, 0), frame.GetFirstDirection()});
      if (direction == 1) planes.push_back({frame.FromFrame(0, side), frame.GetSecondDirection()});
      continue;
    }
    double u, v;
    GetRadii(shape, u, v);
    if (direction == 0) {
      const double angle = shape.hand * side / u;
      planes.push_back({frame.GetOrigin(),
                        frame.GetSecondDirection() * std::cos(angle) - frame.GetFirstDirection() * std::sin(angle)});
      continue;
    }
    double height = side;
    if (shape.kind == Shape::Cone) height = side / std::hypot(1, shape.slope);
    if (shape.kind == Shape::Sphere || shape.kind == Shape::Torus) height = v * std::sin(side / v);
    planes.push_back({frame.FromFrame(0, 0, height), frame.GetThirdDirection()});
  }
  return planes;
}

void CollectEvents(const Carrier& carrier, const ShapeInView& in, double resolution, std::vector<Event>& events) {
  for (int direction = 0; direction < 2; ++direction) {
    for (const Plane& plane : GetSidePlanes(in, direction)) {
      std::vector<double> params;
      carrier.Cross(plane, params);
      for (const double t : params) events.push_back({t, t, false, in.view->IsWholeTurn(direction)});
    }
  }
  for (const VyrMathPoint& pole : GetPoles(in.shape)) {
    const double t = carrier.GetParam(pole);
    if (carrier.Eval(t).DistanceTo(pole) < resolution) events.push_back({t, t, true, false});
  }
}

// The parameter nearest to a former one, among those a turn apart.
// An angle has turns also where the surface does not go round.
void Unwrap(const Shape& shape, const double* near, double* uv) {
  if (shape.kind == Shape::Plane) return;
  double radii[2];
  GetRadii(shape, radii[0], radii[1]);
  for (int i = 0; i < (shape.kind == Shape::Torus ? 2 : 1); ++i) {
    uv[i] = VyrGetNearestTurn(uv[i], near[i], Vyr2PI * radii[i]);
  }
}

// Moves a parameter into the range: by whole turns, and onto a side that is nearer than the resolution.
bool FitInRange(const ShapeInView& in, double resolution, double* uv) {
  const VyrGeoRange& range = in.view->GetRange();
  const double middle[2] = {range.Middle(0), range.Middle(1)};
  Unwrap(in.shape, middle, uv);
  for (int i = 0; i < 2; ++i) {
    if (uv[i] < range.low[i] - resolution || uv[i] > range.high[i] + resolution) return false;
    uv[i] = std::clamp(uv[i], range.low[i], range.high[i]);
  }
  return true;
}

bool IsInside(const ShapeInView& in, const VyrMathPoint& point, double resolution) {
  double uv[2];
  GetParam(in.shape, point, uv);
  return FitInRange(in, resolution, uv);
}

// Parameters on one surface at t, near to those of an inner place of the same piece, and their derivatives.
void SetParams(const ShapeInView& in, const Carrier& carrier, double t, double inner, const double* near,
               double resolution, double* uv, double* duv) {
  const VyrMathPoint point = carrier.Eval(t);
  GetParam(in.shape, point, uv);
  if (IsAtHeart(in.shape, point)) {
    uv[0] = near[0];
    Unwrap(in.shape, near, uv);
    VyrGeoJet jet;
    VyrEvalTurned(*in.view, uv, 1, jet);
    duv[0] = 0;
    duv[1] = carrier.GetTangent(t) * jet.d[1] / jet.d[1].SquareNorm();
    return;
  }
  double at = t;
  VyrMathVector toPole;
  for (const VyrMathPoint& pole : GetPoles(in.shape)) {
    if (pole.DistanceTo(point) > resolution) continue;
    // A curve that passes beside the pole is moved into it, as round it U would turn. U is that of the direction in
    // which the curve leaves, its derivative the one just beside.
    toPole = pole - point;
    GetParam(in.shape, pole, uv);
    VyrMathVector way = carrier.GetTangent(t) * (inner > t ? 1 : -1);
    // From the tip of a torus towards the other one the tube lies across the axis from its U.
    if (GetTipHeight(in.shape) > 0 && way * (pole - in.shape.frame.GetOrigin()) < 0) way = -way;
    uv[0] = in.shape.radius * std::atan2(in.shape.hand * (way * in.shape.frame.GetSecondDirection()),
                                         way * in.shape.frame.GetFirstDirection());
    at = t + (inner - t) * VyrMathh1;
  }
  Unwrap(in.shape, near, uv);
  double beside[2] = {uv[0], uv[1]};
  if (at != t) {
    GetParam(in.shape, carrier.Eval(at) + toPole, beside);
    Unwrap(in.shape, near, beside);
  }
  VyrGeoJet jet;
  VyrEvalTurned(*in.view, beside, 1, jet);
  VyrSolveInTangentPlane(jet, carrier.GetTangent(at), duv[0], duv[1]);
}

VyrTraceNode MakeNode(const Carrier& carrier, double t, double inner, const ShapeInView& a, const ShapeInView& b,
                      const VyrTraceNode& near, double resolution) {
  VyrTraceNode node;
  node.point = carrier.Eval(t);
  node.tangent = carrier.GetTangent(t);
  SetParams(a, carrier, t, inner, near.x, resolution, node.x, node.dx);
  SetParams(b, carrier, t, inner, near.x + 2, resolution, node.x + 2, node.dx + 2);
  return node;
}

// Even steps from one parameter to another, and the places beside poles: from one step to the next an angle could turn
// by more than half a turn there, and nobody would know to which side.
std::vector<double> GetSteps(const Carrier& carrier, double from, double to, const ShapeInView& a, const ShapeInView& b,
                             double resolution) {
  constexpr int kStepsOfTurn = 36;
  const int count =
      carrier.IsCircle()
          ? 2 * std::max(1, static_cast<int>(std::ceil((to - from) / carrier.GetTurn() * kStepsOfTurn / 2)))
          : 2;
  std::vector<double> steps;
  for (int i = 0; i <= count; ++i) steps.push_back(std::lerp(from, to, static_cast<double>(i) / count));
  const double step = steps[1] - from;
  for (const Shape& shape : {a.shape, b.shape}) {
    for (const VyrMathPoint& pole : GetPoles(shape)) {
      double t = carrier.GetParam(pole);
      if (carrier.IsCircle()) t += carrier.GetTurn() * std::ceil((from - t) / carrier.GetTurn());
      if (carrier.Eval(t).DistanceTo(pole) > step) continue;
      const auto next = std::ranges::upper_bound(steps, t);
      if (next == steps.begin() || next == steps.end()) continue;
      if (std::min(t - *(next - 1), *next - t) > resolution) steps.insert(next, t);
    }
  }
  return steps;
}

// The nodes from one parameter to another, outwards from the middle, where every surface knows its parameters.
VyrSurSurBranch MakeBranch(const Carrier& carrier, double from, double to, const ShapeInView& a, const ShapeInView& b,
                           double resolution) {
  const std::vector<double> steps = GetSteps(carrier, from, to, a, b, resolution);
  const double inner = (from + to) / 2;
  const int count = static_cast<int>(steps.size());
  const int first = static_cast<int>(std::ranges::lower_bound(steps, inner) - steps.begin());
  VyrSurSurBranch branch;
  branch.nodes.resize(count);
  VyrTraceNode middle;
  GetParam(a.shape, carrier.Eval(inner), middle.x);
  GetParam(b.shape, carrier.Eval(inner), middle.x + 2);
  FitInRange(a, resolution, middle.x);
  FitInRange(b, resolution, middle.x + 2);
  for (const int side : {1, -1}) {
    VyrTraceNode near = middle;
    for (int i = first; i >= 0 && i < count; i += side) {
      near = branch.nodes[i] = MakeNode(carrier, steps[i], inner, a, b, near, resolution);
    }
  }
  return branch;
}

// Parameters that lie beyond a side by no more than the resolution are moved onto it.
void ClampToRange(const VyrGeoView& view, int offset, double resolution, VyrSurSurBranch& branch) {
  for (int i = 0; i < 2; ++i) {
    if (view.IsWholeTurn(i)) continue;
    const double low = view.GetRange().low[i], high = view.GetRange().high[i];
    for (VyrTraceNode& node : branch.nodes) {
      double& x = node.x[offset + i];
      if (x < low && x > low - 2 * resolution) x = low;
      if (x > high && x < high + 2 * resolution) x = high;
    }
  }
}

// Where the curve meets the sides of either range, each place once, in order.
std::vector<Event> FindPlaces(const Carrier& carrier, bool isCircle, const ShapeInView& a, const ShapeInView& b,
                              double resolution) {
  std::vector<Event> events;
  CollectEvents(carrier, a, resolution, events);
  CollectEvents(carrier, b, resolution, events);
  std::sort(events.begin(), events.end(), [](const Event& p, const Event& q) { return p.t < q.t; });
  std::vector<Event> places;
  for (const Event& event : events) {
    if (!places.empty() && event.t - places.back().t < resolution) {
      Event& place = places.back();
      if (event.cuts) {
        place.t = place.last = event.t;
      } else if (!place.cuts) {
        place.last = event.t;
      }
      place.cuts |= event.cuts;
      place.seam |= event.seam;
    } else {
      places.push_back(event);
    }
  }
  if (isCircle && places.size() > 1 && places.front().t + carrier.GetTurn() - places.back().t < resolution) {
    Event& place = places.front();
    if (!place.cuts) place.t = places.back().t - carrier.GetTurn();
    if (places.back().cuts) place.last = place.t;
    place.cuts |= places.back().cuts;
    place.seam |= places.back().seam;
    places.pop_back();
  }
  if (isCircle && places.empty()) places.push_back({0, 0, false, false});
  return places;
}

// The parts of a whole line or circle inside both ranges, as branches with exact nodes.
void CutExactCurve(const VyrExactCurve& curve, const ShapeInView& a, const ShapeInView& b, double resolution,
                   std::vector<VyrSurSurBranch>& branches) {
  const Carrier carrier(curve);
  const std::vector<Event> places = FindPlaces(carrier, curve.isCircle, a, b, resolution);
  const int count = static_cast<int>(places.size());

  // Whether the stretch behind a place lies inside both ranges. One may run beside a side, not on across it.
  const auto getNext = [&](int i) { return i + 1 < count ? places[i + 1].t : places[0].t + carrier.GetTurn(); };
  std::vector<bool> inside(count, false);
  for (int i = 0; i < count; ++i) {
    if (!curve.isCircle && i + 1 == count) break;
    inside[i] = std::ranges::all_of(std::array{0.5, 0.001, 0.999}, [&](double ratio) {
      const VyrMathPoint point = carrier.Eval(std::lerp(places[i].last, getNext(i), ratio));
      return IsInside(a, point, resolution) && IsInside(b, point, resolution);
    });
  }

  // A stretch begins behind a place that cuts or that the curve enters by. A whole circle begins on a seam.
  const auto begins = [&](int i) {
    const int before = i > 0 ? i - 1 : curve.isCircle ? count - 1 : -1;
    return inside[i] && (places[i].cuts || before < 0 || !inside[before]);
  };
  int first = -1;
  for (int i = 0; i < count && first < 0; ++i) {
    if (begins(i)) first = i;
  }
  const auto add = [&](double from, double to, bool closed) {
    VyrSurSurBranch branch = MakeBranch(carrier, from, to, a, b, resolution);
    branch.closed = closed;
    // The tip of a long ellipse may just reach the side.
    const VyrMathPoint& start = branch.nodes.front().point;
    const auto isAtStart = [&](const VyrTraceNode& node) { return node.point.DistanceTo(start) < resolution; };
    if (!closed && std::ranges::all_of(branch.nodes, isAtStart)) return;
    ClampToRange(*a.view, 0, resolution, branch);
    ClampToRange(*b.view, 2, resolution, branch);
    branches.push_back(std::move(branch));
  };
  if (first < 0) {
    if (!curve.isCircle || !inside[0]) return;
    const auto seam = std::find_if(places.begin(), places.end(), [](const Event& event) { return event.seam; });
    const double start = seam == places.end() ? 0 : seam->t;
    add(start, start + carrier.GetTurn(), true);
    return;
  }
  double from = 0;
  for (int k = 0; k < count; ++k) {
    const int i = (first + k) % count;
    const double turn = first + k >= count ? carrier.GetTurn() : 0;
    if (!inside[i]) continue;
    if (begins(i)) from = places[i].last + turn;
    const int next = (i + 1) % count;
    if (!inside[next] || places[next].cuts) add(from, getNext(i) + turn, false);
  }
}

// Beyond the tips of a long ellipse the plane goes on all but along the cylinder. Where it leaves that by less than the
// resolution as far as both reach, they touch there. That counts where it is longer than the cut.
void FollowPastTips(const VyrExactCurve& ellipse, const ShapeInView& a, const ShapeInView& b, double resolution,
                    std::vector<VyrSurSurBranch>& branches) {
  const VyrMathVector& axis = (a.shape.kind == Shape::Cylinder ? a : b).shape.frame.GetThirdDirection();
  const double farthest = resolution * ellipse.radius / ellipse.across;
  for (const double side : {-1.0, 1.0}) {
    const VyrMathPoint tip = ellipse.frame.FromFrame(side * ellipse.radius, 0);
    const double sense = axis * ellipse.frame.GetFirstDirection() > 0 ? side : -side;
    const VyrExactCurve line{false, VyrMathAxis::FromNormal(tip, axis * sense)};
    const Carrier carrier(line);
    std::vector<VyrSurSurBranch> parts;
    CutExactCurve(line, a, b, resolution, parts);
    for (const VyrSurSurBranch& part : parts) {
      const double start = carrier.GetParam(part.nodes.front().point), end = carrier.GetParam(part.nodes.back().point);
      const double from = std::max(start, 0.0);
      if (end < from + resolution || end < -start || end > farthest) continue;
      VyrSurSurBranch touch = MakeBranch(carrier, from, end, a, b, resolution);
      ClampToRange(*a.view, 0, resolution, touch);
      ClampToRange(*b.view, 2, resolution, touch);
      branches.push_back(std::move(touch));
    }
  }
}

// The place of an isolated contact, when it lies inside both ranges.
bool LocateContact(const VyrMathPoint& point, const ShapeInView& a, const ShapeInView& b, double resolution,
                   VyrTraceNode& place) {
  place.point = point;
  GetParam(a.shape, point, place.x);
  GetParam(b.shape, point, place.x + 2);
  return FitInRange(a, resolution, place.x) && FitInRange(b, resolution, place.x + 2);
}

// The node of an exact curve between two nodes of a branch cut from it.
void FindBetween(const VyrExactCurve& curve, const ShapeInView& a, const ShapeInView& b, const VyrTraceNode& from,
                 const VyrTraceNode& to, double ratio, VyrTraceNode& between) {
  const Carrier carrier(curve);
  const double start = carrier.GetParam(from.point);
  double end = carrier.GetParam(to.point);
  if (curve.isCircle && end < start) end += carrier.GetTurn();
  // Beside a pole the cubic between the nodes may swing into another turn.
  for (int i = 0; i < 4; ++i) between.x[i] = std::lerp(from.x[i], to.x[i], ratio);
  const double t = start + ratio * (end - start);
  between = MakeNode(carrier, t, t, a, b, between, 0);
}

bool AreRingsTogether(const Shape& a, const Shape& b, double resolution) {
  const double tilt = (a.frame.GetThirdDirection() ^ b.frame.GetThirdDirection()).Norm();
  return a.frame.GetOrigin().DistanceTo(b.frame.GetOrigin()) + std::abs(a.radius - b.radius) +
             std::abs(a.minor - b.minor) + tilt * (a.radius + a.minor) <
         resolution;
}

// Planes that hardly lean against each other are one as far as the smaller part of both reaches.
bool ArePlanesTogether(const ShapeInView& a, const ShapeInView& b, double resolution) {
  if (a.shape.kind != Shape::Plane || b.shape.kind != Shape::Plane) return false;
  const auto staysOn = [&](const ShapeInView& part, const ShapeInView& other) {
    const VyrGeoRange& range = part.view->GetRange();
    return std::ranges::all_of(std::array{0, 1, 2, 3}, [&](int corner) {
      const double at[2] = {corner & 1 ? range.high[0] : range.low[0], corner & 2 ? range.high[1] : range.low[1]};
      return std::abs(other.shape.frame.ToFrame(part.view->EvalPoint(at)).GetZ()) < resolution;
    });
  };
  return staysOn(a, b) || staysOn(b, a);
}

// Round surfaces that are nowhere farther from each other than the resolution are one, though their axes may differ;
// cylinders and cones as far as the shorter one reaches.
bool RunTogether(const ShapeInView& a, const ShapeInView& b, double resolution) {
  if (a.shape.kind == Shape::Torus && b.shape.kind == Shape::Torus) {
    return AreRingsTogether(a.shape, b.shape, resolution);
  }
  const auto isStraight = [](const Shape& shape) { return shape.kind == Shape::Cylinder || shape.kind == Shape::Cone; };
  if (!isStraight(a.shape) || !isStraight(b.shape)) return false;
  const auto getHeights = [](const ShapeInView& side) {
    const VyrGeoRange& range = side.view->GetRange();
    const double low[2] = {range.low[0], range.low[1]}, high[2] = {range.low[0], range.high[1]};
    return std::array{side.shape.frame.ToFrame(side.view->EvalPoint(low)).GetZ(),
                      side.shape.frame.ToFrame(side.view->EvalPoint(high)).GetZ()};
  };
  const std::array<double, 2> ofA = getHeights(a), ofB = getHeights(b);
  const bool isFirst = std::abs(ofA[1] - ofA[0]) <= std::abs(ofB[1] - ofB[0]);
  const Shape &shorter = (isFirst ? a : b).shape, &longer = (isFirst ? b : a).shape;
  const double tilt = (shorter.frame.GetThirdDirection() ^ longer.frame.GetThirdDirection()).Norm();
  return std::ranges::all_of(isFirst ? ofA : ofB, [&](double height) {
    const VyrMathVector middle = longer.frame.ToFrame(shorter.frame.FromFrame(0, 0, height));
    const double radius = shorter.radius + shorter.slope * height;
    const double play = std::abs(radius - longer.radius - longer.slope * middle.GetZ());
    return std::hypot(middle.GetX(), middle.GetY()) + play + tilt * radius < resolution;
  });
}

}  // namespace

VyrCanonicalShape VyrGetCanonicalShape(const VyrSurface* surface) {
  Shape shape;
  const VyrSurface* basic = surface->GetBasicSurface();
  if (const auto* plane = dynamic_cast<const VyrPlane*>(basic)) {
    const VyrMathPlane at = plane->GetMathPlane();
    shape.kind = Shape::Plane;
    shape.frame = VyrMathAxis(at.GetOrigin(), at.GetFirstDirection(), at.GetSecondDirection(), at.GetNormal());
    return shape;
  }
  const auto* canonical = dynamic_cast<const VyrCanonicalSurface*>(basic);
  if (!canonical) return shape;
  shape.frame = canonical->GetAxis();
  if (canonical->IsLeftHanded()) shape.hand = -1;
  if (const auto* cylinder = dynamic_cast<const VyrCylinder*>(basic)) {
    shape.kind = Shape::Cylinder;
    shape.radius = cylinder->GetRadius();
  } else if (const auto* cone = dynamic_cast<const VyrCone*>(basic)) {
    shape.kind = Shape::Cone;
    shape.radius = cone->GetRadius();
    shape.slope = std::tan(cone->GetHalfAngle());
  } else if (const auto* sphere = dynamic_cast<const VyrSphere*>(basic)) {
    shape.kind = Shape::Sphere;
    shape.radius = sphere->GetRadius();
  } else if (const auto* torus = dynamic_cast<const VyrTorus*>(basic)) {
    shape.kind = Shape::Torus;
    shape.radius = torus->GetMajorRadius();
    shape.minor = torus->GetMinorRadius();
    // Tips that are one place come from rounding.
    const double resolution = surface->GetTolerance().GetResolution();
    const double squareHeight = (shape.minor - shape.radius) * (shape.minor + shape.radius);
    if (std::abs(squareHeight) < resolution * resolution) shape.minor = shape.radius;
  }
  return shape;
}

bool VyrAreRoundAlike(const VyrSurface& surface, const VyrSurface& other) {
  const VyrCanonicalShape own = VyrGetCanonicalShape(&surface), there = VyrGetCanonicalShape(&other);
  const bool isRound = own.kind == VyrCanonicalShape::Cylinder || own.kind == VyrCanonicalShape::Sphere ||
                       own.kind == VyrCanonicalShape::Torus;
  return isRound && own.kind == there.kind;
}

bool VyrAreRoundCopies(const VyrSurface& surface, const VyrSurface& other, double resolution) {
  const VyrCanonicalShape own = VyrGetCanonicalShape(&surface), there = VyrGetCanonicalShape(&other);
  return VyrAreRoundAlike(surface, other) && std::abs(own.radius - there.radius) < resolution &&
         std::abs(own.minor - there.minor) < resolution;
}

VyrExactMeeting VyrFindExactMeeting(const VyrSurface* a, const VyrGeoView& inA, const VyrSurface* b,
                                    const VyrGeoView& inB, double resolution) {
  const ShapeInView first{VyrGetCanonicalShape(a), &inA}, second{VyrGetCanonicalShape(b), &inB};
  if (ArePlanesTogether(first, second, resolution)) return {VyrExactSections::Same, {}, {}};
  VyrExactSections sections = VyrFindExactSections(first.shape, second.shape, resolution);
  const std::optional<VyrExactCurve> ellipse = VyrFindLongEllipse(first.shape, second.shape);
  if (sections.answer == VyrExactSections::Unknown && ellipse) sections.curves.push_back(*ellipse);
  VyrExactMeeting meeting;
  meeting.answer = sections.answer;
  if (sections.answer == VyrExactSections::Unknown && RunTogether(first, second, resolution)) {
    meeting.answer = VyrExactSections::Same;
  }
  for (const VyrExactCurve& curve : sections.curves) {
    std::vector<VyrSurSurBranch> branches;
    CutExactCurve(curve, first, second, resolution, branches);
    for (VyrSurSurBranch& branch : branches) {
      VyrAddNodes(branch.nodes, {a, b}, 0, resolution / 20,
                  [&](const VyrTraceNode& from, const VyrTraceNode& to, double ratio, VyrTraceNode& between) {
                    FindBetween(curve, first, second, from, to, ratio, between);
                    return true;
                  });
      meeting.branches.push_back(std::move(branch));
    }
  }
  if (sections.answer == VyrExactSections::Unknown && ellipse) {
    FollowPastTips(*ellipse, first, second, resolution, meeting.branches);
  }
  // Where the ellipse passes by, they may still touch.
  if (sections.answer == VyrExactSections::Unknown && !meeting.branches.empty())
    meeting.answer = VyrExactSections::Known;
  for (const VyrMathPoint& point : sections.points) {
    VyrTraceNode place;
    if (LocateContact(point, first, second, resolution, place)) meeting.contacts.push_back(place);
  }
  return meeting;
}
