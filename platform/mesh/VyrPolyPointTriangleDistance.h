#pragma once
#include "VyrMathPoint.h"

// Exact distance from a point to a triangle, with the foot clamped to its edges and corners.
class VyrPolyPointTriangleDistance {
public:
  // Below these a triangle has no area: its shortest height against the length tolerance.
  VyrPolyPointTriangleDistance(double resolution, double lengthTolerance)
      : resolution_(resolution), lengthTolerance_(lengthTolerance) {}

  // 0, or E_FAIL for a triangle without area.
  int Run(const VyrMathPoint& point, const VyrMathPoint& p0, const VyrMathPoint& p1, const VyrMathPoint& p2);
  double GetSquaredDistance() const { return squaredDistance_; }
  VyrMathPoint GetClosestPoint() const { return closest_; }
  // The foot is p0 + a (p1 - p0) + b (p2 - p0).
  void GetPair(double& a, double& b) const { a = a_, b = b_; }

private:
  double resolution_, lengthTolerance_;
  double squaredDistance_ = 0, a_ = 0, b_ = 0;
  VyrMathPoint closest_;
};
