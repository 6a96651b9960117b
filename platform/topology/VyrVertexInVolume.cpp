/*
 * Builds the domain with 3, the space dimension that it also reports.
 */
#include "VyrVertexInVolume.h"

VyrVertexInVolume::VyrVertexInVolume(VyrGeoFactory* factory) : VyrDomain(factory, 3) {}
