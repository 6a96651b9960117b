#pragma once
#include "VyrForward.h"

class VyrMathDirection;
class VyrSurLimits;
class VyrMathOBB;

// Boxes around cells, in the parameter plane of a face and in space.

// Box of an edge's p-curves on a face between two of its vertices, its own ends by default. Both sides of a seam are in
// it; without any p-curve it stays as it was.
void Get2DBoundingBox(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, VyrSurLimits& box,
                      VyrVertex* vertex1, VyrVertex* vertex2);
// Box of all p-curves around a face, without any the surface's largest limits.
void GetMaxPCurvesBoxUV(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrSurLimits& box);
// 1 when the boxes, each grown by the margin, meet.
unsigned char CheckCellBoxesIntersection(VyrCell* cell1, VyrCell* cell2, double margin);
// The caller's.
VyrMathOBB* ComputeTopoAdvancedBox(VyrSoftwareConfiguration* configuration, VyrTopology* topology);
// 0 on success; 1 or -1 as the area as a whole looks along the direction or against it.
long EvalTopoAreaOrientation(VyrSoftwareConfiguration* configuration, VyrTopology* topology,
                             const VyrMathDirection& direction, short& orientation);
