#pragma once
#include "VyrForward.h"

// Where the wires of a body touch, how they are cut, and chains of edges. Lists of domains must hold wires: anything
// else throws.

// The edges of the wire that leave a vertex and arrive at it as the wire runs. Edges that contradict each other end the
// search.
void GetEdgeFromWire(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrWire* wire, VyrVertex* vertex,
                     VyrEdge*& leaving, VyrEdge*& arriving, VyrGeoFactory* factory);
// Finds a vertex of another wire at the place of this one. False when the vertex itself belongs to another wire.
unsigned char ShouldMergeVertexInWire(VyrSoftwareConfiguration* configuration, VyrBody* body,
                                      VyrListPtrVyrDomain& wires, VyrWire* wire, VyrVertex* vertex, double tolerance,
                                      VyrWire*& otherWire, VyrVertex*& otherVertex, VyrGeoFactory* factory);
// Appends the pieces of a wire cut at an inner vertex, as new wires of the body; the wire itself stays. 0 at its ends.
unsigned char SplitWireWithVertex(VyrBody* body, VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                  VyrWire* wire, VyrVertex* vertex, VyrListPtrVyrDomain& pieces);
// Every vertex once with its first wire; vertices that several wires hold are appended to `shared`.
void GetAllVerticesFromWires(VyrListPtrVyrDomain& wires, VyrListPtrVyrVertex& vertices, VyrListPtrVyrWire& owners,
                             VyrListPtrVyrVertex& shared);
// 1 when two edges run along the same curve the same way: ends and middles lie together.
int AreReflectLineEdgesConfused(VyrSoftwareConfiguration* configuration, VyrEdge* edge1, VyrEdge* edge2,
                                double tolerance);
// The vertex lies at the point too: merging there would fold its edge.
unsigned char IsWrongMerge(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrVertex* vertex,
                           VyrMathPoint& point, double tolerance);
// Orders edges into connected chains, numbered from 1.
void SortEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge& sorted, VyrRawCollint& groups);
// The next (1) or previous (-1) edge of the same chain.
VyrEdge* IsLinkedWithAnotherEdge(VyrEdge* edge, int side, VyrListPtrVyrEdge& sorted, VyrRawCollint& groups);
