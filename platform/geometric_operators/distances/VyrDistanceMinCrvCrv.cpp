/*
 * Finds one nearest pair of places on two curves, and adds no solution when VyrFindNearest answers
 * false.
 */
#include "VyrDistanceMinCrvCrv.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"

VyrDistanceMinCrvCrv::VyrDistanceMinCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrCurve* c1, VyrCurve* c2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(c1);
  AddInput(c2);
}

void VyrDistanceMinCrvCrv::Solve() {
  VyrGeoPlace place;
  // The 0 and 1 tie side a of the place to c1 and side b to c2, in the order of the AddInput
  // calls.
  if (VyrFindNearest(GetTree(0), GetTree(1), maxDistance_, place)) AddPlaces({place}, 0, 1);
}

VyrDistanceMinCrvCrv* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill) {
  return VyrMakeOperator<VyrDistanceMinCrvCrv>(skill, {c1, c2}, factory, configuration, c1, c2);
}
