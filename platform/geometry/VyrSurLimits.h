#pragma once
#include "VyrSurParam.h"

// Rectangle of the parameter plane, sides included; zero width is allowed. A plain value; the default one is empty.
// Where a pointer to limits is taken, null means the surface's own.
class VyrSurLimits {
public:
  VyrSurLimits() { SetEmpty(); }
  // Verification 1 puts the two corners in order in each direction.
  VyrSurLimits(const VyrSurParam& low, const VyrSurParam& high, int verification = 1);

  void GetExtremities(double& lowU, double& lowV, double& highU, double& highV) const {
    lowU = lowU_, lowV = lowV_, highU = highU_, highV = highV_;
  }
  // A low above its high gives an empty rectangle. Without a surface the present one stays.
  void SetExtremities(double lowU, double lowV, double highU, double highV, const VyrSurface* surface = nullptr);
  VyrSurParam GetLow() const { return {lowU_, lowV_, surface_}; }
  VyrSurParam GetHigh() const { return {highU_, highV_, surface_}; }
  // Place by relative position: 0 low, 1 high; other values reach beyond.
  VyrSurParam GetParam(double ratioU, double ratioV) const;

  // 0 usable, 1 unset or empty, 2 a side at infinity.
  int GetState() const;
  void SetEmpty();
  bool IsEmpty() const { return !(lowU_ <= highU_ && lowV_ <= highV_); }

  // Grow just enough and never shrink.
  void AddInside(const VyrSurParam& param) { AddInside(VyrSurLimits(param, param)); }
  void AddInside(const VyrSurLimits& other);
  void SetToUnion(const VyrSurLimits& other) { AddInside(other); }
  // False and empty when there is no common part.
  bool SetToIntersection(const VyrSurLimits& other);

  // Each side may stick out by the tolerance; a negative one shrinks the rectangle. An empty one contains nothing and
  // lies in none.
  bool IsContaining(const VyrSurParam& param, double tolerance = 0) const;
  bool IsContaining(const VyrSurLimits& other, double tolerance = 0) const;
  // The rectangles come within the tolerance of each other. Periodic directions are not unwrapped.
  bool IsIntersecting(const VyrSurLimits& other, double tolerance = 0) const;

private:
  double lowU_, lowV_, highU_, highV_;
  const VyrSurface* surface_ = nullptr;
};
