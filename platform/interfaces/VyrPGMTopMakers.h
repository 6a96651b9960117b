#pragma once
#include "VyrForward.h"

// Makers of topological operators that a library on top of the platform offers. The caller deletes the operator; null
// when no library offers it.

// Gives a body of the edges whose curves turn back or stop, none when all are sound.
VyrTopOperator* VyrPGMCreateTopCurveChecker(VyrGeoFactory* factory, VyrTopData* topData,
                                            const VyrListPtrVyrTopology& topologies);
// Gives borders that run together one geometry: one result for each body, in their order. The extra body is only
// recorded.
VyrTopMultiResult* VyrPGMCreateTopBoundaryHomogenize(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* extraBody,
                                                     const VyrListPtrVyrBody& bodies, double tolerance);
