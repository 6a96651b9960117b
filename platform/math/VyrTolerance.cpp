/*
 * Checks a tolerance set when it is constructed, and holds the default set in a function static,
 * so that initializers elsewhere can already ask for it.
 */
#include "VyrTolerance.h"

#include <cmath>

#include "VyrErrors.h"
#include "VyrKronull.h"

VyrTolerance::VyrTolerance(double resolution, double scale, int scaleCategory)
    : resolution_(resolution), scale_(scale), scaleCategory_(scaleCategory) {
  if (GetErrorCount() > 0) {
    VyrMathInputError error("MathInconsistentTolerance", "VyrMathematics");
    error.SetNLSParameters(2, std::to_string(resolution).c_str(), std::to_string(scale).c_str());
    throw error;
  }
}

int VyrTolerance::GetErrorCount() const {
  // Written so that a NaN counts as an error.
  const bool scaleIsSound = scale_ > 0 && std::isfinite(scale_);
  // The resolution must exceed 1e-6 and stay below 1e6 times the scale, which also refuses zero
  // and infinity.
  const bool orderIsSound = GetSmallLength() < GetLengthTolerance() && resolution_ < GetModelSize();
  return !scaleIsSound + !orderIsSound;
}

const VyrTolerance& VyrGetDefaultTolerance() {
  static const VyrTolerance set;
  return set;
}

void VyrToleranceError(const VyrTolerance&) {
  VyrKronull();
}
