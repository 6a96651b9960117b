/*
 * Intersects two edge curves, each limited to the part between two points on it, and returns the
 * results as new points on either curve. The limits are set once at construction; the getters then
 * turn the current place or stretch into points through MakePoint, or give null when there is
 * none.
 */
#include "VyrIntersectionEdgeCrvEdgeCrv.h"

#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"

VyrIntersectionEdgeCrvEdgeCrv::VyrIntersectionEdgeCrvEdgeCrv(VyrGeoFactory* factory,
                                                             VyrSoftwareConfiguration* configuration, VyrEdgeCurve* a,
                                                             VyrPointOnEdgeCurve* a1, VyrPointOnEdgeCurve* a2,
                                                             VyrEdgeCurve* b, VyrPointOnEdgeCurve* b1,
                                                             VyrPointOnEdgeCurve* b2)
    : VyrIntersectionCrvCrv(factory, configuration, a, b) {
  // Curves are numbered from 1 here, while inputs_ counts from 0.
  SetLimits(VyrCrvLimits(a1->GetParam(), a2->GetParam()), 1);
  SetLimits(VyrCrvLimits(b1->GetParam(), b2->GetParam()), 2);
}

VyrPointOnEdgeCurve* VyrIntersectionEdgeCrvEdgeCrv::GetPointOnEdgeCurve(int which) {
  return GetNumberOfPoints() > 0 ? MakePoint(GetPlace(), which) : nullptr;
}

void VyrIntersectionEdgeCrvEdgeCrv::GetBestConfusionPoint(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b) {
  // Only stretches count: curves that merely cross at single places give null for both points.
  const bool found = GetNumberOfCurves() > 0;
  a = found ? MakePoint(GetStretch().closest, 1) : nullptr;
  b = found ? MakePoint(GetStretch().closest, 2) : nullptr;
}

void VyrIntersectionEdgeCrvEdgeCrv::GetFirstConfusionPoint(VyrPointOnEdgeCurve*& a, VyrPointOnEdgeCurve*& b) {
  const bool found = GetNumberOfCurves() > 0;
  a = found ? MakePoint(GetStretch().start, 1) : nullptr;
  b = found ? MakePoint(GetStretch().start, 2) : nullptr;
}

VyrPointOnEdgeCurve* VyrIntersectionEdgeCrvEdgeCrv::MakePoint(const Place& place, int which) {
  // A value of 2 picks the second curve and any other value the first. The cast relies on both
  // inputs being edge curves, as the constructor passes them.
  VyrEdgeCurve* const curve = static_cast<VyrEdgeCurve*>(inputs_[which == 2 ? 1 : 0].curve);
  return GetFactory()->CreatePointOnEdgeCurve(curve, curve, {place.at[which == 2 ? 1 : 0][0], curve});
}
