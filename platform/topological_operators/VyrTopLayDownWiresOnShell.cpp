/*
 * Sets up a lay-down of wires on a support through the common base class. The setters, the run and
 * the queries about lost parts end in VyrThrowNotImplemented, so the output lists are left as they
 * came in.
 */
#include "VyrTopLayDownWiresOnShell.h"

#include "VyrErrors.h"

// The base gets wires and support only; the target is not passed on.
VyrTopLayDownWiresOnShell::VyrTopLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, VyrBody* wires,
                                                     VyrBody* support)
    : VyrTopLayOnShell(factory, data, wires, support) {}

void VyrTopLayDownWiresOnShell::SetTolerance(double) {
  VyrThrowNotImplemented();
}

void VyrTopLayDownWiresOnShell::ActivateOldJournal() {
  VyrThrowNotImplemented();
}

int VyrTopLayDownWiresOnShell::RunOperator() {
  VyrThrowNotImplemented();
}

unsigned char VyrTopLayDownWiresOnShell::IsCompletelyLaidDown() {
  VyrThrowNotImplemented();
}

unsigned char VyrTopLayDownWiresOnShell::GetEdgesWithParams(VyrListPtrVyrEdge&, VyrRawColl<VyrCrvParam>&) {
  VyrThrowNotImplemented();
}

VyrTopLayDownWiresOnShell* VyrCreateLayDownWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* target,
                                                        VyrBody* wires, VyrBody* support) {
  return new VyrTopLayDownWiresOnShell(factory, data, target, wires, support);
}
