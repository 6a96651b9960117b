#pragma once
#include "VyrForward.h"

// Whether a vertex of a cut lies on the free border of one of the body's shells.
bool VyrIsOnFreeBorderOf(VyrVertex* vertex, const VyrBody* body);

// Where a shell that cuts another one has a hole or a notch, the cut ends on both sides of it. This carries it over the
// gap, along the surface of the face beside it, and adds what it has made to the body of the cut; false when that is
// nothing. Ends without a partner on the same surface stay as they are.
bool VyrBridgeGaps(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* cut, VyrBody* shell, VyrBody* gapped);
