#pragma once
#include "VyrForward.h"

// Quick reject: false only when the limited curve surely stays farther from the box than the margin.
bool VyrIsBoxIntersecting(VyrCurve* curve, const VyrCrvLimits& limits, const VyrMathBox& box, double margin);
