/*
 * Joins a boundary extension to the shared operator front, adding nothing.
 */
#include "VyrHybBoundary.h"

#include "VyrExtHybBoundary.h"

VyrHybBoundary::VyrHybBoundary(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybBoundary* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}
