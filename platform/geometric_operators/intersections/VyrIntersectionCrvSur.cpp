/*
 * Finds where a curve meets a surface, both at single places and along stretches. Solve compares
 * the piece tree of the curve, input 0, with that of the surface, input 1, or with the tree of an
 * exact double when the surface has one. Results found on the double are led back to the
 * parameters of the spline before they are added.
 */
#include "VyrIntersectionCrvSur.h"

#include "VyrCurve.h"
#include "VyrExactDouble.h"
#include "VyrMakeOperator.h"
#include "VyrPieceTree.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrIntersectionCrvSur::VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(curve);
  AddInput(surface);
}

VyrIntersectionCrvSur::~VyrIntersectionCrvSur() = default;

void VyrIntersectionCrvSur::SetCurve(VyrCurve* curve, const VyrCrvLimits& limits) {
  ReplaceInput(0, curve);
  SetLimits(limits);
}

bool VyrIntersectionCrvSur::MayMeet(const VyrMathBox& box) {
  // The margin is twice the larger of tolerance and resolution, and the tree is the surface's own,
  // even when Solve would use the double.
  return GetTree(1).MayMeet(box, 2 * std::max(tolerance_, GetResolution()));
}

void VyrIntersectionCrvSur::Solve() {
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  FindDouble();
  // Short edges may lie on the surface, too.
  VyrFindCommon(GetTree(0), double_ ? *treeOfDouble_ : GetTree(1), tolerance_, GetResolution(), places, stretches,
                2 * GetResolution());
  // The surface is the second tree in the search, so only the b side holds parameters of the
  // double.
  if (double_) {
    for (VyrGeoPlace& place : places) double_->LeadToSpline(place.b);
    for (VyrGeoStretch& stretch : stretches) {
      for (VyrGeoPlace* const place : {&stretch.start, &stretch.end, &stretch.closest}) double_->LeadToSpline(place->b);
      for (VyrGeoPlace& place : stretch.pairs) double_->LeadToSpline(place.b);
    }
  }
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

void VyrIntersectionCrvSur::FindDouble() {
  const VyrGeoView& view = GetTree(1).GetView();
  // A surface without a double is remembered too, so the attempt isn't repeated until its tree
  // changes.
  if (known_ == inputs_[1].tree) return;
  known_ = inputs_[1].tree;
  const VyrSurface& surface = *inputs_[1].surface;
  double_ = VyrExactDouble::Make(surface, view, surface.GetTolerance().GetLengthTolerance());
  treeOfDouble_ = double_ ? std::make_unique<VyrPieceTree>(double_->MakeView()) : nullptr;
}

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvSur>(skill, {curve, surface}, factory, configuration, curve, surface);
}
