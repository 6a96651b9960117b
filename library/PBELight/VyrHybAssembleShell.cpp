/*
 * Sets up the common join base for stitching shells and supplies the identifier of this operator.
 */
#include "VyrHybAssembleShell.h"

#include "VyrErrors.h"
#include "VyrOperatorIds.h"

VyrHybAssembleShell::VyrHybAssembleShell(VyrGeoFactory* factory, VyrTopData* topData, VyrListPtrVyrBody* bodies)
    : VyrExtHybAssemble(factory, topData, bodies, nullptr, 0, ShellStitching) {}

const VyrString* VyrHybAssembleShell::GetOperatorId() {
  // Points at a shared object, so the caller must not free it.
  return &VyrOperatorId_TopAssembleShell;
}

int VyrHybAssembleShell::RunOperator() {
  VyrThrowNotImplemented();
}
