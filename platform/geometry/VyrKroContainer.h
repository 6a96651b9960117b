#pragma once
#include "VyrForward.h"

// New empty factory; lengths are millimetres. The category changes no tolerance; 0 gives null.
VyrGeoFactory* VyrCreateKroContainer(int scaleCategory = 3, double resolution = 0.001);
// Closes a factory with everything in it, once its last operator is gone. Objects still referenced become removed ones.
void VyrCloseKroContainer(VyrGeoFactory* factory);

// Status 0 for a living object, another value for a removed one, which stays readable.
void VyrKroValidObject(VyrGeometry* object, int& status, int unused1 = 0, int unused2 = 0);

// The factory's tolerances, of which callers read the sharpness angle. Null without factory.
const VyrTolerance* VyrGetKroInternalTol(VyrGeoFactory* factory);
