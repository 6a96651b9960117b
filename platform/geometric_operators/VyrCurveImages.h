#pragma once
#include "VyrCurveProjector.h"
#include "VyrForward.h"

// The images of a limited curve on a limited surface, ready for p-curves: those on a seam stand once for each side, and
// those that lie beyond a side of the limits by no more than the resolution are moved onto it.
struct VyrCurveImages {
  std::vector<VyrCurveProjector::Image> images;
  std::vector<VyrCurveProjector::Point> points;
};

// The part of a straight way that lies in a range, with some room around it, as ratios of the way; the end is less than
// the start where there is none.
std::pair<double, double> VyrFindPartInside(const double (&start)[2], const double (&end)[2], const VyrGeoRange& range,
                                            double room);

// Without a direction square to the surface. No image is farther from the curve than the bound. In a
// lay-down a curve that only passes the surface has a point there.
VyrCurveImages VyrFindCurveImages(VyrCurve* curve, const VyrCrvLimits& curveLimits, VyrSurface* surface,
                                  const VyrSurLimits& surfaceLimits, const VyrMathDirection* direction, double bound,
                                  double resolution, bool isLayDown);
