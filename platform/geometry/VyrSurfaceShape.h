#pragma once
#include "VyrSurLimits.h"

// Questions about the regular parts of a surface.

// Largest parameter rectangle around a place in which the surface is regular: no apex or pole inside, no overlap with
// itself. On a closed surface its sides are the seam.
VyrSurLimits GetSurfaceValidMaxBox(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& at,
                                   VyrSurLimits& limits, void* unused = nullptr, bool unusedToo = false,
                                   VyrSoftwareConfiguration* configuration = nullptr);

// The sides of the rectangle that shrink to a point (poles, apexes, triangular patches), at most two. Side 1 low u, 2
// low v, 3 high u, 4 high v, 0 none. `params` lies on the side; `flags` is 1 when the surface has a normal there, given
// in `directions`.
bool VyrIsPointedSurface(VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrSurLimits& limits,
                         double resolution, VyrSurParam params[2], int flags[2], VyrMathDirection directions[2],
                         int& count, int sides[2]);
