/*
 * Hands the factory to the operator base; running, both operations and the creating function raise
 * the not-implemented error, so no operator is returned.
 */
#include "VyrGeoPublishOperator.h"

#include "VyrErrors.h"

VyrGeoPublishOperator::VyrGeoPublishOperator(VyrGeoFactory* factory) : VyrKroOperator(factory) {}

int VyrGeoPublishOperator::Operation1() {
  VyrThrowNotImplemented();
}

int VyrGeoPublishOperator::Operation2() {
  VyrThrowNotImplemented();
}

int VyrGeoPublishOperator::RunOperator() {
  VyrThrowNotImplemented();
}

VyrGeoPublishOperator* VyrCreateGeoPublishOperator(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrIKroObject*) {
  VyrThrowNotImplemented();
}
