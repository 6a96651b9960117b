#pragma once
#include <unordered_map>
#include <vector>

#include "VyrBody.h"
#include "VyrCell.h"
#include "VyrHashTable.h"
#include "VyrRef.h"

// Plain body whose cells have identities. Made and owned by the infrastructure (VyrPersistentCellInfra).
class VyrPersistentBody {
public:
  // In a stable order, one entry for each plain cell of the dimension.
  void GetAllCells(VyrListPtrVyrPersistentCell& cells, int dimension, void* filter = nullptr) const;
  // Cells that a complete journal must name. The table stays the body's.
  VyrCellHashTable* GetExpectedCellsForReporting_NoDeleteHashTable(void* threadContext);

private:
  friend class VyrPersistentCell;
  friend class VyrPersistentCellInfra;
  explicit VyrPersistentBody(VyrBody* body) : body_(body) {}

  // Null for a cell of another body.
  VyrPersistentCell* GetIdentity(const VyrCell* cell) const;
  // Positions of its cells.
  const std::vector<int>& GetPlaces(const VyrPersistentCell* identity) const;
  void Enter(VyrCell* cell, VyrPersistentCell* identity) const;
  // Names the cells that nobody has asked about yet.
  void Complete() const;
  VyrListPtrVyrGeometry FindCellsWithoutIdentity() const;

  VyrRef<VyrBody> body_;  // keeps the cells readable after a removal, so that no address is given again
  // Gives cells their identities as they are asked about; null once all have theirs.
  mutable VyrPersistentCellInfra* namesCells_ = nullptr;
  mutable VyrCellHashTable cells_;                      // all cells of the body, each dimension in its order
  mutable std::vector<VyrPersistentCell*> identities_;  // of each of them
  mutable std::unordered_map<const VyrPersistentCell*, std::vector<int>> places_;
  // That hold a part of other ones, too: an edge that has grown together with one of which only a piece was left.
  std::unordered_map<const VyrPersistentCell*, VyrListPtrVyrPersistentCell> parents_;
  VyrCellHashTable reported_;  // filled when it is first asked for
};
