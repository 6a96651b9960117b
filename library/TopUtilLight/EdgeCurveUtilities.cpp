/*
 * Ties p-curves into the curve behind an edge and carries the edge's vertices along. The merging
 * functions pick a reference curve, let a confusion operator run the p-curve against it, and take
 * the resulting edge curve only when the two coincide exactly once. Moving an edge then takes two
 * steps in a fixed order: the ends are read on a curve that both edge curves share, and only then
 * do edge and vertices change over. Orientations are 1 or -1 throughout and are combined by
 * multiplication. The remaining functions only read: points, ranges and senses of edges.
 */
#include "EdgeCurveUtilities.h"

#include <memory>

#include "VyrCrvLimits.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveIterator.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrTryConfusionCrvCrv.h"
#include "VyrVertex.h"

namespace {

// Shared by the argument checks here and by a confusion operator that could not be created, so
// callers see one error for both.
VyrTopOpIntError RibbonError() {
  return VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
}

// The curve that a p-curve is compared with, and its sense in the edge curve: its only curve on a surface, else the
// edge curve itself.
struct Reference {
  // Either the edge curve itself, with sense 1, or one of its p-curves, with the sense that
  // p-curve has in it.
  VyrCurve* curve;
  short sense = 1;

  Reference(VyrEdgeCurve* edgeCurve, VyrPCurve* pcurve) : curve(edgeCurve) {
    if (!pcurve) return;
    curve = pcurve;
    sense = edgeCurve->GetOrientation(pcurve);
  }
  // Carries two parameters of the edge curve over to the reference; they keep the order in which
  // they are passed.
  VyrCrvLimits GetLimits(const VyrEdgeCurve& edgeCurve, const VyrCrvParam& a, const VyrCrvParam& b) const {
    return {edgeCurve.ConvertParam(a, curve), edgeCurve.ConvertParam(b, curve)};
  }
};

// The second call asks for a further p-curve on the same surface. On a seam there are two and
// neither can be preferred, so the answer is null and the caller falls back to the edge curve
// itself.
VyrPCurve* GetOnlyPCurve(const VyrEdgeCurve& edgeCurve, const VyrSurface* surface) {
  VyrPCurve* pcurve = surface ? edgeCurve.GetPCurve(surface) : nullptr;
  return pcurve && !edgeCurve.GetPCurve(surface, pcurve) ? pcurve : nullptr;
}

// Null unless the two run together exactly once.
VyrEdgeCurve* FindOnlyConfusion(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                const VyrCrvLimits& pcurveLimits, VyrCurve* reference, const VyrCrvLimits& limits,
                                double tolerance) {
  const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(VyrCreateTryConfusionCrvCrv(
      pcurve->GetFactory(), configuration, pcurve, pcurveLimits, reference, limits, tolerance));
  if (!confusion) throw RibbonError();
  confusion->Run();
  // Two or more common stretches are refused like none, since one edge curve could not stand for
  // all of them.
  if (confusion->GetNumberOfConfusions() != 1) return nullptr;
  confusion->BeginningConfusion();
  return confusion->NextConfusion() ? confusion->GetEdgeCurve() : nullptr;
}

// Where an edge ends, on a curve that the old and the new edge curve share.
struct End {
  // The side is 1 for the start and -1 for the end of the edge, as the vertex calls expect it.
  VyrVertex* vertex = nullptr;
  short side = 1;
  VyrCrvParam onCurve;
};

// Must run while the edge is still on its old curve, because the parameters are converted from
// there. An end without a vertex or without a point on the edge is reported and left out, so the
// list holds zero to two entries.
std::vector<End> ReadEnds(VyrEdge& edge, const VyrEdgeCurve& edgeCurve, const VyrCurve* curve) {
  std::vector<End> ends;
  for (const short side : {short(1), short(-1)}) {
    VyrVertex* vertex = side == 1 ? edge.GetStartVertex() : edge.GetEndVertex();
    const VyrPointOnEdgeCurve* point = vertex ? vertex->GetPointOnEdge(&edge, side) : nullptr;
    if (!point) {
      VyrKronull();
      continue;
    }
    ends.push_back({vertex, side, edgeCurve.ConvertParam(point->GetParam(), curve)});
  }
  return ends;
}

// The vertices get macro points of their own: the old ones may serve other bodies.
void MoveEdge(VyrEdge& edge, VyrEdgeCurve* newEdgeCurve, short orientation, VyrCurve* curve,
              const std::vector<End>& ends) {
  VyrGeoFactory* factory = edge.GetFactory();
  // The edge goes first, then each vertex gets its point on the new curve.
  edge.SetCurve(newEdgeCurve, orientation);
  for (const End& end : ends) {
    VyrListPtrVyrPoint points;
    // Read anew for each end. When one vertex is both start and end, the second pass finds the
    // macro point made in the first, so the points of both ends are kept.
    if (const VyrPoint* old = end.vertex->GetPoint()) {
      for (int i = 1; i <= old->GetNbPoints(); ++i) points.Append(old->GetPoint(i));
    } else {
      VyrKronull();
    }
    VyrPointOnEdgeCurve* point = factory->CreatePointOnEdgeCurve(newEdgeCurve, curve, end.onCurve);
    points.Append(point);
    end.vertex->SetPoint(factory->CreateMacroPoint(points));
    end.vertex->SetPointOnEdge(&edge, point, end.side);
  }
}

}  // namespace

