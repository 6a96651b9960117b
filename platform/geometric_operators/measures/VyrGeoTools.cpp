/*
 * Decides whether two places on a curve are the same within a tolerance. The points must be close
 * and so must the length of curve between them, because a curve can return to a point after a long
 * way.
 */
#include "VyrGeoTools.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VyrCurve.h"
#include "VyrIsMissing.h"
#include "VyrMassProperties1D.h"
#include "VyrPointOnEdgeCurve.h"

bool VyrGeoTools::VyrGetConfusion(VyrGeoFactory*, VyrSoftwareConfiguration* configuration, const VyrCrvParam& a,
                                  const VyrCrvParam& b, VyrCurve* curve, double tolerance, int closed) {
  if (VyrIsMissing({curve})) return false;
  // Past the ends of a closed curve lengths say nothing.
  if (curve->EvalPoint(a).DistanceTo(curve->EvalPoint(b)) > tolerance) return false;
  const std::unique_ptr<VyrMassProperties1D> lengths(VyrDynCreateMassProperties1D(curve, configuration));
  const double between = std::abs(lengths->GetLengthFromParams(a, b));
  if (between <= tolerance) return true;
  // Across the seam of a closed curve the short way is the rest of the length: with 10 in all and
  // 9.998 between the places, 0.002 is left.
  return closed && curve->IsClosed() && std::abs(lengths->GetLength()) - between <= tolerance;
}

bool VyrGeoTools::VyrGetConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                  VyrPointOnEdgeCurve* a, VyrPointOnEdgeCurve* b, VyrCurve* curve, double tolerance) {
  if (VyrIsMissing({a, b, curve})) return false;
  VyrCrvParam onA, onB;
  if (!a->GetCrvParamOn(curve, onA) || !b->GetCrvParamOn(curve, onB)) return false;
  return VyrGetConfusion(factory, configuration, onA, onB, curve, tolerance, 1);
}
