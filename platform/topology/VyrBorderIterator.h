#pragma once
#include "VyrForward.h"
#include "VyrKroVirtual.h"

struct VyrUse;

// Cells that bound a cell, one dimension below, domain after domain in walking order; a seam edge comes twice.
class VyrBorderIterator : public VyrKroVirtual {
public:
  explicit VyrBorderIterator(const VyrCell* cell);

  // Null at the end. The orientation is the side in the bounded cell, 2 inside a face. `newDomain` is true at the first
  // cell of each domain; an edge's vertices have a null domain.
  VyrCell* Next(short* orientation = nullptr, VyrDomain** domain = nullptr, bool* newDomain = nullptr);
  // Of the present cell: the geometry that carries it on the bounded cell, its sense along the cell, and the parameters
  // of the cell's ends on it.
  VyrGeometry* GetLink(short* sense = nullptr, VyrCrvParam* start = nullptr, VyrCrvParam* end = nullptr) const;

private:
  bool IsRepeatedInside(const VyrDomain& holder, const VyrUse& use) const;

  const VyrCell* cell_;
  VyrCell* border_ = nullptr;
  short side_ = 2;
  int domain_ = 1, position_ = 0;
};
