#pragma once
#include "VyrCurve.h"

// Straight curve in space. The parameter is the distance from its start point.
class VyrLine : public VyrCurve {
 public:
  VYR_META_CLASS(VyrLine, VyrCurve)
  VyrLine(VyrGeoFactory* factory, const VyrMathPoint& origin, const VyrMathDirection& direction, double low,
          double high);
  int GetTypeId() const override { return 0x3500003; }

  // With the parameters of the curve.
  VyrMathLine GetMathLine() const;

  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  bool Extend(const VyrCrvLimits& wanted) override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

 protected:
  void GetMaxRange(double& low, double& high) const override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;

 private:
  VyrMathPoint origin_;
  VyrMathVector direction_;
};
