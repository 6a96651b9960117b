/*
 * Finds pairs in two ways: by the numbers of their two cells, or by the attribute that a made cell
 * carries.
 */
#include "VyrSweepBRep.h"

#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrSweepSpecCell.h"

VyrSweepBRep::VyrSweepBRep(int rows, int columns)
    : columns_(columns), key_(VyrGiveUniqueAttributeKey()), cells_(static_cast<std::size_t>(rows) * columns) {}

VyrSweepBRepCell* VyrSweepBRep::GetBCell(VyrSweepSpecCell* center, VyrSweepSpecCell* profile) {
  if (VyrIsMissing({center, profile})) return nullptr;
  // With 4 columns, center 2 and profile 3 give place 2 * 4 + 3 = 11.
  auto& cell = cells_[static_cast<std::size_t>(center->GetNum()) * columns_ + profile->GetNum()];
  if (!cell) cell = std::make_unique<VyrSweepBRepCell>(center, profile, this);
  return cell.get();
}

VyrSweepBRepCell* VyrSweepBRep::SearchBrepCell(const VyrCell* cell) const {
  if (VyrIsMissing({cell})) return nullptr;
  VyrSweepBRepCell* found = nullptr;
  return cell->GetAttribute(key_, sizeof(found), &found) ? found : nullptr;
}
