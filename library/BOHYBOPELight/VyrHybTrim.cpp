#include "VyrHybTrim.h"

#include "VyrExtHybTrim.h"

using Ext = VyrExtHybTrim;

VyrHybTrim::VyrHybTrim(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybTrim* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybTrim::SetSimplifyMode(int on) {
  Forward(&Ext::SetSimplifyMode, on);
}
int VyrHybTrim::GetSimplifyMode() {
  return Forward(&Ext::GetSimplifyMode);
}
VyrHybTrimContextForFastRun* VyrHybTrim::GetHybTrimContextForFastRun(unsigned char create) {
  VyrHybTrimContextForFastRun* const context =
      Forward(create ? &Ext::GetOrCreateHybTrimContextForFastRun : &Ext::GetNoCreateHybTrimContextForFastRun);
  if (context) context->AddRef();
  return context;
}
