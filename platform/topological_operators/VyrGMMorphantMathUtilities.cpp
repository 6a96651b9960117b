/*
 * Leaves through VyrThrowNotImplemented, with the box of the caller unchanged.
 */
#include "VyrGMMorphantMathUtilities.h"

#include "VyrErrors.h"

void VyrGMMorphantMathUtilities::AvoidFlatMathBox(VyrMathBox&, VyrGeoFactory*) {
  VyrThrowNotImplemented();
}
