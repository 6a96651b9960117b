#pragma once
#include "VyrForward.h"

// The faces of a shell that carry a vertex or an edge of a wire lying on it. With each face comes the edge's curve on
// it, the cell's orientation on its edge curve, and the face's on its surface times its side in the shell. Arrays come
// from std::malloc, with one entry for each face, and the caller frees them; they are null when there is nothing to
// say.

// All faces that hold the edge's p-curve within their part of the surface; on a seam a face comes twice.
void FindAllFacesSupportInShell(VyrCell* cell, VyrShell* shell, VyrListPtrVyrFace& faces,
                                VyrListPtrVyrGeometry& pcurves, short*& cellOrientations, short*& faceOrientations);
// The first such face but the excluded one, else one that has the p-curve outside its part. The orientations may
// be null, and so may the excluded face.
VyrFace* FindFaceSupportInShell(VyrCell* cell, VyrShell* shell, VyrPCurve*& pcurve, short* cellOrientation,
                                short* faceOrientation, VyrFace* excludedFace);
// The faces that the cell is known to lie on, else up to two found in the shell.
void FindFacesSupport(VyrCell* cell, VyrBody* body, VyrShell* shell, VyrListPtrVyrCell& faces, VyrGeometry**& pcurves,
                      short*& cellOrientations, short*& faceOrientations);

// Whether the ends of two edges on one edge curve are the same place.
bool AreSameVerticesOnEdge(VyrGeoFactory* factory, VyrVertex* vertex1, VyrEdge* edge1, VyrVertex* vertex2,
                           VyrEdge* edge2, VyrSoftwareConfiguration* configuration);
// The body's vertices that the journal reports as made of exactly two cells.
bool FindIntersectionVertices(VyrBody* body, VyrKroJournalList* journal, VyrListPtrVyrCell& vertices);
// Gives the coupling the ends of three curves; the six points are the caller's.
void SetLimitsInCouplingParallel(VyrGeoFactory* factory, VyrEdgeCurve* curve1, VyrEdgeCurve* curve2,
                                 VyrEdgeCurve* curve3, VyrCouplingParallel* coupling,
                                 VyrListPtrVyrPointOnEdgeCurve* points);
