/*
 * Each query goes straight to VyrThrowNotImplemented; it reads no face and leaves the caller's
 * output argument untouched.
 */
#include "VyrRibbonsReorderTracker.h"

#include "VyrErrors.h"

int VyrRibbonsReorderTracker::GetRadius(VyrFace*, double&) {
  VyrThrowNotImplemented();
}

int VyrRibbonsReorderTracker::GetRadiusType(VyrFace*, VyrFilletRadiusType&) {
  VyrThrowNotImplemented();
}

int VyrRibbonsReorderTracker::GetSectionType(VyrFace*, VyrFilletSectionType&) {
  VyrThrowNotImplemented();
}
