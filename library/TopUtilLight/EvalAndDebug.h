#pragma once
#include "VyrForward.h"

class VyrCrvParam;
class VyrSurParam;

// Where a vertex is, seen from one of its cells. A vertex has a place of its own on each edge curve and face that meets
// it, and these differ by the gaps of the model: whoever needs its place on one support asks here.

// What an evaluation gives, as a set of bits.
constexpr int kEvalPoint = 1, kEvalDirection = 2;

// Point and tangent of an edge at a parameter of its curve; the tangent runs with the edge.
unsigned char EvalOnEdge(const VyrCrvParam& param, VyrEdge* edge, int mode, VyrMathPoint* point, VyrMathVector* tangent,
                         unsigned char tangentFlag);
// Point and normal of a face; the normal has the face's side, the derivatives are those of its surface.
unsigned char EvalOnFace(const VyrSurParam& param, VyrFace* face, int mode, VyrMathPoint* point, VyrMathVector* normal,
                         unsigned char flag, VyrMathVector* du, VyrMathVector* dv);
// The vertex on the carrier, or on the support face when the carrier is an edge of it.
unsigned char EvalOnCell(VyrSoftwareConfiguration* configuration, VyrVertex* vertex, VyrCell* carrier, VyrCell* support,
                         int mode, VyrMathPoint* point, VyrMathVector* direction, unsigned char tangentFlag);
// Surface parameters of a vertex on a face, seen through an edge, or the mean over the face's edges that end there.
// False also when they are only known from curves that lie on the face's surface.
unsigned char GetGeometryOn(VyrSoftwareConfiguration* configuration, VyrFace* face, VyrCell* through, VyrVertex* vertex,
                            VyrSurParam& param);
