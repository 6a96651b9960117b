#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector2D.h"

// Lengthens an intersection curve and its p-curves in place, by tracing on where its two surfaces meet. Their
// parameters keep their places. One that was merged with it takes its further p-curves along. Others, as where faces
// were joined, go on like that where the surfaces of their first two curves cross, but not in older models. False where
// none do, and when the intersection ends before the wanted limits; the curve may have grown on the way.
bool VyrExtendIntersection(VyrEdgeCurve* curve, const VyrCrvLimits& wanted,
                           const VyrSoftwareConfiguration* configuration);

// In the parameters of two surfaces, with the way on from there by unit length in space.
struct VyrPlaceOnBoth {
  VyrMathPoint2D at[2];
  VyrMathVector2D way[2];
};
// A new edge curve where two surfaces meet, from the first to the last of some places in order. Null when the surfaces
// do not meet all the way, or when that leads over the seam of a closed one. They may touch at the ends.
VyrEdgeCurve* VyrMakeIntersectionThrough(VyrSurface* first, VyrSurface* second, std::vector<VyrPlaceOnBoth> places);
