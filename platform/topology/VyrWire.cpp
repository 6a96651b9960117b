#include "VyrWire.h"

VyrWire::VyrWire(VyrGeoFactory* factory) : VyrDomain(factory, 3) {}
