/*
 * Builds a lump as a domain whose location is fixed at 3.
 */
#include "VyrLump.h"

VyrLump::VyrLump(VyrGeoFactory* factory) : VyrDomain(factory, 3) {}
