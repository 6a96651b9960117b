#include "VyrResultCurves.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrGeoFactory.h"
#include "VyrIntersectionCurve.h"
#include "VyrMathConstants.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrSimCurve.h"
#include "VyrSolveInPlane.h"

namespace {

using Place = VyrTrack::Place;

double GetDistance(const VyrSurface* surface, const double* uv, const VyrMathPoint& point) {
  return surface->EvalPoint({uv[0], uv[1], surface}).DistanceTo(point);
}

// Adds nodes until the cubics between them follow the curve on all surfaces.
struct NodeAdder {
  const std::vector<const VyrSurface*>& surfaces;
  int first;  // of their unknowns in a node
  double tolerance;
  const VyrBetween& between;
  std::vector<VyrTraceNode> nodes;

  // Up to b, which follows a. `before`: how far the last two spans that held this one had strayed.
  void AddUpTo(const VyrTraceNode& a, const VyrTraceNode& b, int depth = 0,
               std::array<double, 2> before = {VyrMathInfinite, VyrMathInfinite});
};

void NodeAdder::AddUpTo(const VyrTraceNode& a, const VyrTraceNode& b, int depth, std::array<double, 2> before) {
  constexpr int kDeep = 12, kDeepest = 20;
  // Even at a corner a span of half the length is twice as near. Where that fails, the curve itself is not known
  // better. But a cubic that strays by a good part of its span has yet to find the curve: beside a pole spans may fail
  // several times, until they are as short as the pole is near.
  constexpr double kNearer = 0.7, kAstray = 0.05, kBending = 1e-6, kOfBow = 0.05, kSure = 0.25, kLean = 1e-4;
  VyrTraceNode guess, middle;
  VyrInterpolate(a, b, 0.5, guess);
  if (depth < kDeepest && a.point.DistanceTo(b.point) > tolerance && between(a, b, 0.5, middle)) {
    double off = 0;
    const double length = VyrGetSpanLength(a, b);
    for (std::size_t i = 0; i < surfaces.size(); ++i) {
      const int from = first + 2 * static_cast<int>(i);
      // Each surface by itself: where they only touch there may be a gap between them, which no shorter span closes.
      const VyrMathPoint own = surfaces[i]->EvalPoint({middle.x[from], middle.x[from + 1], surfaces[i]});
      off = std::max(off, GetDistance(surfaces[i], guess.x + from, own));
      // The cubic may cross the curve in the middle: its slope there tells how far it swings out on either side.
      constexpr double kSwing = 1.0 / 7;
      double swung[2];
      for (int k = 0; k < 2; ++k) {
        const int n = from + k;
        const double slope = 1.5 * (b.x[n] - a.x[n]) - 0.25 * length * (a.dx[n] + b.dx[n]);
        swung[k] = guess.x[n] + kSwing * (slope - length * middle.dx[n]);
      }
      off = std::max(off, GetDistance(surfaces[i], swung,
                                      surfaces[i]->EvalPoint({guess.x[from], guess.x[from + 1], surfaces[i]})));
    }
    // Beside a pole little is enough to turn a short span sharply, and what is square to it far away. It may bend by
    // little more than the curve itself. Where surfaces hardly cross the curve is not known as well as that, and
    // shorter spans are no nearer to it: there a curve that hardly leans is near enough.
    const double bow = middle.point.DistanceTo(a.point + (b.point - a.point) * 0.5),
                 bending = kBending * length * length / surfaces.front()->GetTolerance().GetResolution() + kOfBow * bow;
    const bool isFar = off > (surfaces.size() == 1 ? std::min(tolerance, bending) : tolerance);
    const bool mayComeNearer =
        depth < kDeep && (off > kAstray * length || off < kNearer * std::max(before[0], before[1]));
    if ((isFar && mayComeNearer) ||
        (off > std::max(kLean * length, std::min(tolerance, bending)) && off < kSure * before[1])) {
      before = {before[1], off};
      AddUpTo(a, middle, depth + 1, before);
      AddUpTo(middle, b, depth + 1, before);
      return;
    }
  }
  nodes.push_back(b);
}

// All places lie on one straight segment and run along it.
bool MakeLine(double exactness, VyrTrack& track) {
  std::vector<Place>& places = track.places;
  const VyrMathPoint2D start = places.front().uv;
  VyrMathVector2D along = places.back().uv - start;
  if (along.Normalize() <= exactness) return false;
  for (const Place& place : places) {
    const VyrMathVector2D way = place.uv - start;
    if (std::abs(along ^ way) > exactness || std::abs(along ^ place.d) > VyrMathh2 * (1 + place.d.Norm()) ||
        along * place.d < 0) {
      return false;
    }
  }
  for (Place& place : places) {
    place.t = (place.uv - start) * along;
    place.speed = place.d * along;
    place.d = along;
  }
  track.kind = VyrTrack::Line;
  return true;
}

// The centre of the circle through three points; false on a line.
bool FindCentre(const VyrMathPoint2D& a, const VyrMathPoint2D& b, const VyrMathPoint2D& c, VyrMathPoint2D& centre) {
  const VyrMathVector2D p = b - a, q = c - a;
  const double area = 2 * (p ^ q);
  if (std::abs(area) < VyrMathh2 * p.Norm() * q.Norm()) return false;
  const double pp = p * p, qq = q * q;
  centre = a + VyrMathVector2D(q.GetY() * pp - p.GetY() * qq, p.GetX() * qq - q.GetX() * pp) * (1 / area);
  return true;
}

// All places lie on one circle and run round it.
bool MakeCircle(double exactness, VyrTrack& track) {
  std::vector<Place>& places = track.places;
  const std::size_t third = places.size() / 3;
  if (third == 0 || !FindCentre(places[0].uv, places[third].uv, places[2 * third].uv, track.centre)) return false;
  track.radius = (places[0].uv - track.centre).Norm();
  track.clockwise = ((places[0].uv - track.centre) ^ places[0].d) < 0;
  double angle = 0;
  std::vector<double> angles;
  for (const Place& place : places) {
    const VyrMathVector2D out = place.uv - track.centre;
    if (std::abs(out.Norm() - track.radius) > exactness ||
        std::abs(out * place.d) > VyrMathh2 * track.radius * (1 + place.d.Norm())) {
      return false;
    }
    const double turned = std::atan2(out.GetY(), out.GetX());
    angle = angles.empty() ? turned : angle + std::remainder(turned - angle, Vyr2PI);
    angles.push_back(angle);
  }
  const double sense = track.clockwise ? -1 : 1;
  for (std::size_t i = 0; i < places.size(); ++i) {
    const VyrMathVector2D out = places[i].uv - track.centre;
    places[i].t = sense * track.radius * angles[i];
    places[i].speed = places[i].d.Norm();
    places[i].d = VyrMathVector2D(-out.GetY(), out.GetX()) * (sense / track.radius);
  }
  track.kind = VyrTrack::Circle;
  return true;
}

// The cubic spline through the places, with a corner where two stand at one place.
struct Spline {
  VyrRawColldouble knots;
  VyrRawCollint multiplicities;
  std::vector<VyrMathPoint2D> poles;

