#pragma once
#include "VyrHashTable.h"
#include "VyrPersistentCell.h"

// A body whose cells keep their identity. Owned by the infrastructure that made it.
class VyrPersistentBody {
public:
  // One for each plain cell, in a stable order.
  void GetAllCells(VyrListPtrVyrPersistentCell& cells, int dimension, void* filter = nullptr);
  // All cells. The table stays the body's.
  VyrCellHashTable* GetExpectedCellsForReporting_NoDeleteHashTable(void* threadContext);
};
