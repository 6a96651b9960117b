/*
 * Helpers that return a domain's cells as a list and a cell's bounding box by value.
 */
#pragma once
#include "VyrCell.h"
#include "VyrDomain.h"
#include "VyrMathBox.h"

inline VyrListPtrVyrCell GetCells(const VyrDomain* domain) {
  VyrListPtrVyrCell cells;
  /* Cells are numbered from 1, so the last number is included. */
  for (int i = 1; i <= domain->GetNbCells(); ++i) cells.Append(domain->GetCell(i));
  return cells;
}

inline VyrMathBox GetBox(const VyrCell* cell) {
  VyrMathBox box;
  cell->GetBoundingBox(box);
  return box;
}
