/*
 * Passes each call on to the extension object that does the work, and offers the creation function
 * that pairs the two objects, or returns null when the factory, the wire body or the shell body is
 * missing.
 */
#include "VyrExtrapolWireToShellBoundaryImp.h"

#include "VyrExtrapolWireToShellBoundaryExt.h"
#include "VyrIsMissing.h"

int VyrExtrapolWireToShellBoundaryImp::RunOperator() {
  return RequireExtensible()->RunOperator();
}

void VyrExtrapolWireToShellBoundaryImp::SetToleranceForLayDown(double tolerance) {
  // The cast relies on VyrCreateExtrapolWireToShellBoundary, which gives each object it makes this
  // type of extension.
  static_cast<VyrExtrapolWireToShellBoundaryExt*>(GetExtensible())->SetToleranceForLayDown(tolerance);
}

bool VyrExtrapolWireToShellBoundaryImp::GetExtrapolationDone() {
  return static_cast<VyrExtrapolWireToShellBoundaryExt*>(GetExtensible())->GetExtrapolationDone();
}

VyrExtrapolWireToShellBoundary* VyrCreateExtrapolWireToShellBoundary(VyrGeoFactory* factory, VyrTopData* topData,
                                                                     VyrBody* wireBody, VyrBody* shellBody,
                                                                     VyrDynExtrapolationMode mode) {
  if (VyrIsMissing({factory, wireBody, shellBody})) return nullptr;
  auto* const extension = new VyrExtrapolWireToShellBoundaryExt(factory, topData, wireBody, shellBody, mode);
  return new VyrExtrapolWireToShellBoundaryImp(factory, topData, extension);
}
