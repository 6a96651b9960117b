#include "VyrIntersectionExtension.h"

#include <algorithm>
#include <cmath>

#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionCurve.h"
#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPNurbsCurve.h"
#include "VyrResultCurves.h"
#include "VyrSolveInPlane.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// One of the two p-curves, with the places that it is to go on through.
struct Member {
  VyrPCurve* curve;
  std::vector<VyrTrack::Place> places;
  double speed;  // of the parameter at the end, for each unit of length in space

  VyrTrack::Place GetPlace(double t) const {
    VyrPCrvEvalLocal at;
    curve->EvalUVAt(t, 1, at);
    return {t, at.uv, at.d1, 1};
  }
  VyrMathPoint GetPoint(double t) const { return curve->EvalPoint({t, curve}); }
};

// The intersection beyond one end of the curve, as long as asked for. False when it ends before.
bool TraceOn(const Member (&members)[2], const double (&ends)[2], int side, double length, double resolution,
             std::vector<VyrTraceNode>& nodes) {
  std::shared_ptr<const VyrGeoView> views[2];
  VyrTraceNode start;
  for (int i = 0; i < 2; ++i) {
    VyrSurface* const surface = members[i].curve->GetSurface();
    const VyrSurLimits widest = surface->GetMaxLimits();
    views[i] = VyrMakeView(surface, &widest);
    const VyrTrack::Place end = members[i].GetPlace(ends[i]);
    start.x[2 * i] = end.uv.GetX();
    start.x[2 * i + 1] = end.uv.GetY();
  }
  const VyrMeetingEquations equations(*views[0], *views[1]);
  VyrTracer tracer(equations, VyrGetAxes({views[0].get(), views[1].get()}), resolution, length / 4);
  tracer.SetLongest(length);
  // The splines of the curve are a trifle off the true intersection.
  VyrRefine(equations, start.x);
  VyrCrvEvalLocal at;
  members[0].curve->EvalAt(ends[0], 1, at);
  const VyrMathVector outwards = at.d1 * side;
  if (!tracer.SetTangent(start, &outwards) || tracer.Trace(start, nodes) != VyrTraceEnd::Length) return false;
  // The last step led too far.
  double before = 0;
  for (std::size_t i = 1; i + 1 < nodes.size(); ++i) before += VyrGetSpanLength(nodes[i - 1], nodes[i]);
  const VyrTraceNode &from = nodes[nodes.size() - 2], &to = nodes.back();
  VyrTraceNode end;
  const double ratio = (length - before) / VyrGetSpanLength(from, to);
  if (ratio < 1 && tracer.FindBetween(from, to, std::max(ratio, 0.0), end)) nodes.back() = end;
  VyrAddNodes(nodes, {members[0].curve->GetSurface(), members[1].curve->GetSurface()}, 0, resolution / 20,
              [&](const VyrTraceNode& a, const VyrTraceNode& b, double part, VyrTraceNode& between) {
                return tracer.FindBetween(a, b, part, between);
              });
  return true;
}

// How far the parameters may go. Behind its seam a closed surface goes on: a joined edge may run just there.
VyrSurLimits GetReach(const VyrSurface& surface) {
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int k : {0, 1}) {
    if (surface.GetPeriod(k + 1) > 0) low[k] = -VyrMathInfinite, high[k] = VyrMathInfinite;
  }
  VyrSurLimits reach;
  reach.SetExtremities(low[0], low[1], high[0], high[1], &surface);
  return reach;
}

// The same where the surfaces run together, so that no intersection leads on: straight in the parameters of the first
// one, as long as the other stays beside that, no farther than the gap that they have.
bool GoStraight(const Member (&members)[2], const double (&ends)[2], int side, double length, double gap,
                std::vector<VyrTraceNode>& nodes) {
  constexpr int kSteps = 8;
  const VyrSurface& first = *members[0].curve->GetSurface();
  const VyrSurface& second = *members[1].curve->GetSurface();
  const VyrTrack::Place end = members[0].GetPlace(ends[0]);
  const VyrSurLimits reach = GetReach(first);
  const double room = gap + first.GetTolerance().GetResolution();
  const VyrMathVector2D way = end.d * double(side);
  const VyrMathPoint2D start = members[1].GetPlace(ends[1]).uv;
  VyrMathPoint2D at = end.uv, beside = start;
  VyrMathVector2D aside;  // of the other curve, from the foot of the first one
  for (int i = 0; i <= kSteps; ++i) {
    const VyrSurParam place(at.GetX(), at.GetY(), &first);
    VyrMathVector du, dv;
    first.EvalFirstDerivatives(place, du, dv);
    VyrTraceNode& node = nodes.emplace_back();
    node.point = first.EvalPoint(place);
    node.tangent = du * way.GetX() + dv * way.GetY();
    const double speed = node.tangent.Normalize();
    VyrSurParam foot;
    if (!(speed > 0) || !reach.IsContaining(place, gap) || second.GetParam(node.point, foot) == 0) return false;
    if (second.EvalPoint(foot).DistanceTo(node.point) > room) return false;
    const double periods[] = {second.GetPeriod(1), second.GetPeriod(2)};
    double own[] = {foot.GetU(), foot.GetV()};
    for (const int k : {0, 1}) {
      const double before = k == 0 ? beside.GetX() : beside.GetY();
      own[k] = VyrGetNearestTurn(own[k], before, periods[k]);
    }
    if (i == 0) aside = start - VyrMathPoint2D(own[0], own[1]);
    beside = VyrMathPoint2D(own[0], own[1]) + aside;
    const double x[] = {at.GetX(), at.GetY(), beside.GetX(), beside.GetY()};
    std::ranges::copy(x, node.x);
    node.dx[0] = way.GetX() / speed, node.dx[1] = way.GetY() / speed;
    second.EvalFirstDerivatives(foot, du, dv);
    if (!VyrSolveInPlane(du, dv, node.tangent, node.dx[2], node.dx[3])) return false;
    at = at + way * (length / kSteps / speed);
  }
  return true;
}

