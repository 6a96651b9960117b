#pragma once
#include "VyrForward.h"

// The angle by which a p-curve turns about a place of the parameter plane on its way between two parameters, whatever
// its shape: whole turns count. The place must not lie on the curve.
double VyrGetTurnAround(const VyrPCurve& curve, double from, double to, const VyrMathPoint2D& place);
