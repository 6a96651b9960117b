#pragma once
#include "VyrForward.h"

// Edges of sets of faces, wires made of edges, and outer boundaries.

// An edge met twice around the faces is internal, one met once is border.
void GetInternalAndBorderEdge(VyrBody* body, VyrListPtrVyrFace& faces, VyrListPtrVyrEdge& internal,
                              VyrListPtrVyrEdge& border);
// Edges between two faces; 0 unless the body is one shell.
unsigned char GetInternalEdgesOfShellBody(VyrBody* body, VyrListPtrVyrEdge& edges, VyrShell** shell);
// One wire of all edges, in the given body or a new one. With orientations it must run just so. Nothing is left when it
// cannot be made.
unsigned char CreateSingleWireFromEdges(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        const VyrListPtrVyrEdge& edges, VyrBody*& body, VyrWire*& wire,
                                        VyrRawCollint* orientations);
// A new body with the boundary wire that encloses the others, null when there is no closed boundary.
VyrBody* GetOuterBoundaryOfShell(VyrTopData& topData, VyrBody* body, VyrShell* shell, VyrWire*& wire);
VyrBody* GetOuterBoundaryOfConnexFaces(VyrTopData& topData, VyrBody* body, VyrListPtrVyrFace& faces, VyrWire*& wire);
