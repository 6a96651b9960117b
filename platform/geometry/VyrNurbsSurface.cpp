/*
 * Evaluates, bounds, grows and compares a tensor product spline surface, built from one basis per
 * direction and a single list of homogeneous poles in which u runs fastest. Evaluation finds the
 * span in u and v, sums the block of poles that counts there and divides by the weight where
 * weights differ from 1. Work along v can use the list as it stands, while work along u goes
 * through a transposed copy. Flags for closed directions and for weights, and the bounds built on
 * demand, are derived from the poles, so Update has to run after each change of them.
 */
#include "VyrNurbsSurface.h"

#include <algorithm>
#include <cmath>

#include "VyrAddBreaksOfTurns.h"
#include "VyrErrors.h"
#include "VyrGrownShapes.h"
#include "VyrMathBox.h"
#include "VyrMathTransformation.h"
#include "VyrMathTransformation2D.h"
#include "VyrSplineBounds.h"
#include "VyrSurfaceJets.h"
#include "VyrTolerance.h"

namespace {

constexpr int kOrders = VyrSurDerivatives::kMaxOrder + 1;
constexpr int kMostPoles = VyrNurbsBasis::kMaxDegree + 1;

VyrMathPoint GetPoint(const VyrNurbsPole& pole) {
  return {pole.x / pole.w, pole.y / pole.w, pole.z / pole.w};
}

// Rows become columns; `count` is the length of a row.
VyrNurbsPoles Transpose(const VyrNurbsPoles& poles, int count) {
  // With rows of 3, the poles 0 1 2 3 4 5 become 0 3 1 4 2 5. That puts the splines along u side
  // by side, the layout that ConvertPoles and Extend of the basis expect.
  const int rows = static_cast<int>(poles.size()) / count;
  VyrNurbsPoles turned;
  turned.reserve(poles.size());
  for (int i = 0; i < count; ++i) {
    for (int j = 0; j < rows; ++j) turned.push_back(poles[i + j * count]);
  }
  return turned;
}

// The poles that count at a place.
struct PoleBlock {
  // Points into the full list, at the lowest pole in u and v that counts. The stride is the length
  // of a whole row of the surface, not of the block.
  const VyrNurbsPole* corner;
  int stride, countU, countV;

  // Of derivatives up to an order: the poles of each column, then the sums of the columns. Runs by the million: plain
  // numbers, an order that the compiler knows, and a count of poles in both directions where `kCount` gives it.
  template <int kOrder, int kCount>
  void Sum(const double* valuesU, const double* valuesV, double (*sums)[4]) const {
    // A `kCount` of 0 means that the sizes come from the members.
    const int nbU = kCount ? kCount : countU, nbV = kCount ? kCount : countV;
    // One entry of four sums for each pair of orders with k + l up to kOrder: 6 entries for order
    // 2.
    double total[(kOrder + 1) * (kOrder + 2) / 2][4] = {};
    for (int i = 0; i < nbU; ++i) {
      double columns[kOrder + 1][4] = {};
#pragma GCC unroll 4
      for (int j = 0; j < nbV; ++j) {
        const VyrNurbsPole& pole = corner[i + j * stride];
        const double coordinates[] = {pole.x, pole.y, pole.z, pole.w};
#pragma GCC unroll 5
        for (int l = 0; l <= kOrder; ++l) {
          const double share = valuesV[l * nbV + j];
          for (int c = 0; c < 4; ++c) columns[l][c] += share * coordinates[c];
        }
      }
#pragma GCC unroll 5
      for (int k = 0; k <= kOrder; ++k) {
        const double share = valuesU[k * nbU + i];
#pragma GCC unroll 5
        for (int l = 0; k + l <= kOrder; ++l) {
          // Sorted by total order, then by the order in v: k = 1, l = 1 goes to 2 * 3 / 2 + 1 = 4,
          // between the second derivatives in u (3) and in v (5). EvalAt reads them back in the
          // same sequence.
          double* sum = total[(k + l) * (k + l + 1) / 2 + l];
          for (int c = 0; c < 4; ++c) sum[c] += share * columns[l][c];
        }
      }
    }
    std::copy(&total[0][0], &total[0][0] + sizeof total / sizeof(double), &sums[0][0]);
  }
};

}  // namespace

VyrNurbsSurface::VyrNurbsSurface(VyrGeoFactory* factory, const VyrNurbsBasis& u, const VyrNurbsBasis& v,
                                 VyrNurbsPoles poles)
    : VyrSurface(factory), u_(u), v_(v), poles_(std::move(poles)) {
  SetDomain({{u.GetLow(), v.GetLow()}, {u.GetHigh(), v.GetHigh()}});
  Update();
}

