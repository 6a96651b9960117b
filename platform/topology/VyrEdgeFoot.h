#pragma once
#include "VyrCrvParam.h"
#include "VyrForward.h"
#include "VyrMathPoint.h"

// The place of an edge that is nearest to a point, ends included, and how far away it is.
VyrCrvParam VyrFindFootOn(const VyrEdge& edge, const VyrMathPoint& point);
VyrMathPoint VyrGetFootOn(const VyrEdge& edge, const VyrMathPoint& point);
double VyrGetDistanceFrom(const VyrEdge& edge, const VyrMathPoint& point);
// Whether the edge lies on the other one at its quarters: edges that only meet at their ends do not.
bool VyrRunsAlong(const VyrEdge& edge, const VyrEdge& other, double tolerance);
// Whether both edges are within the tolerance of each other beside the straight way from one point to the other one.
bool VyrRunTogether(const VyrEdge& first, const VyrEdge& second, const VyrMathPoint& from, const VyrMathPoint& to,
                    double tolerance);
