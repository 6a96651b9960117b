/*
 * Holds a spline in the parameter plane of a surface, evaluates and bounds it through its basis
 * and poles, and can prolong it in place. The knots are the parameters of the curve, so basis and
 * poles must change together, and both are handed to VyrGrownShapes before they do. Poles carry x
 * and y multiplied by their weight, which is why the weight is divided out wherever a pole is used
 * as a place.
 */
#include "VyrPNurbsCurve.h"

#include <algorithm>

#include "VyrGrownShapes.h"
#include "VyrMathTransformation2D.h"

VyrPNurbsCurve::VyrPNurbsCurve(VyrGeoFactory* factory, VyrSurface* surface, const VyrNurbsBasis& basis,
                               const VyrNurbsPoles& poles)
    : VyrPCurve(factory, surface), basis_(basis), poles_(poles) {
  low_ = basis_.GetLow();
  high_ = basis_.GetHigh();
}

void VyrPNurbsCurve::EvalUVAt(double t, int order, VyrPCrvEvalLocal& result) const {
  // One entry for the place and one for each derivative up to the third.
  VyrNurbsPole d[4];
  basis_.EvalCurve(poles_, t, order, d);
  result.uv = {d[0].x, d[0].y};
  if (order > 0) result.d1 = {d[1].x, d[1].y};
  if (order > 1) result.d2 = {d[2].x, d[2].y};
  if (order > 2) result.d3 = {d[3].x, d[3].y};
}

void VyrPNurbsCurve::GetKnots(double low, double high, std::vector<double>& knots) const {
  basis_.GetInnerKnots(low, high, knots);
}

void VyrPNurbsCurve::GetMaxRange(double& low, double& high) const {
  low = basis_.GetLow();
  high = basis_.GetHigh();
}

void VyrPNurbsCurve::Grow(double& low, double& high) {
  VyrGrownShapes::Keep(*this, basis_, poles_);
  // The basis is extended only when the wish leaves it, and the result is then trimmed to what the
  // basis really covers.
  if (low < basis_.GetLow() || high > basis_.GetHigh()) basis_.Extend(low, high, poles_);
  low = std::max(low, basis_.GetLow());
  high = std::min(high, basis_.GetHigh());
}

bool VyrPNurbsCurve::IsPlainCubic() const {
  return basis_.GetDegree() == 3 && std::ranges::all_of(poles_, [](const VyrNurbsPole& pole) { return pole.w == 1; });
}

bool VyrPNurbsCurve::GoOnAlong(const VyrPNurbsCurve& other) {
  if (!IsPlainCubic() || !other.IsPlainCubic()) return false;
  const bool isAbove = other.basis_.GetHigh() > basis_.GetHigh();
  // The overlap is taken from the other curve. If this one runs from 0 to 10 and the other from 8
  // to 15, own is 0 to 8 and the joined basis runs from 0 to 15.
  const VyrNurbsBasis own = isAbove ? basis_.GetPart(basis_.GetLow(), other.basis_.GetLow())
                                    : basis_.GetPart(other.basis_.GetHigh(), basis_.GetHigh());
  const VyrNurbsPoles ownPoles = basis_.ConvertPoles(poles_, own);
  // The common knot keeps a continuous derivative, which takes no pole of its own.
  VyrRawColldouble knots, more;
  VyrRawCollint multiplicities, moreMultiplicities;
  (isAbove ? own : other.basis_).GetKnots(knots, multiplicities);
  (isAbove ? other.basis_ : own).GetKnots(more, moreMultiplicities);
  // The collections count from 1, so this is the last knot of the lower part. The loop begins at 2
  // because the first knot of the upper part is the same one.
  multiplicities[multiplicities.Size()] = 2;
  for (int i = 2; i <= more.Size(); ++i) {
    knots.Append(more[i]);
    multiplicities.Append(moreMultiplicities[i]);
  }
  VyrNurbsPoles poles = isAbove ? ownPoles : other.poles_;
  const VyrNurbsPoles& rest = isAbove ? other.poles_ : ownPoles;
  // With an equal derivative on both sides the pole at the joint follows from its neighbours, so
  // both copies go. Two single cubics of 4 poles leave 6, which fits the multiplicities 4, 2 and
  // 4: 10 knots less 4.
  poles.pop_back();
  poles.insert(poles.end(), rest.begin() + 1, rest.end());

  VyrGrownShapes::Keep(*this, basis_, poles_);
  basis_ = VyrNurbsBasis(3, knots, multiplicities);
  poles_ = std::move(poles);
  // New basis and poles do not move the limits; this last step opens them to the joined range.
  return Extend(GetMaxLimits());
}

VyrSurLimits VyrPNurbsCurve::GetPieceBox(double low, double high) const {
  VyrSurLimits box;
  // With positive weights a spline stays within the hull of its poles. Converting to the part
  // first gives poles that lie closer to the piece.
  for (const VyrNurbsPole& pole : basis_.ConvertPoles(poles_, basis_.GetPart(low, high))) {
    box.AddInside(VyrSurParam(pole.x / pole.w, pole.y / pole.w, GetSurface()));
  }
  return box;
}

VyrPCurve* VyrPNurbsCurve::CreateMapped(VyrGeoFactory* factory, VyrSurface* target, const VyrMathTransformation2D& map,
                                        double& paramScale) const {
  VyrNurbsPoles poles = poles_;
  for (VyrNurbsPole& pole : poles) {
    // Weights survive an affine map, so only places are mapped. A pole with x 6 and weight 2
    // stands at 3; moved by 1 it is at 4 and is stored as 8.
    const VyrMathPoint2D place = map * VyrMathPoint2D(pole.x / pole.w, pole.y / pole.w);
    pole.x = place.GetX() * pole.w;
    pole.y = place.GetY() * pole.w;
  }
  // The knots are taken over unchanged, and with them every parameter.
  paramScale = 1;
  return new VyrPNurbsCurve(factory, target, basis_, poles);
}
