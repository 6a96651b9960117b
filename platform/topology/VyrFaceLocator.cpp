/*
 * Tells whether a point of a face's surface lies inside, outside or on the border, and which
 * vertex or edge it meets there. The border is asked first, by distance in space; only a point
 * that meets nothing there is tested against the flat border in parameters. The variant for gaps
 * runs a strict test first and opens the gaps just to points found outside.
 */
#include "VyrFaceLocator.h"

#include "VyrCurveFoot.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFaceBorder.h"
#include "VyrMathBox.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

namespace {
// The nearest vertex, else the nearest edge, within the tolerance. What lies in a gap may count to a vertex only where
// it is beyond the end of the nearest edge, not beside that.
bool FindOnBorder(const VyrFace& face, const VyrMathPoint& point, double tolerance, VyrFacePlace& place,
                  bool isBesideEdges = false) {
  const auto border = VyrFaceBorder::Get(&face);
  const double resolution = face.GetTolerance().GetResolution();
  const VyrMathBox box(point, point);
  double nearestEdge = VyrMathInfinite, nearestVertex = VyrMathInfinite;
  const auto meetVertex = [&](VyrVertex* vertex, const VyrMathPoint& at, double room) {
    const double distance = point.DistanceTo(at);
    if (!vertex || distance > room || distance >= nearestVertex) return false;
    nearestVertex = distance;
    place.vertex = vertex;
    return true;
  };
  const double reach = tolerance >= 0 ? tolerance : std::max(resolution, border->GetGap());
  VyrVertex* beyond = nullptr;
  for (int i : border->FindUsesNear(box, reach)) {
    const VyrBorderUse use = border->GetUses()[i];
    if (!use.edge) {
      meetVertex(use.vertex, use.vertex->GetMathPoint(), tolerance >= 0 ? tolerance : resolution);
      continue;
    }
    // The reach only gathers candidates, by the widest gap; each edge then has its own room. At a
    // resolution of 0.001 and no given tolerance, a point 0.03 away passes at an edge with a gap
    // of 0.05, but not at one without a gap.
    const double room = tolerance >= 0 ? tolerance : std::max(resolution, use.edge->GetCurve()->GetGap());
    const double low = std::min(use.start, use.end).GetParam(), high = std::max(use.start, use.end).GetParam();
    const double foot = VyrFindNearest(*use.pcurve, point, low, high);
    const VyrCrvParam at(foot, use.pcurve);
    const double distance = point.DistanceTo(use.pcurve->EvalPoint(at));
    if (distance > room) continue;
    // On side -1 the ends of the use are swapped, so that ends[0] belongs to the edge's start
    // vertex on either side.
    const VyrCrvParam ends[] = {use.side == -1 ? use.end : use.start, use.side == -1 ? use.start : use.end};
    for (int end : {0, 1}) {
      VyrVertex* const vertex = end == 0 ? use.edge->GetStartVertex() : use.edge->GetEndVertex();
      if (!meetVertex(vertex, use.pcurve->EvalPoint(ends[end]), isBesideEdges ? resolution : room)) continue;
      place.edge = use.edge;
      place.side = use.side;
      place.onEdge = use.edge->GetCurve()->ConvertParam(ends[end], use.edge->GetCurve());
    }
    // Once a vertex is met, no later edge replaces it, however near.
    if (place.vertex || distance >= nearestEdge) continue;
    nearestEdge = distance;
    place.edge = use.edge;
    place.side = use.side;
    place.onEdge = use.edge->GetCurve()->ConvertParam(at, use.edge->GetCurve());
    // A nearer edge takes back the end that a farther one had offered.
    beyond = nullptr;
    for (int end : {0, 1}) {
      if (!isBesideEdges || use.pcurve->EvalPoint(ends[end]).DistanceTo(use.pcurve->EvalPoint(at)) > resolution)
        continue;
      beyond = end == 0 ? use.edge->GetStartVertex() : use.edge->GetEndVertex();
    }
  }
  if (!place.vertex) place.vertex = beyond;
  return place.vertex || place.edge;
}
}  // namespace

VyrFacePlace VyrLocateInFace(const VyrFace* face, const VyrSurParam& at, double tolerance) {
  VyrFacePlace place;
  if (FindOnBorder(*face, face->GetSurface()->EvalPoint(at), tolerance, place)) {
    place.position = 0;
  } else {
    place.position = VyrFaceBorder::Get(face)->GetFlatBorder().IsInside({at.GetU(), at.GetV()}) ? -1 : 1;
  }
  return place;
}

VyrFacePlace VyrLocateBesideGaps(const VyrFace* face, const VyrSurParam& at) {
  const double resolution = face->GetTolerance().GetResolution();
  if (VyrFaceBorder::Get(face)->GetGap() <= resolution) return VyrLocateInFace(face, at);
  const VyrFacePlace place = VyrLocateInFace(face, at, resolution);
  // A point inside stays inside even where an edge's gap reaches over it. Only one outside is
  // looked for again, with -1, so that each edge allows its own gap.
  if (place.position != 1) return place;
  VyrFacePlace inGap;
  if (FindOnBorder(*face, face->GetSurface()->EvalPoint(at), -1, inGap, true)) inGap.position = 0;
  return inGap;
}
