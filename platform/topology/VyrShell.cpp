/*
 * Takes a shell without cells as open, before any free border is sought.
 */
#include "VyrShell.h"

#include "VyrFaceTree.h"

VyrShell::VyrShell(VyrGeoFactory* factory, int location) : VyrDomain(factory, location) {}

bool VyrShell::IsClosed() const {
  return GetNbCells() > 0 && VyrFaceTree::GetFreeBorder(*this).Size() == 0;
}
