#pragma once
#include "VyrForward.h"
#include "VyrHybPropagateMode.h"

class VyrHybBoundary;

// Maker of the border of the one domain of the body, or of the given one. The caller owns the operator, sets its
// options, runs it and takes the result. A missing body and a domain that is no shell or wire are errors.
VyrHybBoundary* VyrCreateTopBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrDomain* domain,
                                     VyrCell* cell, VyrHybPropagateMode mode);
