#pragma once
#include "VyrGeometry.h"

// Any point of the model. It knows its position and the places on curves and surfaces that it was made with; nothing is
// projected to find one.
class VyrPoint : public VyrGeometry {
public:
  VYR_META_CLASS(VyrPoint, VyrGeometry)
  static constexpr int kTypeId = 0x4000002;
  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 0; }

  virtual VyrMathPoint GetMathPoint() const = 0;
  // The points that make this one up, from 1; a plain point is its own only one.
  virtual int GetNbPoints() const { return 1; }
  virtual VyrPoint* GetPoint(int index) const;
  // The stored place; false when there is none. On a seam one of the two.
  virtual bool GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const;
  virtual bool GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const;

  bool GetBoundingBox(VyrMathBox& box) const override;

protected:
  using VyrGeometry::VyrGeometry;
};
