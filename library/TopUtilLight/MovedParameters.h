#pragma once
#include "VyrForward.h"

class VyrCrvParam;
class VyrMathTransformation;
class VyrMathTransformation1D;
class VyrMathTransformation2D;

// A cell was moved, and its curves follow: what they look like, and how parameters of the old curve or surface become
// those of the new one.

// Shape of a curve in space.
constexpr int kStraightShape = 0, kCircularShape = 1, kOtherShape = 2;
void ClassifyEdgeCurveShape(VyrEdgeCurve* curve, int* shape);
void ClassifyPCurveShape(VyrPCurve* curve, int* shape);

// Of one or two places of the point on the curve the one nearer to the reference; otherwise the result stays.
void FindNearestParamOfPointOnCurve(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, double tolerance,
                                    VyrCurve* curve, const VyrMathPoint& point, VyrCrvParam& result,
                                    const VyrCrvParam& reference);

// From the parameters of an edge on one curve to those on the curve that it was moved to. The result stays when an end
// is not found there.
void BuildParamTransformation1D(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory, VyrCurve* from,
                                VyrCurve* to, VyrEdge* edge, const VyrMathTransformation& move,
                                VyrMathTransformation1D& result, double* tolerance);

// From the parameter plane of a surface to that of the moved one. 0 on success, else E_FAIL and the result stays.
unsigned int BuildUVTransformationFromEdge(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                           VyrBody* body, VyrSurface* source, VyrSurface* target, VyrFace* face,
                                           VyrEdge* edge, const VyrMathTransformation& move,
                                           VyrMathTransformation2D& result, int* shape, unsigned char* generic,
                                           double* tolerance);
unsigned int BuildUVTransformationFromPCurve(VyrSoftwareConfiguration* configuration, VyrGeoFactory* factory,
                                             VyrSurface* source, VyrSurface* target, VyrPCurve* pcurve,
                                             const VyrMathTransformation& move, VyrMathTransformation2D& result,
                                             int mode);

// Whether a move, given as the key, maps the curve or surface onto itself.
unsigned char AskCurveOrSurface(void* key, VyrGeometry* geometry);
