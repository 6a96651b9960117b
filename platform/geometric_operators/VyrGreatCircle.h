#pragma once
#include "VyrMathVector2D.h"

// Moves a place of a sphere along the great circle in a direction, which is the change of the parameters for each unit
// of length, and takes the direction along; for less than half of the circle. It stays exact however near that passes
// a pole, where the parameters change faster than any step can follow. False when it ends right in one.
bool VyrGoAlongGreatCircle(double radius, double length, VyrMathPoint2D& at, VyrMathVector2D& way);
