#pragma once
#include "VyrMathPoint.h"
#include "VyrPoint.h"

// Free point.
class VyrCartesianPoint : public VyrPoint {
public:
  VYR_META_CLASS(VyrCartesianPoint, VyrPoint)
  VyrCartesianPoint(VyrGeoFactory* factory, const VyrMathPoint& at) : VyrPoint(factory), at_(at) {}
  int GetTypeId() const override { return 0x4100003; }

  VyrMathPoint GetMathPoint() const override { return at_; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  VyrMathPoint at_;
};
