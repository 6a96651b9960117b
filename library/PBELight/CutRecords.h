#pragma once
#include "VyrCell.h"
#include "VyrKroOutput.h"

// What the records and dumps of splits and trims have in common.

// How a cut was asked for.
enum VyrCutKind : short { kBySide, kOnSupport, kByCells };

inline unsigned int GetPersistentTagOf(const VyrGeometry* object) {
  return object ? object->GetPersistentTag() : 0;
}

inline const char* ToText(bool on) {
  return on ? "TRUE" : "FALSE";
}

// The lines that fill a list with cells, found by their tags.
inline void DumpChoice(VyrKroOutput& out, const VyrListPtrVyrCell& cells, const char* cast, const char* end,
                       const char* list) {
  static constexpr const char* kGetters[] = {"GetVertexFromTag(", "GetEdgeFromTag(", "GetFaceFromTag("};
  for (const VyrCell* const cell : cells) {
    if (cell->GetDimension() > 2) continue;
    out << "  SelectingCell " << cast << kGetters[cell->GetDimension()] << GetPersistentTagOf(cell) << end << "\n  "
        << list << ".Append(SelectingCell);\n";
  }
}
