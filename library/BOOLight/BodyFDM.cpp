#include "BodyFDM.h"

#include <unordered_set>

#include "VyrCell.h"
#include "VyrDomain.h"

BodyFDM::BodyFDM(const VyrTopology* whole) {
  std::unordered_set<const VyrCell*> known;
  for (int i = 1; i <= whole->GetNbDomains(); ++i) {
    const VyrDomain* const domain = whole->GetDomain(i);
    for (int j = 1; j <= domain->GetNbCells(); ++j) {
      VyrCell* const cell = domain->GetCell(j);
      if (known.insert(cell).second) elements_.emplace_back(cell);
    }
  }
}

BodyFDM::BodyFDM(const VyrListPtrVyrCell& cells) {
  for (VyrCell* cell : cells) elements_.emplace_back(cell);
}

CellFDM* BodyFDM::GetElem(int i) {
  return i >= 1 && i <= GetNbElems() ? &elements_[i - 1] : nullptr;
}

const VyrBoxTree& BodyFDM::GetTree() {
  if (!tree_) {
    std::vector<VyrMathBox> boxes;
    for (CellFDM& element : elements_) boxes.push_back(element.GetBox());
    tree_.emplace(boxes);
  }
  return *tree_;
}
