#include "VyrIntersectionCrvCrv.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"

VyrIntersectionCrvCrv::VyrIntersectionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(c1);
  AddInput(c2);
}

void VyrIntersectionCrvCrv::SetReconvergence(int) {}

void VyrIntersectionCrvCrv::Solve() {
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches);
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrIntersectionCrvCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvCrv>(skill, {c1, c2}, factory, configuration, c1, c2);
}
