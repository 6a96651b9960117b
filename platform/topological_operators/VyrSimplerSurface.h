#pragma once
#include "VyrForward.h"

// A new plane or cylinder over all of a NURBS surface that has this shape within the resolution; null for any other.
// Its normal may look the other way.
VyrSurface* VyrMakeSimplerSurface(const VyrSurface* surface);