void AddPCurveToEdge(VyrGeoFactory* factory, VyrEdge* edge, VyrEdgeCurve* edgeCurve, VyrPCurve* pcurve, int orientation,
                     unsigned char force) {
  if (VyrIsMissing({factory, edge, pcurve})) return;
  if (orientation != 1 && orientation != -1) throw QuillonInternalError(QuillonFault::BadOrientation);
  if (!edgeCurve) {
    short own = 1;
    edgeCurve = edge->GetCurve(&own);
    // With the edge's own curve the p-curve has to run along that curve itself: an edge with sense
    // -1 is accepted with orientation -1 (product 1) and refused with orientation 1 (product -1).
    if (own * orientation != 1) throw QuillonInternalError(QuillonFault::BadOrientation);
  }
  // Only an edge curve over curves that run at one time takes a further one.
  if (!edgeCurve || !edgeCurve->IsATypeOf(VyrSimCurve::kTypeId)) throw QuillonInternalError(QuillonFault::NoGeometry);
  if (!force && edgeCurve->GetPCurve(pcurve->GetSurface())) return;
  // The cast rests on the type test above.
  static_cast<VyrSimCurve*>(edgeCurve)->AddCurve(pcurve, 0.0, 1);
}

void AddPCurveToEdge_2(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve, VyrEdge* edge, double tolerance,
                       VyrSurface* surface) {
  if (VyrIsMissing({pcurve, edge})) return;
  if (!pcurve->GetFactory()) throw RibbonError();
  short orientation = 1;
  VyrEdgeCurve* const edgeCurve = edge->GetCurve(&orientation);
  const Reference reference(edgeCurve, GetOnlyPCurve(*edgeCurve, surface));
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  // The p-curve enters with its whole range, the reference only with the stretch between the ends
  // of the edge.
  VyrEdgeCurve* merged = FindOnlyConfusion(configuration, pcurve, pcurve->GetLimits(), reference.curve,
                                           reference.GetLimits(*edgeCurve, start, end), tolerance);
  if (!merged) throw QuillonInternalError(QuillonFault::BadState);
  // A chain of three senses: edge on old curve, reference on merged curve, reference in old curve.
  // With -1, 1 and -1 the edge runs along the merged curve, since the product is 1.
  const short newOrientation = orientation * merged->GetOrientation(reference.curve) * reference.sense;
  // The ends are read as an argument, hence before MoveEdge puts the edge on the merged curve.
  MoveEdge(*edge, merged, newOrientation, reference.curve, ReadEnds(*edge, *edgeCurve, reference.curve));
}

VyrEdgeCurve* MergePCurveToEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                     VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve, VyrCrvLimits& edgeCurveLimits,
                                     double tolerance, VyrSurface* surface, short& orientation) {
  if (!pcurve || !edgeCurve || !pcurve->GetFactory()) throw RibbonError();
  // A null reference, from a surface without a p-curve or with two, makes the edge curve itself
  // the partner.
  return MergePCurveWithEdgeCurve(configuration, pcurve, pcurveLimits, edgeCurve, edgeCurveLimits, tolerance,
                                  GetOnlyPCurve(*edgeCurve, surface), orientation);
}

VyrEdgeCurve* MergePCurveWithEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                       VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve,
                                       VyrCrvLimits& edgeCurveLimits, double tolerance, VyrPCurve* pcurveReference,
                                       short& orientation) {
  if (!pcurve || !edgeCurve || !pcurve->GetFactory()) throw RibbonError();
  const Reference reference(edgeCurve, pcurveReference);
  const VyrCrvLimits limits = reference.GetLimits(*edgeCurve, edgeCurveLimits.GetLow(), edgeCurveLimits.GetHigh());
  VyrEdgeCurve* merged = FindOnlyConfusion(configuration, pcurve, pcurveLimits, reference.curve, limits, tolerance);
  if (!merged) {
    // The curve's own members may lie farther apart than the tolerance.
    edgeCurve->Update();
    // A second try is worthwhile only with a wider tolerance. With a tolerance of 0.001, a gap of
    // 0.002 gives another run at 0.0022, while a gap of 0.0009 gives 0.00099 and ends with null.
    const double own = 1.1 * edgeCurve->GetGap();
    if (own <= tolerance) return nullptr;
    merged = FindOnlyConfusion(configuration, pcurve, pcurveLimits, reference.curve, limits, own);
  }
  // Left untouched when nothing was merged, so callers must look at the result first.
  if (merged) orientation = merged->GetOrientation(reference.curve) * reference.sense;
  return merged;
}

