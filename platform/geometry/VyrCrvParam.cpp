/*
 * Ties a number to the curve that owns its parametrisation, so that values from different curves
 * can be told apart by comparing addresses.
 */
#include "VyrCrvParam.h"

#include <cmath>
#include <ostream>

#include "VyrCrvLimits.h"
#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrTolerance.h"

VyrCrvParam::VyrCrvParam(double value, const VyrCurve* curve)
    : value_(value), curve_(curve ? curve->GetParamOwner() : nullptr) {}

void VyrCrvParam::SetParam(double ratio, const VyrCrvParam& from, const VyrCrvParam& to) {
  if (from.curve_ != to.curve_) throw VyrKroInputError("CrvParamInTwoCurves");
  *this = from;
  value_ = std::lerp(from.value_, to.value_, ratio);
}

void VyrCrvParam::SetParam(double ratio, const VyrCrvLimits& limits) {
  SetParam(ratio, limits.GetLow(), limits.GetHigh());
}

bool VyrCrvParam::IsOnCurve(const VyrCurve* curve) const {
  return curve && curve_ == curve->GetParamOwner();
}

bool VyrCrvParam::operator==(const VyrCrvParam& other) const {
  // Unset is stored as not-a-number, which never compares equal, so it is settled before the
  // numbers.
  if (IsUnset() || other.IsUnset()) return IsUnset() && other.IsUnset();
  return curve_ == other.curve_ && std::abs(value_ - other.value_) <= VyrGetDefaultTolerance().GetParametricTolerance();
}

std::ostream& operator<<(std::ostream& stream, const VyrCrvParam& param) {
  return stream << param.GetParam();
}
