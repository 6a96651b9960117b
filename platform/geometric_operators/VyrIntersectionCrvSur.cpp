#include "VyrIntersectionCrvSur.h"

#include "VyrCurve.h"
#include "VyrMakeOperator.h"
#include "VyrProjectionCrvSur.h"
#include "VyrSurface.h"

VyrIntersectionCrvSur::VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(curve);
  AddInput(surface);
}

void VyrIntersectionCrvSur::Solve() {
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches);
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrPCurve* VyrIntersectionCrvSur::GetPCurve(int) {
  if (GetNumberOfCurves() == 0) return nullptr;
  VyrCrvParam start, end;
  GetCurveParams(1, start, end);
  VyrSurface* const surface = inputs_[1].surface;
  const VyrSurLimits limits = inputs_[1].surfaceLimits.IsEmpty() ? surface->GetLimits() : inputs_[1].surfaceLimits;
  VyrProjectionCrvSur image(GetFactory(), GetSoftwareConfiguration(), inputs_[0].curve, VyrCrvLimits(start, end),
                            surface, limits);
  image.SetLayDownMode(1);
  image.SetTolerance(tolerance_);
  return image.GetNumberOfCurves() > 0 ? image.GetPCurve() : nullptr;
}

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvSur>(skill, {curve, surface}, factory, configuration, curve, surface);
}