void ReplaceEdgeCurve(VyrEdge* edge, VyrEdgeCurve* newEdgeCurve, short orientation, VyrCurve* curve) {
  if (!edge || !newEdgeCurve || !curve || (orientation != 1 && orientation != -1) || !curve->GetFactory()) {
    throw RibbonError();
  }
  short old = 1;
  const VyrEdgeCurve* edgeCurve = edge->GetCurve(&old);
  // The given orientation relates the old edge curve to the new one; times the edge's sense on the
  // old curve it gives the sense on the new.
  MoveEdge(*edge, newEdgeCurve, old * orientation, curve, ReadEnds(*edge, *edgeCurve, curve));
}

void RetrievePOECListFromMacroPoint(VyrMacroPoint* point, VyrListPtrVyrPointOnEdgeCurve& list) {
  if (!point) return;
  // Points count from 1. The list is not cleared, and points of other types are passed over.
  for (int i = 1; i <= point->GetNbPoints(); ++i) {
    VyrPoint* member = point->GetPoint(i);
    if (!member) continue;
    if (member->IsATypeOf(VyrMacroPoint::kTypeId)) {
      RetrievePOECListFromMacroPoint(static_cast<VyrMacroPoint*>(member), list);
    } else if (member->IsATypeOf(VyrPointOnEdgeCurve::kTypeId)) {
      list.Append(static_cast<VyrPointOnEdgeCurve*>(member));
    }
  }
}

unsigned char GetParamOfVxOnGivenEC(VyrVertex* vertex, VyrEdgeCurve* edgeCurve, VyrCrvParam& parameter) {
  VyrPoint* point = vertex && edgeCurve ? vertex->GetPoint() : nullptr;
  if (!point || !point->IsATypeOf(VyrMacroPoint::kTypeId)) return 0;
  VyrListPtrVyrPointOnEdgeCurve points;
  RetrievePOECListFromMacroPoint(static_cast<VyrMacroPoint*>(point), points);
  unsigned char isFound = 0;
  // There is no early exit: if several points lie on this edge curve, the last one gives the
  // parameter. Without a hit the parameter keeps its value.
  for (const VyrPointOnEdgeCurve* member : points) {
    if (member->GetEdgeCurve() != edgeCurve) continue;
    parameter = member->GetParam();
    isFound = 1;
  }
  return isFound;
}

void GetLimits(VyrEdge* edge, VyrCrvLimits& limits, VyrCurve* curve) {
  if (VyrIsMissing({edge})) return;
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  const VyrEdgeCurve* edgeCurve = edge->GetCurve();
  // Without a curve, or with the edge curve itself, the end parameters already fit and need no
  // conversion.
  if (curve && curve != edgeCurve) {
    start = edgeCurve->ConvertParam(start, curve);
    end = edgeCurve->ConvertParam(end, curve);
  }
  limits.SetExtremities(start, end);
}

void CheckEdgeIsValid(VyrEdge* edge, unsigned char& valid) {
  valid = 1;
  if (VyrIsMissing({edge})) return;
  VyrCrvParam start, end;
  edge->GetEndParams(start, end);
  const short orientation = edge->GetGeometryOrientation();
  // An edge with orientation -1 must fall: from 5 to 2 is valid, from 2 to 5 is not. Equal
  // parameters pass, and so does a missing edge.
  if ((orientation == 1 && start > end) || (orientation == -1 && start < end)) valid = 0;
}

short GetRelativeEdgeOrientation(VyrEdge* edge1, VyrEdge* edge2) {
  if (VyrIsMissing({edge1, edge2})) return 2;
  // Starts at 2, which is no valid sense, so that a sense that was not filled in is caught below.
  short o1 = 2, o2 = 2;
  const VyrEdgeCurve* curve1 = edge1->GetCurve(&o1);
  VyrEdgeCurve* curve2 = edge2->GetCurve(&o2);
  if (!curve1 || !curve2 || std::abs(o1) != 1 || std::abs(o2) != 1) return 2;

  short relative = 0;
  // If the second curve as a whole is not part of the first, a p-curve that both hold links them.
  // Its senses in the two curves are multiplied, and the last shared one decides.
  if (!curve1->IsContaining(curve2, &relative)) {
    relative = 0;
    VyrEdgeCurveIterator pcurves(curve2, nullptr, VyrPCurve::kTypeId);
    short inSecond = 1, inFirst = 1;
    while (const VyrCurve* pcurve = pcurves.Next(&inSecond)) {
      if (curve1->IsContaining(pcurve, &inFirst)) relative = inSecond * inFirst;
    }
  }
  // Edges with senses 1 and -1 on curves that run against each other (-1) go the same way: the
  // product is 1.
  return relative == 1 || relative == -1 ? o1 * o2 * relative : 2;
}