std::shared_ptr<const VyrSplineBounds> VyrNurbsSurface::GetBounds() const {
  // Built at the first request and kept until Update drops it. It depends on the poles and on the
  // closed flags, so these have to be settled before.
  if (!bounds_) bounds_ = std::make_shared<VyrSplineBounds>(u_, v_, poles_, isClosed_[0], isClosed_[1]);
  return bounds_;
}

void VyrNurbsSurface::Update() {
  bounds_.reset();
  // The comparison is exact, and one common weight of 2 counts as rational too: its sums still
  // need the division.
  isRational_ = std::any_of(poles_.begin(), poles_.end(), [&](const VyrNurbsPole& pole) { return pole.w != 1; });
  const double resolution = GetTolerance().GetResolution();
  const int countU = u_.GetNbPoles(), countV = v_.GetNbPoles();
  const auto meet = [&](const VyrNurbsPole& a, const VyrNurbsPole& b) {
    return GetPoint(a).DistanceTo(GetPoint(b)) <= resolution &&
           std::abs(a.w - b.w) <= GetTolerance().GetThreshold() * a.w;
  };
  isClosed_[0] = isClosed_[1] = true;
  for (int j = 0; j < countV; ++j) isClosed_[0] = isClosed_[0] && meet(At(0, j), At(countU - 1, j));
  for (int i = 0; i < countU; ++i) isClosed_[1] = isClosed_[1] && meet(At(i, 0), At(i, countV - 1));
  // Two opposite sides that are one point close nothing.
  for (int k : {0, 1}) isClosed_[k] = isClosed_[k] && !(IsPointed(k + 1, false) && IsPointed(k + 1, true));
}

bool VyrNurbsSurface::IsPeriodic(int direction) const {
  const VyrNurbsBasis& basis = GetBasis(direction);
  // Closed is only a matter of position. Periodic also asks that the first derivative across the
  // seam agrees at both ends, tested at the distinct knots of the other direction.
  if (!isClosed_[direction - 1]) return false;
  for (const double place : GetBasis(3 - direction).GetBreaks()) {
    VyrMathVector along[2];
    for (int end : {0, 1}) {
      const double t = end ? basis.GetHigh() : basis.GetLow();
      VyrSurDerivatives d;
      if (direction == 1) EvalAt(t, place, 1, d);
      if (direction == 2) EvalAt(place, t, 1, d);
      along[end] = direction == 1 ? d(1, 0) : d(0, 1);
    }
    // The tolerance is relative to the derivative at the low end. Where both derivatives vanish, 0
    // <= 0 passes; a result that is not a number fails because of the negated form.
    if (!((along[1] - along[0]).Norm() <= GetTolerance().GetAngularTolerance() * along[0].Norm())) return false;
  }
  return true;
}

const VyrNurbsBasis& VyrNurbsSurface::GetBasis(int direction) const {
  // With 1 for u and 2 for v as the only values, 3 - direction is always the other one.
  if (direction != 1 && direction != 2) throw VyrKroInputError("NurbsInDirection");
  return direction == 1 ? u_ : v_;
}

const VyrNurbsPole& VyrNurbsSurface::FindPole(int i, int j) const {
  // Indices from outside count from 1, those of At from 0.
  if (i < 1 || i > u_.GetNbPoles() || j < 1 || j > v_.GetNbPoles()) throw VyrKroInputError("NurbsInPoleIndex");
  return At(i - 1, j - 1);
}

VyrMathPoint VyrNurbsSurface::GetPole(int i, int j) const {
  return GetPoint(FindPole(i, j));
}
double VyrNurbsSurface::GetWeight(int i, int j) const {
  return FindPole(i, j).w;
}