  explicit Spline(const std::vector<Place>& places) {
    const std::size_t last = places.size() - 1;
    for (std::size_t i = 0; i <= last; ++i) {
      const Place& place = places[i];
      const bool corner = i < last && places[i + 1].t <= place.t;
      poles.push_back(i == 0 ? place.uv : place.uv - place.d * ((place.t - places[i - 1].t) / 3));
      const Place& behind = corner ? places[++i] : place;
      if (i == last || corner) poles.push_back(place.uv);
      if (i < last) poles.push_back(behind.uv + behind.d * ((places[i + 1].t - behind.t) / 3));
      knots.Append(place.t);
      multiplicities.Append(knots.Size() == 1 || i == last ? 4 : corner ? 3 : 2);
    }
  }
};

// Parameter of the new curve for one of the track's.
double ToCurve(const VyrCurve* curve, const VyrTrack& track, double t) {
  const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
  return low + (high - low) * (t - track.places.front().t) / (track.places.back().t - track.places.front().t);
}

// Whether the parameters of two tracks are in one ratio all along.
bool AreLinear(const VyrTrack& a, const VyrTrack& b, double tolerance) {
  const double ofA = a.places.back().t - a.places.front().t, ofB = b.places.back().t - b.places.front().t;
  for (std::size_t i = 0; i < a.places.size(); ++i) {
    const double ratio = (a.places[i].t - a.places.front().t) / ofA;
    if (std::abs(b.places[i].t - b.places.front().t - ratio * ofB) > tolerance) return false;
  }
  return true;
}

// Distance of two new curves in the middle between a node and the next one.
double GetGapBehind(const VyrCurve* c1, const VyrTrack& track1, const VyrCurve* c2, const VyrTrack& track2,
                    std::size_t i) {
  const std::size_t next = std::min(i + 1, track1.places.size() - 1);
  const double t1 = ToCurve(c1, track1, (track1.places[i].t + track1.places[next].t) / 2);
  const double t2 = ToCurve(c2, track2, (track2.places[i].t + track2.places[next].t) / 2);
  return c1->EvalPoint({t1, c1}).DistanceTo(c2->EvalPoint({t2, c2}));
}

// The tracks of one curve on two surfaces. Where only one is a spline it takes over the other's parameters.
void GetTracks(const VyrSurface* s1, const VyrSurface* s2, const std::vector<VyrTraceNode>& nodes, VyrTrack& track1,
               VyrTrack& track2) {
  track1 = VyrGetTrack(nodes, s1, 0);
  track2 = VyrGetTrack(nodes, s2, 2);
  if (track1.kind == VyrTrack::Spline && track2.kind != VyrTrack::Spline) VyrTakeParameters(track1, track2);
  if (track2.kind == VyrTrack::Spline && track1.kind != VyrTrack::Spline) VyrTakeParameters(track2, track1);
}

// An exact line or circle tells how the edge runs. A spline beside a pole strays only by little, but bends far more
// than the edge.
bool IsLedBySecond(const VyrTrack& track1, const VyrTrack& track2) {
  return track1.kind == VyrTrack::Spline && track2.kind != VyrTrack::Spline;
}

double GetSine(const VyrTraceNode& node, const VyrSurface& first, const VyrSurface& second) {
  VyrMathVector normals[2];
  if (!first.EvalNormal({node.x[0], node.x[1], &first}, normals[0]) ||
      !second.EvalNormal({node.x[2], node.x[3], &second}, normals[1])) {
    return 1;
  }
  return (normals[0] ^ normals[1]).Norm();
}

// With the turn of its other end.
void TurnTowards(VyrTraceNode& end, const VyrTraceNode& next, const VyrSurface& first, const VyrSurface& second) {
  VyrMathVector chord = next.point - end.point;
  chord.Normalize();
  end.tangent = chord * (2 * (next.tangent * chord)) - next.tangent;
  for (const int k : {0, 2}) {
    const VyrSurface& surface = k == 0 ? first : second;
    VyrMathVector du, dv;
    surface.EvalFirstDerivatives({end.x[k], end.x[k + 1], &surface}, du, dv);
    VyrSolveInPlane(du, dv, end.tangent, end.dx[k], end.dx[k + 1]);
  }
}

}  // namespace

