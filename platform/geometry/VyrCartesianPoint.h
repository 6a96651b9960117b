/*
 * Holds one position in space by value and hands it back unchanged; it refers to no curve or
 * surface that could move it.
 */
#pragma once
#include "VyrMathPoint.h"
#include "VyrPoint.h"

// Free point.
class VyrCartesianPoint : public VyrPoint {
public:
  VYR_META_CLASS(VyrCartesianPoint, VyrPoint)
  VyrCartesianPoint(VyrGeoFactory* factory, const VyrMathPoint& at) : VyrPoint(factory), at_(at) {}
  static constexpr int kTypeId = 0x4100003;
  int GetTypeId() const override { return kTypeId; }

  VyrMathPoint GetMathPoint() const override { return at_; }
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  VyrMathPoint at_;
};
