/*
 * Projects a point onto a surface, along a direction when one is given and otherwise to the feet
 * on the surface. Both cases fill the same two lists, which are added together at the end.
 */
#include "VyrProjectionPtSur.h"

#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrMakeOperator.h"
#include "VyrPoint.h"
#include "VyrSurface.h"

VyrProjectionPtSur::VyrProjectionPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                       const VyrMathPoint& point, VyrSurface* surface,
                                       const VyrMathDirection* direction)
    : VyrGeoSolutions(factory, configuration),
      point_(point),
      direction_(direction ? std::optional(*direction) : std::nullopt) {
  AddInput(surface);
}

void VyrProjectionPtSur::Solve() {
  std::vector<VyrGeoPlace> found;
  std::vector<VyrGeoStretch> round;
  VyrPieceTree& surface = GetTree(0);
  if (direction_) {
    VyrPieceTree line(VyrMakeViewThrough(point_, *direction_, surface));
    // The line goes first so that the surface is side b here as it is in the search for feet. The
    // shared calls below, with -1 and 0, depend on that order.
    VyrFindCommon(line, surface, tolerance_, GetResolution(), found, round);
    // Replaces the gap between line and surface with the way from the point to the surface, which
    // is the length of the projection.
    for (VyrGeoPlace& place : found) place.distance = place.onB.DistanceTo(point_);
  } else {
    VyrPieceTree point(VyrMakeView(point_));
    VyrFindFeet(point, surface, maxDistance_, VyrFeetKind::All, GetResolution(), found, round);
  }
  AddPlaces(found, -1, 0);
  AddStretches(round, -1, 0);
}

VyrProjectionPtSur* VyrCreateProjection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                        VyrPoint* point, VyrSurface* surface, const VyrMathDirection* direction,
                                        VyrSkillValue skill) {
  // Tested apart from the surface, because its coordinates are taken before VyrMakeOperator is
  // entered.
  if (VyrIsMissing({point})) return nullptr;
  return VyrMakeOperator<VyrProjectionPtSur>(skill, {surface}, factory, configuration, point->GetMathPoint(), surface,
                                             direction);
}

VyrProjectionPtSur* CreateProjection(VyrGeoFactory* factory, VyrPoint* point, VyrSurface* surface,
                                     const VyrMathDirection* direction, VyrSkillValue skill) {
  return VyrCreateProjection(factory, nullptr, point, surface, direction, skill);
}
