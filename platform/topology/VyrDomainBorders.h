#pragma once
#include "VyrForward.h"

// Questions about free borders and small edges.

// Appends the border of one domain or of all: edges (1) with fewer than two face uses, vertices (0) with fewer than two
// edge uses. A closed shell gives nothing, a border edge closed on one vertex belongs to it. All edges of a wire come.
void VyrTopDomainBoundingCells(const VyrBody* body, VyrListPtrVyrCell& cells, int dimension,
                               const VyrDomain* domain = nullptr);
// Shorter than the resolution; the length itself on request.
bool IsEdgeDegenerate(VyrSoftwareConfiguration* configuration, const VyrEdge* edge, double resolution,
                      double* length = nullptr);
// The caller deletes the table.
VyrSpatialHashTable<VyrVertex>* CreateAndFillSpatialTableFromVertexList(const VyrListPtrVyrVertex& vertices,
                                                                        double tolerance);
// Four flags for the dimensions that domains may have: (0, 1, 0, 0) takes only bodies whose domains have dimension 2.
bool BodyCheckDomainDimension(const VyrBody* body, int volumes, int faces, int edges, int vertices);
