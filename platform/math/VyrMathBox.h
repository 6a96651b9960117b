#pragma once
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
  double Rounding() const;
  bool IsCrossedBy(const VyrMathPoint& origin, const VyrMathVector& direction) const;

  double low_[3], high_[3];
};
