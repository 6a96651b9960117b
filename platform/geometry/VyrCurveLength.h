#pragma once
#include "VyrForward.h"

// Arc length between two parameters, given as plain numbers in any order; far more exact than the length tolerance.
double VyrGetCurveLength(const VyrCurve& curve, double from, double to);

// Whether the curve is shorter than that between the parameters. Its chord tells it at once of nearly all.
bool VyrIsShorter(const VyrCurve& curve, double from, double to, double length);

// The length for one unit of the parameter, where it is the same all along, as on lines and circles; 0 where it may
// vary.
double VyrGetEvenSpeed(const VyrCurve& curve);
