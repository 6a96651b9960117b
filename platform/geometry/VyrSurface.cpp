/*
 * Gives surfaces their common behaviour on top of a few virtual calls: EvalAt for points and
 * derivatives, Grow for extension, AddPieceTo for boxes and GetPeriod for closed directions. The
 * shared state is two rectangles, of which limits_ is kept inside maxLimits_. SetDomain has to
 * fill both first, since SetLimits refuses everything while they are empty. SetLimits and Extend
 * hand the old domains to VyrGrownShapes::Keep before they change them and call NoteChange
 * afterwards.
 */
#include "VyrSurface.h"

#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurfaceSearch.h"
#include "VyrTolerance.h"

void VyrSurface::Eval(const VyrSurParam& at, int command, VyrSurEvalLocal& result) const {
  VyrSurDerivatives d;
  // The highest derivative asked for sets the order. Command 9 evaluates to order 2 but hands out
  // only the point and the second derivatives.
  EvalAt(at.GetU(), at.GetV(), command & 8 ? 2 : command & 2 ? 1 : 0, d);
  if (command & 1) result.point = d.GetPoint();
  if (command & 2) result.du = d(1, 0), result.dv = d(0, 1);
  if (command & 8) result.duu = d(2, 0), result.duv = d(1, 1), result.dvv = d(0, 2);
}

VyrMathPoint VyrSurface::EvalPoint(const VyrSurParam& at) const {
  VyrSurDerivatives d;
  EvalAt(at.GetU(), at.GetV(), 0, d);
  return d.GetPoint();
}

void VyrSurface::EvalFirstDerivatives(const VyrSurParam& at, VyrMathVector& du, VyrMathVector& dv) const {
  VyrSurDerivatives d;
  EvalAt(at.GetU(), at.GetV(), 1, d);
  du = d(1, 0);
  dv = d(0, 1);
}

namespace {

// Beside the longer derivative such a short normal is rounding.
bool IsDegenerate(const VyrMathVector& normal, const VyrMathVector& du, const VyrMathVector& dv, double small) {
  // Divided by the longer derivative, the length of du x dv is the shorter one's length times the
  // sine between them. Lengths 100 and 2 with a sine of 0.5 give 100 / 100 = 1, which is compared
  // with `small`. Two null derivatives count as degenerate too.
  return normal.SquareNorm() <= small * small * std::max(du.SquareNorm(), dv.SquareNorm());
}

// Where a whole side of the domain is one point, the normal beside it comes from the second derivatives. Answers the
// null vector when there is none. `inside` leads away from the side.
VyrMathVector GetNormalBesideSide(const VyrSurface& surface, int vanishing, double u, double v, double inside) {
  VyrSurDerivatives d;
  surface.EvalAt(u, v, 2, d);
  // A step t away from a side where du vanishes, du is about t * duv, so the normal there runs
  // along t * (duv x dv). The factor `inside` supplies the sign of t. Where dv vanishes, duv takes
  // its place in the same way.
  VyrMathVector normal = vanishing == 1 ? (d(1, 1) ^ d(0, 1)) : (d(1, 0) ^ d(1, 1));
  normal.Normalize();
  return normal * inside;
}

// The range of a piece in one direction. Beyond its seam a closed surface goes round: what lies there is told by its
// place inside the limits, which makes two ranges of one that crosses the seam.
std::vector<std::pair<double, double>> CutAtSeam(const VyrSurface& surface, int direction, const VyrSurLimits& piece) {
  const auto read = [direction](const VyrSurParam& at) { return direction == 1 ? at.GetU() : at.GetV(); };
  const double low = read(piece.GetLow()), high = read(piece.GetHigh()), period = surface.GetPeriod(direction);
  const double from = read(surface.GetMaxLimits().GetLow()), to = from + period;
  if (period == 0) return {{low, high}};
  if (high - low >= period) return {{from, to}};
  // With limits from 0 and a period of 10, [23, 27] goes two turns back to [3, 7], while [8, 13]
  // crosses the seam and becomes [8, 10] and [0, 3].
  const double turns = period * std::floor((low - from) / period);
  if (high - turns <= to) return {{low - turns, high - turns}};
  return {{low - turns, to}, {from, high - turns - period}};
}

}  // namespace

