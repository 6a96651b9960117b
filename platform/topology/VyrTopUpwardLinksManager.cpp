/*
 * Answers which bodies and cells stand above a cell, for a fixed set of bodies. Each table is
 * built at the first request and then kept; nothing here refreshes it, so after a change of the
 * topology a new manager is needed.
 */
#include "VyrTopUpwardLinksManager.h"

#include "VyrBody.h"
#include "VyrEdge.h"

VyrTopUpwardLinksManager::VyrTopUpwardLinksManager(const VyrListPtrVyrBody& bodies) : bodies_(bodies) {
  bodies_.RemoveNulls();
}

VyrTopUpwardLinksManager::~VyrTopUpwardLinksManager() = default;

HashTableAssocList* VyrTopUpwardLinksManager::GetBodiesOfCell() {
  if (bodiesOfCell_) return bodiesOfCell_.get();
  bodiesOfCell_ = std::make_unique<HashTableAssocList>();
  for (VyrBody* const body : bodies_) {
    VyrListPtrVyrCell cells;
    body->GetAllCells(cells);
    for (VyrCell* const cell : cells) (*bodiesOfCell_)[cell].Append(body);
  }
  return bodiesOfCell_.get();
}

HashTableAssocList* VyrTopUpwardLinksManager::GetUpwardCells() {
  if (!upward_) upward_.reset(CellHashTableAssocList::CreateFromTopology(bodies_, true, true, true, true, false));
  return upward_.get();
}

HashTableAssocList* VyrTopUpwardLinksManager::GetBodyLinks(VyrBody* body) {
  const int position = bodies_.Locate(body);
  // Positions count from 1, and 0 means that the body is not managed here. The body at position 3
  // has its table in links_[2].
  if (position == 0) return nullptr;
  links_.resize(bodies_.Size());
  std::unique_ptr<CellHashTableAssocList>& links = links_[position - 1];
  if (!links) links.reset(CellHashTableAssocList::CreateFromTopology(body, true, true, true, true, false));
  return links.get();
}

bool VyrTopUpwardLinksManager::IsFreeEdge(VyrEdge* edge, VyrListPtrVyrBody* bodies) {
  if (bodies) {
    if (const VyrRawCollPV* const holders = GetBodiesOfCell()->Find(edge)) {
      for (void* const body : *holders) bodies->Append(static_cast<VyrBody*>(body));
    }
  }
  const VyrRawCollPV* const faces = GetUpwardCells()->Find(edge);
  // An edge without an entry in the table is not free either.
  return faces && faces->Size() == 1;
}
