#pragma once
#include "VyrForward.h"

class VyrCrvLimits;
class VyrCrvParam;

// Distances between cells near a vertex or along edges.

// 1 when two places of a vertex, each seen through a support on a base cell, count as one. The gap lies between the
// places, the base gap between the base cells there. With a common geometry both places lie on it.
unsigned char ComputeGap(VyrSoftwareConfiguration* configuration, VyrVertex* vertex1, VyrCell* support1, VyrCell* base1,
                         VyrVertex* vertex2, VyrCell* support2, VyrCell* base2, double& gap, double& baseGap,
                         VyrGeometry* commonGeometry, unsigned char* parametricGapFound, double* parametricGap);
// -1 when the edges are farther apart than the maximum.
double GetMinimumDistanceEdgeEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge1,
                                  VyrEdge* edge2, double maximum);
// 1 when the first edge lies along the second one.
unsigned char InclusionEdgeEdgeDiagnosis(VyrGeoFactory* factory, VyrEdge* edge1, VyrEdge* edge2, double tolerance,
                                         VyrSoftwareConfiguration* configuration);
// 1 when all edges of the outer loop lie along one of them.
unsigned char IsFaceCanBeDegenerated(VyrFace* face, double tolerance, VyrBody* body,
                                     VyrSoftwareConfiguration* configuration);
// Nearest place of a curve to a point; 0 when there is none.
unsigned char VyrTopRibDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   const VyrMathPoint& point, VyrCurve* curve, VyrCrvParam& parameter,
                                   const VyrCrvLimits* limits, double* distance);
