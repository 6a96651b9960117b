#include "VyrFlatTips.h"

#include <algorithm>
#include <array>
#include <vector>

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeFoot.h"
#include "VyrEdgesAt.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {

// An edge as it is drawn on the face, which may end a gap beside the next one.
VyrCurve* GetImage(const VyrFace& face, const VyrEdge& edge) {
  VyrPCurve* const pcurve = edge.GetPCurve(&face);
  return pcurve ? static_cast<VyrCurve*>(pcurve) : edge.GetCurve();
}

// Whether the border neither crosses itself nor comes back where an edge leads on from one of its ends, away from
// another border edge there: into the face, or at a flat angle round what is outside.
bool PartsFrom(const VyrFace& face, const VyrEdge& edge, const VyrVertex& from, const VyrEdge& border,
               double tolerance) {
  constexpr std::array kRatios{0.001, 0.004, 0.016, 0.0625, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875};
  constexpr double kFlat = 0.1;  // sine
  const VyrCurve *const image = GetImage(face, edge), *const beside = GetImage(face, border);
  const VyrCrvLimits limits = border.GetCurve()->ConvertLimits(border.GetLimits(), beside);
  const bool isStart = edge.GetStartVertex() == &from;
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  for (const double ratio : kRatios) {
    VyrCrvParam at;
    at.SetParam(isStart ? ratio : 1 - ratio, start, end);
    const VyrMathPoint place = image->EvalPoint(edge.GetCurve()->ConvertParam(at, image));
    const VyrCrvParam nearest(VyrFindNearest(*beside, place, limits), beside);
    const VyrMathVector way = place - beside->EvalPoint(nearest);
    if (way.Norm() <= tolerance) continue;
    const VyrCrvParam foot = border.GetCurve()->ConvertParam(nearest, border.GetCurve());
    VyrSurParam there;
    VyrMathVector normal, along, onwards;
    if (!face.GetSurface()->GetParam(place, there) || !face.EvalNormal(there, normal) ||
        !border.GetTangent(foot, along) || !edge.GetTangent(at, onwards)) {
      return false;
    }
    if ((normal ^ along) * way * border.GetSideInFace(&face) > 0) return true;
    along.Normalize();
    onwards.Normalize();
    const VyrMathVector aside = way - along * (way * along);
    face.GetSurface()->GetParam(place - aside * 0.5, there);
    return (along ^ onwards).Norm() < kFlat &&
           !VyrFaceBorder::Get(&face)->GetFlatBorder().IsInside({there.GetU(), there.GetV()});
  }
  return false;
}

// How far apart two edges end at a vertex that joins them.
double MeasureApart(const VyrFace& face, const VyrEdge& a, const VyrEdge& b, const VyrVertex& at) {
  const auto getEnd = [&](const VyrEdge& edge) {
    const VyrCurve* const image = GetImage(face, edge);
    VyrCrvParam start, end;
    edge.GetEndParams(start, end);
    return image->EvalPoint(edge.GetCurve()->ConvertParam(edge.GetStartVertex() == &at ? start : end, image));
  };
  return getEnd(a).DistanceTo(getEnd(b));
}

// Where the border touches itself there are several.
VyrListPtrVyrEdge FindNext(const VyrFace& face, const VyrVertex* at, const VyrEdge* last) {
  VyrListPtrVyrEdge next;
  if (!at) return next;
  for (VyrEdge* const edge : VyrEdgesAt(*at)) {
    if (edge != last && edge->IsBounding(&face)) next.Append(edge);
  }
  return next;
}

struct Step {
  VyrEdge* edge;
  VyrVertex* from;
};

// On from a corner of a border edge over the next one: all that runs along that edge, and what comes then. This is the
// edge itself where the face has hardly any width.
std::vector<Step> WalkAlong(const VyrFace& face, VyrEdge& border, VyrVertex* corner, VyrEdge* first, double tolerance) {
  std::vector<Step> steps;
  const auto isKnown = [&](const VyrEdge* edge) { return std::ranges::find(steps, edge, &Step::edge) != steps.end(); };
  VyrVertex* at = corner;
  for (VyrEdge* next = first; next && !isKnown(next); next = FindNext(face, at, next)[1]) {
    steps.push_back({next, at});
    if (next == &border || !VyrRunsAlong(*next, border, tolerance)) break;
    at = next->GetStartVertex() == at ? next->GetEndVertex() : next->GetStartVertex();
  }
  return steps;
}

}  // namespace

VyrFlatTips::VyrFlatTips(const VyrFace& face, VyrEdge& border, double tolerance) {
  for (VyrVertex* const corner : {border.GetStartVertex(), border.GetEndVertex()}) {
    for (VyrEdge* const next : FindNext(face, corner, &border)) {
      const std::vector<Step> steps = WalkAlong(face, border, corner, next, tolerance);
      const auto leaves = [&](const Step& step) {
        // The vertex may join ends that lie apart: then the next edge begins beside the border.
        const double apart = step.from == corner ? MeasureApart(face, *step.edge, border, *corner) : 0;
        return PartsFrom(face, *step.edge, *step.from, border, apart + tolerance / 2);
      };
      // A strip that is only just wide enough to be a face may have tips as well.
      const auto end = std::find_if(steps.begin(), steps.end(), leaves);
      if (end == steps.end()) continue;
      // Without any width it is none: the border runs back along itself.
      const double least = 1e-3 * face.GetTolerance().GetResolution();
      if (std::any_of(steps.begin(), end, [&](const Step& step) { return VyrRunsAlong(*step.edge, border, least); })) {
        continue;
      }
      for (auto step = steps.begin(); step != end; ++step) {
        edges_.Append(step->edge);
        ends_.Append(std::next(step)->from);
      }
    }
  }
}

VyrListPtrVyrCell VyrFlatTips::FindEndsOn(const VyrCell* edge) const {
  VyrListPtrVyrCell found;
  for (VyrCell* const end : ends_) {
    if (end->IsBounding(edge)) found.AppendIfAbsent(end);
  }
  return found;
}

VyrListPtrVyrCell VyrFindCommonCorners(VyrEdge& a, VyrEdge& b, double tolerance) {
  constexpr double kLeastSine = 0.1;  // of an edge across the tip
  VyrListPtrVyrCell common;
  a.GetCommonCells(&b, common, 0);
  for (VyrVertex* const vertex : {a.GetStartVertex(), a.GetEndVertex()}) {
    if (!vertex) continue;
    for (const VyrEdge* const between : VyrEdgesAt(*vertex)) {
      if (between == &a || between == &b) continue;
      VyrVertex* const other =
          between->GetStartVertex() == vertex ? between->GetEndVertex() : between->GetStartVertex();
      const double room = std::max(tolerance, 2 * between->GetCurve()->GetGap());
      if (!other || !other->IsBounding(&b) || between->GetLength() >= room / kLeastSine) continue;
      const double width =
          std::min(VyrGetDistanceFrom(b, vertex->GetMathPoint()), VyrGetDistanceFrom(a, other->GetMathPoint()));
      if (width >= room) continue;
      for (VyrVertex* const end : {vertex, other}) common.AppendIfAbsent(end);
    }
  }
  return common;
}
