#pragma once
#include "VyrPCurve.h"

// Straight p-curve between two parameters, mostly an iso-parametric one. The parameter is the distance from the first
// one in the parameter plane.
class VyrPLine : public VyrPCurve {
public:
  VYR_META_CLASS(VyrPLine, VyrPCurve)
  VyrPLine(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& start, const VyrSurParam& end);
  static constexpr int kTypeId = 0x3740004;
  int GetTypeId() const override { return kTypeId; }

  // As given, bit for bit.
  VyrSurParam GetStart() const { return {start_.GetX(), start_.GetY(), GetSurface()}; }
  VyrSurParam GetEnd() const { return {end_.GetX(), end_.GetY(), GetSurface()}; }

  void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const override;
  bool IsStraight() const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;

protected:
  // On to the border of the surface's present limits, read when asked.
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  VyrSurLimits GetPieceBox(double low, double high) const override;
  VyrPCurve* CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                          double& paramScale) const override;

private:
  VyrMathPoint2D start_, end_;
  double length_;
};
