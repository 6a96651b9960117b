#pragma once
#include "VyrForward.h"

class VyrHybProject;

// Makers of projections. The caller owns the operator, sets its options, runs it and takes the result. Null when a
// needed argument is missing; bodies that are one and the same or do not fit together throw error 7550.

// Vertices onto wires or shells, wires onto shells: along the direction, or normal to the support when it is null.
VyrHybProject* VyrCreateTopProject(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody* support,
                                   VyrMathDirection* direction);
// The same, but pieces of a wire that fail are left out instead of ending the run.
VyrHybProject* VyrCreateTopProjectTrapError(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                            VyrBody* support, VyrMathDirection* direction);
// Lays the body down on the support, where it lies within the tolerance.
VyrHybProject* VyrCreateTopPoseSur(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrBody* support);
