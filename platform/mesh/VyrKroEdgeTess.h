#pragma once
#include <vector>

#include "VyrCrvParam.h"
#include "VyrMathPoint.h"

// Points along an edge, at least two, from 0 in the edge's sense, with parameters on the edge's own curve.
class VyrKroEdgeTess {
public:
  VyrKroEdgeTess(std::vector<VyrMathPoint> points, std::vector<VyrCrvParam> params)
      : points_(std::move(points)), params_(std::move(params)) {}
  int GetNbPoints() const { return static_cast<int>(points_.size()); }
  VyrMathPoint GetPoint(int i) const { return points_.at(i); }
  VyrCrvParam GetParam(int i) const { return params_.at(i); }

private:
  std::vector<VyrMathPoint> points_;
  std::vector<VyrCrvParam> params_;
};
