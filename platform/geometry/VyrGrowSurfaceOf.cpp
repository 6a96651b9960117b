/*
 * Extends the surface of a p-curve to take in the point reached by following its tangent from one
 * parameter to another.
 */
#include "VyrGrowSurfaceOf.h"

#include "VyrPCurve.h"
#include "VyrSurface.h"

void VyrGrowSurfaceOf(const VyrPCurve& curve, double from, double to) {
  VyrPCrvEvalLocal local;
  curve.EvalUVAt(from, 1, local);
  const VyrMathPoint2D beyond = local.uv + local.d1 * (to - from);
  VyrSurface& surface = *curve.GetSurface();
  VyrSurLimits limits = surface.GetLimits();
  limits.AddInside(VyrSurParam(beyond.GetX(), beyond.GetY(), &surface));
  surface.Extend(limits);
}
