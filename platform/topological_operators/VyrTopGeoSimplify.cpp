/*
 * Passes factory and data to the base operator and leaves the body aside. Both numbered operations
 * and the run end in VyrThrowNotImplemented, so none of them returns a status.
 */
#include "VyrTopGeoSimplify.h"

#include "VyrErrors.h"

VyrTopGeoSimplify::VyrTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

int VyrTopGeoSimplify::Operation1(void*) {
  VyrThrowNotImplemented();
}

int VyrTopGeoSimplify::Operation2() {
  VyrThrowNotImplemented();
}

int VyrTopGeoSimplify::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopGeoSimplify* VyrCreateTopGeoSimplify(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopGeoSimplify(factory, data, body);
}
