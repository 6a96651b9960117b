/*
 * Finds, from a start parameter on each of two limited curves, a nearby pair of places where the
 * curves come together. The search happens in Run, which leaves a status and two parameters
 * behind; GetResult calls it only while the status is negative. The free function does all this in
 * one call and uses on1 and on2 both as start and as result.
 */
#include "VyrSpecialPCrvPCrvInitReconvOp.h"

#include "VyrGeoViews.h"
#include "VyrNearPair.h"
#include "VyrPCurve.h"
#include "VyrTolerance.h"

VyrSpecialPCrvPCrvInitReconvOp::VyrSpecialPCrvPCrvInitReconvOp(VyrSoftwareConfiguration* configuration, VyrPCurve* c1,
                                                               VyrPCurve* c2, const VyrCrvLimits& limits1,
                                                               const VyrCrvLimits& limits2, const VyrCrvParam& start1,
                                                               const VyrCrvParam& start2)
    : VyrGeoOperator(c1->GetFactory(), configuration),
      c1_(c1),
      c2_(c2),
      limits1_(limits1),
      limits2_(limits2),
      start1_(start1),
      start2_(start2) {}

void VyrSpecialPCrvPCrvInitReconvOp::SetUseRestrictedProjectionDomain(int mode) {
  restricted_ = mode != 0;
  // A result found under the other mode no longer counts, so the next GetResult searches again.
  status_ = -1;
}

int VyrSpecialPCrvPCrvInitReconvOp::Run() {
  const auto a = VyrMakeView(c1_, &limits1_), b = VyrMakeView(c2_, &limits2_);
  VyrGeoPlace place;
  place.a[0] = std::clamp(c1_->ReadParam(start1_), a->GetRange().low[0], a->GetRange().high[0]);
  place.b[0] = std::clamp(c2_->ReadParam(start2_), b->GetRange().low[0], b->GetRange().high[0]);
  // Kept from before the search, which changes place.
  const VyrMathPoint startA = a->EvalPoint(place.a), startB = b->EvalPoint(place.b);
  status_ = VyrFindNearPair(*a, *b, place) ? 0 : 1;
  // Farther away than the start pair is apart there may be another meeting point, but not the one that was meant.
  const double reach = 10 * (startA.DistanceTo(startB) + c1_->GetTolerance().GetResolution());
  // With start points 0.2 apart and a resolution of 0.001, neither point may move farther than
  // 2.01.
  if (restricted_ && (place.onA.DistanceTo(startA) > reach || place.onB.DistanceTo(startB) > reach)) status_ = 1;
  result1_ = {place.a[0], c1_};
  result2_ = {place.b[0], c2_};
  return 0;
}

// Both parameters are written even when the status is 1, so check the returned value before using
// them.
int VyrSpecialPCrvPCrvInitReconvOp::GetResult(VyrCrvParam& on1, VyrCrvParam& on2) {
  if (status_ < 0) Run();
  on1 = result1_;
  on2 = result2_;
  return status_;
}

int VyrSpecialPCrvPCrvInitReconv(VyrSoftwareConfiguration* configuration, VyrPCurve* c1, VyrPCurve* c2,
                                 const VyrCrvLimits& limits1, const VyrCrvLimits& limits2, VyrCrvParam& on1,
                                 VyrCrvParam& on2) {
  VyrSpecialPCrvPCrvInitReconvOp reconvergence(configuration, c1, c2, limits1, limits2, on1, on2);
  return reconvergence.GetResult(on1, on2);
}
