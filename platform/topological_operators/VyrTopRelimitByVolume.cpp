/*
 * Passes the factory and the data on to the base operator and keeps neither body. The numbered
 * operations, the mode setter and the run go straight to VyrThrowNotImplemented, so creating the
 * operator is what completes here.
 */
#include "VyrTopRelimitByVolume.h"

#include "VyrErrors.h"

VyrTopRelimitByVolume::VyrTopRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody*)
    : VyrTopOperator(factory, data) {}

int VyrTopRelimitByVolume::Operation1() {
  VyrThrowNotImplemented();
}

int VyrTopRelimitByVolume::Operation2() {
  VyrThrowNotImplemented();
}

int VyrTopRelimitByVolume::Operation3() {
  VyrThrowNotImplemented();
}

void VyrTopRelimitByVolume::SetMode(int) {
  VyrThrowNotImplemented();
}

int VyrTopRelimitByVolume::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopRelimitByVolume* VyrCreateRelimitByVolume(VyrGeoFactory* factory, VyrTopData* data, VyrBody* relimited,
                                                VyrBody* volume) {
  return new VyrTopRelimitByVolume(factory, data, relimited, volume);
}
