#pragma once
#include "VyrForward.h"

class VyrIKroTopCompatible;

// A mutual imprint of the bodies behind its public interface, which the caller releases. Null when it cannot be made.
VyrIKroTopCompatible* KroCreateTopCompatibleItf(VyrGeoFactory* factory, VyrTopData* data, VyrListPtrVyrBody* bodies);
