#pragma once
#include "VyrForward.h"

// Identity of a cell through the steps. In a given persistent body it stands for no cell, one or several.
class VyrPersistentCell {
public:
  explicit VyrPersistentCell(int dimension) : dimension_(dimension) {}
  virtual ~VyrPersistentCell() = default;

  int GetDimension() const { return dimension_; }
  // The first cell of that body behind it; null when it is gone.
  VyrCell* GetCellRepresentation(void* threadContext, VyrPersistentBody* body);

private:
  int dimension_;
};

// Identity of a face.
class VyrPersistentFace : public VyrPersistentCell {
public:
  VyrPersistentFace() : VyrPersistentCell(2) {}
};
