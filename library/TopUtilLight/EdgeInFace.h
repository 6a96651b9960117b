#pragma once
#include "VyrForward.h"

class VyrCrvLimits;
class VyrCrvParam;

// Where an edge lies in a face, and how well two curves match.

// True when the edge runs inside a rectangular face on a plane, cylinder or torus, not along its border. The older form
// serves older levels and inputs without configuration.
unsigned char IsEdgeInsideFace(VyrSoftwareConfiguration* configuration, VyrTopologicalOperator& op, VyrEdge* edge,
                               VyrFace* face);
unsigned char IsEdgeInsideFacePreviousVersion(VyrSoftwareConfiguration* configuration, VyrTopologicalOperator& op,
                                              VyrEdge* edge, VyrFace* face);
// Whether both ends of the edge have the same u, or else the same v, on the face.
void CheckVtxIsopar(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrFace* face, unsigned char& uIso,
                    unsigned char& vIso);
// Cuts the other curve by the plane square to a curve; gives the number of cuts and the nearest one's distance.
unsigned char EdgeMatchingWithX(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                                VyrCrvParam& first, VyrCrvParam& second, double ratio, VyrCurve* other,
                                VyrCrvLimits& otherLimits, int& count, double& distance);
