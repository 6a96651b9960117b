#pragma once
#include <memory>
#include <vector>

#include "CleanCurveEdgeMap.h"

struct ParallelTask;

// What ties a cleaned wire to the edges that it was made from and to the faces under them. Images hold one cleaned
// edge, or null, for each edge of the wire.
std::vector<std::unique_ptr<CleanCurveEdgeMap>> MakeCleanCurveEdgeMaps(
    const ParallelTask& task, VyrBody* wire, VyrBody* cleaned, const VyrListPtrVyrEdge& images,
    const VyrListPtrVyrVertex& vertices, const VyrListPtrVyrVertex& vertexImages, double tolerance);

// The face under an edge of a laid down wire; along an edge of the shell that on the side of the parallel. False when
// there is none.
bool FindSupportFaces(const ParallelTask& task, VyrEdge* edge, VyrDomain* wire, VyrListPtrVyrCell& faces,
                      VyrRawCollint& orientations);
