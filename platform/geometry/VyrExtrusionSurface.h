#pragma once
#include "VyrMathDirection.h"
#include "VyrSurface.h"

// A curve swept along a direction. U is the curve's parameter, V the length along the direction.
class VyrExtrusionSurface : public VyrSurface {
public:
  VYR_META_CLASS(VyrExtrusionSurface, VyrSurface)
  VyrExtrusionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathDirection& direction, double low,
                      double high);
  static constexpr int kTypeId = 0x60d0004;
  int GetTypeId() const override { return kTypeId; }

  VyrCurve* GetProfile() const { return profile_; }
  const VyrMathDirection& GetDirection() const { return direction_; }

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
  VyrMathDirection direction_;
};
