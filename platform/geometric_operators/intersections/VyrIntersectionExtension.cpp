#include "VyrIntersectionExtension.h"

#include <algorithm>
#include <cmath>

#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionCurve.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPCurve.h"
#include "VyrPNurbsCurve.h"
#include "VyrResultCurves.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"

namespace {

// One of the two p-curves, with the places that its successor runs through.
struct Member {
  VyrPCurve* curve;
  std::vector<VyrTrack::Place> places;
  double speed;  // of the parameter at the end, for each unit of length in space

  VyrTrack::Place GetPlace(double t) const {
    VyrPCrvEvalLocal at;
    curve->EvalUVAt(t, 1, at);
    return {t, at.uv, at.d1, 1};
  }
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

// Lengthens a p-line or p-circle as it is, when the new places lie on it.
bool GoesOn(const Member& member) {
  if (member.curve->IsATypeOf(VyrPNurbsCurve::kTypeId)) return false;
  const double exactness = member.curve->GetTolerance().GetLengthTolerance();
  for (const VyrTrack::Place& place : member.places) {
    if ((member.GetPlace(place.t).uv - place.uv).Norm() > exactness) return false;
  }
  return member.curve->Extend({{member.places.front().t, member.curve}, {member.places.back().t, member.curve}});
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
  const double resolution = curve->GetTolerance().GetResolution();
  std::vector<VyrTraceNode> nodes;
  if (!TraceOn(members, ends, side, amount / members[0].speed, resolution, nodes)) return false;

  // Both p-curves go on with the parameters that they had, each at its own speed.
  const short sense = curve->GetOrientation(members[1].curve);
  std::vector<double> old{limits.GetLow().GetParam()};
  curve->GetBreaks(limits.GetLow().GetParam(), limits.GetHigh().GetParam(), old);
  old.push_back(limits.GetHigh().GetParam());
  for (int i = 0; i < 2; ++i) {
    Member& member = members[i];
    for (const double t : old) {
      member.places.push_back(
          member.GetPlace(curve->ConvertParam({t, curve->GetParamOwner()}, member.curve).GetParam()));
    }
    if (side < 0) std::reverse(member.places.begin(), member.places.end());
    const int way = i == 0 ? side : side * sense;
    double length = 0;
    for (std::size_t k = 1; k < nodes.size(); ++k) {
      length += VyrGetSpanLength(nodes[k - 1], nodes[k]);
      const double *x = nodes[k].x + 2 * i, *dx = nodes[k].dx + 2 * i;
      member.places.push_back({ends[i] + way * length * member.speed,
                               {x[0], x[1]},
                               VyrMathVector2D(dx[0], dx[1]) * (way / member.speed),
                               1});
    }
  }
  VyrMathSetOfPointsND pairs(2);
  const std::size_t count = members[0].places.size();
  for (std::size_t k = 0; k < count; ++k) {
    const std::size_t at = side > 0 ? k : count - 1 - k;
    const double pair[2] = {members[0].places[at].t, members[1].places[at].t};
    pairs.AddPoint(pair);
  }
  VyrPCurve* made[2];
  for (int i = 0; i < 2; ++i) {
    std::vector<VyrTrack::Place>& places = members[i].places;
    if (places.front().t > places.back().t) std::reverse(places.begin(), places.end());
    made[i] = GoesOn(members[i]) ? members[i].curve
                                 : VyrMakeSpline(curve->GetFactory(), members[i].curve->GetSurface(), places);
  }
  curve->Rebuild(made[0], made[0]->GetLimits(), made[1], made[1]->GetLimits(), pairs,
                 std::max(curve->GetGap(), resolution / 10));
  // The former p-curves stay as long as a face or a point uses them.
  for (int i = 0; i < 2; ++i) {
    if (made[i] != members[i].curve) curve->GetFactory()->GiveUp(members[i].curve);
  }
  return true;
}

}  // namespace

bool VyrExtendIntersection(VyrIntersectionCurve* curve, const VyrCrvLimits& wanted) {
  const VyrCrvLimits limits = curve->GetLimits();
  const double below = limits.GetLow().GetParam() - wanted.GetLow().GetParam();
  const double above = wanted.GetHigh().GetParam() - limits.GetHigh().GetParam();
  return (below <= 0 || ExtendEnd(curve, -1, below)) && (above <= 0 || ExtendEnd(curve, 1, above));
}
