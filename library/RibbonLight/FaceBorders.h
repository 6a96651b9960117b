#pragma once
#include <vector>

#include "VyrForward.h"

// How cells bound each other: borders, loops and neighbours of faces. Sides and orientations are 1 and -1, 2 when not
// known. An edge's running sense in a loop is its side in the face times the loop's location.

// Border cells of a cell that one of its domains holds, with their orientations.
void GetBorderCells(VyrCell* cell, VyrDomain* domain, VyrListPtrVyrCell& cells, std::vector<short>& orientations);
// The loop of the face that holds the edge, or else one of the edges of the given loop (the flag is then 0).
VyrDomain* GetDomainOfBorderCell(VyrBody* body, VyrLoop* loop, VyrEdge* edge, VyrFace* face,
                                 unsigned char* viaGivenEdge);
// Edges of a loop at a vertex: mode 1 those that leave it as the loop runs, -1 those that arrive, 2 both.
void GetBnddEdgesOnFaceAndLoop(VyrVertex* vertex, VyrFace* face, VyrLoop* loop, int mode, VyrListPtrVyrEdge* edges,
                               VyrRawCollint* orientations);
// The two free ends of a chain of edges of a face; 0 when it is closed or branches.
unsigned char GetBorderVertices(VyrListPtrVyrEdge& edges, VyrFace* face, VyrVertex*& first, VyrVertex*& last,
                                VyrEdge** firstEdge, VyrEdge** lastEdge);
// The edge's vertex at one side in the running sense of the face.
VyrVertex* GetBrdrVertexOnFace(VyrBody* body, VyrShell* shell, VyrEdge* edge, VyrFace* face, int side, VyrLoop** loop);
// Another edge of the face at the vertex.
VyrEdge* GetAdjacentEdge(VyrFace* face, VyrVertex* vertex, VyrEdge* edge);

// What a search for neighbours may be given beside the faces; all of it is optional.
struct VyrAdjacencyLists {
  VyrListPtrVyrFace* adjacent = nullptr;
  VyrListPtrVyrEdge* crossed = nullptr;  // runs parallel to `adjacent`
  VyrListPtrVyrEdge* kept = nullptr;
  bool blankUnkept = false;                // crossed edges that are not kept become null entries
  VyrListPtrVyrEdge* others = nullptr;     // free, sharp and non-manifold edges
  VyrListPtrVyrEdge* forbidden = nullptr;  // faces with one of these edges do not count
};
// Faces across the border edges of a face. With mode 2 only smooth edges are crossed, and the faces behind sharp ones
// go to `sharpFaces`.
void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face, VyrDomain* domain,
                         int mode, VyrListPtrVyrFace* sharpFaces, const VyrAdjacencyLists& lists);
// The same for several faces, without those that are known or stand in one of the excluded lists.
void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrListPtrVyrFace* faces,
                         const VyrRawColl<VyrListPtrVyrFace*>& excluded, int excludedCount, VyrListPtrVyrFace* known,
                         int mode, const VyrAdjacencyLists& lists);

int GetSkinFaces(VyrShell* shell, VyrListPtrVyrFace& faces);
// The face's orientation in the shell; 2, and a message, when it is not there once.
short GetSideFaceVsShell(VyrDomain* shell, VyrFace* face);
