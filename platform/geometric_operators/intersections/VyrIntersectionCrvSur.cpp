#include "VyrIntersectionCrvSur.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"
#include "VyrSurface.h"

VyrIntersectionCrvSur::VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(curve);
  AddInput(surface);
}

void VyrIntersectionCrvSur::SetCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  ReplaceInput(0, curve);
  SetLimits(limits);
}

bool VyrIntersectionCrvSur::MayMeet(const VyrMathBox& box) {
  return GetTree(1).MayMeet(box, 2 * std::max(tolerance_, GetResolution()));
}

void VyrIntersectionCrvSur::Solve() {
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  // Short edges may lie on the surface, too.
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches, 2 * GetResolution());
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvSur>(skill, {curve, surface}, factory, configuration, curve, surface);
}
