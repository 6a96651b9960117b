#pragma once
#include "VyrAssocTable.h"
#include "VyrForward.h"
#include "VyrHashTable.h"

// Table from a cell to a list of cells, keys in the order of insertion. The lists are the table's own.
class CellHashTableAssocList : public HashTableAssocList {
public:
  explicit CellHashTableAssocList(int size = 0);
  virtual ~CellHashTableAssocList() = default;

  // Each pair once; null entries may occur.
  void Associate(VyrCell* key, VyrCell* cell);
  // Null for an unknown key.
  VyrListPtrVyrCell* GetAssociated(const VyrCell* key, int mode = 1);
  void Dump(VyrKroOutput& out) const;

  // For each cell the cells that it bounds among those of the topology, one entry a use: a seam edge has two and is no
  // border. The flags choose the kinds of cells. The caller deletes the table.
  static CellHashTableAssocList* CreateFromTopology(const VyrTopology* topology, bool vertices, bool edges, bool faces,
                                                    bool volumes, bool all);
  static CellHashTableAssocList* CreateFromTopology(const VyrListPtrVyrBody& bodies, bool vertices, bool edges,
                                                    bool faces, bool volumes, bool all);
  static CellHashTableAssocList* CreateFromTopology(const VyrCellHashTable& cells, bool vertices, bool edges,
                                                    bool faces, bool volumes, bool all);
  // Forward what each input cell became through all steps, backward where each result cell comes from. A deleted cell
  // is known with an empty list, an untouched one unknown.
  static void FillFromJournal(VyrKroJournalList* journal, CellHashTableAssocList* forward,
                              CellHashTableAssocList* backward, int mode = 1);
  // Input cell to result cells, from items that modify.
  static void FillFromJournalItems(const VyrListPtrVyrKroJournal& items, CellHashTableAssocList*& forward, bool, bool,
                                   bool, bool);
};
