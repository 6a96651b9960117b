/*
 * The constructor hands the factory and the data to the base class and does not read the body.
 * Every other member defined here goes straight to VyrThrowNotImplemented, so no setting is stored
 * and no cell is changed.
 */
#include "VyrSimplifyOperator.h"

#include "VyrErrors.h"

VyrSimplifyOperator::VyrSimplifyOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

void VyrSimplifyOperator::SetBody(VyrBody*, VyrDomain*) {
  VyrThrowNotImplemented();
}

int VyrSimplifyOperator::SimplifyCells(VyrCellHashTable&) {
  VyrThrowNotImplemented();
}

int VyrSimplifyOperator::SimplifyByCells(VyrCellHashTable&) {
  VyrThrowNotImplemented();
}

void VyrSimplifyOperator::SetEdgeReporting(VyrKroJournalList*) {
  VyrThrowNotImplemented();
}

void VyrSimplifyOperator::SetLocalGeometricSimplificationMode() {
  VyrThrowNotImplemented();
}

void VyrSimplifyOperator::SetSpecialMode(int) {
  VyrThrowNotImplemented();
}

int VyrSimplifyOperator::RunOperator() {
  VyrThrowNotImplemented();
}
