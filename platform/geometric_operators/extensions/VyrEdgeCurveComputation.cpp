/*
 * Merges two curves that run along each other over their whole limits into one merged curve. The
 * constructor takes both limits and, as tolerance, the resolution of the first curve; the setters
 * replace them and clear done_, so that the next GetEdgeCurve compares again. Run looks for a
 * common stretch of the two parts and hands its parameter pairs to the factory. The result stays
 * null unless there is exactly one such stretch and it covers the whole.
 */
#include "VyrEdgeCurveComputation.h"

#include <algorithm>

#include "VyrCurveConfusion.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrMakeOperator.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMergedCurve.h"
#include "VyrTolerance.h"

VyrEdgeCurveComputation::VyrEdgeCurveComputation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrCurve* c1, VyrCurve* c2)
    : VyrGeoOperator(factory, configuration), c1_(c1), c2_(c2), tolerance_(c1->GetTolerance().GetResolution()) {
  SetLimits(c1->GetLimits(), c2->GetLimits());
}

void VyrEdgeCurveComputation::SetLimits(const VyrCrvLimits& limits1, const VyrCrvLimits& limits2) {
  SetLimits(limits1.GetLow(), limits1.GetHigh(), limits2.GetLow(), limits2.GetHigh());
}

void VyrEdgeCurveComputation::SetLimits(const VyrCrvParam& start1, const VyrCrvParam& end1, const VyrCrvParam& start2,
                                        const VyrCrvParam& end2) {
  start1_ = start1;
  end1_ = end1;
  start2_ = start2;
  end2_ = end2;
  // result_ keeps its former value until the next Run, which GetEdgeCurve starts because of this
  // flag.
  done_ = false;
}

void VyrEdgeCurveComputation::SetTolerance(double tolerance) {
  tolerance_ = tolerance;
  done_ = false;
}

int VyrEdgeCurveComputation::Run() {
  result_ = nullptr;
  // Set before the comparison, so that a null result counts as an answer too and GetEdgeCurve does
  // not repeat the search.
  done_ = true;
  if (!GetFactory()) return VyrKronull(), 0;
  const std::vector<VyrCurveConfusion> parts =
      VyrFindConfusions(VyrMakePartView(c1_, start1_, end1_), VyrMakePartView(c2_, start2_, end2_), tolerance_,
                        c1_->GetTolerance().GetResolution());
  if (parts.size() != 1 || !parts[0].isWhole) return 0;
  // Of two whole turns that begin at different places the second one must go on beyond its end by itself.
  const auto goesOn = [&](const VyrGeoPlace& pair) {
    // The parameter is evaluated on c2_ itself, not on the view of its part, and must give the
    // paired point again within the tolerance.
    return c2_->EvalPoint({pair.b[0], c2_->GetParamOwner()}).DistanceTo(pair.onB) <= tolerance_;
  };
  if (!std::all_of(parts[0].stretch.pairs.begin(), parts[0].stretch.pairs.end(), goesOn)) return 0;
  VyrMathSetOfPointsND pairs(2);
  for (const VyrGeoPlace& pair : parts[0].stretch.pairs) {
    // The parameter on c1_ comes first and that on c2_ second, the order in which the curves are
    // handed over below.
    const double params[2] = {pair.a[0], pair.b[0]};
    pairs.AddPoint(params);
  }
  result_ = GetFactory()->CreateMergedCurve(c1_, VyrCrvLimits(start1_, end1_), c2_, VyrCrvLimits(start2_, end2_),
                                            &pairs, parts[0].stretch.distance);
  return 0;
}

VyrEdgeCurve* VyrEdgeCurveComputation::GetEdgeCurve() {
  if (!done_) Run();
  return result_;
}

VyrEdgeCurveComputation* VyrCreateEdgeCurveComputation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                       VyrCurve* c1, VyrCurve* c2) {
  return VyrMakeOperator<VyrEdgeCurveComputation>(VyrSkillAdvanced, {c1, c2}, factory, configuration, c1, c2);
}
