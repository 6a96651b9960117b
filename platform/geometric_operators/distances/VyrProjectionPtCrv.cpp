/*
 * Projects a point onto a curve, along a direction when one is given and otherwise to the feet on
 * the curve. The first case looks for what the curve has in common with a line through the point,
 * the second searches for feet within maxDistance_.
 */
#include "VyrProjectionPtCrv.h"

#include "VyrCurve.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMakeOperator.h"
#include "VyrPoint.h"

VyrProjectionPtCrv::VyrProjectionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                       const VyrMathPoint& point, VyrCurve* curve, const VyrMathDirection* direction)
    : VyrGeoSolutions(factory, configuration),
      point_(point),
      direction_(direction ? std::optional(*direction) : std::nullopt) {
  AddInput(curve);
}

void VyrProjectionPtCrv::Solve() {
  std::vector<VyrGeoPlace> found;
  std::vector<VyrGeoStretch> round;
  VyrPieceTree& curve = GetTree(0);
  if (direction_) {
    VyrPieceTree line(VyrMakeViewThrough(point_, *direction_, curve));
    VyrFindCommon(curve, line, tolerance_, GetResolution(), found, round);
    // At a meeting of curve and line the two sides practically coincide, so the distance is
    // measured anew from the point: from (0, 0, 0) along z to a meeting at (0, 0, 5) it is 5.
    for (VyrGeoPlace& place : found) place.distance = place.onA.DistanceTo(point_);
    // The curve went first into VyrFindCommon and is side a; in the other case it is side b, so
    // the two indices change places.
    AddPlaces(found, 0, -1);
    AddStretches(round, 0, -1);
  } else {
    VyrPieceTree point(VyrMakeView(point_));
    VyrFindFeet(point, curve, maxDistance_, VyrFeetKind::All, GetResolution(), found, round);
    AddPlaces(found, -1, 0);
    AddStretches(round, -1, 0);
  }
}

VyrProjectionPtCrv* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        VyrPoint* point, VyrCurve* curve, const VyrMathDirection* direction,
                                        VyrSkillValue skill) {
  // The point is read in the next statement, so it is tested here.
  if (VyrIsMissing({point})) return nullptr;
  return VyrMakeOperator<VyrProjectionPtCrv>(skill, {curve}, factory, configuration, point->GetMathPoint(), curve,
                                             direction);
}

VyrProjectionPtCrv* CreateProjection(VyrGeoFactory* factory, VyrPoint* point, VyrCurve* curve,
                                     const VyrMathDirection* direction, VyrSkillValue skill) {
  return VyrCreateProjection(factory, nullptr, point, curve, direction, skill);
}
