#pragma once
#include "VyrMathVector.h"

// Unit vector, (1, 0, 0) by default and for a null vector. A vector that is of unit length already keeps its bits.
class VyrMathDirection : public VyrMathVector {
public:
  constexpr VyrMathDirection() : VyrMathVector(1, 0, 0) {}
  VyrMathDirection(const VyrMathVector& vector) : VyrMathVector(vector) {
    if (Normalize() == 0) SetCoord(1, 0, 0);
  }
  VyrMathDirection(double x, double y, double z) : VyrMathDirection(VyrMathVector(x, y, z)) {}
};
