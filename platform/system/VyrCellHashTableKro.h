#pragma once
#include "VyrHashTable.h"

// Table of cells of one dimension.
class VyrCellHashTableKro : public VyrCellHashTable {
public:
  using VyrCellHashTable::VyrCellHashTable;
  virtual ~VyrCellHashTableKro() = default;
  VyrCellHashTableKro(const VyrCellHashTableKro&) = default;
  VyrCellHashTableKro& operator=(const VyrCellHashTableKro&) = default;

  // The same table, no copy.
  VyrCellHashTable* GetAsCellHT() { return this; }
  const VyrCellHashTable* GetAsCellHT() const { return this; }
  // 0 vertices, 1 edges, 2 faces.
  virtual short GetDimension() const = 0;
};

// Usable where the cell type is complete.
template <class C, short dimension>
class VyrTypedCellHashTable : public VyrCellHashTableKro {
public:
  using VyrCellHashTableKro::VyrCellHashTableKro;
  short GetDimension() const override { return dimension; }
  C* Get(int position) const { return static_cast<C*>(VyrCellHashTable::Get(position)); }
  // Adds the cells of the own dimension.
  template <class Cell>
  void Pickout(const VyrRawColl<Cell*>& cells) {
    for (Cell* cell : cells) {
      if (cell && cell->GetDimension() == dimension) Insert(cell);
    }
  }
};

using VyrVertexHashTable = VyrTypedCellHashTable<VyrVertex, 0>;
using VyrEdgeHashTable = VyrTypedCellHashTable<VyrEdge, 1>;
using VyrFaceHashTable = VyrTypedCellHashTable<VyrFace, 2>;
