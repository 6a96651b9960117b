#pragma once
#include "VyrForward.h"

// Arc length between two parameters, given as plain numbers in any order; far more exact than the length tolerance.
double VyrGetCurveLength(const VyrCurve& curve, double from, double to);

// The length for one unit of the parameter, where it is the same all along, as on lines and circles; 0 where it may
// vary.
double VyrGetEvenSpeed(const VyrCurve& curve);
