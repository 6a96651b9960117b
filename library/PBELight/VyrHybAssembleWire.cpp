/*
 * Sets up the same join base for stitching wires, with an operator identifier of its own.
 */
#include "VyrHybAssembleWire.h"

#include "VyrErrors.h"
#include "VyrOperatorIds.h"

// Only the last argument, the stitching mode, differs from what the shell join passes.
VyrHybAssembleWire::VyrHybAssembleWire(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, 0, WireStitching) {}

const VyrString* VyrHybAssembleWire::GetOperatorId() {
  return &VyrOperatorId_TopAssembleWire;
}

int VyrHybAssembleWire::RunOperator() {
  VyrThrowNotImplemented();
}