// Leads the p-curve on through the places, in place, since faces and points rest on it. False when it can't go there,
// as a p-line that would have to bend.
bool GoOn(const Member& member) {
  VyrPCurve& curve = *member.curve;
  if (auto* const spline = dynamic_cast<VyrPNurbsCurve*>(&curve)) {
    VyrPCurve* const rest = VyrMakeSpline(curve.GetFactory(), curve.GetSurface(), member.places);
    const bool isDone = spline->GoOnAlong(static_cast<const VyrPNurbsCurve&>(*rest));
    curve.GetFactory()->Remove(rest, 0);
    return isDone;
  }
  const double exactness = curve.GetTolerance().GetLengthTolerance();
  for (const VyrTrack::Place& place : member.places) {
    if ((member.GetPlace(place.t).uv - place.uv).Norm() > exactness) return false;
  }
  return curve.Extend({{member.places.front().t, &curve}, {member.places.back().t, &curve}});
}

// Lengthens at one end, by an amount of the edge curve's parameter.
bool ExtendEnd(VyrIntersectionCurve* curve, int side, double amount) {
  const VyrCrvLimits limits = curve->GetLimits();
  const VyrCrvParam end = side > 0 ? limits.GetHigh() : limits.GetLow();
  Member members[2];
  double ends[2];
  for (int i = 0; i < 2; ++i) {
    members[i].curve = dynamic_cast<VyrPCurve*>(curve->GetCurve(i + 1));
    if (!members[i].curve) return false;
    ends[i] = curve->ConvertParam(end, members[i].curve).GetParam();
    VyrCrvEvalLocal at;
    members[i].curve->EvalAt(ends[i], 1, at);
    if (!(at.d1.Norm() > 0)) return false;
    members[i].speed = 1 / at.d1.Norm();
  }
  // A little more, since the curves need not agree to the last digit on where they end.
  constexpr double kMargin = 1.01;
  std::vector<VyrTraceNode> nodes;
  const double way = kMargin * amount / members[0].speed;
  const double resolution = curve->GetTolerance().GetResolution();
  // Where the edge has a gap, its surfaces meet elsewhere, if at all.
  const double gap = members[0].GetPoint(ends[0]).DistanceTo(members[1].GetPoint(ends[1]));
  if (gap > resolution || !TraceOn(members, ends, side, way, resolution, nodes)) {
    nodes.clear();
    if (!GoStraight(members, ends, side, way, gap, nodes)) return false;
  }
  // Both p-curves go on with the parameters that they had, each at its own speed.
  const short sense = curve->GetOrientation(members[1].curve);
  for (int i = 0; i < 2; ++i) {
    Member& member = members[i];
    const int sideThere = i == 0 ? side : side * sense;
    member.places.push_back(member.GetPlace(ends[i]));
    double length = 0;
    for (std::size_t k = 1; k < nodes.size(); ++k) {
      length += VyrGetSpanLength(nodes[k - 1], nodes[k]);
      const double *x = nodes[k].x + 2 * i, *dx = nodes[k].dx + 2 * i;
      member.places.push_back({ends[i] + sideThere * length * member.speed,
                               {x[0], x[1]},
                               VyrMathVector2D(dx[0], dx[1]) * (sideThere / member.speed),
                               1});
    }
    if (sideThere < 0) std::ranges::reverse(member.places);
  }
  return GoOn(members[0]) && GoOn(members[1]);
}

}  // namespace

