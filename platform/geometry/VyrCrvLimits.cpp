/*
 * Keeps a range on a curve as two ordered parameters that share one owner. New ends go through
 * SetExtremities, which orders them, refuses two different curves and turns an unset end into an
 * empty range; the queries rely on that order and test for emptiness first.
 */
#include "VyrCrvLimits.h"

#include <cmath>

#include "VyrErrors.h"
#include "VyrMathConstants.h"
#include "VyrTolerance.h"

namespace {

bool IsUnbounded(const VyrCrvParam& param) {
  return !(std::abs(param.GetParam()) < VyrMathInfinite);
}

}  // namespace

VyrCrvLimits::VyrCrvLimits(const VyrCrvParam& a, const VyrCrvParam& b, int) {
  SetExtremities(a, b);
}

void VyrCrvLimits::SetExtremities(const VyrCrvParam& a, const VyrCrvParam& b) {
  if (a.IsUnset() || b.IsUnset()) return SetEmpty();
  if (a.GetCurve() != b.GetCurve()) throw VyrKroInputError("CrvLimitsInTwoCurves");
  low_ = a;
  high_ = b;
  if (high_ < low_) std::swap(low_, high_);
}

void VyrCrvLimits::GetExtremities(VyrCrvParam& low, VyrCrvParam& high) const {
  low = low_;
  high = high_;
}

void VyrCrvLimits::SetLow(const VyrCrvParam& low) {
  // An end on another curve starts the range anew at that single place instead of throwing.
  const bool isAlone = IsEmpty() || high_.GetCurve() != low.GetCurve();
  SetExtremities(low, isAlone ? low : high_);
}

void VyrCrvLimits::SetHigh(const VyrCrvParam& high) {
  const bool isAlone = IsEmpty() || low_.GetCurve() != high.GetCurve();
  SetExtremities(isAlone ? high : low_, high);
}

int VyrCrvLimits::GetState() const {
  if (low_.IsUnset() || high_.IsUnset()) return 1;
  return IsUnbounded(low_) || IsUnbounded(high_) ? 2 : 0;
}

void VyrCrvLimits::AddInside(const VyrCrvParam& param) {
  if (param.IsUnset()) return;
  if (IsEmpty()) return SetExtremities(param, param);
  if (param.GetCurve() != low_.GetCurve()) throw VyrKroInputError("CrvLimitsInTwoCurves");
  if (param < low_) low_ = param;
  if (param > high_) high_ = param;
}

bool VyrCrvLimits::IsContaining(const VyrCrvParam& param, double tolerance) const {
  if (IsEmpty() || param.IsUnset() || param.GetCurve() != low_.GetCurve()) return false;
  const double margin = tolerance + VyrGetDefaultTolerance().GetParametricTolerance();
  return param.GetParam() >= low_.GetParam() - margin && param.GetParam() <= high_.GetParam() + margin;
}

bool VyrCrvLimits::IsContaining(const VyrCrvLimits& other, double tolerance) const {
  // An empty range has unset ends, so no range contains it.
  return IsContaining(other.low_, tolerance) && IsContaining(other.high_, tolerance);
}

double VyrCrvLimits::SetToIntersection(const VyrCrvLimits& other) {
  if (IsEmpty() || other.IsEmpty() || low_.GetCurve() != other.low_.GetCurve()) {
    // Without a common curve there is no distance to report, hence the infinite negative length.
    SetEmpty();
    return -VyrMathInfinite;
  }
  // [0, 5] and [5, 9] give length 0 and the single place 5; [0, 5] and [7, 9] give -2 and an empty
  // range.
  const VyrCrvParam low = std::max(low_, other.low_), high = std::min(high_, other.high_);
  const double length = high.GetParam() - low.GetParam();
  if (length >= 0) {
    SetExtremities(low, high);
  } else {
    SetEmpty();
  }
  return length;
}
