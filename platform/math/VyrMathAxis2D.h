/*
 * Holds an origin and two vectors that span a parameter plane, handed over at construction and
 * read back through the getters.
 */
#pragma once
#include "VyrMathVector2D.h"

// Frame of a parameter plane. The vectors keep their lengths.
class VyrMathAxis2D {
public:
  // Nothing is checked: the vectors may be skew, parallel or null.
  VyrMathAxis2D(const VyrMathPoint2D& origin, const VyrMathVector2D& first, const VyrMathVector2D& second)
      : origin_(origin), first_(first), second_(second) {}

  const VyrMathPoint2D& GetOrigin() const { return origin_; }
  const VyrMathVector2D& GetFirstDirection() const { return first_; }
  const VyrMathVector2D& GetSecondDirection() const { return second_; }

private:
  VyrMathPoint2D origin_;
  VyrMathVector2D first_, second_;
};