void VyrNurbsSurface::EvalAt(double u, double v, int order, VyrSurDerivatives& result) const {
  // A closed direction is brought back by whole turns first. In an open one FindSpan picks the end
  // span, whose polynomial goes on beyond the knots.
  if (isClosed_[0]) u = GoRound(1, u);
  if (isClosed_[1]) v = GoRound(2, v);
  const int spanU = u_.FindSpan(u), spanV = v_.FindSpan(v);
  double valuesU[kOrders * kMostPoles], valuesV[kOrders * kMostPoles];
  u_.Eval(spanU, u, order, valuesU);
  v_.Eval(spanV, v, order, valuesV);
  const PoleBlock block{&poles_[u_.GetFirstPole(spanU) + v_.GetFirstPole(spanV) * u_.GetNbPoles()], u_.GetNbPoles(),
                        u_.GetDegree() + 1, v_.GetDegree() + 1};
  double sums[kOrders * (kOrders + 1) / 2][4];
  constexpr int kCubic = 4;
  // The second row is for surfaces cubic in both directions, 4 by 4 poles; 4 by 3 takes the first.
  // The column is the order, which must not exceed 4.
  static constexpr decltype(&PoleBlock::Sum<0, 0>) kSums[][kOrders] = {
      {&PoleBlock::Sum<0, 0>, &PoleBlock::Sum<1, 0>, &PoleBlock::Sum<2, 0>, &PoleBlock::Sum<3, 0>,
       &PoleBlock::Sum<4, 0>},
      {&PoleBlock::Sum<0, kCubic>, &PoleBlock::Sum<1, kCubic>, &PoleBlock::Sum<2, kCubic>, &PoleBlock::Sum<3, kCubic>,
       &PoleBlock::Sum<4, kCubic>}};
  (block.*kSums[block.countU == kCubic && block.countV == kCubic][order])(valuesU, valuesV, sums);

  VyrNumberDerivatives weights;
  // The index follows the layout of Sum: for n = 2 the entries 3, 4 and 5 are (2, 0), (1, 1) and
  // (0, 2).
  for (int n = 0, index = 0; n <= order; ++n) {
    for (int l = 0; l <= n; ++l, ++index) {
      result(n - l, l).SetCoord(sums[index][0], sums[index][1], sums[index][2]);
      if (isRational_) weights(n - l, l) = sums[index][3];
    }
  }
  // With all weights 1 the basis functions add up to 1, so the sums are the derivatives already
  // and the division is left out.
  if (isRational_) VyrDivide(order, result, weights);
}

double VyrNurbsSurface::GetPeriod(int direction) const {
  const VyrNurbsBasis& basis = GetBasis(direction);
  return isClosed_[direction - 1] ? basis.GetHigh() - basis.GetLow() : 0;
}

void VyrNurbsSurface::GetBreaks(int direction, double low, double high, std::vector<double>& breaks) const {
  const VyrNurbsBasis& basis = GetBasis(direction);
  if (!isClosed_[direction - 1]) {
    basis.GetInnerKnots(low, high, breaks);
    return;
  }
  // The range may lie outside the knots of a closed direction, so the inner knots of one whole
  // turn are collected first, whatever low and high are.
  std::vector<double> inside;
  basis.GetInnerKnots(basis.GetLow(), basis.GetHigh(), inside);
  VyrAddBreaksOfTurns(*this, direction, inside, low, high, breaks);
}

bool VyrNurbsSurface::GetNbArcs(int& arcsU, int& arcsV) const {
  arcsU = static_cast<int>(u_.GetBreaks().size()) - 1;
  arcsV = static_cast<int>(v_.GetBreaks().size()) - 1;
  return true;
}

void VyrNurbsSurface::AddPieceTo(VyrMathBox& box, const VyrSurLimits& piece) const {
  double lowU, lowV, highU, highV;
  piece.GetExtremities(lowU, lowV, highU, highV);
  int firstU = 0, firstV = 0;
  // The windows leave out poles without influence on the piece, so that both conversions work on a
  // small block.
  const VyrNurbsBasis u = u_.GetWindow(lowU, highU, firstU), v = v_.GetWindow(lowV, highV, firstV);
  VyrNurbsPoles poles;
  for (int j = 0; j < v.GetNbPoles(); ++j) {
    const VyrNurbsPole* row = &At(firstU, firstV + j);
    poles.insert(poles.end(), row, row + u.GetNbPoles());
  }
  // First v, which needs no copy, then u on the transposed result. The poles end up with v running
  // fastest, which does not matter to a box.
  poles = v.ConvertPoles(poles, v.GetPart(lowV, highV));
  poles = u.ConvertPoles(Transpose(poles, u.GetNbPoles()), u.GetPart(lowU, highU));
  for (const VyrNurbsPole& pole : poles) box.AddInside(GetPoint(pole));
}

bool VyrNurbsSurface::IsPointed(int direction, bool isHigh) const {
  const int end = isHigh ? GetNbPoles(direction) : 1, count = GetNbPoles(3 - direction);
  const auto get = [&](int k) { return direction == 1 ? GetPole(end, k) : GetPole(k, end); };
  for (int k = 2; k <= count; ++k) {
    if (get(k).DistanceTo(get(1)) > GetTolerance().GetResolution()) return false;
  }
  return true;
}

VyrSurLimits VyrNurbsSurface::Grow(const VyrSurLimits& wanted) {
  // Has to come before the sides grow, since they replace knots and poles in place.
  VyrGrownShapes::Keep(*this, u_, v_, poles_, bounds_, isClosed_[0], isClosed_[1], isRational_);
  double lowU, lowV, highU, highV;
  wanted.GetExtremities(lowU, lowV, highU, highV);
  GrowSide(1, false, lowU);
  GrowSide(1, true, highU);
  GrowSide(2, false, lowV);
  GrowSide(2, true, highV);
  // Rounding must not give weights to a polynomial surface.
  if (!isRational_) {
    for (VyrNurbsPole& pole : poles_) pole.w = 1;
  }
  // Must follow the reset of the weights: isRational_ would otherwise turn true on a weight that
  // is off 1 by rounding alone.
  Update();
  // The range really reached, which may be less than wanted.
  return {{u_.GetLow(), v_.GetLow(), this}, {u_.GetHigh(), v_.GetHigh(), this}};
}

