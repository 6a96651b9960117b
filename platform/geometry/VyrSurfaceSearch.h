#pragma once

class VyrMathPoint;
class VyrSurface;
class VyrSurLimits;

// Nearest place of a surface to a point within limits, borders included: the nearest points of a grid, then Newton on
// the squared distance. False when nothing converges; never throws.
bool VyrSearchFoot(const VyrSurface& surface, const VyrSurLimits& limits, const VyrMathPoint& point, double& u,
                   double& v);
