#pragma once
#include "VyrForward.h"

// Where a shell that cuts another one has a hole or a notch, the cut ends on both sides of it. This carries it over the
// gap, along the surface of the face beside it, and adds what it has made to the body of the cut; false when that is
// nothing. Ends without a partner on the same surface stay as they are.
bool VyrBridgeGaps(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* cut, VyrBody* shell, VyrBody* gapped);
