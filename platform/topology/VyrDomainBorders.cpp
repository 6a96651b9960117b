#include "VyrDomainBorders.h"

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"

void VyrTopDomainBoundingCells(const VyrBody* body, VyrListPtrVyrCell& cells, int dimension, const VyrDomain* domain) {
  VyrListPtrVyrDomain domains;
  if (domain) {
    domains.Append(const_cast<VyrDomain*>(domain));
  } else {
    body->GetAllDomains(domains, 0, 2);
  }
  for (const VyrDomain* const one : domains) {
    VyrListPtrVyrCell all;
    one->GetAllCells(all, dimension);
    for (VyrCell* const cell : all) {
      if (cell->GetNbBoundedCells(one) < 2) cells.AppendIfAbsent(cell);
    }
  }
}
