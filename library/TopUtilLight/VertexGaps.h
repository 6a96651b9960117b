#pragma once
#include "VyrForward.h"

// Spread of the places that a vertex has on its supports, and their distance from a reference point.
void ComputeGapOnVertex(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrMathPoint& reference,
                        VyrBody* body, double& gap, VyrShell* shell);
// Lets edges that nothing cuts any more keep only the curves that they need. Free borders are left alone when their
// curve is no merged one (`freeBordersOfKind`), or when they are excluded.
void SimplifyFatEdge(VyrSoftwareConfiguration* configuration, VyrShell* shell, VyrBody* body,
                     unsigned char freeBordersOfKind, VyrListPtrVyrEdge* excluded, unsigned char releaseCutting);
// Whether two shells intersect; nothing of the intersection is left.
unsigned char XShellsAndClean(VyrShell* shell1, VyrShell* shell2, VyrBody* body1, VyrBody* body2,
                              VyrTopologicalOperator& op, unsigned char recompute);
// Moves the merged vertex's point on the cell's geometry to the kept one.
void TransfertPoecAndPosBeforeMergingVertices(VyrVertex* kept, VyrVertex* merged, VyrCell* cell);
