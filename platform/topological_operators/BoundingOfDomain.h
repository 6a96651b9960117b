#pragma once
#include "VyrForward.h"

// Free border of a set of cells: the border cells that are met an odd number of times.
class BoundingOfDomain {
public:
  explicit BoundingOfDomain(VyrDomain* domain = nullptr) : domain_(domain) {}

  void Run();
  // Of the chain in place of the domain.
  void Run(VyrListPtrVyrEdge* chain);
  // Appends them in the order in which they were first met.
  void GetCells(VyrListPtrVyrCell& cells) const { cells.Append(border_); }

private:
  VyrDomain* domain_;
  VyrListPtrVyrCell border_;
};
