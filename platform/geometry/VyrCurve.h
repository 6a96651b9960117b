#pragma once
#include <vector>

#include "VyrCrvEvalCommand.h"
#include "VyrCrvLimits.h"
#include "VyrGeometry.h"
#include "VyrMathPoint.h"
#include "VyrMathVector.h"

// Point and derivatives in the curve's own parameter, not normalised.
struct VyrCrvEvalLocal {
  VyrMathPoint point;
  VyrMathVector d1, d2, d3;
};

// Curve in space; base of p-curves and edge curves, which answer everything here in space as well. Parameters are
// lengths or near them. A curve grows in place: old parameters keep their points.
class VyrCurve : public VyrGeometry {
public:
  VYR_META_CLASS(VyrCurve, VyrGeometry)
  static constexpr int kTypeId = 0x3000002;
  int GetTypeId() const override { return kTypeId; }
  int GetDimension() const override { return 1; }

  // An unset or foreign parameter throws.
  void Eval(const VyrCrvParam& at, VyrCrvEvalCommand command, VyrCrvEvalLocal& result) const;
  VyrMathPoint EvalPoint(const VyrCrvParam& at) const;
  VyrMathVector EvalFirstDerivative(const VyrCrvParam& at) const;
  VyrMathVector EvalSecondDerivative(const VyrCrvParam& at) const;
  // The plain number of a parameter on this curve; throws for an unset or foreign one.
  virtual double ReadParam(const VyrCrvParam& at) const;
  // Evaluates by plain number up to the derivative of that order (0 to 3), also beyond the limits: for engines that
  // evaluate by the thousand.
  virtual void EvalAt(double t, int order, VyrCrvEvalLocal& result) const = 0;

  // Present range, low end first.
  VyrCrvLimits GetLimits() const;
  // Where the curve is defined without an extension; contains the present range.
  VyrCrvLimits GetMaxLimits() const;
  // Inside the maximal ones. Vertices of edges on the curve do not move.
  void SetLimits(const VyrCrvLimits& limits);
  // Grows both ranges in place as far as the shape allows; false when that falls short.
  bool Extend(const VyrCrvLimits& wanted);
  // 1 when the point lies on the curve within the resolution, else 0.
  virtual int GetParam(const VyrMathPoint& point, VyrCrvParam& param) const;
  // Same place within this curve's parameter tolerance; the two ends of a closed curve are not.
  bool IsEqualForCrvParam(const VyrCrvParam& a, const VyrCrvParam& b) const;
  // 0 same parameter, 1 other parameter but points within the resolution, 2 two distinct points.
  int CompareParams(const VyrCrvParam& a, const VyrCrvParam& b) const;
  // Both ends of the present limits at one point.
  bool IsClosed() const;
  // A straight line at constant speed.
  virtual bool IsStraight() const { return false; }
  // The parameters inside the range at which a derivative may jump, in order.
  virtual void GetBreaks(double low, double high, std::vector<double>& breaks) const;
  // The knots of the curve itself inside the range, without those of a surface that it lies on.
  virtual void GetKnots(double low, double high, std::vector<double>& knots) const;
  // Pieces between the knots of the curve itself, over its present limits.
  int GetNbArcs() const;
  // The curve whose parameters are this one's: itself, or the reference curve of an edge curve.
  virtual const VyrCurve* GetParamOwner() const { return this; }

  bool GetBoundingBox(VyrMathBox& box) const override;
  // Of a piece; holds it wholly.
  bool GetBoundingBox(VyrMathBox& box, const VyrCrvLimits* limits) const;
  // New mathematical line or circle, deleted by the caller; null for another shape. Its parameters agree with the
  // curve's when the orientation is 1; the angle of a circle is proportional to them. Limits that hold nothing become
  // the curve's own.
  virtual VyrMathCurve* GetMathCurve(VyrCrvLimits* limits = nullptr, int* sameOrientation = nullptr) const;
  // The simplest curve that shows the shape, with its limits and sense against this one.
  virtual VyrCurve* GetUnderlyingCurve(VyrCrvLimits& limits, short* orientation = nullptr) const;
  virtual bool IsContaining(const VyrCurve* curve, short* orientation = nullptr) const;
  // Same points in space after the move. No when in doubt.
  bool IsSameCurve(const VyrCurve* other, const VyrMathTransformation* move = nullptr) const;
  // The move maps the curve onto itself. No when in doubt.
  bool IsInvariant(const VyrMathTransformation& move) const;

protected:
  using VyrGeometry::VyrGeometry;
  // Where the curve is defined.
  virtual void GetMaxRange(double& low, double& high) const = 0;
  // Grows the shape towards a range that contains the present one, and cuts the range to what it reached.
  virtual void Grow(double& low, double& high) = 0;
  // Every change of the present range after the curve is made; the range lies where the curve is defined.
  virtual void SetRange(double low, double high) { low_ = low, high_ = high; }
  virtual void AddPieceTo(VyrMathBox& box, double low, double high) const = 0;
  // A line or circle of this shape whose parameter 0 lies at the place and which runs along the vector. The caller's.
  static VyrMathCurve* PlaceShape(const VyrMathCurve& shape, const VyrMathPoint& start, const VyrMathVector& along);
  // For curves that are neither lines nor circles.
  virtual bool HasSamePoles(const VyrCurve& other, const VyrMathTransformation& move) const;

  double low_ = 0, high_ = 0;
};
