#pragma once
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"

// Right-handed frame of unit directions: axis system of canonical surfaces, sweeps, planes and oriented boxes. The
// third direction is the axis of a rotation, the first one is where its angle begins.
class VyrMathAxis {
public:
  // Vectors of any length. The third one is kept, the first one is brought at right angles to it, the second one
  // follows.
  VyrMathAxis(const VyrMathPoint& origin, const VyrMathVector& first, const VyrMathVector& second,
              const VyrMathVector& third);
  // The third direction is the first one times the second one.
  VyrMathAxis(const VyrMathPoint& origin, const VyrMathVector& first, const VyrMathVector& second)
      : VyrMathAxis(origin, first, second, first ^ second) {}
  // The third direction is z.
  VyrMathAxis(const VyrMathPoint& origin = VyrMathO, const VyrMathVector& first = VyrMathVector(1, 0, 0))
      : VyrMathAxis(origin, first, VyrMathVector(0, 1, 0), VyrMathVector(0, 0, 1)) {}
  // The frame whose first and second direction depend on the third one alone.
  static VyrMathAxis FromNormal(const VyrMathPoint& origin, const VyrMathVector& third);

  const VyrMathPoint& GetOrigin() const { return origin_; }
  const VyrMathDirection& GetFirstDirection() const { return first_; }
  const VyrMathDirection& GetSecondDirection() const { return second_; }
  const VyrMathDirection& GetThirdDirection() const { return third_; }

  // Coordinates of a point in the frame, and back.
  VyrMathVector ToFrame(const VyrMathPoint& point) const {
    const VyrMathVector v = point - origin_;
    return {v * first_, v * second_, v * third_};
  }
  VyrMathPoint FromFrame(double x, double y, double z = 0) const {
    return origin_ + (first_ * x + second_ * y + third_ * z);
  }

private:
  VyrMathPoint origin_;
  VyrMathDirection first_, second_, third_;
};
