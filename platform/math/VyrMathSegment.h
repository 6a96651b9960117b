#pragma once
#include "VyrMathPoint.h"
#include "VyrMathVector2D.h"

// Distance from a point to the segment from a to b, with the nearest point and its ratio in [0, 1] from a to b.
double DistanceMinToSegment(const VyrMathPoint& point, const VyrMathPoint& a, const VyrMathPoint& b,
                            VyrMathPoint& nearest, double& ratio);
double DistanceMinToSegment(const VyrMathPoint& point, const VyrMathPoint& a, const VyrMathPoint& b);
double DistanceMinToSegment(const VyrMathPoint2D& point, const VyrMathPoint2D& a, const VyrMathPoint2D& b);