// As far as the weights allow, and not out of the model.
void VyrNurbsSurface::GrowSide(int direction, bool isHigh, double wanted) {
  VyrNurbsBasis& basis = direction == 1 ? u_ : v_;
  const double low = basis.GetLow(), high = basis.GetHigh(), end = isHigh ? high : low;
  const double least = GetTolerance().GetParametricTolerance(), missing = isHigh ? wanted - high : low - wanted;
  // A closed direction goes round instead of growing, and a side that is a single point stays as
  // it is.
  if (!(missing > least) || isClosed_[direction - 1] || IsPointed(direction, isHigh)) return;
  // Derivatives on a short span are rounding in part: what grows on from there would be wrinkled.
  constexpr double kLeastShare = 0.01;
  // With knots from 0 to 100 and 0.2 missing, the side grows by 1, to 101.
  const double length = std::max(missing, kLeastShare * (high - low));
  wanted = isHigh ? high + length : low - length;
  VyrNurbsPoles poles = direction == 1 ? Transpose(poles_, u_.GetNbPoles()) : poles_;
  const double infinite = GetTolerance().GetInfinite();
  const auto isInModel = [&](const VyrNurbsPole& pole) { return GetPoint(pole).DistanceTo(VyrMathO) < infinite; };
  // Each failure halves the way: from an end at 10, 18 is followed by 14, then 12. If nothing
  // works down to the tolerance, basis and poles stay unchanged.
  for (; std::abs(wanted - end) > least; wanted = 0.5 * (wanted + end)) {
    VyrNurbsBasis longer = basis;
    VyrNurbsPoles extended = poles;
    // Passing the present value for the opposite end keeps that side from growing along.
    if (!longer.Extend(std::min(low, wanted), std::max(high, wanted), extended)) continue;
    if (!std::all_of(extended.begin(), extended.end(), isInModel)) continue;
    basis = std::move(longer);
    poles = std::move(extended);
    break;
  }
  poles_ = direction == 1 ? Transpose(poles, v_.GetNbPoles()) : std::move(poles);
}

// Copies of one surface, moved and perhaps with other knot distances. The parameters have to run the same way.
bool VyrNurbsSurface::IsSameShape(const VyrSurface& surface, const VyrMathTransformation& move,
                                  VyrMathTransformation2D* paramMap) const {
  if (surface.GetTypeId() != GetTypeId()) return false;
  const auto& other = static_cast<const VyrNurbsSurface&>(surface);
  const VyrTolerance& set = GetTolerance();
  double factors[2], offsets[2];
  for (int direction : {1, 2}) {
    VyrRawColldouble knots, otherKnots;
    VyrRawCollint multiplicities, otherMultiplicities;
    GetKnots(direction, knots, multiplicities);
    other.GetKnots(direction, otherKnots, otherMultiplicities);
    // Equal degrees and multiplicities also give equal numbers of poles, so the loop below can use
    // one index for both lists.
    if (GetDegree(direction) != other.GetDegree(direction) || !(multiplicities == otherMultiplicities)) return false;
    const int last = knots.Size();
    // Knots from 0 to 4 against 10 to 18 give factor 2 and offset 10; a knot at 1 is then expected
    // at 12.
    const double factor = (otherKnots[last] - otherKnots[1]) / (knots[last] - knots[1]);
    factors[direction - 1] = factor;
    offsets[direction - 1] = otherKnots[1] - factor * knots[1];
    for (int i = 1; i <= last; ++i) {
      const double expected = otherKnots[1] + (knots[i] - knots[1]) * factor;
      if (std::abs(expected - otherKnots[i]) > set.GetParametricTolerance()) return false;
    }
  }
  // A common factor of all weights changes no point, so weights 1, 2 match 3, 6 with the factor 3.
  const double weight = other.poles_[0].w / poles_[0].w;
  for (std::size_t i = 0; i < poles_.size(); ++i) {
    const VyrNurbsPole &a = poles_[i], &b = other.poles_[i];
    if (!((move * GetPoint(a)).DistanceTo(GetPoint(b)) <= set.GetLengthTolerance())) return false;
    if (!(std::abs(a.w * weight - b.w) <= set.GetThreshold() * b.w)) return false;
  }
  // Written only on success; it takes parameters of this surface to those of the other, each
  // direction by its own factor and offset.
  if (paramMap) {
    const double matrix[4] = {factors[0], 0, 0, factors[1]};
    *paramMap = VyrMathTransformation2D(matrix, {offsets[0], offsets[1]});
  }
  return true;
}
