#pragma once
#include "VyrForward.h"

// The plane, cylinder, cone, sphere or torus on which all the faces lie: the surface of the first face when it is one,
// else a new one. Null when there is none, and for cells other than faces.
VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData* data, const VyrListPtrVyrCell& cells, unsigned int);
