/*
 * Answers the questions asked of a curve directly from one mathematical line, with no iteration.
 * The line itself has no ends; the low and high parameters bound it when a point is projected.
 */
#include "VyrLine.h"

#include "VyrMathBox.h"
#include "VyrTolerance.h"

VyrLine::VyrLine(VyrGeoFactory* factory, const VyrMathLine& line, double low, double high)
    : VyrCurve(factory), line_(line.GetOrigin(), line.GetDirection()) {
  low_ = low;
  high_ = high;
}

void VyrLine::EvalAt(double t, int order, VyrCrvEvalLocal& result) const {
  result.point = line_.Eval(t);
  // Fields above the requested order are left as they were.
  if (order > 0) result.d1 = line_.GetDirection();
  if (order > 1) result.d2 = VyrMathVector();
  if (order > 2) result.d3 = VyrMathVector();
}

int VyrLine::GetParam(const VyrMathPoint& point, VyrCrvParam& param) const {
  // The foot is clamped before the distance is checked, so a point past an end counts just when it
  // is close to that end. On a range of 0 to 10, a point on the line at 12 is measured from 10 and
  // refused for its distance of 2.
  const double foot = std::clamp(line_.GetParam(point), low_, high_);
  if (!(line_.Eval(foot).DistanceTo(point) <= GetTolerance().GetResolution())) return 0;
  param = VyrCrvParam(foot, this);
  return 1;
}

VyrMathCurve* VyrLine::GetMathCurve(VyrCrvLimits* limits, int* sameOrientation) const {
  // Limits whose state is 0 are left as the caller gave them.
  if (limits && limits->GetState() != 0) *limits = GetLimits();
  if (sameOrientation) *sameOrientation = 1;
  return new VyrMathLine(line_);
}

void VyrLine::GetMaxRange(double& low, double& high) const {
  high = GetTolerance().GetInfinite();
  low = -high;
}

void VyrLine::Grow(double& low, double& high) {
  // The line already reaches further in both directions, so a wish for more range is just cut to
  // the model's largest size.
  const double infinite = GetTolerance().GetInfinite();
  low = std::max(low, -infinite);
  high = std::min(high, infinite);
}

void VyrLine::AddPieceTo(VyrMathBox& box, double low, double high) const {
  // A straight piece lies within the box of its two ends, so no places between are needed.
  box.AddInside(line_.Eval(low));
  box.AddInside(line_.Eval(high));
}
