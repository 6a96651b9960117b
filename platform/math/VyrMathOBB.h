#pragma once
#include "VyrMathAxis.h"
#include "VyrMathBox.h"

// Box in a frame of its own, used after the plain box and only to reject. Whoever fills it from a tessellation inflates
// it by the sag, so that it holds the whole geometry.
class VyrMathOBB {
public:
  explicit VyrMathOBB(const VyrMathAxis& axis) : axis_(axis) {}

  void AddInside(const VyrMathPoint& point) { box_.AddInside(InFrame(point)); }
  void Inflate(double margin) { box_.Inflate(margin); }
  bool IsContaining(const VyrMathPoint& point, double tolerance = 0) const {
    return box_.IsContaining(InFrame(point), tolerance);
  }

private:
  VyrMathPoint InFrame(const VyrMathPoint& point) const { return VyrMathO + axis_.ToFrame(point); }

  VyrMathAxis axis_;
  VyrMathBox box_;
};

using VyrMathAdvancedBox = VyrMathOBB;
