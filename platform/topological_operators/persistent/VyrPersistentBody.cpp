/*
 * Keeps the identities of the cells of one body. The table cells_ counts from 1 and identities_
 * from 0, so the cell at place p has identity p - 1, and places_ leads back from an identity to
 * all its cells. While namesCells_ is set, identities are created on demand by GetIdentity, or for
 * all remaining cells by Complete, which then clears it.
 */
#include "VyrPersistentBody.h"

#include <utility>

#include "VyrPersistentCell.h"
#include "VyrPersistentCellInfra.h"
#include "VyrReportedCells.h"

void VyrPersistentBody::GetAllCells(VyrListPtrVyrPersistentCell& cells, int dimension, void*) const {
  Complete();
  for (int i = 1; i <= cells_.Size(); ++i) {
    if (cells_.Get(i)->GetDimension() == dimension) cells.Append(identities_[i - 1]);
  }
}

VyrCellHashTable* VyrPersistentBody::GetExpectedCellsForReporting_NoDeleteHashTable(void*) {
  // Filled at the first request and kept; the caller gets the body's own table, not a copy.
  if (!reported_.Size()) {
    VyrListPtrVyrCell cells;
    VyrGetReportedCells(body_.get(), cells);
    reported_.Insert(cells);
  }
  return &reported_;
}

VyrPersistentCell* VyrPersistentBody::GetIdentity(const VyrCell* cell) const {
  if (const int place = cells_.Locate(cell)) return identities_[place - 1];
  if (!namesCells_ || !cell->IsIn(body_.get())) return nullptr;
  Enter(const_cast<VyrCell*>(cell), namesCells_->CreateCell(cell->GetDimension()));
  return identities_.back();
}

void VyrPersistentBody::Complete() const {
  if (!namesCells_) return;
  // Builds fresh tables ordered by dimension, reusing the identities already given out, and swaps
  // them in. Places obtained earlier are no longer valid afterwards.
  VyrPersistentBody all(body_.get());
  for (int dimension = 0; dimension <= 3; ++dimension) {
    VyrListPtrVyrCell cells;
    body_->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) {
      const int place = cells_.Locate(cell);
      all.Enter(cell, place ? identities_[place - 1] : namesCells_->CreateCell(dimension));
    }
  }
  std::swap(cells_, all.cells_);
  std::swap(identities_, all.identities_);
  std::swap(places_, all.places_);
  namesCells_ = nullptr;
}

VyrListPtrVyrGeometry VyrPersistentBody::FindCellsWithoutIdentity() const {
  VyrListPtrVyrGeometry found;
  for (int dimension = 0; namesCells_ && dimension <= 3; ++dimension) {
    VyrListPtrVyrCell cells;
    body_->GetAllCells(cells, dimension);
    for (VyrCell* const cell : cells) {
      if (!cells_.Locate(cell)) found.Append(cell);
    }
  }
  return found;
}

const std::vector<int>& VyrPersistentBody::GetPlaces(const VyrPersistentCell* identity) const {
  static const std::vector<int> none;
  const auto found = places_.find(identity);
  return found == places_.end() ? none : found->second;
}

void VyrPersistentBody::Enter(VyrCell* cell, VyrPersistentCell* identity) const {
  // A cell entered before keeps its first identity, which also keeps the tables in step.
  if (!cells_.Insert(cell)) return;
  identities_.push_back(identity);
  places_[identity].push_back(cells_.Size());
}

VyrCell* VyrPersistentCell::GetCellRepresentation(void*, const VyrPersistentBody* body) const {
  // An identity may stand for several cells, such as the pieces of a split one; the first entered
  // represents it.
  const std::vector<int>& places = body->GetPlaces(this);
  return places.empty() ? nullptr : body->cells_.Get(places.front());
}
