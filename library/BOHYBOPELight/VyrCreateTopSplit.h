#pragma once
#include "VyrForward.h"

class VyrHybSplit;

// Makers of splits. The caller owns the operator, sets its options, runs it and takes the result. Null when a needed
// argument is missing; bodies that are one and the same or do not fit together throw error 7550.
// The last body, which may be null, is the cutting wire or points, laid on the body to cut, for a side on both; else
// the run makes them. Sides are -1 and 1; for shells -2 and 2 mean the same sides without what lies on the other body.
// Of a shell -1 keeps what the other's normals point to. The form without a side keeps cells that are chosen.

VyrHybSplit* VyrCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                               VyrBody* splittingBody, VyrBody* cuttingBody);
VyrHybSplit* VyrCreateTopSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short side,
                               VyrBody* splittingBody, VyrBody* cuttingBody);
// Both wires lie on the support.
VyrHybSplit* VyrCreateTopSplitOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire, short side,
                                        VyrBody* cuttingWire, VyrBody* support);
