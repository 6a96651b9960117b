/*
 * Finds the places of a surface that lie within a tolerance of a point, through one search for
 * feet followed by the seam images. SetPoint forgets the previous run, so one operator can serve
 * several points in turn with the same surface and tolerance.
 */
#include "VyrInclusionPtSur.h"

#include "VyrGeoViews.h"
#include "VyrKroOutput.h"
#include "VyrMakeOperator.h"
#include "VyrSurface.h"

VyrInclusionPtSur::VyrInclusionPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     const VyrMathPoint& point, VyrSurface* surface, double tolerance)
    : VyrGeoSolutions(factory, configuration), point_(point) {
  AddInput(surface);
  SetTolerance(tolerance);
}

void VyrInclusionPtSur::SetPoint(const VyrMathPoint& point) {
  point_ = point;
  ForgetRun();
}

void VyrInclusionPtSur::Dump(VyrKroOutput& output) {
  output << "point " << point_.GetX() << " " << point_.GetY() << " " << point_.GetZ() << ", tolerance " << tolerance_
         << ", places " << GetNumberOfPoints() << "\n";
}

void VyrInclusionPtSur::Solve() {
  VyrPieceTree point(VyrMakeView(point_));
  std::vector<VyrGeoPlace> found;
  std::vector<VyrGeoStretch> round;
  // The tolerance is passed as the greatest distance. What comes back in round is not added; the
  // places in found are.
  VyrFindFeet(point, GetTree(0), tolerance_, VyrFeetKind::NearFeet, GetResolution(), found, round);
  // The point is no input of the operator, hence -1 for side a; side b is the surface, input 0.
  AddPlaces(found, -1, 0);
  AddSeamImages(0);
}

VyrInclusionPtSur* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrSurface* surface, double tolerance, int,
                                      VyrSkillValue skill) {
  return VyrMakeOperator<VyrInclusionPtSur>(skill, {surface}, factory, configuration, point, surface, tolerance);
}

VyrInclusionPtSur* CreateInclusion(VyrGeoFactory* factory, const VyrMathPoint& point, VyrSurface* surface,
                                   double tolerance, int, VyrSkillValue skill) {
  // Goes without a configuration. The 1 fills an unnamed parameter that the called function does
  // not read.
  return VyrCreateInclusion(factory, nullptr, point, surface, tolerance, 1, skill);
}
