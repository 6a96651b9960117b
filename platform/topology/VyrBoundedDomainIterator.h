#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

struct VyrUse;

// Domains of a body that use a cell, shells inside lumps included.
class VyrBoundedDomainIterator : public VyrKroVirtual {
public:
  VyrBoundedDomainIterator(const VyrCell* cell, const VyrBody* body);

  // With the cell's orientation there, 2 when none; null at the end.
  VyrDomain* Next(short* orientation = nullptr);
  void Reset(const VyrCell* cell);

private:
  const VyrBody* body_;
  std::vector<const VyrUse*> uses_;
  std::size_t next_ = 0;
};
