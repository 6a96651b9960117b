#pragma once
#include "VyrForward.h"

// The cells on which a cell lies, as operators have recorded them.

// The support that matters relative to a reference cell: one that bounds it rather than lies inside it. The count is
// that of the candidates; the support's own support is found on request.
VyrCell* AdvGetCellSupport(VyrTopologicalOperator* op, VyrCell* cell, VyrCell* reference, int* count,
                           VyrCell** supportOfSupport, VyrBody* body);
// Whether two vertices are one (1), one lies on the other (2, 3), or both lie on a common cell (4).
unsigned char AreVertexLinked(VyrVertex* vertex1, VyrVertex* vertex2, VyrBody* body,
                              VyrSoftwareConfiguration* configuration, VyrCell** link, int* how);
// The ends of all chains of supports, the cell itself when it has none. A cell reached twice stands twice.
void GetAllLastSupportCells(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrCell* cell,
                            VyrListPtrVyrCell* cells, VyrListPtrVyrVertex* vertices, VyrListPtrVyrEdge* edges,
                            VyrListPtrVyrFace* faces);
// 1 when the edge bounds exactly one face of the body; also counts the faces on which it lies.
unsigned char IsFreeBorderEdge(VyrBody* body, VyrSoftwareConfiguration* configuration, VyrEdge* edge, int& faceCount,
                               int& faceSupportCount);
