#pragma once
#include "VyrCurve.h"
#include "VyrMathCircle.h"
#include "VyrTurnRange.h"

// Full circle or arc, which may start anywhere and pass the zero angle. The parameter is the angle times the radius.
class VyrCircle : public VyrCurve {
public:
  VYR_META_CLASS(VyrCircle, VyrCurve)
  // Angles in radians from the circle's first direction.
  VyrCircle(VyrGeoFactory* factory, const VyrMathCircle& circle, double start, double end);
  static constexpr int kTypeId = 0x3310004;
  int GetTypeId() const override { return kTypeId; }

  VyrMathCircle GetMathCircle() const { return circle_; }

  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  int GetParam(const VyrMathPoint& point, VyrCrvParam& param) const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;

private:
  VyrMathCircle circle_;
  VyrTurnRange range_;
};

// Grows the box by the arc between two angles.
void VyrAddArcTo(VyrMathBox& box, const VyrMathCircle& circle, double start, double end);
