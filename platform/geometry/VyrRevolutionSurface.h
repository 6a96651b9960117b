#pragma once
#include "VyrMathAxis.h"
#include "VyrSweptSurface.h"

// A curve turned about the third direction of a frame. U is the angle from the curve times the curve's largest distance
// from the axis, V the curve's parameter.
class VyrRevolutionSurface : public VyrSweptSurface {
public:
  VYR_META_CLASS(VyrRevolutionSurface, VyrSweptSurface)
  // `uScale` is the length of one radian in U. The domain holds the range of the profile in V.
  VyrRevolutionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathAxis& axis, double uScale,
                       const VyrSurLimits& domain);
  static constexpr int kTypeId = 0x60a0004;
  int GetTypeId() const override { return kTypeId; }

  const VyrMathAxis& GetAxis() const { return axis_; }
  double GetScaleU() const { return uScale_; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  double GetPeriod(int direction) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  // Angle from the other profile to this one after the move.
  double GetTurnTo(const VyrRevolutionSurface& other, const VyrMathTransformation& move, double factor) const;

  VyrMathAxis axis_;
  double uScale_;
};