bool VyrSurface::EvalNormal(const VyrSurParam& at, VyrMathVector& normal) const {
  const double small = GetTolerance().GetSmallLength();
  VyrMathVector du, dv;
  EvalFirstDerivatives(at, du, dv);
  VyrMathVector found = du ^ dv;
  if (!IsDegenerate(found, du, dv, small)) {
    found.Normalize();
    normal = found;
    return true;
  }

  // The shorter derivative tells which direction collapses. If even that one has some length, the
  // two are merely parallel, and second derivatives are not tried.
  const int vanishing = du.SquareNorm() < dv.SquareNorm() ? 1 : 2;
  if ((vanishing == 1 ? du : dv).Norm() > small) return false;  // a fold, not a pole
  const VyrSurParam middle = maxLimits_.GetParam(0.5, 0.5);
  // +1 in the lower half of the domain and -1 in the upper: the way from the side to the middle.
  const double inside = vanishing == 1 ? (at.GetV() < middle.GetV() ? 1 : -1) : (at.GetU() < middle.GetU() ? 1 : -1);
  found = GetNormalBesideSide(*this, vanishing, at.GetU(), at.GetV(), inside);
  // An apex has another normal at each place of the side.
  for (const double ratio : {0.2, 0.45, 0.7}) {
    const VyrSurParam other = maxLimits_.GetParam(ratio, ratio);
    const VyrMathVector beside = vanishing == 1 ? GetNormalBesideSide(*this, 1, other.GetU(), at.GetV(), inside)
                                                : GetNormalBesideSide(*this, 2, at.GetU(), other.GetV(), inside);
    // The sine alone would accept opposite normals, hence the dot product. It also turns down null
    // vectors, for which the dot product is 0, so a side without a normal answers false.
    if (!((found ^ beside).Norm() < GetTolerance().GetAngularTolerance() && found * beside > 0)) return false;
  }
  normal = found;
  return true;
}

void VyrSurface::SetDomain(const VyrSurLimits& domain) {
  double lowU, lowV, highU, highV;
  domain.GetExtremities(lowU, lowV, highU, highV);
  // The pointer to this surface goes into the limits, so that parameters read from them name it as
  // their reference.
  maxLimits_.SetExtremities(lowU, lowV, highU, highV, this);
  limits_ = maxLimits_;
}

void VyrSurface::SetLimits(const VyrSurLimits& limits) {
  if (limits.GetState() != 0) throw VyrKroInputError("SurfaceInLimitsNotUsable");
  // Both checks come before any change, so a refused call leaves the domains as they were. Limits
  // that stick out by no more than the tolerance pass and are trimmed below.
  if (!maxLimits_.IsContaining(limits, GetTolerance().GetParametricTolerance())) {
    throw VyrKroInputError("SurfaceInLimitsOutside");
  }
  VyrGrownShapes::Keep(*this, limits_, maxLimits_);
  // Starting from the maximal limits keeps this surface as the reference, whatever surface the
  // given limits name.
  VyrSurLimits common = maxLimits_;
  common.SetToIntersection(limits);
  limits_ = common;
  NoteChange();
}

bool VyrSurface::Extend(const VyrSurLimits& wanted) {
  double lowU, lowV, highU, highV;
  wanted.GetExtremities(lowU, lowV, highU, highV);
  // A NaN has to be caught here, because IsEmpty would take it for an empty wish and the call
  // would answer true.
  if (std::isunordered(lowU, highU) || std::isunordered(lowV, highV))
    throw VyrKroInputError("SurfaceInLimitsNotUsable");
  if (wanted.IsEmpty()) return true;
  VyrGrownShapes::Keep(*this, limits_, maxLimits_);
  NoteChange();
  if (!maxLimits_.IsContaining(wanted)) {
    // Parameters are near lengths: no side has to go farther than through all of the unbounded geometry.
    const double far = 2 * GetTolerance().GetInfinite();
    VyrSurLimits all = maxLimits_;
    all.AddInside(VyrSurParam(std::clamp(lowU, -far, far), std::clamp(lowV, -far, far)));
    all.AddInside(VyrSurParam(std::clamp(highU, -far, far), std::clamp(highV, -far, far)));
    // Grow may answer less than was asked. The union makes sure that the maximal domain does not
    // shrink.
    maxLimits_.AddInside(Grow(all));
  }
  // Present limits [0, 10], a wish for [5, 20] and growth that ends at 15 give [0, 20] and, after
  // the trim, [0, 15]; the answer is then false.
  limits_.AddInside(wanted);
  limits_.SetToIntersection(maxLimits_);
  NoteChange();  // what was asked while it grew may be another now
  return maxLimits_.IsContaining(wanted, GetTolerance().GetParametricTolerance());
}

double VyrSurface::GetPeriod(int) const {
  return 0;
}
void VyrSurface::GetBreaks(int, double, double, std::vector<double>&) const {}
bool VyrSurface::GetNbArcs(int&, int&) const {
  return false;
}

