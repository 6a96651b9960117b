/*
 * Finds one surface that can stand for all the cells given, and gives null when a cell is no face,
 * yields no such surface or differs from the first, or when the list is empty.
 */
#include "VyrCanonicalGeometry.h"

#include "VyrAs.h"
#include "VyrCanonicalSurface.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrPlane.h"
#include "VyrSimplerSurface.h"

VyrGeometry* VyrCreateCanonicalGeometry(VyrTopData*, const VyrListPtrVyrCell& cells, unsigned int) {
  std::vector<VyrSurface*> made;
  VyrSurface* common = nullptr;
  for (VyrCell* const cell : cells) {
    const auto* const face = VyrAs<VyrFace>(cell);
    VyrSurface* plain = face ? face->GetSurface()->GetBasicSurface() : nullptr;
    if (plain && !VyrAs<VyrPlane>(plain) && !VyrAs<VyrCanonicalSurface>(plain)) {
      plain = VyrMakeSimplerSurface(plain);
      if (plain) made.push_back(plain);
    }
    if (!common) common = plain;
    if (plain && (plain == common || common->IsSameSurface(plain))) continue;
    common = nullptr;
    break;
  }
  // Whatever was made but is not returned must leave its factory; after a break common is null, so
  // this removes all of them.
  for (VyrSurface* const surface : made) {
    if (surface != common) surface->GetFactory()->Remove(surface);
  }
  return common;
}
