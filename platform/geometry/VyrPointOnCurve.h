#pragma once
#include "VyrCrvParam.h"
#include "VyrPoint.h"

// Point that remembers a curve and its parameter there.
class VyrPointOnCurve : public VyrPoint {
public:
  VYR_META_CLASS(VyrPointOnCurve, VyrPoint)
  VyrPointOnCurve(VyrGeoFactory* factory, VyrCurve* curve, const VyrCrvParam& at);
  static constexpr int kTypeId = 0x4300003;
  int GetTypeId() const override { return kTypeId; }

  VyrCurve* GetCurve() const { return curve_; }
  // In the present parameters of the curve, also when that is an edge curve and has been rebuilt.
  VyrCrvParam GetParam() const;

  VyrMathPoint GetMathPoint() const override;
  bool GetCrvParamOn(const VyrCurve* curve, VyrCrvParam& param) const override;
  bool GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrCurve* curve_;
  VyrCrvParam param_;
};
