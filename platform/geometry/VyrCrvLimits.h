#pragma once
#include "VyrCrvParam.h"

// Range on a curve, stored low to high whatever the order in which its ends are given. A plain value; the default one
// is empty. Where a pointer to limits is taken, null means the curve's own.
class VyrCrvLimits {
public:
  VyrCrvLimits() = default;
  VyrCrvLimits(const VyrCrvParam& a, const VyrCrvParam& b, int verification = 1);
  void SetExtremities(const VyrCrvParam& a, const VyrCrvParam& b);

  VyrCrvParam GetLow() const { return low_; }
  VyrCrvParam GetHigh() const { return high_; }
  void GetExtremities(VyrCrvParam& low, VyrCrvParam& high) const;
  // Moves one end; a low end above the high one swaps them. Alone in an empty range it is both ends.
  void SetLow(const VyrCrvParam& low);
  void SetHigh(const VyrCrvParam& high);

  // 0 usable, 1 unset or empty, 2 unbounded.
  int GetState() const;
  void SetEmpty() { *this = VyrCrvLimits(); }
  bool IsEmpty() const { return GetState() == 1; }

  // Grows just enough to take the parameter in.
  void AddInside(const VyrCrvParam& param);
  // Ends included, widened by the tolerance and always by the parameter tolerance. False on another curve.
  bool IsContaining(const VyrCrvParam& param, double tolerance = 0) const;
  bool IsContaining(const VyrCrvLimits& other, double tolerance = 0) const;
  // Becomes the common range and answers its length: 0 when the ranges touch in one point, negative when they are apart
  // (the range is then empty).
  double SetToIntersection(const VyrCrvLimits& other);

private:
  VyrCrvParam low_, high_;
};
