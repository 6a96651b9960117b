#pragma once
#include "VyrMathAxis.h"
#include "VyrSurface.h"

// A curve turned about the third direction of a frame. U is the angle times the curve's largest distance from the axis,
// V the curve's parameter.
class VyrRevolutionSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrRevolutionSurface, VyrSurface)
  VyrRevolutionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathAxis& axis, double uScale, double start,
                       double end);
  static constexpr int kTypeId = 0x60a0004;
  int GetTypeId() const override { return kTypeId; }

  VyrCurve* GetProfile() const { return profile_; }
  const VyrMathAxis& GetAxis() const { return axis_; }
  // Length of one radian in U.
  double GetScaleU() const { return uScale_; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  double GetPeriod(int direction) const override;
  void GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  void GetChildren(VyrListPtrVyrGeometry& children, int mask = 16) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  VyrCurve* profile_;
  VyrMathAxis axis_;
  double uScale_;
};
