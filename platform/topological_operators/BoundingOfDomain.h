#pragma once
#include "VyrForward.h"

// Free border of a set of cells: the border cells that are met an odd number of times.
class BoundingOfDomain {
public:
  explicit BoundingOfDomain(VyrDomain* domain = nullptr) : domain_(domain) {}

  void Run();
  void Run(VyrListPtrVyrEdge* chain);
  void GetCells(VyrListPtrVyrCell& cells) const;

private:
  VyrDomain* domain_;
};
