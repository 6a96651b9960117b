#pragma once
#include "VyrMathCurve.h"
#include "VyrMathDirection.h"
#include "VyrMathPoint.h"

// Unbounded line. Its point at t is origin + t * scale * direction.
class VyrMathLine : public VyrMathCurve {
public:
  static constexpr int kTypeId = 0x3500003;

  VyrMathLine() = default;
  // The length of the vector becomes the scale: 1 for a VyrMathDirection, and parameters are lengths.
  VyrMathLine(const VyrMathPoint& origin, const VyrMathVector& direction) { Set(origin, direction); }
  // The two points are the parameters 0 and 1.
  VyrMathLine(const VyrMathPoint& start, const VyrMathPoint& end) { Set(start, end - start); }
  void Set(const VyrMathPoint& origin, const VyrMathVector& direction);

  bool IsATypeOf(int typeId) const override { return VyrIsATypeOf(kTypeId, typeId); }
  const char* GetClassName() const override { return "VyrMathLine"; }

  const VyrMathPoint& GetOrigin() const { return origin_; }
  const VyrMathDirection& GetDirection() const { return direction_; }
  // 0 only for a line through two equal points.
  double GetScale() const { return scale_; }

  VyrMathPoint Eval(double t) const { return origin_ + direction_ * (t * scale_); }
  // Parameter of the orthogonal foot of a point, and the foot.
  double GetParam(const VyrMathPoint& point) const { return scale_ > 0 ? (point - origin_) * direction_ / scale_ : 0; }
  VyrMathPoint Project(const VyrMathPoint& point) const {
    return origin_ + direction_ * ((point - origin_) * direction_);
  }

  double SquareDistanceTo(const VyrMathPoint& point) const { return ((point - origin_) ^ direction_).SquareNorm(); }
  double DistanceTo(const VyrMathPoint& point) const { return std::sqrt(SquareDistanceTo(point)); }
  // Parameters of the closest points. The diagnostic is 1 for one pair, 0 for parallel lines, where any pair stands in
  // t0 and t1.
  double DistanceTo(const VyrMathLine& other, double& t0, double& t1, int& diagnostic) const;

private:
  VyrMathPoint origin_;
  VyrMathDirection direction_;
  double scale_ = 1;
};
