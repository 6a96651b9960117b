#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// One way in which a cell bounds a cell of the next dimension.
struct VyrBoundedUse {
  VyrCell* cell;
  VyrDomain* domain;  // loop or shell, null for a vertex on an edge
  short side;         // 1 or -1
};

// Cells that a cell bounds within a body or domain (null: everywhere), use by use, also while the body is being built.
class VyrBoundedIterator : public VyrKroVirtual {
public:
  VyrBoundedIterator(const VyrCell* cell, const VyrTopology* within);

  // With the side on which it bounds them and the loop or shell that holds the use; null at the end.
  VyrCell* Next(short* orientation = nullptr, VyrDomain** domain = nullptr);
  void Reset(const VyrCell* cell, const VyrTopology* within);

private:
  std::vector<VyrBoundedUse> bounded_;
  std::size_t next_ = 0;
};
