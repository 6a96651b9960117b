#pragma once
#include "VyrBlendSurface.h"

// Rolling-ball surface that remembers what it rolls on.
class VyrFilletSurface : public VyrBlendSurface {
public:
  VYR_META_CLASS(VyrFilletSurface, VyrBlendSurface)
  VyrFilletSurface(VyrGeoFactory* factory, VyrSurface* shape, const VyrBlendData& data)
      : VyrBlendSurface(factory, shape, data) {}
  static constexpr int kTypeId = 0x6060004;
  int GetTypeId() const override { return kTypeId; }

  // 2 with two supports; callers treat other kinds as plain surfaces.
  int GetKind() const { return data_.kind; }
  // Contact curve on a support.
  VyrPCurve* GetPCurveOnSupport(int side) const;
  // One for the whole surface.
  double GetRadius(const VyrSurParam&) const { return data_.radius; }
  unsigned char GetProperty() const { return data_.property; }
  // The curves that it was made from, in an array that the caller frees.
  void GetDefinitionCurves(int& count, VyrCurve**& curves) const;
  int GetIsoCode() const { return data_.isoCode; }

  VyrIsoParameter GetIsoParameter() const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;
};
