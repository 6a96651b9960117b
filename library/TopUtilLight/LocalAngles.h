#pragma once
#include "VyrForward.h"

class VyrCrvParam;

// Angles, curvatures and sides at one place of a shell.

// Signed angle between the two faces of an edge at a parameter, and its cosine.
void EvalLocalAngle(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrCrvParam& parameter, VyrFace* face1,
                    VyrFace* face2, double& angle, double& cosine);
// Largest angle along the edge between its faces in two shells. 0 when it cannot be told, and also when a sharpness
// record is given.
unsigned char EvalSharpnessAngle(VyrSoftwareConfiguration* configuration, VyrEdge* edge, VyrListPtrVyrFace& faces1,
                                 VyrListPtrVyrFace& faces2, VyrShell* shell1, VyrShell* shell2, VyrBody* body,
                                 short mode, double& angle, short sense, VyrTopSharpness* sharpness);
// 0 equal, 1 the first is greater, 2 the second. Curvatures up to the tolerance are flat; equal radii make them equal.
int CompareCurvatures(double c1, double c2, double curvatureTolerance, double radiusTolerance);
int CompareCurvaturesWithDefaultTol(double c1, double c2, VyrGeoFactory* factory);
// Normal curvature of a face at a vertex; with a reference it is signed by the surface's normal against it.
double GetCurvatureOfFace(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrCell* cell, VyrVertex* vertex,
                          VyrMathVector& direction, VyrMathVector* reference);
// The parameter that stays constant where a fillet meets its supports.
VyrIsoParameter GetFilletTangencyIsoParam(VyrFace* face);
// 1 when the face's normal agrees with the direction, -1 when it opposes it, 0 when it is at right angles.
int GetRelativeOrient(VyrFace* face, VyrMathDirection& direction, short sign, VyrShell* shell, VyrBody* body,
                      VyrVertex* vertex, VyrEdge* edge, double tolerance);
// Whether the face lies in the direction from its vertex: 1, -1, or 2 when that is not decided.
short IsCovered(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrFace* face, VyrMathDirection& direction,
                VyrMathPoint& point);
