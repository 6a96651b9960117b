/*
 * Forwards the factory and data to the base operator. The numbered operations, the run and the
 * creating function go straight to VyrThrowNotImplemented, so that function returns no pointer,
 * not even null.
 */
#include "VyrTopVoBOperator.h"

#include "VyrErrors.h"

VyrTopVoBOperator::VyrTopVoBOperator(VyrGeoFactory* factory, VyrTopData* data) : VyrTopOperator(factory, data) {}

int VyrTopVoBOperator::Operation1(void*) {
  VyrThrowNotImplemented();
}

int VyrTopVoBOperator::Operation2(void*) {
  VyrThrowNotImplemented();
}

int VyrTopVoBOperator::Operation3(void*) {
  VyrThrowNotImplemented();
}

int VyrTopVoBOperator::Operation4() {
  VyrThrowNotImplemented();
}

int VyrTopVoBOperator::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopVoBOperator* VyrCreateTopVoBOperator(VyrGeoFactory*, VyrTopData*, VyrBody*, const VyrKroVoBCheckOptions&) {
  VyrThrowNotImplemented();
}
