#include "VyrIntersectionExtension.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "VyrGeoFactory.h"
#include "VyrGeoViews.h"
#include "VyrIntersectionCurve.h"
#include "VyrIsAtLevel.h"
#include "VyrMathConstants.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrResultCurves.h"
#include "VyrSolveInPlane.h"
#include "VyrSurSurEquations.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// One of the p-curves, with the places that it is to go on through.
struct Member {
  VyrPCurve* curve;
  double end;    // its parameter where it is to go on
  int side;      // 1 when that is its high end, else -1
  double speed;  // of the parameter at the end, for each unit of length in space
  std::vector<VyrTrack::Place> places;

  VyrTrack::Place GetPlace(double t) const {
    VyrPCrvEvalLocal at;
    curve->EvalUVAt(t, 1, at);
    return {t, at.uv, at.d1, 1};
  }
  VyrMathPoint GetPoint(double t) const { return curve->EvalPoint({t, curve}); }
};

// Follows places on the surface of a p-curve that goes on beside them, as far aside as it ends.
class Follower {
public:
  explicit Follower(const Member& member)
      : surface_(*member.curve->GetSurface()), start_(member.GetPlace(member.end).uv), at_(start_) {}

  // The first node is the one beside the end. False when the surface lies farther off than the room.
  bool Follow(const VyrTraceNode& node, double room, double* x, double* dx) {
    VyrSurParam foot;
    if (surface_.GetParam(node.point, foot) == 0 || surface_.EvalPoint(foot).DistanceTo(node.point) > room)
      return false;
    const VyrMathPoint2D own(VyrGetNearestTurn(foot.GetU(), at_.GetX(), surface_.GetPeriod(1)),
                             VyrGetNearestTurn(foot.GetV(), at_.GetY(), surface_.GetPeriod(2)));
    if (!aside_) aside_ = start_ - own;
    at_ = own + *aside_;
    x[0] = at_.GetX(), x[1] = at_.GetY();
    VyrMathVector du, dv;
    surface_.EvalFirstDerivatives(foot, du, dv);
    return VyrSolveInPlane(du, dv, node.tangent, dx[0], dx[1]);
  }

private:
  const VyrSurface& surface_;
  VyrMathPoint2D start_, at_;
  std::optional<VyrMathVector2D> aside_;
};

// More than the length, since the curves need not agree to the last digit on where they end.
constexpr double kMargin = 1.01;

// How far in space the curve gets when its parameter goes on as for this length at its end. A p-line may become faster.
double GetWayAhead(const Member& member, double length) {
  if (!dynamic_cast<const VyrPLine*>(member.curve)) return length;
  constexpr int kSteps = 16;
  double way = 0;
  VyrMathPoint last = member.GetPoint(member.end);
  for (int i = 1; i <= kSteps; ++i) {
    const VyrMathPoint next = member.GetPoint(member.end + member.side * length * member.speed * i / kSteps);
    way += last.DistanceTo(next);
    last = next;
  }
  return way > kMargin * length ? way : length;
}

