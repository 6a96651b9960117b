/*
 * Remembers surfaces that have outgrown their earlier limits, together with those limits. Add
 * decides what is recorded, and the other methods look entries up by surface or by a position
 * counted from 1.
 */
#include "GrownSurfaces.h"

#include <algorithm>

#include "VyrErrors.h"
#include "VyrIsMissing.h"
#include "VyrSurface.h"

bool GrownSurfaces::Add(VyrSurface* surface, VyrSurLimits& oldLimits) {
  // The null test must come first, because Has throws on null. A surface whose present limits
  // still fit in the old ones has not grown and is refused.
  if (VyrIsMissing({surface}) || Has(surface) || oldLimits.IsContaining(surface->GetLimits())) return false;
  entries_.push_back({surface, oldLimits});
  return true;
}

VyrSurface* GrownSurfaces::Get(int i) const {
  if (i < 1 || i > GetSize()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return entries_[i - 1].surface;
}

VyrSurLimits* GrownSurfaces::GetOldLimits(int i) {
  if (i < 1 || i > GetSize()) throw QuillonInternalError(QuillonFault::Inconsistent);
  return &entries_[i - 1].oldLimits;
}

VyrSurLimits* GrownSurfaces::GetOldLimits(const VyrSurface* surface) {
  if (!surface) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  for (Entry& entry : entries_) {
    if (entry.surface == surface) return &entry.oldLimits;
  }
  // Null means the surface was not recorded; a null argument throws instead.
  return nullptr;
}

bool GrownSurfaces::Has(const VyrSurface* surface) const {
  if (!surface) throw VyrTopOpIntError(23, "TopOpIntRibbonInternalError");
  return std::any_of(entries_.begin(), entries_.end(), [&](const Entry& entry) { return entry.surface == surface; });
}

void GrownSurfaces::GetAll(VyrRawCollPV& surfaces, VyrRawCollPV& limits) {
  surfaces.RemoveAll();
  limits.RemoveAll();
  for (Entry& entry : entries_) {
    // These are addresses inside the entries, so edits through them change the record, and they
    // last no longer than the entries do.
    surfaces.Append(entry.surface);
    limits.Append(&entry.oldLimits);
  }
}
