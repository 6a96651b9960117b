#pragma once
#include "VyrForward.h"

class VyrCrvLimits;
class VyrCrvParam;

// The curves behind an edge and the points of its vertices on them.

// Adds a p-curve that runs as the edge does (times the orientation) to the edge curve, without any test of the
// geometry. Unless forced, an edge curve that lies on the surface already stays as it is.
void AddPCurveToEdge(VyrGeoFactory* factory, VyrEdge* edge, VyrEdgeCurve* edgeCurve, VyrPCurve* pcurve, int orientation,
                     unsigned char force);
// Merges a p-curve that lies along the edge into its curve; edge and vertices go over to the merged one. Throws when
// the two do not run together exactly once.
void AddPCurveToEdge_2(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve, VyrEdge* edge, double tolerance,
                       VyrSurface* surface);
// A new edge curve that holds both where they run together, null when they do not. The orientation is that of the old
// edge curve on the new one.
VyrEdgeCurve* MergePCurveToEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                     VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve, VyrCrvLimits& edgeCurveLimits,
                                     double tolerance, VyrSurface* surface, short& orientation);
VyrEdgeCurve* MergePCurveWithEdgeCurve(VyrSoftwareConfiguration* configuration, VyrPCurve* pcurve,
                                       VyrCrvLimits& pcurveLimits, VyrEdgeCurve* edgeCurve,
                                       VyrCrvLimits& edgeCurveLimits, double tolerance, VyrPCurve* reference,
                                       short& orientation);
// Moves the edge onto another edge curve that shares the curve with its own.
void ReplaceEdgeCurve(VyrEdge* edge, VyrEdgeCurve* newEdgeCurve, short orientation, VyrCurve* curve);

// Appends the points on edge curves of a macro point, those of macro points inside it too.
void RetrievePOECListFromMacroPoint(VyrMacroPoint* point, VyrListPtrVyrPointOnEdgeCurve& list);
unsigned char GetParamOfVxOnGivenEC(VyrVertex* vertex, VyrEdgeCurve* edgeCurve, VyrCrvParam& parameter);
// Range of the edge on its edge curve or on one of its curves.
void GetLimits(VyrEdge* edge, VyrCrvLimits& limits, VyrCurve* curve);
// 0 when the ends do not follow each other along the curve as the edge's orientation says.
void CheckEdgeIsValid(VyrEdge* edge, unsigned char& valid);
// 1 when both edges run the same way along their common curve, -1 when not, 2 when it cannot be told.
short GetRelativeEdgeOrientation(VyrEdge* edge1, VyrEdge* edge2);