bool VyrExtendIntersection(VyrIntersectionCurve* curve, const VyrCrvLimits& wanted) {
  if (curve->Extend(wanted)) return true;  // its p-curves reach farther than it does
  const VyrCrvLimits limits = curve->GetLimits();
  const double below = limits.GetLow().GetParam() - wanted.GetLow().GetParam();
  const double above = wanted.GetHigh().GetParam() - limits.GetHigh().GetParam();
  return (below <= 0 || ExtendEnd(curve, -1, below)) && (above <= 0 || ExtendEnd(curve, 1, above)) &&
         curve->Extend(wanted);
}

namespace {

// The places may be known in different turns of a closed surface. False when they lead over its seam.
bool PutIntoOneTurn(const VyrSurface& surface, int number, std::vector<VyrPlaceOnBoth>& places) {
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double rounding = surface.GetTolerance().GetResolution();
  for (const int direction : {0, 1}) {
    const double period = surface.GetPeriod(direction + 1);
    if (period == 0) continue;
    std::vector<double> along;
    for (const VyrPlaceOnBoth& place : places) {
      const double at = direction == 0 ? place.at[number].GetX() : place.at[number].GetY();
      along.push_back(along.empty() ? at : VyrGetNearestTurn(at, along.back(), period));
    }
    const auto [least, greatest] = std::ranges::minmax(along);
    const double shift = -period * std::floor((0.5 * (least + greatest) - low[direction]) / period);
    if (least + shift < low[direction] - rounding || greatest + shift > high[direction] + rounding) return false;
    for (std::size_t i = 0; i < places.size(); ++i) {
      VyrMathPoint2D& at = places[i].at[number];
      at = direction == 0 ? VyrMathPoint2D(along[i] + shift, at.GetY()) : VyrMathPoint2D(at.GetX(), along[i] + shift);
    }
  }
  return true;
}

}  // namespace

VyrEdgeCurve* VyrMakeIntersectionThrough(VyrSurface* first, VyrSurface* second, std::vector<VyrPlaceOnBoth> places) {
  if (!PutIntoOneTurn(*first, 0, places) || !PutIntoOneTurn(*second, 1, places)) return nullptr;
  VyrSurface* const surfaces[] = {first, second};
  std::shared_ptr<const VyrGeoView> views[2];
  for (const int i : {0, 1}) {
    const VyrSurLimits widest = surfaces[i]->GetMaxLimits();
    views[i] = VyrMakeView(surfaces[i], &widest);
  }
  const VyrMeetingEquations equations(*views[0], *views[1]);
  const double resolution = first->GetTolerance().GetResolution();
  std::vector<VyrTraceNode> nodes;
  double longest = 0;
  for (const VyrPlaceOnBoth& place : places) {
    VyrTraceNode& node = nodes.emplace_back();
    for (const int i : {0, 1}) {
      node.x[2 * i] = place.at[i].GetX(), node.x[2 * i + 1] = place.at[i].GetY();
      node.dx[2 * i] = place.way[i].GetX(), node.dx[2 * i + 1] = place.way[i].GetY();
    }
    const VyrRefinement refined = VyrRefine(equations, node.x);
    if (!refined.converged || refined.residual > resolution / 100) return nullptr;
    node.point = first->EvalPoint({node.x[0], node.x[1], first});
    // An edge that lies on both within the resolution may be a little farther from where they meet.
    const VyrMathPoint given = first->EvalPoint({place.at[0].GetX(), place.at[0].GetY(), first});
    if (given.DistanceTo(node.point) > 2 * resolution) return nullptr;
    if (nodes.size() > 1) longest = std::max(longest, node.point.DistanceTo(nodes[nodes.size() - 2].point));
  }
  const VyrTracer tracer(equations, VyrGetAxes({views[0].get(), views[1].get()}), resolution, longest);
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const VyrMathVector along = nodes[std::min(i + 1, nodes.size() - 1)].point - nodes[i > 0 ? i - 1 : 0].point;
    VyrTraceNode there = nodes[i];
    if (tracer.SetTangent(there, &along)) {
      nodes[i] = there;
      continue;
    }
    if (i > 0 && i + 1 < nodes.size()) return nullptr;
    VyrMathVector du, dv;
    first->EvalFirstDerivatives({nodes[i].x[0], nodes[i].x[1], first}, du, dv);
    nodes[i].tangent = du * nodes[i].dx[0] + dv * nodes[i].dx[1];
    if (nodes[i].tangent.Normalize() == 0) return nullptr;
  }
  bool isWhole = true;
  VyrAddNodes(nodes, {first, second}, 0, resolution / 20,
              [&](const VyrTraceNode& a, const VyrTraceNode& b, double part, VyrTraceNode& between) {
                const bool isFound = tracer.FindBetween(a, b, part, between);
                isWhole = isWhole && isFound;
                return isFound;
              });
  return isWhole ? VyrMakeEdgeCurve(first->GetFactory(), first, second, nodes) : nullptr;
}
