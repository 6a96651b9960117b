// Small objects that show the bounds and the sense of others.
#include <cmath>

#include "VyrCone.h"
#include "VyrCurveTools.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPLine.h"
#include "VyrPointOnCurve.h"
#include "VyrSurface.h"

void VyrGeoFactory::CreateBoundingOnCurve(VyrCurve* curve, const VyrCrvLimits& limits, VyrListPtrVyrGeometry& made) {
  for (const VyrCrvParam& end : {limits.GetLow(), limits.GetHigh()}) {
    // A maker that answers null adds nothing, so the list may grow by fewer than two points.
    if (VyrPointOnCurve* point = CreatePointOnCurve(curve, end)) made.Append(point);
  }
}

void VyrGeoFactory::CreateBoundingOnSurf(VyrSurface* surface, const VyrSurLimits& limits, VyrListPtrVyrGeometry& made) {
  // The first corner comes again at the end, so side 3 runs from (0, 1) back to (0, 0) and closes
  // the outline.
  const double corners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  for (int side = 0; side < 4; ++side) {
    const VyrSurParam from = limits.GetParam(corners[side][0], corners[side][1]),
                      to = limits.GetParam(corners[side + 1][0], corners[side + 1][1]);
    if (VyrPLine* line = CreatePLine(surface, from, to)) made.Append(line);
  }
}

// The tip lies ahead of the place on the curve, where the cone has its base.
VyrGeometry* VyrGeoFactory::CreateBoundingCone(VyrCurve* curve, const VyrCrvParam& at, double size, int sense) {
  constexpr double kSlimness = 0.25;
  VyrMathVector tangent;
  if (!curve || !(size > 0) || !std::isfinite(size) || !TangentToCurve(curve, at, tangent, true)) return nullptr;
  // The axis runs from tip to base, against the way shown. Size 8 gives a base radius of 2 at
  // height 0 and, along the slant, a low end of about -8.25, which is just the apex.
  const VyrMathAxis axis = VyrMathAxis::FromNormal(curve->EvalPoint(at), sense < 0 ? tangent : -tangent);
  return CreateCone(axis, size * kSlimness, std::atan(kSlimness), 0, Vyr2PI, -size * std::hypot(1, kSlimness), 0);
}
