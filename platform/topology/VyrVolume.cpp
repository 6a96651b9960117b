#include "VyrVolume.h"

#include "VyrErrors.h"
#include "VyrKronull.h"
#include "VyrShell.h"

VyrVolume::VyrVolume(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

VyrShell* VyrVolume::GetDomain(int i, short* location) const {
  return static_cast<VyrShell*>(VyrCell::GetDomain(i, location));
}

void VyrVolume::ReplaceShell(VyrShell* old, VyrShell* replacement) {
  if (!IsUsable(replacement)) return;
  for (VyrUse& use : GetUses()) {
    if (use.held != old) continue;
    RequireOpen();
    const short location = use.sense == kOwnLocation ? old->GetLocation() : use.sense;
    const int position = GetUses().GetPosition(&use);
    LetGo(&use);
    Hold(replacement, location == replacement->GetLocation() ? kOwnLocation : location, position);
    return;
  }
}
