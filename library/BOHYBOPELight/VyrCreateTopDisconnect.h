#pragma once
#include "VyrForward.h"

class VyrHybDisconnect;

// Maker of disconnections. The caller owns the operator, sets its options, runs it and takes the result. Null when a
// needed argument is missing; bodies that are one and the same or do not fit together throw error 7550. The last body,
// which may be null, is the cutting wire or points already laid on the body to cut; else the run makes them.
VyrHybDisconnect* VyrCreateTopDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                         VyrBody* disconnectingBody, VyrBody* cuttingBody);
