#pragma once
#include "VyrForward.h"
#include "VyrRawColl.h"

// Identity of a cell through the steps of a model. In one persistent body it stands for no cell, one or several.
class VyrPersistentCell {
public:
  int GetDimension() const { return dimension_; }
  // First plain cell of the body behind it, null when it is gone there.
  VyrCell* GetCellRepresentation(void* threadContext, const VyrPersistentBody* body) const;

  // Identities that it has come from by modification: those that one cell has merged. None for a created one.
  const VyrListPtrVyrPersistentCell& GetMergedCells() const { return merged_; }

protected:
  explicit VyrPersistentCell(int dimension) : dimension_(dimension) {}

private:
  friend class VyrPersistentCellInfra;

  int dimension_;
  VyrListPtrVyrPersistentCell merged_;
  VyrListPtrVyrPersistentCell parents_;  // that it was created from
};

// Identity of a face.
class VyrPersistentFace : public VyrPersistentCell {
private:
  friend class VyrPersistentCellInfra;
  VyrPersistentFace() : VyrPersistentCell(2) {}
};