// The intersection beyond one end of the curve, as long as asked for. False when it ends before.
bool TraceOn(const std::vector<Member>& members, double length, double resolution, std::vector<VyrTraceNode>& nodes) {
  std::shared_ptr<const VyrGeoView> views[2];
  VyrTraceNode start;
  for (int i = 0; i < 2; ++i) {
    VyrSurface* const surface = members[i].curve->GetSurface();
    const VyrSurLimits widest = surface->GetMaxLimits();
    views[i] = VyrMakeView(surface, &widest);
    const VyrTrack::Place end = members[i].GetPlace(members[i].end);
    start.x[2 * i] = end.uv.GetX();
    start.x[2 * i + 1] = end.uv.GetY();
  }
  const VyrMeetingEquations equations(*views[0], *views[1]);
  VyrTracer tracer(equations, VyrGetAxes({views[0].get(), views[1].get()}), resolution, length / 4);
  tracer.SetLongest(length);
  // The splines of the curve are a trifle off the true intersection.
  VyrRefine(equations, start.x);
  VyrCrvEvalLocal at;
  members[0].curve->EvalAt(members[0].end, 1, at);
  const VyrMathVector outwards = at.d1 * members[0].side;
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

bool IsSpline(const Member& member) {
  return dynamic_cast<const VyrPNurbsCurve*>(member.curve);
}

// Where the p-curve itself ends, which may be beyond the end.
double GetLast(const Member& member) {
  const VyrCrvLimits widest = member.curve->GetMaxLimits();
  return (member.side > 0 ? widest.GetHigh() : widest.GetLow()).GetParam();
}

// The piece in which the p-curves are to turn into the way of the first one. Over a longer one, those that end in
// another direction would swing out beside it. One that already goes on in its own direction can't turn at once.
double GetRoomToTurn(const std::vector<Member>& members, double resolution) {
  const auto getWay = [](const Member& member) {
    VyrMathVector way = member.curve->EvalFirstDerivative({member.end, member.curve}) * member.side;
    way.Normalize();
    return way;
  };
  const VyrMathVector way = getWay(members[0]);
  double turn = 0;
  for (const Member& member : members) {
    turn = std::max(turn, (getWay(member) - way).Norm());
    if (!IsSpline(member)) continue;
    const VyrSurface& surface = *member.curve->GetSurface();
    const VyrMathPoint2D end = member.GetPlace(member.end).uv;
    VyrMathVector normal;
    surface.EvalNormal({end.GetX(), end.GetY(), &surface}, normal);
    const VyrMathVector beyond = member.GetPoint(GetLast(member)) - member.GetPoint(member.end);
    if (std::abs((beyond ^ way) * normal) > resolution) return VyrMathInfinite;
  }
  return turn > 0 ? resolution / turn : VyrMathInfinite;
}

// The way on where the surfaces run together, so that no intersection leads there: straight in the parameters of the
// first one, as long as the other stays beside that, no farther than the gap that they have. It begins with the piece
// in which the p-curves turn, where that is shorter than a step.
bool GoStraight(const std::vector<Member>& members, double length, double gap, double roomToTurn,
                std::vector<VyrTraceNode>& nodes) {
  constexpr int kSteps = 8;
  const VyrSurface& first = *members[0].curve->GetSurface();
  const VyrTrack::Place end = members[0].GetPlace(members[0].end);
  const VyrSurLimits reach = GetReach(first);
  const double room = gap + first.GetTolerance().GetResolution();
  const VyrMathVector2D way = end.d * double(members[0].side);
  const double turn = roomToTurn < length / kSteps ? roomToTurn : 0, step = (length - turn) / kSteps;
  VyrMathPoint2D at = end.uv;
  Follower second(members[1]);
  for (int i = turn > 0 ? -1 : 0; i <= kSteps; ++i) {
    const VyrSurParam place(at.GetX(), at.GetY(), &first);
    VyrMathVector du, dv;
    first.EvalFirstDerivatives(place, du, dv);
    VyrTraceNode& node = nodes.emplace_back();
    node.point = first.EvalPoint(place);
    node.tangent = du * way.GetX() + dv * way.GetY();
    const double speed = node.tangent.Normalize();
    if (!(speed > 0) || !reach.IsContaining(place, gap)) return false;
    node.x[0] = at.GetX(), node.x[1] = at.GetY();
    node.dx[0] = way.GetX() / speed, node.dx[1] = way.GetY() / speed;
    if (!second.Follow(node, room, node.x + 2, node.dx + 2)) return false;
    at = at + way * ((i < 0 ? turn : step) / speed);
  }
  return true;
}

// Whether what the p-curve has beyond the end already lies on the rest that is to take its place. Another edge may run
// there.
bool IsAlong(const Member& member, const VyrPCurve& rest) {
  const double last = GetLast(member);
  return std::ranges::all_of(std::array{0.5, 1.0}, [&](double part) {
    const double t = std::lerp(member.end, last, part);
    return member.GetPoint(t).DistanceTo(rest.EvalPoint({t, &rest})) < rest.GetTolerance().GetResolution();
  });
}

bool LeadsThroughItsPlaces(const Member& member, double room) {
  return std::ranges::all_of(member.places, [&](const VyrTrack::Place& place) {
    return (member.GetPlace(place.t).uv - place.uv).Norm() <= room;
  });
}

// A p-line runs evenly on its surface, which need not be so in space. Then all places take its parameters.
void KeepToLine(std::vector<Member>& members, double room) {
  const auto isUneven = [&](const Member& member) {
    if (!dynamic_cast<const VyrPLine*>(member.curve) || LeadsThroughItsPlaces(member, room)) return false;
    const VyrTrack::Place& start = member.places[0];
    return std::ranges::all_of(member.places, [&](const VyrTrack::Place& place) {
      return std::abs(start.d ^ (place.uv - start.uv)) <= room * start.d.Norm() && start.d * place.d > 0;
    });
  };
  const auto line = std::ranges::find_if(members, isUneven);
  if (line == members.end()) return;
  const VyrTrack::Place start = line->places[0];
  for (std::size_t k = 1; k < line->places.size(); ++k) {
    const VyrTrack::Place place = line->places[k];
    const double square = start.d * start.d, way = (place.uv - start.uv) * start.d / square * line->side / line->speed;
    for (Member& member : members) {
      member.places[k].t = member.end + member.side * way * member.speed;
      member.places[k].d = member.places[k].d * (square / (place.d * start.d));
    }
  }
}

// Leads the p-curve on through the places, in place, since faces and points rest on it. False when it can't go there,
// as a p-line that would have to bend: such a curve may stay beside them by the room.
bool GoOn(const Member& member, double room) {
  VyrPCurve& curve = *member.curve;
  const VyrCrvLimits wanted({member.places.front().t, &curve}, {member.places.back().t, &curve});
  if (auto* const spline = dynamic_cast<VyrPNurbsCurve*>(&curve)) {
    if (curve.GetMaxLimits().IsContaining(wanted)) return true;
    VyrPCurve* const rest = VyrMakeSpline(curve.GetFactory(), curve.GetSurface(), member.places);
    const bool isDone = IsAlong(member, *rest) && spline->GoOnAlong(static_cast<const VyrPNurbsCurve&>(*rest));
    curve.GetFactory()->Remove(rest, 0);
    return isDone;
  }
  return LeadsThroughItsPlaces(member, room) && curve.Extend(wanted);
}

// What a merged curve was made from, also through others.
const VyrIntersectionCurve* FindIntersection(const VyrEdgeCurve& curve) {
  if (curve.IsATypeOf(VyrIntersectionCurve::kTypeId)) return static_cast<const VyrIntersectionCurve*>(&curve);
  VyrListPtrVyrGeometry children;
  curve.GetChildren(children);
  for (const VyrGeometry* const child : children) {
    const auto* const part = dynamic_cast<const VyrEdgeCurve*>(child);
    const VyrIntersectionCurve* const found = part ? FindIntersection(*part) : nullptr;
    if (found) return found;
  }
  return nullptr;
}

// The p-curves at one end, first the two on surfaces that cross. None when one of the curves can't be led on.
std::vector<Member> GetMembers(const VyrEdgeCurve& curve, const VyrEdgeCurve& crossing, int side) {
  std::vector<VyrCurve*> curves{crossing.GetCurve(1), crossing.GetCurve(2)};
  for (int i = 1; i <= curve.GetNbCurves(); ++i) {
    if (!std::ranges::count(curves, curve.GetCurve(i))) curves.push_back(curve.GetCurve(i));
  }
  const VyrCrvLimits limits = curve.GetLimits();
  const VyrCrvParam end = side > 0 ? limits.GetHigh() : limits.GetLow();
  std::vector<Member> members;
  for (VyrCurve* const each : curves) {
    auto* const pcurve = dynamic_cast<VyrPCurve*>(each);
    const short sense = pcurve ? curve.GetOrientation(pcurve) : 0;
    if (sense == 0) return {};
    const double at = curve.ConvertParam(end, pcurve).GetParam();
    const double speed = pcurve->EvalFirstDerivative({at, pcurve}).Norm();
    if (!(speed > 0)) return {};
    members.push_back({pcurve, at, side * sense, 1 / speed, {}});
  }
  return members;
}

// Whether the intersection goes on as the curve ends. Faces that were joined nearly smoothly, with a gap that grows
// along the edge, cross it at any angle.
bool IsOnward(const Member& member, const VyrTraceNode& node) {
  constexpr double kSlightest = 0.001;
  const VyrMathVector way = member.curve->EvalFirstDerivative({member.end, member.curve});
  return (way ^ node.tangent).Norm() <= kSlightest * way.Norm();
}

// Lengthens the p-curves at one end, by an amount of the edge curve's parameter. The first two of `crossing` lie on the
// surfaces that cross.
bool ExtendEnd(const VyrEdgeCurve& curve, const VyrEdgeCurve& crossing, int side, double amount, bool isOlder) {
  std::vector<Member> members = GetMembers(curve, crossing, side);
  if (members.empty()) return false;
  const VyrCrvParam end = side > 0 ? curve.GetLimits().GetHigh() : curve.GetLimits().GetLow();
  std::vector<VyrTraceNode> nodes;
  double way = amount * curve.EvalFirstDerivative(end).Norm();
  way = kMargin * std::max(GetWayAhead(members[0], way), GetWayAhead(members[1], way));
  const double resolution = curve.GetTolerance().GetResolution();
  // Where the edge has a gap, its surfaces meet elsewhere, if at all.
  const double gap = members[0].GetPoint(members[0].end).DistanceTo(members[1].GetPoint(members[1].end));
  const bool meet = gap <= resolution && TraceOn(members, way, resolution, nodes);
  const bool isBeside = meet && nodes.front().point.DistanceTo(members[0].GetPoint(members[0].end)) > 2 * resolution;
  const bool isJoined = !crossing.IsATypeOf(VyrIntersectionCurve::kTypeId);
  if (isJoined) {
    if (!meet || isBeside || !IsOnward(members[0], nodes.front())) return false;
  } else if (!meet || (isBeside && !(isOlder && std::ranges::all_of(members, IsSpline)))) {
    // Where they nearly touch they may meet far beside the curve: it only goes there when it can't go straight. The
    // splines of older models went there at once.
    std::vector<VyrTraceNode> straight;
    const double roomToTurn = isOlder ? VyrMathInfinite : GetRoomToTurn(members, resolution);
    if (GoStraight(members, way, gap, roomToTurn, straight)) {
      nodes = std::move(straight);
    } else if (!meet) {
      return false;
    }
  }
  // All p-curves go on with the parameters that they had, each at its own speed.
  const double room = curve.GetGapAt(end) + resolution;
  for (std::size_t i = 0; i < members.size(); ++i) {
    Member& member = members[i];
    Follower follower(member);
    member.places.push_back(member.GetPlace(member.end));
    double length = 0;
    for (std::size_t k = 0; k < nodes.size(); ++k) {
      double x[2], dx[2];
      if (i < 2) {
        std::copy_n(nodes[k].x + 2 * i, 2, x);
        std::copy_n(nodes[k].dx + 2 * i, 2, dx);
        // Joined curves stay as far beside it as they end: a short piece would bend a lot to get there.
        const VyrMathPoint2D& start = member.places[0].uv;
        if (isJoined) x[0] += start.GetX() - nodes[0].x[2 * i], x[1] += start.GetY() - nodes[0].x[2 * i + 1];
      } else if (!follower.Follow(nodes[k], room, x, dx)) {
        return false;
      }
      if (k == 0) continue;
      length += VyrGetSpanLength(nodes[k - 1], nodes[k]);
      member.places.push_back({member.end + member.side * length * member.speed,
                               {x[0], x[1]},
                               VyrMathVector2D(dx[0], dx[1]) * (member.side / member.speed),
                               1});
    }
  }
  const double exactness = curve.GetTolerance().GetLengthTolerance();
  const double beside = !isOlder && gap > exactness ? resolution : exactness;
  KeepToLine(members, beside);
  for (Member& member : members) {
    if (member.side < 0) std::ranges::reverse(member.places);
  }
  return std::ranges::all_of(members, [&](const Member& member) { return GoOn(member, beside); });
}

// As far as its p-curves reach. Merged ones would lead each of theirs on by itself.
bool ExtendOverPCurves(VyrEdgeCurve& curve, const VyrCrvLimits& wanted) {
  if (curve.IsATypeOf(VyrIntersectionCurve::kTypeId)) return curve.Extend(wanted);
  VyrCrvLimits reached = curve.GetMaxLimits();
  reached.SetToIntersection(wanted);
  for (int i = 1; i <= curve.GetNbCurves(); ++i) {
    VyrCurve* const each = curve.GetCurve(i);
    each->Extend(curve.ConvertLimits(reached, each));
  }
  curve.SetLimits(reached);
  return reached.IsContaining(wanted, curve.GetTolerance().GetParametricTolerance());
}

}  // namespace

bool VyrExtendIntersection(VyrEdgeCurve* curve, const VyrCrvLimits& wanted,
                           const VyrSoftwareConfiguration* configuration) {
  const bool isOlder = !VyrIsAtLevel(configuration, VyrKroVersionLevel_Extrapol_JoinedEdges);
  const VyrEdgeCurve* const intersection = FindIntersection(*curve);
  if (!intersection && (isOlder || curve->GetNbCurves() < 2)) return false;
  const VyrEdgeCurve& crossing = intersection ? *intersection : *curve;
  if (ExtendOverPCurves(*curve, wanted)) return true;  // they reach farther than it does
  const VyrCrvLimits limits = curve->GetLimits();
  const double below = limits.GetLow().GetParam() - wanted.GetLow().GetParam();
  const double above = wanted.GetHigh().GetParam() - limits.GetHigh().GetParam();
  return (below <= 0 || ExtendEnd(*curve, crossing, -1, below, isOlder)) &&
         (above <= 0 || ExtendEnd(*curve, crossing, 1, above, isOlder)) && ExtendOverPCurves(*curve, wanted);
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
