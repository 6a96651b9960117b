/*
 * Gives numbered access to the cells of a topology or a list, for use in distance searches. An
 * element is created when first asked for and then kept. A lone frozen shell borrows the faces and
 * box tree of VyrFaceTree; otherwise the cells are collected here and the tree is built on first
 * use.
 */
#include "BodyFDM.h"

#include <unordered_set>

#include "VyrDomainsOf.h"
#include "VyrFace.h"
#include "VyrFaceTree.h"
#include "VyrShell.h"

BodyFDM::BodyFDM(const VyrTopology* whole) {
  const VyrDomain* const only = whole->GetNbDomains() == 1 ? whole->GetDomain(1) : nullptr;
  if (only && only->GetTypeId() == VyrShell::kTypeId && only->IsFrozen()) {
    faces_ = VyrFaceTree::Get(static_cast<const VyrShell&>(*only));
    elements_.resize(faces_->GetNbFaces());
    return;
  }
  std::unordered_set<const VyrCell*> known;
  for (const VyrDomain* const domain : VyrDomainsOf(whole)) {
    for (int j = 1; j <= domain->GetNbCells(); ++j) {
      VyrCell* const cell = domain->GetCell(j);
      // A cell met again through another domain is not listed twice; the order of first meeting
      // gives the numbers.
      if (known.insert(cell).second) cells_.push_back(cell);
    }
  }
  elements_.resize(cells_.size());
}

BodyFDM::BodyFDM(const VyrListPtrVyrCell& cells) : cells_(cells.begin(), cells.end()), elements_(cells_.size()) {}

CellFDM* BodyFDM::GetElem(int i) {
  // Numbers run from 1 to GetNbElems, and others give null.
  if (i < 1 || i > GetNbElems()) return nullptr;
  std::unique_ptr<CellFDM>& element = elements_[i - 1];
  if (!element) element = std::make_unique<CellFDM>(faces_ ? faces_->GetFace(i - 1) : cells_[i - 1]);
  return element.get();
}

const VyrBoxTree& BodyFDM::GetTree() {
  if (faces_) return faces_->GetTree();
  if (!tree_) {
    std::vector<VyrMathBox> boxes;
    // Boxes go in by element order, so index 0 in the tree stands for element 1 and callers of
    // Walk add 1.
    for (int i = 1; i <= GetNbElems(); ++i) boxes.push_back(GetElem(i)->GetBox());
    tree_.emplace(boxes);
  }
  return *tree_;
}
