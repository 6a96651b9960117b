/*
 * Builds a loop as a domain with the location its caller gives.
 */
#include "VyrLoop.h"

VyrLoop::VyrLoop(VyrGeoFactory* factory, int location) : VyrDomain(factory, location) {}
