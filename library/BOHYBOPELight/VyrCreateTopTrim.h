#pragma once
#include "VyrForward.h"

class VyrExtHybTrim;
class VyrHybTrim;

// Makers of trims. The caller owns the operator, sets its options, runs it and takes the result. Null when a needed
// argument is missing; bodies that are one and the same or do not fit together throw error 7550. Cutting wire and sides
// are as in VyrCreateTopSplit.h.

VyrHybTrim* VyrCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                             VyrBody* cuttingBody);
VyrHybTrim* VyrCreateTopTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1, VyrBody* body2,
                             short side2, VyrBody* cuttingBody);
// Both wires lie on the support. A closed wire that the other one cuts only once stays whole, whatever its side:
// VyrCreateTopSplitOnSupport parts it when SetExtrapolMode is on.
VyrHybTrim* VyrCreateTopTrimOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, short side1,
                                      VyrBody* wire2, short side2, VyrBody* support);
// The front of a trim whose extension exists already; it owns the extension from then on.
VyrHybTrim* VyrNewHybTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybTrim* extension);