void VyrSmoothFlatEnds(std::vector<VyrTraceNode>& nodes, const VyrSurface& first, const VyrSurface& second) {
  constexpr double kFlattest = 1e-3;  // nodes lie within a thousandth of the resolution on both
  const double resolution = first.GetTolerance().GetResolution();
  const auto isOnBoth = [&](const VyrTraceNode& a, const VyrTraceNode& b) {
    return std::ranges::all_of(std::array{0.1, 0.25, 0.5, 0.75, 0.9}, [&](double ratio) {
      VyrTraceNode between;
      VyrInterpolate(a, b, ratio, between);
      return GetDistance(&second, between.x + 2, first.EvalPoint({between.x[0], between.x[1], &first})) <
             resolution / 100;
    });
  };
  for (int end = 0; end < 2; ++end) {
    const auto known =
        std::ranges::find_if(nodes, [&](const VyrTraceNode& node) { return GetSine(node, first, second) > kFlattest; });
    if (known - nodes.begin() > 1 && known != nodes.end()) {
      VyrTraceNode start = nodes.front();
      TurnTowards(start, *known, first, second);
      if (isOnBoth(start, *known)) {
        nodes.erase(nodes.begin() + 1, known);
        nodes.front() = start;
      }
    }
    VyrReverse(nodes);
  }
}

void VyrAddNodes(std::vector<VyrTraceNode>& nodes, const std::vector<const VyrSurface*>& surfaces, int first,
                 double tolerance, const VyrBetween& between) {
  NodeAdder adder{surfaces, first, tolerance, between, {nodes.front()}};
  for (std::size_t i = 1; i < nodes.size(); ++i) adder.AddUpTo(nodes[i - 1], nodes[i]);
  nodes = std::move(adder.nodes);
}

VyrTrack VyrGetTrack(const std::vector<VyrTraceNode>& nodes, const VyrSurface* surface, int first) {
  // How far a place may lie off a line or a circle that passes for exact.
  const double exactness = surface->GetTolerance().GetResolution() / 1000;
  VyrTrack track;
  double length = 0;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    if (i > 0) length += VyrGetSpanLength(nodes[i - 1], nodes[i]);
    const double *x = nodes[i].x + first, *dx = nodes[i].dx + first;
    track.places.push_back({length, {x[0], x[1]}, {dx[0], dx[1]}, 1});
  }
  VyrTrack exact = track;
  if (MakeLine(exactness, exact)) return exact;
  if (dynamic_cast<const VyrPlane*>(surface) && MakeCircle(exactness, exact)) return exact;
  return track;
}

