#pragma once
#include "VyrMathVector.h"

class VyrMathNormal {
public:
  // Unit normal of a surface and its first derivatives, from the surface's first and second ones. False where the
  // normal vanishes; nothing is then written.
  static bool Eval(const VyrMathVector& su, const VyrMathVector& sv, const VyrMathVector& suu, const VyrMathVector& suv,
                   const VyrMathVector& svv, VyrMathVector& normal, VyrMathVector& normalU, VyrMathVector& normalV);
};
