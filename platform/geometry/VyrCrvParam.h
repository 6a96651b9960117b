#pragma once
#include <iosfwd>
#include <limits>

#include "VyrForward.h"

// Parameter on a curve: a number, and the address of the curve that owns the parametrisation, which is compared and
// never followed. An edge curve has the parameters of its reference curve. A plain value without destruction; the
// default one is unset. Order and differences go by the number alone.
class VyrCrvParam {
public:
  VyrCrvParam() = default;
  VyrCrvParam(double value, const VyrCurve* curve);

  // Keeps the curve.
  void SetParam(double value) { value_ = value; }
  // from + ratio * (to - from), both on one curve; `from` may be the larger one, ratios may lie outside [0, 1].
  void SetParam(double ratio, const VyrCrvParam& from, const VyrCrvParam& to);
  void SetParam(double ratio, const VyrCrvLimits& limits);

  bool IsUnset() const { return value_ != value_; }
  // 0 when unset.
  double GetParam() const { return IsUnset() ? 0.0 : value_; }
  const VyrCurve* GetCurve() const { return curve_; }
  bool IsOnCurve(const VyrCurve* curve) const;

  bool operator<(const VyrCrvParam& other) const { return GetParam() < other.GetParam(); }
  bool operator<=(const VyrCrvParam& other) const { return GetParam() <= other.GetParam(); }
  bool operator>(const VyrCrvParam& other) const { return GetParam() > other.GetParam(); }
  bool operator>=(const VyrCrvParam& other) const { return GetParam() >= other.GetParam(); }
  // Equal within the parameter tolerance of the default set, on one curve; an unset one equals only another unset one.
  bool operator==(const VyrCrvParam& other) const;

private:
  double value_ = std::numeric_limits<double>::quiet_NaN();
  const VyrCurve* curve_ = nullptr;
};

std::ostream& operator<<(std::ostream& stream, const VyrCrvParam& param);
