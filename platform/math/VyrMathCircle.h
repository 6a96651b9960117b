/*
 * Describes a circle by a plane built from its center, u and v, and by a radius. Eval turns an
 * angle into two plane coordinates and lets the plane make the point.
 */
#pragma once
#include "VyrMathCurve.h"
#include "VyrMathPlane.h"

// Circle in space. Its parameter is the angle from u towards v.
class VyrMathCircle : public VyrMathCurve {
public:
  static constexpr int kTypeId = 0x3310004;

  VyrMathCircle(const VyrMathPoint& center, const VyrMathDirection& u, const VyrMathDirection& v, double radius)
      : plane_(center, u, v), radius_(radius) {}

  bool IsATypeOf(int typeId) const override { return VyrIsATypeOf(kTypeId, typeId); }
  const char* GetClassName() const override { return "VyrMathCircle"; }

  double GetRadius() const { return radius_; }
  const VyrMathPoint& GetCenter() const { return plane_.GetOrigin(); }
  const VyrMathPlane& GetPlane() const { return plane_; }
  // In radians: with radius 2, angle 0 asks the plane for (2, 0).
  VyrMathPoint Eval(double angle) const { return plane_.Eval(radius_ * std::cos(angle), radius_ * std::sin(angle)); }

private:
  VyrMathPlane plane_;
  double radius_;
};
