#include "VyrPersistentBody.h"

#include "VyrPersistentCell.h"
#include "VyrReportedCells.h"

void VyrPersistentBody::GetAllCells(VyrListPtrVyrPersistentCell& cells, int dimension, void*) const {
  for (int i = 1; i <= cells_.Size(); ++i) {
    if (cells_.Get(i)->GetDimension() == dimension) cells.Append(identities_[i - 1]);
  }
}

VyrCellHashTable* VyrPersistentBody::GetExpectedCellsForReporting_NoDeleteHashTable(void*) {
  if (!reported_.Size()) {
    VyrListPtrVyrCell cells;
    VyrGetReportedCells(body_.get(), cells);
    reported_.Insert(cells);
  }
  return &reported_;
}

VyrPersistentCell* VyrPersistentBody::GetIdentity(const VyrCell* cell) const {
  const int place = cells_.Locate(cell);
  return place ? identities_[place - 1] : nullptr;
}

const std::vector<int>& VyrPersistentBody::GetPlaces(const VyrPersistentCell* identity) const {
  static const std::vector<int> none;
  const auto found = places_.find(identity);
  return found == places_.end() ? none : found->second;
}

void VyrPersistentBody::Enter(VyrCell* cell, VyrPersistentCell* identity) {
  if (!cells_.Insert(cell)) return;
  identities_.push_back(identity);
  places_[identity].push_back(cells_.Size());
}

VyrCell* VyrPersistentCell::GetCellRepresentation(void*, const VyrPersistentBody* body) const {
  const std::vector<int>& places = body->GetPlaces(this);
  return places.empty() ? nullptr : body->cells_.Get(places.front());
}
