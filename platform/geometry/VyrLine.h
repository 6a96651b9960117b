/*
 * Declares a curve that is fully described by a mathematical line and a range, where the line is
 * held here and the range in the base class.
 */
#pragma once
#include "VyrCurve.h"
#include "VyrMathLine.h"

// Straight curve in space. The parameter is the distance from its start point.
class VyrLine : public VyrCurve {
public:
  VYR_META_CLASS(VyrLine, VyrCurve)
  VyrLine(VyrGeoFactory* factory, const VyrMathLine& line, double low, double high);
  static constexpr int kTypeId = 0x3500003;
  int GetTypeId() const override { return kTypeId; }

  // With the parameters of the curve.
  const VyrMathLine& GetMathLine() const { return line_; }

  // The first derivative is the line's direction, the same everywhere, and the higher ones are
  // zero.
  void EvalAt(double t, int order, VyrCrvEvalLocal& result) const override;
  bool IsStraight() const override { return true; }
  // Answers 1 and sets the parameter when the point lies on the bounded line within the
  // resolution, otherwise 0 with the parameter untouched.
  int GetParam(const VyrMathPoint& point, VyrCrvParam& param) const override;
  VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const override;
  VyrGeometry* CreateImage(VyrCloneManager& manager) const override;

protected:
  void GetMaxRange(double& low, double& high) const override;
  void Grow(double& low, double& high) override;
  void AddPieceTo(VyrMathBox& box, double low, double high) const override;

private:
  // Its own parameter serves as the curve's, so evaluation needs no conversion.
  VyrMathLine line_;
};
