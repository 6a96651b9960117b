/*
 * Both helpers throw at once, leaving the caller's list and parameter untouched.
 */
#include "VyrCXTools.h"

#include "VyrErrors.h"

void VyrCXTools::GetExpectedCellsForReporting(VyrBody*, VyrListPtrVyrCell&, int, int) {
  VyrThrowNotImplemented();
}

void VyrCXTools::EstimateCenterParamOnFace(VyrFace*, VyrSurParam&) {
  VyrThrowNotImplemented();
}
