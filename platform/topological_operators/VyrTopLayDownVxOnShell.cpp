/*
 * Hands the vertices as source and the shell as support to the common lay-on-shell base, in that
 * order. Setting a tolerance and running both end in VyrThrowNotImplemented, so only creation
 * completes.
 */
#include "VyrTopLayDownVxOnShell.h"

#include "VyrErrors.h"

VyrTopLayDownVxOnShell::VyrTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices,
                                               VyrBody* support)
    : VyrTopLayOnShell(factory, data, vertices, support) {}

void VyrTopLayDownVxOnShell::SetTolerance(double) {
  VyrThrowNotImplemented();
}

int VyrTopLayDownVxOnShell::RunOperator() {
  VyrThrowNotImplemented();
}

VyrTopLayDownVxOnShell* VyrCreateTopLayDownVxOnShell(VyrGeoFactory* factory, VyrTopData* data, VyrBody* vertices,
                                                     VyrBody* support) {
  return new VyrTopLayDownVxOnShell(factory, data, vertices, support);
}
