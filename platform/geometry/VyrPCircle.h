#pragma once
#include "VyrPCurve.h"

// Circle or arc on a plane surface. The parameter is the angle times the radius.
class VyrPCircle : public VyrPCurve {
 public:
  VYR_META_CLASS(VyrPCircle, VyrPCurve)
  // Angles in radians from the plane's first direction about its normal.
  VyrPCircle(VyrGeoFactory* factory, VyrSurface* plane, const VyrSurParam& centre, double radius, double start,
             double end);
  int GetTypeId() const override { return 0x3710004; }

  VyrSurParam GetCentre() const { return centre_; }
  double GetRadius() const { return radius_; }

  void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const override;
  bool Extend(const VyrCrvLimits& wanted) override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

 protected:
  void GetMaxRange(double& low, double& high) const override;
  void GetPieceBox(double low, double high, double& lowU, double& lowV, double& highU, double& highV) const override;

 private:
  VyrSurParam centre_;
  double radius_, maxLow_, maxHigh_;
};
