#pragma once
#include "VyrForward.h"

class VyrCrvLimits;
class VyrCrvParam;
class VyrMathLine;
class VyrMathPlane;

// 1 and the curve's parameter when it crosses the surface nearer to the point than the tolerance.
unsigned char FindSingleIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrCurve* curve, VyrSurface* surface, const VyrMathPoint& point,
                                           VyrCrvLimits& limits, const double& tolerance, VyrCrvParam& parameter);
// Number of common points: the line's parameter and the plane's coordinates of one.
int XPlaneLine(const VyrMathPlane& plane, const VyrMathLine& line, double& a, double& b, double& c,
               VyrGeoFactory* factory);
