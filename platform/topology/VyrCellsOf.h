#pragma once
#include "VyrCell.h"

// The cells of a kind in a body, a domain or a cell, each once, in their order there:
//
//   for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(body)) length += GetLength(edge);
template <class Cell>
VyrListPtr<Cell> VyrCellsOf(const VyrTopology* within) {
  constexpr int kDimension = Cell::kTypeId >> 12 & 0xF;
  VyrListPtrVyrCell cells;
  within->GetAllCells(cells, kDimension);
  VyrListPtr<Cell> typed;
  for (VyrCell* const cell : cells) typed.Append(static_cast<Cell*>(cell));
  return typed;
}
