#pragma once
#include "VyrMathBox.h"
#include "VyrMathDirection.h"
#include "VyrSweptSurface.h"

// A curve swept along a direction. U is the curve's parameter, V the length along the direction.
class VyrExtrusionSurface : public VyrSweptSurface {
public:
  VYR_META_CLASS(VyrExtrusionSurface, VyrSweptSurface)
  // The domain holds the range of the profile in U.
  VyrExtrusionSurface(VyrGeoFactory* factory, VyrCurve* profile, const VyrMathDirection& direction,
                      const VyrSurLimits& domain);
  static constexpr int kTypeId = 0x60d0004;
  int GetTypeId() const override { return kTypeId; }

  const VyrMathDirection& GetDirection() const { return direction_; }

  void EvalAt(double u, double v, int order, VyrSurDerivatives& result) const override;
  int GetParam(const VyrMathPoint& point, VyrSurParam& param) const override;
  VyrMathCurve* CreateIsoCurve(const VyrSurParam& at, VyrIsoParameter kind) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  VyrSurLimits Grow(const VyrSurLimits& wanted) override;
  void AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const override;
  bool IsSameShape(const VyrSurface& other, const VyrMathTransformation& move,
                   VyrMathTransformation2D* paramMap) const override;

private:
  const VyrMathBox& GetProfileBox() const;

  VyrMathDirection direction_;
  // Around all of the profile, as it was at a change: each search for a place asks for it.
  mutable VyrMathBox profileBox_;
  mutable unsigned long boxMadeAt_ = 0;
};
