/*
 * Serves a surface whose one direction follows a profile curve: evaluation, breaks, period,
 * growth, comparison and box all go back to that curve. EvalProfile brings the parameter of a
 * closed profile back into its turn, asks the curve for up to three derivatives and gets the
 * fourth from a formula chosen by the type of curve. For a p-curve that is the chain rule through
 * its surface. GrowProfile extends the curve object itself, so whoever else holds it sees the
 * longer one.
 */
#include "VyrSweptSurface.h"

#include <cmath>
#include <span>

#include "VyrAddBreaksOfTurns.h"
#include "VyrCircle.h"
#include "VyrErrors.h"
#include "VyrGrowSurfaceOf.h"
#include "VyrLine.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrNurbsCurve.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrTolerance.h"

namespace {

VyrMathVector2D EvalFourthUV(const VyrPCurve& curve, double t, const VyrPCrvEvalLocal& lower) {
  if (curve.IsATypeOf(VyrPLine::kTypeId)) return {};
  // Holds for a circle that counts in lengths, where d2 is as long as the curvature: radius 2
  // gives 0.5, and 0.5 * 0.25 = 0.125 = 1 / 2^3.
  if (curve.IsATypeOf(VyrPCircle::kTypeId)) return lower.d2 * -lower.d2.SquareNorm();
  // The cast of a reference throws std::bad_cast for any other kind of curve.
  const auto& spline = dynamic_cast<const VyrPNurbsCurve&>(curve);
  VyrNurbsPole d[5];
  spline.GetBasis().EvalCurve(spline.GetPoles(), t, 4, d);
  return {d[4].x, d[4].y};
}

// The partial derivative (i, j) of a surface, derived once more along each of the directions.
VyrMathVector DeriveAlong(const VyrSurDerivatives& surface, std::span<const VyrMathVector2D> directions, int i = 0,
                          int j = 0) {
  if (directions.empty()) return surface(i, j);
  // Directions a and b give S20 a.u b.u + S11 (a.u b.v + a.v b.u) + S02 a.v b.v. Each level raises
  // i + j by one, so four directions need the surface's fourth order.
  return DeriveAlong(surface, directions.subspan(1), i + 1, j) * directions[0].GetX() +
         DeriveAlong(surface, directions.subspan(1), i, j + 1) * directions[0].GetY();
}

// The chain rule through the surface.
VyrMathVector EvalFourthOnSurface(const VyrPCurve& curve, double t) {
  VyrPCrvEvalLocal c;
  curve.EvalUVAt(t, 3, c);
  VyrSurDerivatives surface;
  curve.GetSurface()->EvalAt(c.uv.GetX(), c.uv.GetY(), 4, surface);
  const auto along = [&](std::initializer_list<VyrMathVector2D> ways) { return DeriveAlong(surface, ways); };
  // The factors count how four derivations fall into groups: 6 choices of the pair for d2, 3
  // splits into two pairs, 4 choices of the triple for d3.
  return along({c.d1, c.d1, c.d1, c.d1}) + along({c.d1, c.d1, c.d2}) * 6 + along({c.d2, c.d2}) * 3 +
         along({c.d1, c.d3}) * 4 + along({EvalFourthUV(curve, t, c)});
}

// Only offsets of swept surfaces ask for it, at their third order.
VyrMathVector EvalFourthDerivative(const VyrCurve& curve, double t, const VyrCrvEvalLocal& lower) {
  if (curve.IsATypeOf(VyrLine::kTypeId)) return {};
  if (curve.IsATypeOf(VyrCircle::kTypeId)) return lower.d2 * -lower.d2.SquareNorm();
  if (curve.IsATypeOf(VyrPCurve::kTypeId)) return EvalFourthOnSurface(static_cast<const VyrPCurve&>(curve), t);
  if (!curve.IsATypeOf(VyrNurbsCurve::kTypeId)) throw VyrKroInputError("SurfaceInOrderOfDerivative");
  const auto& spline = static_cast<const VyrNurbsCurve&>(curve);
  VyrNurbsPole d[5];
  spline.GetBasis().EvalCurve(spline.GetPoles(), t, 4, d);
  return {d[4].x, d[4].y, d[4].z};
}

}  // namespace

// Whether the profile is closed is read once, here; limiting the curve later does not change it.
VyrSweptSurface::VyrSweptSurface(VyrGeoFactory* factory, VyrCurve* profile, int profileDirection)
    : VyrSurface(factory), profile_(profile), profileDirection_(profileDirection), isClosed_(profile->IsClosed()) {
  AddUse(profile);
}

double VyrSweptSurface::GetPeriod(int direction) const {
  if (direction != profileDirection_ || !isClosed_) return 0;
  const VyrSurParam low = GetMaxLimits().GetLow(), high = GetMaxLimits().GetHigh();
  return direction == 1 ? high.GetU() - low.GetU() : high.GetV() - low.GetV();
}

