#include "VyrReportedCells.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrHashTable.h"

void VyrGetReportedCells(const VyrBody* body, VyrListPtrVyrCell& cells) {
  if (!body) return;
  VyrCellHashTable found;
  VyrListPtrVyrDomain domains;
  body->GetAllDomains(domains);
  for (const VyrDomain* domain : domains) {
    const int dimension = domain->GetDimension();
    for (int i = 1; i <= domain->GetNbCells(); ++i) {
      if (VyrCell* const cell = domain->GetCell(i)) found.Insert(cell);
    }
    if (dimension < 1 || dimension > 2) continue;
    VyrListPtrVyrCell border;
    domain->GetAllCells(border, dimension - 1);
    for (VyrCell* cell : border) {
      if (cell->GetNbBoundedCells(domain) == 1) found.Insert(cell);
    }
  }
  for (VyrCell* cell : found) cells.Append(cell);
}
