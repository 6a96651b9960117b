#pragma once
#include "VyrForward.h"
#include "VyrTopSharpness.h"

class VyrCrvParam;

// Convexity of faces: 1 convex, -1 concave, 0 flat or not known.

// Corner of a face between two edges of a loop. With `orderEdges` they may come either way round. `degenerate` is set
// for an edge no longer than the vertex's gap and for edges that fold back on each other.
short ComputeVertexConvexityInFace(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrEdge* edge1,
                                   VyrEdge* edge2, VyrLoop* loop, VyrFace* face, bool& degenerate, bool orderEdges);
short ComputeVertexConvexityInFaceHigh(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrVertex* vertex,
                                       VyrFace* face, bool& degenerate);
// Bend of a face across one of its edges, at a parameter or, when it is the same all along, over the whole edge.
void EvalConvexityOnFace(VyrSoftwareConfiguration* configuration, const VyrCrvParam& parameter, VyrEdge* edge,
                         VyrFace* face, short& convexity, VyrShell* shell);
void EvalGlobalConvexityOnFace(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, short& convexity,
                               VyrShell* shell);
// Edges between two groups of faces; the answer keeps what is the same on all of them. Each edge's own VyrTopSharpness
// is appended to the second list, whose caller deletes them. Both lists may be null.
VyrTopSharpness GetCommonEdgesAndSharpnesses(VyrSoftwareConfiguration* configuration, VyrBody* body, VyrShell* shell,
                                             VyrListPtrVyrFace& faces1, VyrListPtrVyrFace& faces2,
                                             VyrListPtrVyrEdge* commonEdges, VyrRawCollPV* sharpnesses);
