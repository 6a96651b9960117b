/*
 * Hands the factory, the data and the input bodies to the base assemble with the NewShellStitching
 * mode and a null fourth argument. The operator id is answered by address, so a caller must not
 * delete it.
 */
#include "VyrHybNewAssembleShell.h"

#include "VyrErrors.h"
#include "VyrOperatorIds.h"

VyrHybNewAssembleShell::VyrHybNewAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies,
                                               unsigned char fullAuthorised)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, fullAuthorised, NewShellStitching) {}

const VyrString* VyrHybNewAssembleShell::GetOperatorId() {
  return &VyrOperatorId_TopNewJoinShell;
}

int VyrHybNewAssembleShell::RunOperator() {
  VyrThrowNotImplemented();
}

void VyrHybNewAssembleShell::GetImageEdgesFromInitialEdge(VyrEdge*, VyrBody*, VyrFace*, VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}