bool VyrTakeParameters(VyrTrack& track, const VyrTrack& from) {
  double slowest = VyrMathInfinite, fastest = 0;
  for (const Place& place : from.places) {
    slowest = std::min(slowest, place.speed);
    fastest = std::max(fastest, place.speed);
  }
  constexpr double kUneven = 0.2;
  if (slowest < kUneven * fastest) return false;
  for (std::size_t i = 0; i < track.places.size(); ++i) {
    const Place& place = from.places[i];
    track.places[i].d = track.places[i].d * (track.places[i].speed / place.speed);
    track.places[i].t = place.t;
    track.places[i].speed = place.speed;
  }
  return true;
}

VyrPCurve* VyrMakePCurve(VyrGeoFactory* factory, VyrSurface* surface, const VyrTrack& track) {
  const Place &start = track.places.front(), &end = track.places.back();
  if (track.kind == VyrTrack::Line) {
    return factory->CreatePLine(surface, {start.uv.GetX(), start.uv.GetY(), surface},
                                {end.uv.GetX(), end.uv.GetY(), surface});
  }
  if (track.kind == VyrTrack::Circle) {
    const double sense = track.clockwise ? -1 : 1;
    return factory->CreatePCircle(dynamic_cast<VyrPlane*>(surface), {track.centre.GetX(), track.centre.GetY(), surface},
                                  track.radius, sense * start.t / track.radius, sense * end.t / track.radius);
  }
  const Spline spline(track.places);
  std::vector<VyrSurParam> poles;
  for (const VyrMathPoint2D& pole : spline.poles) poles.push_back({pole.GetX(), pole.GetY(), surface});
  return factory->CreatePNurbsCurve(surface, 3, spline.knots, spline.multiplicities, poles);
}

VyrPCurve* VyrMakeSpline(VyrGeoFactory* factory, VyrSurface* surface, const std::vector<Place>& places) {
  const Spline spline(places);
  VyrNurbsPoles poles;
  for (const VyrMathPoint2D& pole : spline.poles) poles.push_back({pole.GetX(), pole.GetY(), 0, 1});
  return new VyrPNurbsCurve(factory, surface, VyrNurbsBasis(3, spline.knots, spline.multiplicities), poles);
}

VyrEdgeCurve* VyrMakeEdgeCurve(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2,
                               const std::vector<VyrTraceNode>& nodes) {
  VyrTrack track1, track2;
  GetTracks(s1, s2, nodes, track1, track2);
  if (IsLedBySecond(track1, track2)) {
    std::swap(s1, s2);
    std::swap(track1, track2);
  }
  VyrPCurve* const p1 = VyrMakePCurve(factory, s1, track1);
  VyrPCurve* const p2 = p1 ? VyrMakePCurve(factory, s2, track2) : nullptr;
  if (!p2) {
    factory->Remove(p1, 0);
    return nullptr;
  }

  const bool linear = AreLinear(track1, track2, s1->GetTolerance().GetResolution() / 100);
  if (linear && track1.kind != VyrTrack::Spline && track2.kind != VyrTrack::Spline) {
    return factory->CreateEdgeCurve({p1, p2});
  }
  VyrMathSetOfPointsND pairs(2);
  double gap = 0;
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const double pair[2] = {ToCurve(p1, track1, track1.places[i].t), ToCurve(p2, track2, track2.places[i].t)};
    const bool isEnd = i == 0 || i + 1 == nodes.size(), corner = i > 0 && track1.places[i].t <= track1.places[i - 1].t;
    if (isEnd || (!linear && !corner)) pairs.AddPoint(pair);
    gap = std::max(gap, GetGapBehind(p1, track1, p2, track2, i));
  }
  return factory->CreateIntersectionCurve(p1, p1->GetLimits(), p2, p2->GetLimits(), pairs, gap);
}

VyrCrvParam VyrGetNodeParam(const VyrEdgeCurve& curve, VyrSurface* s1, VyrSurface* s2,
                            const std::vector<VyrTraceNode>& nodes, std::size_t node) {
  VyrTrack track1, track2;
  GetTracks(s1, s2, nodes, track1, track2);
  const VyrTrack& leading = IsLedBySecond(track1, track2) ? track2 : track1;
  const VyrCurve* const reference = curve.GetReferenceCurve();
  return {ToCurve(reference, leading, leading.places[node].t), reference};
}

void VyrRemoveScratch(VyrGeoFactory* factory, VyrEdgeCurve* curve) {
  if (!curve) return;
  std::vector<VyrCurve*> members;
  for (int i = 1; i <= curve->GetNbCurves(); ++i) members.push_back(curve->GetCurve(i));
  factory->Remove(curve, 0);
  for (VyrCurve* member : members) factory->Remove(member, 0);
}
