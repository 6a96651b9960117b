#include "VyrCutOperands.h"

#include <algorithm>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrDomain.h"

bool VyrCutOperands::Hold(const VyrTopology* object) const {
  return !operands_.Size() || std::ranges::any_of(operands_, [&](const VyrTopology* it) { return object->IsIn(it); });
}

const VyrDomain* VyrCutOperands::GetDomain(const VyrCell* cell, short& sense) const {
  sense = 1;
  for (const VyrUse& use : cell->GetHolders()) {
    if (use.holder->GetRole() != VyrTopology::kDomain || !Hold(use.holder)) continue;
    if (std::abs(use.sense) == 1) sense = use.sense;
    return static_cast<const VyrDomain*>(use.holder);
  }
  return nullptr;
}

short VyrCutOperands::GetSense(const VyrCell* cell) const {
  short sense = 1;
  GetDomain(cell, sense);
  return sense;
}

void VyrCutOperands::GetBoundedCells(const VyrCell* cell, VyrListPtrVyrCell& cells) const {
  VyrListPtrVyrCell all;
  cell->GetBoundedCells(nullptr, all);
  for (VyrCell* const bounded : all) {
    if (Hold(bounded)) cells.AppendIfAbsent(bounded);
  }
}
