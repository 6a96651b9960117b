/*
 * Hands out a volume's domains as shells; the unchecked cast relies on that.
 */
#include "VyrVolume.h"

#include "VyrShell.h"

VyrVolume::VyrVolume(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

VyrShell* VyrVolume::GetDomain(int i, short* location) const {
  return static_cast<VyrShell*>(VyrCell::GetDomain(i, location));
}
