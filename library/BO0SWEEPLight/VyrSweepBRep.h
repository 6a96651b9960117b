#pragma once
#include <memory>
#include <vector>

#include "VyrSweepBRepCell.h"

// The pairs of all center cells of one dimension with all profile cells of one dimension. Pairs are made when first
// asked for.
class VyrSweepBRep {
public:
  VyrSweepBRep(int rows, int columns);

  int GetNbOfCell() const { return static_cast<int>(cells_.size()); }
  int GetKey() const { return key_; }
  // Row by row, counted from 0; null for a pair that nobody has asked for.
  VyrSweepBRepCell* GetBCell(int i) const { return i >= 0 && i < GetNbOfCell() ? cells_[i].get() : nullptr; }
  VyrSweepBRepCell* GetBCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile);
  // The pair of a cell that the sweep has made, null for others.
  VyrSweepBRepCell* SearchBrepCell(const VyrCell* cell) const;

private:
  int columns_, key_;
  std::vector<std::unique_ptr<VyrSweepBRepCell>> cells_;
};
