#pragma once
#include "VyrForward.h"

// Whether two faces that cross reach no deeper through each other than `depth`: from each edge of `crossings` on, one
// of them ends or comes back before. They must not lie on one surface.
bool VyrCrossWithin(const VyrFace& a, const VyrFace& b, const VyrBody& crossings, double depth);
