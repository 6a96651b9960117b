/*
 * Refuses limits that are not positive before they are stored.
 */
#include "VyrTessSettings.h"

#include "VyrErrors.h"
#include "VyrMathConstants.h"

namespace {
double Positive(double limit) {
  // The negated comparison also refuses NaN, which `limit <= 0` would let through. Infinity
  // passes, as it stands for no limit.
  if (!(limit > 0)) throw VyrMathInputError("TessellationLimitNotPositive");
  return limit;
}
}  // namespace

VyrTessSettings::VyrTessSettings(double sag, double step, double maxAngle, int, int, int, const char*)
    : sag_(Positive(sag)), sag1D_(sag), step_(Positive(step)), maxAngle_(Positive(maxAngle)) {}

void VyrTessSettings::SetSag1D(double sag) {
  sag1D_ = Positive(sag);
}

double VyrTessSettings::GetDefaultMaxAngleMin() {
  return VyrPI / 360;
}
double VyrTessSettings::GetDefaultMaxAngleMax() {
  return VyrPI / 3;
}
