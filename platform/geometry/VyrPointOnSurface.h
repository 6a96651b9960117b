#pragma once
#include "VyrPoint.h"
#include "VyrSurParam.h"

// Point that remembers a surface and its parameter there, as the vertex inside a face has one.
class VyrPointOnSurface : public VyrPoint {
public:
  VYR_META_CLASS(VyrPointOnSurface, VyrPoint)
  VyrPointOnSurface(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& at);
  static constexpr int kTypeId = 0x4400003;
  int GetTypeId() const override { return kTypeId; }

  VyrSurface* GetSurface() const { return surface_; }
  VyrSurParam GetParam() const { return param_; }

  VyrMathPoint GetMathPoint() const override;
  bool GetSurParamOn(const VyrSurface* surface, VyrSurParam& param) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

private:
  VyrSurface* surface_;
  VyrSurParam param_;
};
