/*
 * Finds the parameters of an edge's two end vertices on its p-curve, then evaluates the edge by a
 * ratio between them, in the surface's parameters or in space.
 */
#include "VyrEdgeOnSurface.h"

#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"

VyrEdgeOnSurface::VyrEdgeOnSurface(VyrEdge* edgeThere, VyrPCurve* curveThere) : edge(edgeThere), pcurve(curveThere) {
  VyrPointOnEdgeCurve *first = nullptr, *last = nullptr;
  edge->GetEndPoints(first, last);
  VyrCrvParam at, other;
  // The null tests come first, since the calls after them use these pointers; both parameters must
  // be found, or the constructor throws.
  if (!pcurve || !first || !last || !first->GetCrvParamOn(pcurve, at) || !last->GetCrvParamOn(pcurve, other)) {
    throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  }
  start = at.GetParam();
  end = other.GetParam();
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
