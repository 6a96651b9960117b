#pragma once
#include "VyrForward.h"

// Undoes sharing in a body's topology, in place. The replaced cell leaves the factory once nothing uses it.

// One edge for each face of a shared edge, each on that face's own p-curve. The optional lists receive loops, faces and
// new edges.
void UnMergeEdge(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrEdge* edge, VyrListPtrVyrDomain* loops,
                 VyrListPtrVyrCell* faces, VyrListPtrVyrCell* newEdges);
// Two vertices where exactly two faces touch; anything else throws.
void UnMergeVertex(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrVertex* vertex);
// One vertex for each fan of faces; a single fan keeps the vertex.
void UnMergeVertex2(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrVertex* vertex,
                    VyrListPtrVyrCell* newVertices);
// Gives a shell copies of the cells that it shares with another one. It is then another shell of the body.
void SeparateShells(VyrBody* body, VyrShell* shell, VyrKroJournalList* journal, VyrSoftwareConfiguration* configuration,
                    VyrShell*& separated);
