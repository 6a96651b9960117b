#pragma once
#include "VyrForward.h"

// A p-curve stops at the border of its surface. That grows here so far that the curve may go on straight from one
// parameter to another one beyond its end.
void VyrGrowSurfaceOf(const VyrPCurve& curve, double from, double to);
