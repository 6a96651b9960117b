/*
 * Remembers the cells of a body so that those left without holders can later be stripped of their
 * lying links.
 */
#include "VyrReverseTopology.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrErrors.h"
#include "VyrLyingLinks.h"

VyrReverseTopology* VyrReverseTopology::Create(VyrBody* body) {
  if (!body) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  return new VyrReverseTopology(body);
}

VyrReverseTopology::VyrReverseTopology(VyrBody* body) {
  VyrListPtrVyrCell cells;
  body->GetAllCells(cells);
  // Held by reference, so that Run can still ask a cell whether it was deleted meanwhile.
  cells_.assign(cells.begin(), cells.end());
}

void VyrReverseTopology::Run() {
  for (const VyrRef<VyrGeometry>& held : cells_) {
    auto& cell = static_cast<VyrCell&>(*held);
    if (!cell.IsDeleted() && cell.HasLyingLinks() && cell.GetHolders().Size() == 0) cell.GetLyingLinks().RemoveAll();
  }
}
