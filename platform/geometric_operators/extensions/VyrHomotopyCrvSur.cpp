/*
 * Follows a curve one way from a start parameter to its first meeting with a surface, and extends
 * the curve while there is none. Run searches what the curve has already, then turn by turn the
 * piece just added, and doubles the length it asks for. FindMeeting searches one stretch and
 * leaves the parameter in result_. diagnostic_ is 0 for a meeting and 1 for none, with 4 added for
 * a closed curve and 16 for one that cannot be extended.
 */
#include "VyrHomotopyCrvSur.h"

#include <algorithm>
#include <memory>

#include "VyrCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolCurve.h"
#include "VyrGeoSearch.h"
#include "VyrGeoViews.h"
#include "VyrIsMissing.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrHomotopyCrvSur::VyrHomotopyCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                     VyrSurface* surface, VyrCurve* curve, const VyrCrvParam& from, int direction)
    : VyrGeoOperator(factory, configuration),
      surface_(surface),
      curve_(curve),
      from_(from),
      direction_(direction < 0 ? -1 : 1) {}

// The first meeting on the way from one parameter to another.
bool VyrHomotopyCrvSur::FindMeeting(double from, double to) {
  const VyrCurve* const owner = curve_->GetParamOwner();
  const VyrCrvLimits part({from, owner}, {to, owner});
  VyrPieceTree curve(VyrMakeView(curve_, &part)), surface(VyrMakeView(surface_));
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  const double resolution = curve_->GetTolerance().GetResolution();
  VyrFindCommon(curve, surface, resolution, resolution, places, stretches);
  std::vector<double> params;
  for (const VyrGeoPlace& place : places) params.push_back(place.a[0]);
  for (const VyrGeoStretch& stretch : stretches) {
    // Where the curve runs along the surface, the end of the stretch that is reached first counts
    // as the meeting.
    params.push_back(direction_ > 0 ? stretch.start.a[0] : stretch.end.a[0]);
  }
  if (params.empty()) return false;
  // First on the way: of the parameters 2, 5 and 7 it is 2 going up and 7 going down.
  const double first = direction_ > 0 ? *std::min_element(params.begin(), params.end())
                                      : *std::max_element(params.begin(), params.end());
  result_ = VyrCrvParam(first, owner);
  return true;
}

int VyrHomotopyCrvSur::Run() {
  diagnostic_ = 0;
  const VyrCurve* const owner = curve_->GetParamOwner();
  const VyrTolerance& tolerance = curve_->GetTolerance();
  const VyrMathPoint start = curve_->EvalPoint(from_);
  VyrMathBox box;
  curve_->GetBoundingBox(box);
  // A tenth of the box's diagonal to begin with, but at least ten resolutions, so that a tiny
  // curve does not start with next to nothing.
  double from = from_.GetParam(), length = std::max(box.GetSize().Norm() / 10, 10 * tolerance.GetResolution());
  // From the end of a closed curve the way goes on at its other end.
  const VyrCrvLimits whole = curve_->GetLimits();
  const double last = (direction_ > 0 ? whole.GetHigh() : whole.GetLow()).GetParam();
  if (curve_->IsClosed() && std::abs(from - last) <= tolerance.GetParametricTolerance()) {
    // The whole curve is searched from its other end round to the start, and no extension is
    // tried.
    diagnostic_ = FindMeeting((direction_ > 0 ? whole.GetLow() : whole.GetHigh()).GetParam(), last) ? 0 : 1;
    return 0;
  }
  // What the curve has beyond the start already is looked at first, then longer and longer additions.
  while (true) {
    const VyrCrvLimits limits = curve_->GetLimits();
    const double end = (direction_ > 0 ? limits.GetHigh() : limits.GetLow()).GetParam();
    if (direction_ * (end - from) > tolerance.GetParametricTolerance()) {
      if (FindMeeting(from, end)) return 0;
      // The next turn then searches just what the extension adds.
      from = end;
    }
    // Asked after the search, since an extension may have closed the curve. The closure parameters
    // are set here and nowhere else in Run, so they belong to diagnostic 5.
    if (curve_->IsClosed()) {
      closureLow_ = limits.GetLow();
      closureHigh_ = limits.GetHigh();
      diagnostic_ = 1 + 4;
      return 0;
    }
    // Two bounds: the distance stops a curve that leaves the model, and the doubling length ends
    // the loop for one that stays near its start.
    if (length > tolerance.GetModelSize() ||
        start.DistanceTo(curve_->EvalPoint({end, owner})) > tolerance.GetModelSize()) {
      diagnostic_ = 1;
      return 0;
    }
    VyrExtrapolCurve extension(GetFactory(), curve_, {end, owner}, length, direction_, GetSoftwareConfiguration());
    // Less than the wanted length is enough to go on, as long as the end has moved.
    if (!extension.RunAsFarAsItGoes()) {
      diagnostic_ = 1 + 16;
      return 0;
    }
    length *= 2;
  }
}

void VyrHomotopyCrvSur::GetClosureParams(VyrCrvParam& low, VyrCrvParam& high) {
  low = closureLow_;
  high = closureHigh_;
}

VyrHomotopyCrvSur* VyrCreateHomotopyCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                           VyrSurface* surface, VyrCurve* curve, const VyrCrvParam& from, int direction,
                                           VyrSkillValue skill) {
  if (VyrIsMissing({factory, surface, curve})) return nullptr;
  auto operation = std::make_unique<VyrHomotopyCrvSur>(factory, configuration, surface, curve, from, direction);
  if (skill == VyrSkillBasic) operation->Run();
  return operation.release();
}
