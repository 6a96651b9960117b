#pragma once
#include "VyrForward.h"

// Questions about the topology around a vertex, an edge or a face. What cannot be in sound topology throws
// "TopOpIntBadTopology"; a missing object is reported and gives a neutral answer.

// Spread of the places that a vertex has on its supports; the centre receives their mean as x, y, z.
void ComputeGapOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body, double& gap,
                        VyrShell* shell, VyrRawColldouble* centre);
// The vertex's places on the pairs of edge and face around it in the shell.
void ComputeMathPointsOnVertexAndShell(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrShell* shell,
                                       VyrBody* body, VyrRawColl<VyrMathPoint>& points);
// Null, and a report, when anything is missing. The caller deletes it.
VyrVertexIterator* CreateRadialIterator(VyrVertex* vertex, VyrBody* body, VyrTopData* topData);
void GetPOECsInMacroPointOfVertex(VyrVertex* vertex, VyrListPtrVyrPointOnEdgeCurve& points);
// Replaces the list, or appends the sharp edges alone.
void GetBorderEdgesOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrBody* body,
                            VyrListPtrVyrEdge& edges, unsigned char sharpOnly);

VyrVertex* GetOtherVertex(VyrEdge* edge, VyrVertex* vertex);
// A common vertex: side -1 asks for the start of the first edge, 1 for its end, 0 for either.
VyrVertex* GetSharedVertex(VyrEdge* edge1, VyrEdge* edge2, int side, VyrVertex** otherShared);
// The edge that follows across the vertex in the face's loop.
VyrEdge* GetAdjEdge(VyrEdge* edge, VyrVertex* vertex, VyrFace* face, unsigned char throwIfAbsent);
// The face on the other side of the edge, null on a free border.
VyrFace* GetAdjFace(VyrEdge* edge, VyrFace* face, VyrBody* body, VyrShell* shell);
// The faces across the given edges of a set of faces, and the edges that nothing lies behind.
void GetAdjFaces(VyrBody* body, VyrListPtrVyrFace& faces, VyrListPtrVyrEdge& edges, VyrListPtrVyrFace& adjacentFaces,
                 VyrListPtrVyrEdge& freeEdges);

// All border edges of a face in one list, with the number of each edge's loop.
void GetPseudoLoop(VyrFace* face, VyrListPtrVyrEdge& edges, VyrRawCollint* loopNumbers, int* loopCount,
                   VyrRawCollint* orientations);
// The next (1) or previous edge in its own loop, round and round.
VyrEdge* GetNextInPseudoLoop(VyrEdge* edge, VyrListPtrVyrEdge* edges, VyrRawCollint* loopNumbers, int loopCount,
                             short direction);
