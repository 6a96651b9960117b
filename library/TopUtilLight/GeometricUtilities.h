#pragma once
#include "VyrForward.h"

class VyrMathBox;
class VyrMathTransformation;
class VyrSurLimits;
class VyrSurParam;

// Length of a box along a direction, and where it begins and ends from the origin.
void ComputeBoxExtension(VyrMathDirection& direction, VyrMathBox& box, double& length, double* lowest, double* highest,
                         VyrMathVector* origin);
// Cuts the box to a cube around the origin.
void ComputeBoxWithinMaxLimits(VyrMathBox& box, double limit);
// A cylinder along the direction that holds the box.
void ComputeCylinderBox(const VyrMathBox& box, const VyrMathDirection& direction, VyrMathPoint& basePoint,
                        double& radius, double& height);

// Points of a curve with their parameters, in new sets that the caller deletes. Sets that are handed in are deleted.
void CurveTessellation(VyrGeoFactory* factory, VyrCurve* curve, VyrMathSetOfPointsND*& points,
                       VyrMathSetOfPointsND*& parameters, double sag);

void DumpTransformation(const VyrMathTransformation& transformation, VyrKroOutput& output);

// Limits, judged from the tangent plane at a place, over which a surface would cover a box.
bool GetExtrapolSurfaceHeuristicLimits(VyrSurface* surface, VyrSurLimits& limitsToInclude, VyrSurParam& parameter,
                                       const VyrMathBox& box, VyrSurLimits& limits);

// The place lies on the line of the parameter plane through two others, within a distance in space.
bool IsParamIncludedInPLine(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                            double tolerance, VyrSurParam& parameter, VyrSurParam& from, VyrSurParam& to);
