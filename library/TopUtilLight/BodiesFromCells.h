#pragma once
#include "VyrForward.h"

// Wraps given cells into a body, to hand a single face, shell, vertex or edge to another operator. A given body is
// completed; without one a new body is made in the factory, which is then the caller's to remove. Null when the main
// cell is missing.

VyrBody* CreateBodyMonoShell(VyrShell* shell, VyrGeoFactory* factory, VyrBody* body);
VyrBody* CreateBodyMonoShellMonoFace(VyrFace* face, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate);
// With `duplicate` the body holds a copy of the face; a copy that fails leaves nothing behind.
VyrBody* CreateBodyMonoShellMonoFace(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrFace* face,
                                     VyrBody* body, unsigned char duplicate);
// One shell of the faces whose orientation is 1 or -1; the others are passed over.
VyrBody* CreateBodyMonoShellMultiFace(VyrListPtrVyrFace& faces, VyrRawCollint& orientations, VyrGeoFactory* factory,
                                      VyrBody* body);
VyrBody* CreateBodyMonoVertex(VyrVertex* vertex, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate);
VyrBody* CreateBodyMonoWireMonoEdge(VyrEdge* edge, VyrGeoFactory* factory, VyrBody* body, unsigned char duplicate);
// One wire for each edge.
VyrBody* CreateBodyFromEdges(VyrGeoFactory* factory, VyrListPtrVyrEdge& edges);
// A new wire of the edge, in the body.
VyrWire* AddWire(VyrBody& body, VyrEdge* edge);

// An edge between two vertices; with a face it also gets its p-curve there. Throws when the edge curve has none.
VyrEdge* CreateEdge(VyrBody* body, VyrEdgeCurve* edgeCurve, short orientation, VyrPointOnEdgeCurve* startPoint,
                    VyrVertex* startVertex, VyrPointOnEdgeCurve* endPoint, VyrVertex* endVertex, VyrFace* face);
// Puts an edge before the one at the position, in the sense in which they connect.
void InsertEdgeInLoop(VyrLoop* loop, VyrEdge* edge, int position, VyrSoftwareConfiguration* configuration);
