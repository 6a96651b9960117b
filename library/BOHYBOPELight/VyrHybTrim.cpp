/*
 * Passes the simplify mode of a trim operator to its extension and gives access to the extension's
 * context for fast runs.
 */
#include "VyrHybTrim.h"

#include "VyrExtHybTrim.h"

VyrHybTrim::VyrHybTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybTrim* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybTrim::SetSimplifyMode(int on) {
  Forward(&VyrExtHybTrim::SetSimplifyMode, on);
}
int VyrHybTrim::GetSimplifyMode() {
  return Forward(&VyrExtHybTrim::GetSimplifyMode);
}
// With create at zero the answer may be null. A context that exists gets one more reference, which
// the caller then holds and has to release.
VyrHybTrimContextForFastRun* VyrHybTrim::GetHybTrimContextForFastRun(unsigned char create) {
  VyrHybTrimContextForFastRun* const context = Forward(create ? &VyrExtHybTrim::GetOrCreateHybTrimContextForFastRun
                                                              : &VyrExtHybTrim::GetNoCreateHybTrimContextForFastRun);
  if (context) context->AddRef();
  return context;
}
