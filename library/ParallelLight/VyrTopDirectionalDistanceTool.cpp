/*
 * A distance tool along a direction that can be recognised by its type and duplicated. Its three
 * functions on images of single geometries only throw that they are not implemented.
 */
#include "VyrTopDirectionalDistanceTool.h"

#include "VyrCreateTopDistanceTools.h"
#include "VyrErrors.h"

const VyrTopDirectionalDistanceTool* VyrTopDirectionalDistanceTool::CastToDirectionalDistanceTool(
    const VyrDistanceTool* tool) {
  return dynamic_cast<const VyrTopDirectionalDistanceTool*>(tool);
}

int VyrTopDirectionalDistanceTool::IsParallelImage(VyrGeoFactory*, VyrTopData*, VyrGeometry*, VyrGeometry*, VyrLaw**,
                                                   VyrGeometry*, VyrGeometry*) {
  VyrThrowNotImplemented();
}

void VyrTopDirectionalDistanceTool::ComputeParallelImage(VyrGeoFactory*, VyrTopData*, VyrGeometry*, VyrGeometry*,
                                                         VyrLaw**, VyrGeometry*& image, VyrGeometry*) {
  // Cleared before the throw, so that a caller who catches the error finds null and no stale
  // pointer.
  image = nullptr;
  VyrThrowNotImplemented();
}

void VyrTopDirectionalDistanceTool::ComputeParallelImageFromTangent(VyrGeoFactory*, VyrTopData*, VyrGeometry*,
                                                                    VyrGeometry*, VyrLaw**, VyrGeometry*& image,
                                                                    VyrGeometry*, VyrVertex*, VyrMathVector&) {
  image = nullptr;
  VyrThrowNotImplemented();
}

void VyrTopDirectionalDistanceTool::DuplicateTool(VyrTopDistanceTool*& copy) {
  // Direction, side and law go in at creation, and the options follow. If creation or cast gives
  // nothing, `copy` is null and no options are set.
  copy = CastToTopDistanceTool(
      VyrCreateTopDirectionalDistanceTool(GetFactory(), GetTopData(), direction_, GetSide(), GetGivenLaw()));
  if (copy) CopyOptionsTo(*copy);
}
