/*
 * Carries an edge's ends over to a p-curve so that places on the edge can be evaluated there by
 * ratio. The constructor converts both end parameters once, and the evaluations rely on them. Two
 * free functions merge a p-curve into an edge's curve and step across a surface.
 */
#include "VyrEdgeOnSurface.h"

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrSolveInPlane.h"
#include "VyrSurface.h"

VyrEdgeOnSurface::VyrEdgeOnSurface(VyrEdge* edgeThere, VyrPCurve* curveThere) : edge(edgeThere), pcurve(curveThere) {
  VyrCrvParam ends[2];
  const VyrEdgeCurve* const curve = edge->GetCurve();
  if (curve && pcurve) edge->GetEndParams(ends[0], ends[1]);
  // Without a curve or p-curve both parameters stay unset, so this throws before the curve is
  // used.
  for (VyrCrvParam& at : ends) {
    if (!at.IsUnset()) at = curve->ConvertParam(at, pcurve);
    if (at.IsUnset()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  }
  start = ends[0].GetParam();
  end = ends[1].GetParam();
}

VyrMathPoint2D VyrEdgeOnSurface::EvalUV(double ratio) const {
  VyrPCrvEvalLocal local;
  pcurve->EvalUVAt(GetParam(ratio), 0, local);
  return local.uv;
}

VyrMathPoint VyrEdgeOnSurface::EvalPoint(double ratio) const {
  VyrCrvEvalLocal local;
  pcurve->EvalAt(GetParam(ratio), 0, local);
  return local.point;
}

bool VyrTiePCurve(VyrEdge* edge, VyrPCurve* pcurve, const VyrCrvLimits& limits) {
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  // Beside a gap an edge may end past the seam up to which a curve is defined.
  VyrCrvLimits own = edge->GetLimits(), defined = limits;
  own.SetToIntersection(curve->GetMaxLimits());
  defined.SetToIntersection(pcurve->GetMaxLimits());
  VyrMergedCurve* const merged = edge->GetFactory()->CreateMergedCurve(curve, own, pcurve, defined);
  // The old orientation goes along with the new curve; if merging fails, the edge stays unchanged.
  if (merged) edge->SetCurve(merged, orientation);
  return merged != nullptr;
}

VyrSurParam VyrStepOnSurface(const VyrSurface* surface, const VyrSurParam& from, const VyrMathVector& way) {
  VyrMathVector du, dv;
  surface->EvalFirstDerivatives(from, du, dv);
  double u = 0, v = 0;
  // To first order only: du = (2,0,0), dv = (0,3,0) and way = (4,3,0) give u = 2, v = 1. A failed
  // solve returns the start.
  if (!VyrSolveInPlane(du, dv, way, u, v)) return from;
  return {from.GetU() + u, from.GetV() + v, surface};
}
