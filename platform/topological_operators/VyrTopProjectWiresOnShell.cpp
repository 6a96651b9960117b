/*
 * Hands wires and support to the common lay-on-shell base; the direction and the flag are not
 * stored. The setters, the run and the result queries end in VyrThrowNotImplemented, and the lists
 * of correspondences stay untouched.
 */
#include "VyrTopProjectWiresOnShell.h"

#include "VyrErrors.h"

VyrTopProjectWiresOnShell::VyrTopProjectWiresOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrMathDirection*,
                                                     VyrBody* wires, VyrBody* support, bool)
    : VyrTopLayOnShell(factory, data, wires, support) {}

void VyrTopProjectWiresOnShell::SetMaxDistanceValue(double) {
  VyrThrowNotImplemented();
}

void VyrTopProjectWiresOnShell::SetSmartContext(int) {
  VyrThrowNotImplemented();
}

int VyrTopProjectWiresOnShell::RunOperator() {
  VyrThrowNotImplemented();
}

VyrBody* VyrTopProjectWiresOnShell::GetResult(VyrKroJournalList*) {
  VyrThrowNotImplemented();
}

void VyrTopProjectWiresOnShell::GetCorrespondences(VyrListPtrVyrCell&, VyrListPtrVyrCell&, VyrListPtrVyrCell&,
                                                   VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

// Ends in the throw before an operator is constructed, so the caller gets no pointer, not even a
// null one.
VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShell(VyrGeoFactory*, VyrTopData*, VyrMathDirection*, VyrBody*,
                                                           VyrBody*) {
  VyrThrowNotImplemented();
}

// Behaves as the plain creator does: the error reaches the caller here too.
VyrTopProjectWiresOnShell* VyrCreateTopProjectWiresOnShellTrapError(VyrGeoFactory*, VyrTopData*, VyrMathDirection*,
                                                                    VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
