#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

// Cells that a cell bounds within a body or domain (null: everywhere), use by use.
class VyrBoundedIterator : public VyrKroVirtual {
public:
  VyrBoundedIterator(const VyrCell* cell, const VyrTopology* within);

  // With the side on which it bounds them and the loop or shell that holds the use; null at the end.
  VyrCell* Next(short* orientation = nullptr, VyrDomain** domain = nullptr);
  void Reset(const VyrCell* cell, const VyrTopology* within);

private:
  struct Bounded {
    VyrCell* cell;
    VyrDomain* domain;
    short side;
  };
  std::vector<Bounded> bounded_;
  std::size_t next_ = 0;
};
