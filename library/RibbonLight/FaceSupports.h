#pragma once
#include <vector>

#include "VyrForward.h"

// The faces of a shell that carry a vertex or an edge of a wire lying on it.

// A face with the edge's curve on it, the cell's orientation on its edge curve, and the face's on its surface times its
// side in the shell.
struct VyrFaceSupport {
  VyrFace* face = nullptr;
  VyrPCurve* pcurve = nullptr;
  short cellOrientation = 0;
  short faceOrientation = 0;
};

// All faces that hold the edge's p-curve within their surface's limits; on a seam a face comes twice.
std::vector<VyrFaceSupport> FindAllFacesSupportInShell(VyrCell* cell, VyrShell* shell);
// The first such face but the excluded one, else one that carries the p-curve outside its limits.
VyrFaceSupport FindFaceSupportInShell(VyrCell* cell, VyrShell* shell, VyrFace* excludedFace);
// The faces that the cell is known to lie on, else up to two found in the shell.
std::vector<VyrFaceSupport> FindFacesSupport(VyrCell* cell, VyrBody* body, VyrShell* shell);

// Whether the ends of two edges on one edge curve are the same place.
bool AreSameVerticesOnEdge(VyrGeoFactory* factory, VyrVertex* vertex1, VyrEdge* edge1, VyrVertex* vertex2,
                           VyrEdge* edge2, VyrSoftwareConfiguration* configuration);
// The body's vertices that the journal reports as made of exactly two cells.
bool FindIntersectionVertices(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& vertices);
// Gives the coupling the ends of three curves; the six points are the caller's.
void SetLimitsInCouplingParallel(VyrGeoFactory* factory, VyrEdgeCurve* curve1, VyrEdgeCurve* curve2,
                                 VyrEdgeCurve* curve3, VyrCouplingParallel* coupling,
                                 VyrListPtrVyrPointOnEdgeCurve* points);