void VyrSweptSurface::GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const {
  if (direction != profileDirection_) return;
  if (!isClosed_) {
    profile_->GetBreaks(low, high, breaks);
    return;
  }
  const VyrSurParam first = GetMaxLimits().GetLow(), last = GetMaxLimits().GetHigh();
  std::vector<double> inside;
  // The breaks of a closed profile are collected over its whole range first, as low and high may
  // lie outside it or span several turns.
  profile_->GetBreaks(direction == 1 ? first.GetU() : first.GetV(), direction == 1 ? last.GetU() : last.GetV(), inside);
  VyrAddBreaksOfTurns(*this, direction, inside, low, high, breaks);
}

void VyrSweptSurface::GetChildren(VyrListPtrVyrGeometry& children, int) const {
  children.Append(profile_);
}

void VyrSweptSurface::EvalProfile(double t, int order, VyrMathVector d[VyrSurDerivatives::kMaxOrder + 1]) const {
  if (isClosed_) t = GoRound(profileDirection_, t);
  VyrCrvEvalLocal local;
  // Entries 0 to 3 are written whatever the order, so the array needs its full size even for a
  // mere point.
  profile_->EvalAt(t, std::min(order, 3), local);
  d[0] = local.point - VyrMathO;
  d[1] = local.d1;
  d[2] = local.d2;
  d[3] = local.d3;
  if (order > 3) d[4] = EvalFourthDerivative(*profile_->GetParamOwner(), t, local);
}

VyrMathPoint VyrSweptSurface::EvalProfilePoint(double t) const {
  VyrMathVector d[VyrSurDerivatives::kMaxOrder + 1];
  EvalProfile(t, 0, d);
  return VyrMathO + d[0];
}

void VyrSweptSurface::GrowProfile(double& low, double& high) {
  const VyrSurParam first = GetMaxLimits().GetLow(), last = GetMaxLimits().GetHigh();
  const double presentLow = profileDirection_ == 1 ? first.GetU() : first.GetV();
  const double presentHigh = profileDirection_ == 1 ? last.GetU() : last.GetV();
  double reachedLow = presentLow, reachedHigh = presentHigh;
  if (!isClosed_ && (low < presentLow || high > presentHigh)) {
    if (const auto* const pcurve = dynamic_cast<const VyrPCurve*>(profile_->GetParamOwner())) {
      // The surface under a p-curve has to grow first, so that the curve has somewhere to extend
      // to.
      if (low < presentLow) VyrGrowSurfaceOf(*pcurve, presentLow, low);
      if (high > presentHigh) VyrGrowSurfaceOf(*pcurve, presentHigh, high);
    }
    profile_->Extend({VyrCrvParam(low, profile_), VyrCrvParam(high, profile_)});
    const VyrCrvLimits reached = profile_->GetMaxLimits();
    // The curve may stop short of the wish: present 0 to 10, wanted -5 to 12, reached -2 to 12
    // gives -2 to 12. A closed profile is not extended, and the wish is cut to its present range.
    reachedLow = std::min(presentLow, reached.GetLow().GetParam());
    reachedHigh = std::max(presentHigh, reached.GetHigh().GetParam());
  }
  low = std::max(low, reachedLow);
  high = std::min(high, reachedHigh);
}

bool VyrSweptSurface::IsSameProfile(const VyrSweptSurface& other, const VyrMathTransformation& move,
                                    double factor) const {
  const VyrCrvLimits limits = profile_->GetLimits();
  std::vector<double> ends{limits.GetLow().GetParam()};
  int nbPlaces = 3;
  if (!profile_->IsSameCurve(other.profile_, &move)) {
    // Curves on surfaces are not known by their poles. Two pieces of rational splines that agree in so many places are
    // one.
    if (profile_->GetTypeId() != other.profile_->GetTypeId()) return false;
    profile_->GetBreaks(ends[0], limits.GetHigh().GetParam(), ends);
    // Setting two rational pieces of degree p equal gives a polynomial of degree 2p at most, which
    // vanishes altogether once it has 2p + 1 zeros. The loop takes one place more, since it counts
    // both ends.
    nbPlaces = 2 * VyrNurbsBasis::kMaxDegree + 1;
  }
  ends.push_back(limits.GetHigh().GetParam());
  for (std::size_t piece = 1; piece < ends.size(); ++piece) {
    for (int i = 0; i <= nbPlaces; ++i) {
      const double t = std::lerp(ends[piece - 1], ends[piece], static_cast<double>(i) / nbPlaces);
      const VyrMathPoint moved = move * EvalProfilePoint(t);
      // Written as a negated comparison so that a distance that is not a number also counts as
      // different.
      if (!(moved.DistanceTo(other.EvalProfilePoint(factor * t)) <= GetTolerance().GetLengthTolerance())) return false;
    }
  }
  return true;
}

void VyrSweptSurface::AddProfileTo(VyrMathBox& box, double low, double high) const {
  VyrMathBox piece;
  const VyrCrvLimits limits(VyrCrvParam(low, profile_), VyrCrvParam(high, profile_));
  if (profile_->GetBoundingBox(piece, &limits)) box.AddInside(piece);
}
