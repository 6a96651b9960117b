/*
 * Finds out whether parts of two curves run together within a tolerance, and keeps the longest
 * common stretch. Run fills the answer, the gap, the degenerate mark and, if one is set, the set
 * of parameter pairs; the getters start it through IsConfused when there is no answer yet.
 */
#include "VyrConfusionCrvCrv.h"

#include "VyrCurve.h"
#include "VyrCurveConfusion.h"
#include "VyrIsMissing.h"
#include "VyrMakeOperator.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrPointOnCurve.h"
#include "VyrTolerance.h"

VyrConfusionCrvCrv::VyrConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1,
                                       VyrCurve* c2, double tolerance, const VyrCrvParam& start1,
                                       const VyrCrvParam& end1, const VyrCrvParam& start2, const VyrCrvParam& end2)
    : VyrConfusion(factory, configuration, tolerance),
      c1_(c1),
      c2_(c2),
      start1_(start1),
      end1_(end1),
      start2_(start2),
      end2_(end2) {}

// Dropping the answer makes the next query run again and fill the new set, which has to live until
// then.
void VyrConfusionCrvCrv::SetPointSet(VyrMathSetOfPointsND* pairs) {
  pairs_ = pairs;
  answer_ = -1;
}

int VyrConfusionCrvCrv::Run() {
  // With onlyWhole_ set, just a run from end to end is looked for, so the answer can only be 2 or
  // 0.
  const std::vector<VyrCurveConfusion> parts =
      VyrFindConfusions(VyrMakePartView(c1_, start1_, end1_), VyrMakePartView(c2_, start2_, end2_), tolerance_,
                        c1_->GetTolerance().GetResolution(), onlyWhole_);
  // Cleared before the early return, so that curves with nothing in common leave no values of an
  // earlier run behind.
  gap_ = 0;
  answer_ = degenerate_ = 0;
  if (pairs_) pairs_->Reset();
  if (parts.empty()) return 0;
  const auto longest =
      std::max_element(parts.begin(), parts.end(), [](const auto& a, const auto& b) { return a.length < b.length; });
  // 2 when the curves run together from end to end, 1 when only a part does.
  answer_ = longest->isWhole ? 2 : 1;
  gap_ = longest->stretch.distance;
  // A stretch shorter than the tolerance is hardly more than a touch: 0.05 long at a tolerance of
  // 0.1 is degenerate.
  degenerate_ = longest->length < tolerance_;
  if (pairs_) {
    for (const VyrGeoPlace& pair : longest->stretch.pairs) {
      // First the parameter on the first curve, then the one on the second.
      const double params[2] = {pair.a[0], pair.b[0]};
      pairs_->AddPoint(params);
    }
  }
  return 0;
}

bool VyrConfusionCrvCrv::IsConfusedDegenerate() {
  // Asked only for its side effect: it runs the operator if need be.
  IsConfused();
  return degenerate_;
}

double VyrConfusionCrvCrv::GetGap() {
  IsConfused();
  return gap_;
}

VyrConfusionCrvCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1,
                                       VyrCurve* c2, double tolerance, const VyrCrvParam& start1,
                                       const VyrCrvParam& end1, const VyrCrvParam& start2, const VyrCrvParam& end2,
                                       VyrEdgeCurve*, VyrEdgeCurve*) {
  return VyrMakeOperator<VyrConfusionCrvCrv>(VyrSkillAdvanced, {c1, c2}, factory, configuration, c1, c2, tolerance,
                                             start1, end1, start2, end2);
}

VyrConfusionCrvCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                       VyrPointOnCurve* start1, VyrPointOnCurve* end1, VyrPointOnCurve* start2,
                                       VyrPointOnCurve* end2, double tolerance, VyrSkillValue skill) {
  if (VyrIsMissing({start1, end1, start2, end2})) return nullptr;
  // The curves are taken from the two start points, so each end point must lie on the same curve
  // as its start.
  return VyrMakeOperator<VyrConfusionCrvCrv>(skill, {start1->GetCurve(), start2->GetCurve()}, factory, configuration,
                                             start1->GetCurve(), start2->GetCurve(), tolerance, start1->GetParam(),
                                             end1->GetParam(), start2->GetParam(), end2->GetParam());
}
