#include "VyrShell.h"

#include "VyrCell.h"

VyrShell::VyrShell(VyrGeoFactory* factory, int location) : VyrDomain(factory, location) {}

bool VyrShell::IsClosed() const {
  VyrListPtrVyrCell edges;
  GetAllCells(edges, 1);
  return GetNbCells() > 0 &&
         std::all_of(edges.begin(), edges.end(), [&](VyrCell* edge) { return edge->GetNbBoundedCells(this) >= 2; });
}
