#pragma once
#include "VyrForward.h"

// First derivative along the curve's own sense; false when it vanishes. Tolerant: the next derivative that does not
// vanish then gives the direction.
bool TangentToCurve(VyrCurve* curve, const VyrCrvParam& at, VyrMathVector& tangent, bool tolerant = false);

// Largest parameter rectangle around a place in which the surface is regular: no apex or pole inside, no overlap with
// itself. On a closed surface its sides are the seam. Returned and written to `limits`.
VyrSurLimits GetSurfaceValidMaxBox(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& at,
                                   VyrSurLimits& limits, void* unused1 = nullptr, bool unused2 = false,
                                   VyrSoftwareConfiguration* configuration = nullptr);

// The sides of a parameter rectangle that shrink to a point: poles, apexes, triangular patches; at most two. Side 1 low
// u, 2 low v, 3 high u, 4 high v, 0 none. A flag is 1 when the surface has a normal there, given in the direction.
bool VyrIsPointedSurface(VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrSurLimits& limits,
                         double resolution, VyrSurParam params[2], int flags[2], VyrMathDirection directions[2],
                         int& count, int sides[2]);
