#pragma once
#include "VyrForward.h"
#include "VyrMathVector.h"

class VyrCrvParam;

// What a line takes to come over a gap, as if both faces went on to where they meet; at most the width of the gap. It
// changes evenly with the line, also where the gap lies square to one of both directions.
double VyrMeasureLeap(const VyrMathPoint& from, const VyrMathPoint& to, VyrMathVector arriving, VyrMathVector leaving);

// Faces may overlap at their joint. Then the border of the next one lies behind a line that has come to its own, and
// this goes on right below. False when the point does not lie over the face.
bool VyrFindPlaceBelow(const VyrFace& next, const VyrMathPoint& point, VyrSurParam& place);

// A line on a shell runs over an edge: where and in which direction it goes on. The direction keeps its parts along the
// edge and across it; distances are negative when the new place lies behind the old one.

// False when nothing lies ahead. `faceOut` is only set when the line leaves the edge through its end.
bool TopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                             VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrPointOnEdgeCurve* point,
                             VyrMathVector& direction, VyrSurParam& parameterOut, VyrMathVector& directionOut,
                             double& distanceOut, VyrBody* body, VyrFace** faceOut);
bool TopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                             VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrVertex* vertex, VyrMathVector& direction,
                             VyrSurParam& parameterOut, VyrMathVector& directionOut, double& distanceOut, VyrBody* body,
                             VyrFace** faceOut);

// Looks for the place ahead along the second face's border, then along the alternative face's.
bool NewTopoGeodesicEvalTangent(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrShell* shell,
                                VyrFace* face1, VyrFace* face2, VyrEdge* edge, VyrPointOnEdgeCurve* point,
                                VyrMathVector& direction, VyrSurParam& parameterOut, VyrMathVector& directionOut,
                                double& distanceOut, VyrEdge* edgeOnFace1, VyrPCurve** pcurveOut,
                                VyrCrvParam* crvParamOut, VyrFace** alternativeFace);

// The line runs along the edge into one of its ends: finds the face on which it goes on from there.
bool TopoGeodesicChangeFaceFromEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                                    VyrShell* shell, VyrFace* face1, VyrFace* face2, VyrMathVector& direction,
                                    VyrEdge* edge, VyrCrvParam& crossingParameter, VyrFace*& faceOut,
                                    VyrCrvParam& crvParamOut, VyrPCurve*& pcurveOut, VyrMathVector& directionOut);

// The faces behind the border edges on which a place lies, with the place on each of them. The parameters belong to the
// list, and the next call with it deletes them. Of the two sides of a seam the direction, or else the guide, tells the
// right one. Over a gap the direction leads straight on, or else the place is the opposite one.
int FindAdjacentFaceFromParam(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* body,
                              VyrFace* face, VyrSurParam* parameter, VyrListPtrVyrFace& faces,
                              VyrListPtrVyrSurParam& parameters, double tolerance, VyrMathVector* guide,
                              VyrShell* shell, VyrMathVector* direction, VyrRawColldouble* distances,
                              bool leapsOverGaps = true);
