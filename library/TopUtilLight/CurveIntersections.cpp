/*
 * Finds where a curve crosses a surface close to a given point, and where a line meets a plane
 * within the factory's length tolerance. Null arguments and errors thrown by the curve search
 * count as no crossing.
 */
#include "CurveIntersections.h"

#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsMissing.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrTolerance.h"

unsigned char FindSingleIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrCurve* curve, VyrSurface* surface, const VyrMathPoint& point,
                                           VyrCrvLimits& limits, const double& tolerance, VyrCrvParam& parameter) {
  if (VyrIsMissing({factory, configuration, curve, surface})) return 0;
  try {
    VyrIntersectionCrvSur crossings(factory, configuration, curve, surface);
    crossings.SetLimits(limits);
    crossings.Run();
    // Starting from the tolerance makes one comparison both filter and choose. With tolerance 0.1,
    // distances of 0.05, 0.02 and 0.1 leave the one at 0.02; the last is not below the limit.
    // Without a hit the parameter is not written.
    double nearest = tolerance;
    bool isFound = false;
    crossings.BeginningPoint();
    while (crossings.NextPoint()) {
      const double distance = curve->EvalPoint(crossings.GetCurveParam()).DistanceTo(point);
      if (distance >= nearest) continue;
      nearest = distance;
      parameter = crossings.GetCurveParam();
      isFound = true;
    }
    return isFound;
  } catch (const VyrError&) {
    return 0;
  }
}

int XPlaneLine(const VyrMathPlane& plane, const VyrMathLine& line, double& a, double& b, double& c,
               VyrGeoFactory* factory) {
  if (VyrIsMissing({factory})) return 0;
  return plane.Intersect(line, a, b, c, factory->GetTolerance().GetLengthTolerance());
}
