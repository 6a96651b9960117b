#pragma once
#include "VyrForward.h"

class VyrSweepSpec;

// A cell of a sweep's profile or center, with its place among the cells of its dimension, counted from 0.
class VyrSweepSpecCell {
public:
  // Variant 1 counts the uses of the cell, so a seam is not free; any other one counts the cells that it bounds.
  VyrSweepSpecCell(VyrCell* cell, int number, unsigned char variant = 1)
      : cell_(cell), number_(number), countsUses_(variant == 1) {}

  VyrCell* GetCell() const { return cell_; }
  int GetNum() const { return number_; }
  // 1 on the border of the body or of one of its domains, else 0. Computed once.
  int IsFree(const VyrSweepSpec* spec);

private:
  int CountBounded(const VyrTopology* within) const;

  VyrCell* cell_;
  int number_;
  bool countsUses_;
  int free_ = -1;  // not computed yet
};
