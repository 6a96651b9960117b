#pragma once
#include <algorithm>

#include "VyrMathConstants.h"
#include "VyrMathPoint.h"

class VyrMathLine;
class VyrMathPlane;

// Box along the model axes, empty until something is put in. An empty box stays empty when it is inflated, contains
// nothing and meets nothing. Borders count. Tests and distances are on the safe side: what meets is never rejected, and
// no distance is greater than that of the contents.
class VyrMathBox {
public:
  VyrMathBox() { SetEmpty(); }
  VyrMathBox(const VyrMathPoint& low, const VyrMathPoint& high) : VyrMathBox() { AddInside(low), AddInside(high); }
  void SetEmpty();
  bool IsEmpty() const { return low_[0] > high_[0]; }

  void AddInside(const VyrMathPoint& point);
  void AddInside(const VyrMathBox& box);
  void SetExtremities(double xmin, double xmax, double ymin, double ymax, double zmin, double zmax);
  void SetToIntersection(const VyrMathBox& a, const VyrMathBox& b);
  // Moves every side outwards; a negative margin may leave nothing.
  void Inflate(double margin);
  // About the box's own centre.
  void LocalScale(double ratio);

  // False for an empty box; the values then stay as they were.
  bool GetExtremities(VyrMathPoint& low, VyrMathPoint& high) const;
  bool GetLimits(VyrMathPoint& low, VyrMathPoint& high) const { return GetExtremities(low, high); }
  bool GetExtremities(double& xmin, double& xmax, double& ymin, double& ymax, double& zmin, double& zmax) const;
  bool GetExtremities(VyrMathPoint (&corners)[8]) const;
  VyrMathPoint GetCenter() const;
  // The same along one axis, 0 to 2, of a box that is not empty.
  double GetMiddle(int axis) const { return (low_[axis] + high_[axis]) / 2; }
  VyrMathVector GetSize() const;
  double Volume() const;

  bool IsContaining(const VyrMathPoint& point, double tolerance = 0) const;
  bool IsContaining(const VyrMathBox& box, double tolerance = 0) const;
  bool IsIntersecting(const VyrMathBox& other, double tolerance = 0) const;
  bool IsIntersecting(const VyrMathLine& line) const;
  bool IsIntersecting(const VyrMathPlane& plane) const;
  // The segment between the two points.
  bool IsIntersecting(const VyrMathPoint& start, const VyrMathPoint& end) const;

  // 0 when they meet, VyrMathInfinite for an empty box.
  double SquareDistanceTo(const VyrMathBox& other) const;
  double SquareDistanceTo(const VyrMathPoint& point) const { return SquareDistanceTo(VyrMathBox(point, point)); }
  double DistanceTo(const VyrMathPoint& point) const;

private:
  static constexpr double kRounding = 8 * std::numeric_limits<double>::epsilon();
  double Rounding() const;
  bool IsCrossedBy(const VyrMathPoint& origin, const VyrMathVector& direction) const;

  double low_[3], high_[3];
};

// ---- What walks over whole models ask for

inline void VyrMathBox::SetEmpty() {
  for (int i = 0; i < 3; ++i) low_[i] = VyrdoubleMax, high_[i] = -VyrdoubleMax;
}

inline void VyrMathBox::AddInside(const VyrMathPoint& point) {
  double coord[3];
  point.GetCoord(coord);
#pragma GCC unroll 3
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::min(low_[i], coord[i]);
    high_[i] = std::max(high_[i], coord[i]);
  }
}

inline void VyrMathBox::AddInside(const VyrMathBox& box) {
#pragma GCC unroll 3
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::min(low_[i], box.low_[i]);
    high_[i] = std::max(high_[i], box.high_[i]);
  }
}

inline void VyrMathBox::SetToIntersection(const VyrMathBox& a, const VyrMathBox& b) {
  bool isEmpty = false;
  for (int i = 0; i < 3; ++i) {
    low_[i] = std::max(a.low_[i], b.low_[i]);
    high_[i] = std::min(a.high_[i], b.high_[i]);
    isEmpty |= low_[i] > high_[i];
  }
  if (isEmpty) SetEmpty();
}

inline void VyrMathBox::Inflate(double margin) {
  if (IsEmpty()) return;
  bool isEmpty = false;
  for (int i = 0; i < 3; ++i) {
    low_[i] -= margin;
    high_[i] += margin;
    isEmpty |= low_[i] > high_[i];
  }
  if (isEmpty) SetEmpty();
}

inline VyrMathPoint VyrMathBox::GetCenter() const {
  if (IsEmpty()) return VyrMathO;
  return {(low_[0] + high_[0]) / 2, (low_[1] + high_[1]) / 2, (low_[2] + high_[2]) / 2};
}

inline VyrMathVector VyrMathBox::GetSize() const {
  if (IsEmpty()) return {};
  return {high_[0] - low_[0], high_[1] - low_[1], high_[2] - low_[2]};
}

inline double VyrMathBox::SquareDistanceTo(const VyrMathBox& other) const {
  if (IsEmpty() || other.IsEmpty()) return VyrMathInfinite;
  // Searches in trees ask this most of all: without jumps it takes half the time.
  const auto squareGap = [&](int i) {
    const double gap = std::max(other.low_[i] - high_[i], low_[i] - other.high_[i]);
    return gap * std::max(gap, 0.0);
  };
  return (squareGap(0) + squareGap(1) + squareGap(2)) * (1 - kRounding);
}
