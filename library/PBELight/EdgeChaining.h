#pragma once
#include "VyrForward.h"

// Chains of edges, and places on edge curves, as the older joins need them.

// The cell beyond one that bounds it; null when there is none or more than one.
VyrCell* GetSafeNeighborCell(VyrCell* cell, VyrCell* bounding, VyrBody* body);
// The edges that hang together with one, not beyond a vertex of three edges. Of two that overlap only the first stays.
// The caller deletes the table.
VyrCellHashTable* CollectLinkedEdges(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                     VyrEdge* start);
// Puts the edges of a simple chain in order; throws for any other table. The orientation is that of the first edge
// along the chain.
int SortLinkedEdgesTable(VyrBody* body, const VyrCellHashTable* edges, VyrListPtrVyrEdge& chain, short& orientation);
bool AreEdgesOverlapping(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCell* first,
                         VyrCell* second);
// False for points on different curves.
bool ArePointsConfusedOnCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, double tolerance,
                              const VyrPointOnEdgeCurve* a, const VyrPointOnEdgeCurve* b);
// One point of the edge curve that knows the places of both.
VyrPointOnEdgeCurve* MergePointsOnEdgeCurve(VyrGeoFactory* factory, VyrEdgeCurve* curve, const VyrPointOnEdgeCurve* a,
                                            const VyrPointOnEdgeCurve* b);
