#include "VyrKroTouchedGarbageCollector.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"

VyrKroTouchedGarbageCollector::VyrKroTouchedGarbageCollector(VyrBody* body) {
  if (!body) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  VyrListPtrVyrCell cells;
  body->GetAllCells(cells);
  cells_.assign(cells.begin(), cells.end());
}

// From faces down: a vertex is used until its edges are gone.
void VyrKroTouchedGarbageCollector::Run() {
  for (const VyrRef<VyrGeometry>& cell : cells_) {
    if (!cell->IsDeleted() && !cell->IsUsed()) cell->GetFactory()->Remove(cell.get());
  }
  cells_.clear();
}
