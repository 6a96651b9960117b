/*
 * Passes factory and data to the operator base; healing a wire raises the not-implemented error.
 */
#include "VyrHealerOperator.h"

#include "VyrErrors.h"

VyrHealerOperator::VyrHealerOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

void VyrHealerOperator::WireHealer(VyrDomain*, VyrBody*, VyrBody**) {
  VyrThrowNotImplemented();
}
