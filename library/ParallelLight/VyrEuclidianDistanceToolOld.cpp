/*
 * Keeps the orientation and the software configuration for a Euclidean parallel and builds the
 * working objects on request. The constructors fix the side and the configuration, from which the
 * parallel computer is later made. The projection and minimum distance operators take their
 * settings from the topological data passed in instead, and are made for bodies alone.
 */
#include "VyrEuclidianDistanceToolOld.h"

#include "HybridFactories.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrDistanceMinBodyBody.h"
#include "VyrEuclidianParallelComputer.h"
#include "VyrHybProject.h"
#include "VyrIsAtLevel.h"

VyrEuclidianDistanceToolOld::VyrEuclidianDistanceToolOld(VyrGeoFactory* factory, short orientation, VyrLaw* law)
    : VyrEuclidianDistanceToolOld(factory, nullptr, orientation, law) {
  // The delegated constructor has stored a null configuration, so the new one is put in its place;
  // Adopt takes over the reference that comes with its creation.
  configuration_ = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
}

VyrEuclidianDistanceToolOld::VyrEuclidianDistanceToolOld(VyrGeoFactory* factory,
                                                         VyrSoftwareConfiguration* configuration, short orientation,
                                                         VyrLaw* law)
    : VyrDistanceTool(factory, law), orientation_(orientation), configuration_(configuration) {
  // An orientation other than -1 counts as side 1, so 0 gives 1 as well, while orientation_ keeps
  // the value as it was passed.
  SetSide(orientation == -1 ? -1 : 1);
}

VyrParallelComputer* VyrEuclidianDistanceToolOld::GetParallelComputer(
    VyrCurve* guide, VyrCrvLimits& guideLimits, int guideSense, unsigned char flag1, VyrSurface* surface,
    VyrSurLimits& surfaceLimits, int surfaceSense, unsigned char flag2, VyrParallelConnectTool* connectTool,
    VyrMathSetOfPointsND* initialPoints, unsigned char flag3) {
  auto* const computer =
      new VyrEuclidianParallelComputer(configuration_.get(), GetFactory(), guide, guideLimits, guideSense, flag1,
                                       surface, surfaceLimits, surfaceSense, flag2, connectTool, initialPoints, flag3);
  // From this level on the computer also accepts a solution that is a point; below it the
  // computer's own default stands.
  if (VyrIsAtLevel(configuration_.get(), VyrKroVersionLevel_Parallel_PreciseTwist))
    computer->ToggleAcceptPointSol(true);
  return computer;
}

VyrKroOperator* VyrEuclidianDistanceToolOld::GetProjectOpe(VyrGeoFactory* factory, VyrTopData* topData,
                                                           VyrGeometry* points, VyrGeometry* wire) {
  auto *const pointBody = VyrAs<VyrBody>(points), *const wireBody = VyrAs<VyrBody>(wire);
  // Both casts have to succeed, so a geometry that is not a body yields null and no operator is
  // made.
  return pointBody && wireBody ? VyrCreateTopProject(factory, topData, pointBody, wireBody, nullptr) : nullptr;
}

VyrKroOperator* VyrEuclidianDistanceToolOld::GetDistOpe(VyrGeoFactory* factory, VyrTopData* topData, VyrGeometry* first,
                                                        VyrGeometry* second) {
  auto *const body1 = VyrAs<VyrBody>(first), *const body2 = VyrAs<VyrBody>(second);
  return body1 && body2 ? VyrCreateDistanceMinTopo(factory, topData, body1, body2, VyrSkillAdvanced) : nullptr;
}