double VyrSurface::GoRound(int direction, double t) const {
  double low[2], high[2];
  maxLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double from = low[direction - 1], period = high[direction - 1] - from;
  // A turn is the width of the maximal limits. From 0 to 10, 23 becomes 3 and -1 becomes 9, but 10
  // stays 10, as both bounds count as inside.
  return t < from || t > high[direction - 1] ? t - period * std::floor((t - from) / period) : t;
}

bool VyrSurface::FitToPeriod(int direction, double& t, double tolerance) const {
  double low[2], high[2];
  maxLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double from = low[direction - 1], to = high[direction - 1], period = GetPeriod(direction);
  if (!(period > 0)) return false;
  // Unlike in GoRound, the high bound itself lands on the low one. With limits from 0 to 10 and a
  // tolerance of 0.01, 19.995 becomes 9.995, which is near enough to the seam to be set to 0. In a
  // direction that is not closed, t is left alone.
  t -= period * std::floor((t - from) / period);
  if (t - from >= tolerance && to - t >= tolerance) return false;
  t = from;
  return true;
}

int VyrSurface::GetParam(const VyrMathPoint& point, VyrSurParam& param) const {
  return FindNearest(maxLimits_, point, param);
}

int VyrSurface::FindNearest(const VyrSurLimits& limits, const VyrMathPoint& point, VyrSurParam& param) const {
  double u = 0, v = 0;
  if (!VyrSearchFoot(*this, limits, point, u, v)) return 0;
  const double tolerance = GetTolerance().GetLengthTolerance();
  // Two separate calls, since both directions have to be fitted; joined by || the second would be
  // skipped after a hit.
  const bool onSeamU = FitToPeriod(1, u, tolerance), onSeamV = FitToPeriod(2, v, tolerance);
  param = VyrSurParam(u, v, this);
  return onSeamU || onSeamV ? 2 : 1;
}

bool VyrSurface::Rebind(VyrSurParam& param) const {
  const VyrSurface* reference = param.GetReference();
  // A parameter without a reference is taken as one of this surface. One that names a surface
  // other than the basic one is left as it is.
  if (reference == this || (reference && reference != GetBasicSurface())) return false;
  param = VyrSurParam(param.GetU(), param.GetV(), this);
  return true;
}

bool VyrSurface::AreDistinct(const VyrSurParam& a, const VyrSurParam& b) const {
  return a.DistanceTo(b) > GetTolerance().GetParametricTolerance();
}

double VyrSurface::GetDistance(const VyrSurParam& a, const VyrSurParam& b) const {
  return EvalPoint(a).DistanceTo(EvalPoint(b));
}

bool VyrSurface::GetBoundingBox(VyrMathBox& box) const {
  return GetBoundingBox(box, nullptr);
}

bool VyrSurface::GetBoundingBox(VyrMathBox& box, const VyrSurLimits* part) const {
  const VyrSurLimits& piece = part ? *part : limits_;
  if (piece.GetState() != 0) return false;
  box.SetEmpty();
  // A piece inside the maximal limits needs no cutting. Another is cut at the seams of both
  // directions, which makes up to four pieces; in a direction that is not closed its range goes on
  // uncut.
  if (maxLimits_.IsContaining(piece)) {
    AddPieceTo(box, piece);
    return !box.IsEmpty();
  }
  for (const auto& [lowU, highU] : CutAtSeam(*this, 1, piece)) {
    for (const auto& [lowV, highV] : CutAtSeam(*this, 2, piece))
      AddPieceTo(box, {{lowU, lowV, this}, {highU, highV, this}});
  }
  return !box.IsEmpty();
}

bool VyrSurface::IsSameSurface(const VyrSurface* other, const VyrMathTransformation* move,
                               VyrMathTransformation2D* paramMap) const {
  if (!other) return false;
  const VyrSurface &a = *GetBasicSurface(), &b = *other->GetBasicSurface();
  // The basic surfaces are compared, so two fillet surfaces over one shape are the same. Only a
  // move that changes something, or another object, needs the comparison of shapes.
  if (&a == &b && (!move || move->IsIdentity())) {
    if (paramMap) *paramMap = VyrMathTransformation2D();
    return true;
  }
  return a.IsSameShape(b, move ? *move : VyrMathTransformation(), paramMap);
}

bool VyrSurface::IsInvariant(const VyrMathTransformation& move) const {
  return IsSameSurface(this, &move);
}

bool VyrSurface::IsSameShape(const VyrSurface&, const VyrMathTransformation&, VyrMathTransformation2D*) const {
  return false;
}
VyrMathCurve* VyrSurface::CreateIsoCurve(const VyrSurParam&, VyrIsoParameter) const {
  return nullptr;
}
