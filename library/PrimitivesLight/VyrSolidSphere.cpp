/*
 * Builds the sphere inside the constructors, by running a temporary VyrSolidSphereImpl and taking
 * over its body. That class derives from this one through the constructors that build nothing, so
 * the construction does not call itself.
 */
#include "VyrSolidSphere.h"

#include "VyrError.h"
#include "VyrSolidSphereImpl.h"

namespace {

VyrBody* Build(VyrSolidSphereImpl&& sphere) {
  try {
    sphere.Run();
  } catch (const VyrError&) {
    // A VyrError ends here as a null result, which callers must test for; other exceptions pass
    // through.
    return nullptr;
  }
  return sphere.GetResult();
}

}  // namespace

VyrSolidSphere::VyrSolidSphere(VyrGeoFactory* factory, const VyrMathPoint& centre, double radius,
                               VyrKroJournalList* journal)
    : VyrSolidPrimitive(factory, journal) {
  SetResult(Build(VyrSolidSphereImpl(factory, centre, radius, journal)));
  NoteMade(GetStoredResult());
}

VyrSolidSphere::VyrSolidSphere(VyrGeoFactory* factory, VyrTopData* data, const VyrMathPoint& centre, double radius)
    : VyrSolidPrimitive(factory, data) {
  SetResult(Build(VyrSolidSphereImpl(factory, data, centre, radius)));
  NoteMade(GetStoredResult());
}
