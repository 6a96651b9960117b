/*
 * Measures arc length as the integral of the first derivative's norm. Curves of even speed are
 * settled by one multiplication; the others are split at their breaks, and each piece is halved
 * until its two halves agree with the whole. The test for shortness builds on the same measure.
 */
#include "VyrCurveLength.h"

#include "VyrAs.h"
#include "VyrCircle.h"
#include "VyrCone.h"
#include "VyrCurve.h"
#include "VyrCylinder.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

namespace {
// Gauss formula with eight places.
double Integrate(const VyrCurve& curve, double low, double high) {
  // The places lie in pairs around the middle, so four are stored and mirrored by the side. All
  // eight weights add up to 2: an even speed of 3 from 0 to 10 sums to 6, and times the half width
  // 5 gives 30.
  constexpr double kPlaces[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double kWeights[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  const double middle = (low + high) / 2, half = (high - low) / 2;
  double sum = 0;
  VyrCrvEvalLocal at;
  for (int i = 0; i < 4; ++i) {
    for (double side : {-1.0, 1.0}) {
      curve.EvalAt(middle + side * half * kPlaces[i], 1, at);
      sum += kWeights[i] * at.d1.Norm();
    }
  }
  return sum * half;
}

// The caller passes in the whole it already has, so only the halves are computed. The tolerance is
// halved along with the piece, so that the accepted differences do not add up beyond it; the depth
// ends the recursion where they never agree.
double Refine(const VyrCurve& curve, double low, double high, double whole, double tolerance, int depth) {
  const double middle = (low + high) / 2;
  const double left = Integrate(curve, low, middle), right = Integrate(curve, middle, high);
  if (depth == 0 || std::abs(left + right - whole) <= tolerance) return left + right;
  return Refine(curve, low, middle, left, tolerance / 2, depth - 1) +
         Refine(curve, middle, high, right, tolerance / 2, depth - 1);
}

// Along a parameter of a simple round surface: a circle, or a line.
bool RunsRoundSurface(const VyrCurve* curve) {
  const auto* const line = VyrAs<VyrPLine>(curve);
  const VyrSurface* const surface = line ? line->GetSurface() : nullptr;
  if (!VyrAs<VyrCylinder>(surface) && !VyrAs<VyrCone>(surface) && !VyrAs<VyrSphere>(surface) &&
      !VyrAs<VyrTorus>(surface)) {
    return false;
  }
  VyrPCrvEvalLocal at;
  line->EvalUVAt(line->GetLimits().GetLow().GetParam(), 1, at);
  // The line is straight in the parameter plane, so its derivative at one place tells for all of
  // it.
  return at.d1.GetX() == 0 || at.d1.GetY() == 0;
}
}  // namespace

double VyrGetCurveLength(const VyrCurve& curve, double from, double to) {
  if (const double speed = VyrGetEvenSpeed(curve); speed > 0) return std::abs(to - from) * speed;
  std::vector<double> places{std::min(from, to)};
  // A formula for smooth functions converges poorly across a break, so no piece may span one.
  curve.GetBreaks(std::min(from, to), std::max(from, to), places);
  places.push_back(std::max(from, to));
  double length = 0;
  for (std::size_t i = 1; i < places.size(); ++i) {
    const double whole = Integrate(curve, places[i - 1], places[i]);
    length += Refine(curve, places[i - 1], places[i], whole, curve.GetTolerance().GetSmallLength(), 20);
  }
  return length;
}

bool VyrIsShorter(const VyrCurve& curve, double from, double to, double length) {
  VyrCrvEvalLocal start, end;
  curve.EvalAt(from, 0, start);
  curve.EvalAt(to, 0, end);
  // An arc is at least as long as its chord, so a chord that is too long spares the integration.
  return start.point.DistanceTo(end.point) < length && VyrGetCurveLength(curve, from, to) < length;
}

double VyrGetEvenSpeed(const VyrCurve& curve) {
  // The owner of the parameter decides whether the speed is even, but the speed is measured on the
  // curve itself.
  const VyrCurve* const owner = curve.GetParamOwner();
  if (!curve.IsStraight() && !VyrAs<VyrCircle>(owner) && !VyrAs<VyrPCircle>(owner) && !RunsRoundSurface(owner))
    return 0;
  VyrCrvEvalLocal at;
  curve.EvalAt(curve.GetLimits().GetLow().GetParam(), 1, at);
  return at.d1.Norm();
}
