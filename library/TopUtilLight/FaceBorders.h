#pragma once
#include "VyrForward.h"

// How cells bound each other: borders, loops and neighbours of faces. Sides and orientations are 1 and -1, 2 when not
// known. An edge's running sense in a loop is its side in the face times the loop's location.

// Border cells of a cell that one of its domains holds, with their orientations in an array from std::malloc, which the
// caller frees; null when there are none.
void GetBorderCells(VyrCell* cell, VyrDomain* domain, VyrListPtrVyrCell& cells, short*& orientations);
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

// Faces across the border edges of a face, with the edges crossed in parallel. With mode 2 only smooth edges are
// crossed, and the faces behind sharp ones go to `sharpFaces`. With `blankUnkept` a crossed edge that is not among the
// kept ones is a null entry. Free, sharp and non-manifold edges go to `others`; a face with a forbidden edge does not
// count. Every list but that of the faces may be null.
void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrFace* face,
                         VyrListPtrVyrFace* adjacent, VyrDomain* domain, int mode, VyrListPtrVyrFace* sharpFaces,
                         VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept, unsigned char blankUnkept,
                         VyrListPtrVyrEdge* others, VyrListPtrVyrEdge* forbidden);
// The same for several faces, without those that are known or stand in one of the first excluded lists of faces. With
// mode 2 the faces behind sharp edges become known.
void GetAllAdjacentFaces(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrListPtrVyrFace* faces,
                         VyrRawCollPV& excluded, int excludedCount, VyrListPtrVyrFace* known,
                         VyrListPtrVyrFace* adjacent, int mode, VyrListPtrVyrEdge* crossed, VyrListPtrVyrEdge* kept,
                         unsigned char blankUnkept, VyrListPtrVyrEdge* others, VyrListPtrVyrEdge* forbidden);

int GetSkinFaces(VyrShell* shell, VyrListPtrVyrFace& faces);
// The face's orientation in the shell; 2, and a message, when it is not there once.
short GetSideFaceVsShell(VyrDomain* shell, VyrFace* face);
