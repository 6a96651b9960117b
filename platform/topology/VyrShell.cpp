#include "VyrShell.h"

VyrShell::VyrShell(VyrGeoFactory* factory, int location) : VyrDomain(factory, location) {}
