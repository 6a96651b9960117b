#pragma once
#include "VyrMathBox.h"

// Box in single precision, rounded outwards. A minimum above its maximum means empty.
class VyrPolyBoxf {
public:
  VyrPolyBoxf() = default;
  VyrPolyBoxf(const VyrMathBox& box);
  operator VyrMathBox() const;
  bool IsEmpty() const { return low[0] > high[0]; }

  float low[3] = {1, 1, 1}, high[3] = {-1, -1, -1};
};
