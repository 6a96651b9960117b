/*
 * Builds tables that lead from a cell to a list of cells, either from the topology itself or from
 * a journal of what operations did to their input. The CreateFromTopology overloads differ only in
 * how they gather cells; they end in MakeUpwardLinks, which hands a new table to the caller. The
 * journal functions split each item into the cells before and the cells after, and pair those of
 * equal dimension through the free Associate, which in turn calls the member of that name.
 */
#include "CellHashTableAssocList.h"

#include "VyrBody.h"
#include "VyrBoundedWalk.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"

namespace {
using Kinds = std::array<bool, 4>;  // by dimension

CellHashTableAssocList* MakeUpwardLinks(const VyrCellHashTable& cells, const Kinds& kinds) {
  auto links = std::make_unique<CellHashTableAssocList>(cells.Size());
  for (int dimension = 0; dimension < 3; ++dimension) {
    // A link joins two neighbouring dimensions, so both kinds must be asked for. With edges and
    // faces alone only the pass for dimension 1 runs, and it gives the edges their faces.
    if (!kinds[dimension] || !kinds[dimension + 1]) continue;
    for (VyrCell* const cell : cells) {
      if (cell->GetDimension() != dimension) continue;
      // The entry is made before the walk, so a cell that bounds nothing is still in the table,
      // with an empty list.
      VyrRawCollPV& bounded = (*links)[cell];
      VyrWalkBounded(*cell, nullptr, [&](const VyrBoundedUse& use) {
        // Cells outside the gathered set are dropped. Append does not look for an equal entry,
        // unlike the member Associate, and that keeps one entry a use.
        if (cells.Contains(use.cell)) bounded.Append(use.cell);
        return true;
      });
    }
  }
  // Until here the unique_ptr frees the table if the walk throws; from here on the caller owns it.
  return links.release();
}

void TakeCells(const VyrTopology* object, VyrCellHashTable& cells) {
  if (VyrIsMissing({object})) return;
  VyrListPtrVyrCell below;
  object->GetAllCells(below);
  cells.Insert(below);
}

std::vector<VyrCell*> GetCells(const VyrKroJournalItem& item,
                               void (VyrKroJournalItem::*side)(VyrListPtrVyrGeometry&) const) {
  VyrListPtrVyrGeometry objects;
  (item.*side)(objects);
  std::vector<VyrCell*> cells;
  for (VyrGeometry* const object : objects) {
    // A side may hold other geometry than cells, and the cast is valid only after the type test.
    if (object && object->IsATypeOf(VyrCell::kTypeId)) cells.push_back(static_cast<VyrCell*>(object));
  }
  return cells;
}

// Each cell of one side is known, with the cells of the same dimension on the other side.
void Associate(CellHashTableAssocList& table, const std::vector<VyrCell*>& keys, const std::vector<VyrCell*>& others) {
  for (VyrCell* const key : keys) {
    // The bare lookup makes the entry even when the inner loop finds no partner. This is how a
    // deleted cell comes to be known.
    table[key];
    for (VyrCell* const other : others) {
      if (other->GetDimension() == key->GetDimension()) table.Associate(key, other);
    }
  }
}
}  // namespace

CellHashTableAssocList::CellHashTableAssocList(int size) : HashTableAssocList(size) {}

void CellHashTableAssocList::Associate(VyrCell* key, VyrCell* cell) {
  VyrRawCollPV& cells = (*this)[key];
  // Locate answers 0 when the cell is not in the list yet, so a pair that two journal items report
  // is stored once.
  if (cells.Locate(cell) == 0) cells.Append(cell);
}

VyrListPtrVyrCell* CellHashTableAssocList::GetAssociated(const VyrCell* key, int) {
  // All lists of pointers are one, only typed in other ways.
  return static_cast<VyrListPtrVyrCell*>(static_cast<VyrPointerList*>(Find(key)));
}

void CellHashTableAssocList::Dump(VyrKroOutput& out) const {
  const auto write = [&](const void* entry) {
    const auto* const cell = static_cast<const VyrCell*>(entry);
    if (cell) out << cell->GetTypeName() << " ";
    // A null entry is written as "#0" without a type name.
    out << "#" << (cell ? cell->GetTag() : 0);
  };
  for (const auto& [key, cells] : *this) {
    write(key);
    out << ":";
    for (const void* const cell : cells) {
      out << " ";
      write(cell);
    }
    out << "\n";
  }
}

CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrTopology* topology, bool vertices,
                                                                   bool edges, bool faces, bool volumes, bool) {
  VyrCellHashTable cells;
  TakeCells(topology, cells);
  return MakeUpwardLinks(cells, {vertices, edges, faces, volumes});
}

CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrListPtrVyrBody& bodies, bool vertices,
                                                                   bool edges, bool faces, bool volumes, bool) {
  VyrCellHashTable cells;
  for (const VyrBody* const body : bodies) TakeCells(body, cells);
  return MakeUpwardLinks(cells, {vertices, edges, faces, volumes});
}

CellHashTableAssocList* CellHashTableAssocList::CreateFromTopology(const VyrCellHashTable& table, bool vertices,
                                                                   bool edges, bool faces, bool volumes, bool) {
  VyrCellHashTable cells;
  // The given cells are starting points: what GetAllCells reports for each of them is linked too.
  for (const VyrCell* const cell : table) TakeCells(cell, cells);
  return MakeUpwardLinks(cells, {vertices, edges, faces, volumes});
}

void CellHashTableAssocList::FillFromJournal(VyrKroJournalList* journal, CellHashTableAssocList* forward,
                                             CellHashTableAssocList* backward, int) {
  if (VyrIsMissing({journal})) return;
  // Tass is called on a duplicate, not on the caller's journal.
  const auto steps = VyrRef<VyrKroJournalList>::Adopt(journal->Duplicate());
  steps->Tass();
  for (VyrKroJournal* entry = nullptr; (entry = steps->Next(entry));) {
    const VyrKroJournalItem& item = *entry->GetItem();
    const std::vector<VyrCell*> before = GetCells(item, &VyrKroJournalItem::GetFirstObjs),
                                after = GetCells(item, &VyrKroJournalItem::GetLastObjs);
    // A creation does not turn its first objects into the new cells, so the forward table skips
    // it, while the backward table still names them as the source. Either table may be null.
    if (forward && item.GetType() != VyrKroJournal::Creation) ::Associate(*forward, before, after);
    if (backward) ::Associate(*backward, after, before);
  }
}

void CellHashTableAssocList::FillFromJournalItems(const VyrListPtrVyrKroJournal& items,
                                                  CellHashTableAssocList*& forward, bool, bool, bool, bool) {
  // A table made here passes to the caller through the reference; one that is given is filled
  // further.
  if (!forward) forward = new CellHashTableAssocList(items.Size());
  for (VyrKroJournal* const entry : items) {
    const VyrKroJournalItem* const item = entry ? entry->GetItem() : nullptr;
    // The range test relies on the order of the enumeration: an item type added between
    // Modification and Absorption would be taken as well.
    if (!item || item->GetType() < VyrKroJournal::Modification || item->GetType() > VyrKroJournal::Absorption) continue;
    ::Associate(*forward, GetCells(*item, &VyrKroJournalItem::GetFirstObjs),
                GetCells(*item, &VyrKroJournalItem::GetLastObjs));
  }
}
