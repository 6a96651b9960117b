/*
 * Makes a new factory point from a nearest place, on its curve if set, else on its surface, else
 * from the bare coordinates.
 */
#include "VyrNearestPlaces.h"

#include "VyrCartesianPoint.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"

VyrPoint* VyrNearestPlaces::Place::CreatePoint(VyrGeoFactory& factory) const {
  if (curve) return factory.CreatePointOnEdgeCurve(curve, curve, onCurve);
  if (surface) return factory.CreatePointOnSurface(surface, onSurface);
  return factory.CreateCartesianPoint(point);
}
