#pragma once
#include "VyrForward.h"

class VyrHybIntersect;

// Maker of what two bodies have in common: shells, volumes or wires. The caller owns the operator, sets its options,
// runs it and takes the result. Null when an argument is missing; bodies that are one and the same or do not fit
// together throw error 7550.
VyrHybIntersect* VyrCreateTopIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2);
