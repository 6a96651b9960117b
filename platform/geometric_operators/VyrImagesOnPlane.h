#pragma once
#include <optional>

#include "VyrCurveImages.h"

class VyrPlane;

// The images of a curve on a plane, in closed form. Empty where only a search can tell: where limits or the bound may
// end an image, and where the curve runs nearly towards the plane or has corners.
std::optional<VyrCurveImages> VyrFindImagesOnPlane(VyrCurve* curve, const VyrCrvLimits& curveLimits,
                                                   const VyrPlane* plane, const VyrSurLimits& planeLimits,
                                                   const VyrMathDirection* direction, double bound, double resolution,
                                                   bool isLayDown);
