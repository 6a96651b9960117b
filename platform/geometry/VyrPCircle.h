#pragma once
#include "VyrPCurve.h"
#include "VyrTurnRange.h"

// Circle or arc on a plane surface. The parameter is the angle times the radius.
class VyrPCircle : public VyrPCurve {
public:
  VYR_META_CLASS(VyrPCircle, VyrPCurve)
  // Angles in radians from the plane's first direction about its normal; from a larger one to a smaller one it runs
  // clockwise, and its parameter is the negative angle times the radius.
  VyrPCircle(VyrGeoFactory* factory, VyrSurface* plane, const VyrSurParam& centre, double radius, double start,
             double end);
  static constexpr int kTypeId = 0x3710004;
  int GetTypeId() const override { return kTypeId; }

  VyrSurParam GetCentre() const { return {centre_.GetX(), centre_.GetY(), GetSurface()}; }
  double GetRadius() const { return radius_; }

  void EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;

protected:
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;
  VyrSurLimits GetPieceBox(double low, double high) const override;
  VyrPCurve* CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                          double& paramScale) const override;

private:
  VyrMathPoint2D centre_;
  double radius_;
  VyrMathVector2D first_, second_;  // unit directions of the angles 0 and pi/2; an image in a mirrored plane turns back
  VyrTurnRange range_;
};
