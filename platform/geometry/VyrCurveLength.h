#pragma once
#include "VyrForward.h"

// Arc length between two parameters, given as plain numbers in any order; far more exact than the length tolerance.
double VyrGetCurveLength(const VyrCurve& curve, double from, double to);
