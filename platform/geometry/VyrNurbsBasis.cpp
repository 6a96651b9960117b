#include "VyrNurbsBasis.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrMathPoint.h"
#include "VyrTolerance.h"

namespace {

constexpr int kWidth = VyrNurbsBasis::kMaxDegree + 1;

void CheckKnots(int degree, const VyrRawColldouble& knots, const VyrRawCollint& multiplicities) {
  if (degree < 1 || degree > VyrNurbsBasis::kMaxDegree) throw VyrKroInputError("NurbsInDegree");
  const int count = knots.Size();
  if (count < 2 || multiplicities.Size() != count) throw VyrKroInputError("NurbsInKnotCount");
  for (int i = 1; i <= count; ++i) {
    const bool isEnd = i == 1 || i == count;
    if (!VyrIsFinite(knots[i]) || (i > 1 && !(knots[i] > knots[i - 1]))) throw VyrKroInputError("NurbsInKnotOrder");
    if (isEnd ? multiplicities[i] != degree + 1 : multiplicities[i] < 1 || multiplicities[i] > degree) {
      throw VyrKroInputError("NurbsInMultiplicity");
    }
  }
}

}  // namespace

VyrNurbsBasis::VyrNurbsBasis(int degree, const VyrRawColldouble& knots, const VyrRawCollint& multiplicities)
    : degree_(degree) {
  CheckKnots(degree, knots, multiplicities);
  for (int i = 1; i <= knots.Size(); ++i) knots_.insert(knots_.end(), multiplicities[i], knots[i]);
}

void VyrNurbsBasis::GetKnots(VyrRawColldouble& knots, VyrRawCollint& multiplicities) const {
  knots.RemoveAll();
  multiplicities.RemoveAll();
  for (const double knot : knots_) {
    if (knots.Size() && knots[knots.Size()] == knot) {
      ++multiplicities[multiplicities.Size()];
    } else {
      knots.Append(knot);
      multiplicities.Append(1);
    }
  }
}

std::vector<double> VyrNurbsBasis::GetBreaks() const {
  std::vector<double> breaks = knots_;
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  return breaks;
}

void VyrNurbsBasis::GetInnerKnots(double low, double high, std::vector<double>& knots) const {
  for (const double knot : GetBreaks()) {
    if (knot > low && knot < high) knots.push_back(knot);
  }
}

int VyrNurbsBasis::FindSpan(double t) const {
  const auto inner = knots_.begin() + degree_ + 1;
  return static_cast<int>(std::upper_bound(inner, knots_.end() - degree_ - 1, t) - knots_.begin()) - 1;
}

namespace {

// Raises the degree one by one (Cox, de Boor) and keeps every step: the k-th derivative comes from the functions of
// degree - k, raised by differences instead of averages. A degree that the compiler knows costs half, and an order
// (kAnyOrder: none) a part of the rest.
constexpr int kAnyOrder = -1;
template <int kMost, int kOrder = kAnyOrder>
void EvalBasis(const double* knot, int degree, double t, int order, double* values) {
  if (kMost < VyrNurbsBasis::kMaxDegree) degree = kMost;
  if (kOrder != kAnyOrder) order = kOrder;
  double functions[kMost + 1][kMost + 1], inverse[kMost + 1][kMost + 1];
  functions[0][0] = 1.0;
#pragma GCC unroll 3
  for (int q = 1; q <= degree; ++q) {
    double carried = 0.0;
#pragma GCC unroll 3
    for (int j = 0; j < q; ++j) {
      const double left = knot[j + 1 - q], right = knot[j + 1];
      inverse[q][j] = 1.0 / (right - left);
      const double share = functions[q - 1][j] * inverse[q][j];
      functions[q][j] = carried + (right - t) * share;
      carried = (t - left) * share;
    }
    functions[q][q] = carried;
  }

  std::copy(functions[degree], functions[degree] + degree + 1, values);
#pragma GCC unroll 3
  for (int k = 1; k <= order; ++k) {
    double* derivative = values + k * (degree + 1);
    if (k > degree) {
      std::fill(derivative, derivative + degree + 1, 0.0);
      continue;
    }
    std::copy(functions[degree - k], functions[degree - k] + degree - k + 1, derivative);
#pragma GCC unroll 3
    for (int q = degree - k + 1; q <= degree; ++q) {
      double carried = 0.0;
#pragma GCC unroll 3
      for (int j = 0; j < q; ++j) {
        const double share = q * derivative[j] * inverse[q][j];
        derivative[j] = carried - share;
        carried = share;
      }
      derivative[q] = carried;
    }
  }
}

}  // namespace

void VyrNurbsBasis::Eval(int span, double t, int order, double* values) const {
  static constexpr decltype(&EvalBasis<3>) kCubic[] = {EvalBasis<3, 0>, EvalBasis<3, 1>, EvalBasis<3, 2>, EvalBasis<3>,
                                                       EvalBasis<3>};
  const auto eval = degree_ == 3   ? kCubic[order]
                    : degree_ == 1 ? EvalBasis<1>
                    : degree_ == 2 ? EvalBasis<2>
                    : degree_ == 5 ? EvalBasis<5>
                                   : EvalBasis<kMaxDegree>;
  eval(&knots_[span], degree_, t, order, values);
}

void VyrNurbsBasis::EvalCurve(const VyrNurbsPoles& poles, double t, int order, VyrNurbsPole* derivatives) const {
  double values[5 * kWidth];
  const int span = FindSpan(t);
  const VyrNurbsPole* first = &poles[GetFirstPole(span)];
  Eval(span, t, order, values);
  for (int k = 0; k <= order; ++k) {
    VyrNurbsPole sum;
    for (int j = 0; j <= degree_; ++j) sum += first[j] * values[k * (degree_ + 1) + j];
    derivatives[k] = sum;
  }
  VyrNurbsDivide(order, derivatives);
}

void VyrNurbsDivide(int order, VyrNurbsPole* d) {
  static constexpr double kBinomials[][5] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}, {1, 4, 6, 4, 1}};
  const double inverse = 1.0 / d[0].w;
  for (int k = 0; k <= order; ++k) {
    for (int i = 1; i <= k; ++i) {
      const double share = kBinomials[k][i] * d[i].w;
      const VyrNurbsPole& lower = d[k - i];
      d[k].x -= share * lower.x;
      d[k].y -= share * lower.y;
      d[k].z -= share * lower.z;
    }
    d[k].x *= inverse;
    d[k].y *= inverse;
    d[k].z *= inverse;
  }
}

void VyrNurbsBasis::FitTo(double length) {
  const double low = GetLow(), range = GetHigh() - low;
  if (!(length > 0.0) || !std::isfinite(length) || (range <= 2.0 * length && length <= 2.0 * range)) return;
  for (double& knot : knots_) knot = low + (knot - low) / range * length;
}

VyrNurbsBasis VyrNurbsBasis::GetPart(double low, double high) const {
  VyrNurbsBasis part;
  part.degree_ = degree_;
  part.knots_.assign(degree_ + 1, low);
  const auto first = std::upper_bound(knots_.begin() + degree_ + 1, knots_.end() - degree_ - 1, low);
  part.knots_.insert(part.knots_.end(), first, std::lower_bound(first, knots_.end() - degree_ - 1, high));
  part.knots_.insert(part.knots_.end(), degree_ + 1, high);
  return part;
}

VyrNurbsBasis VyrNurbsBasis::GetWindow(double low, double high, int& firstPole) const {
  VyrNurbsBasis window;
  window.degree_ = degree_;
  firstPole = GetFirstPole(FindSpan(low));
  window.knots_.assign(knots_.begin() + firstPole, knots_.begin() + FindSpan(high) + degree_ + 2);
  return window;
}

namespace {

// A pole is the polar form of its polynomial at the knots between the ends of its reach: of splines side by side, whose
// poles on the span begin at `first`. `knot` is the low end of that.
template <int kMost>
void AddBlossoms(const double* knot, int degree, const double* arguments, const VyrNurbsPole* first, int splines,
                 VyrNurbsPoles& blossoms) {
  if (kMost < VyrNurbsBasis::kMaxDegree) degree = kMost;
  double ratios[kMost + 1][kMost + 1];
  for (int r = 1; r <= degree; ++r) {
    for (int j = degree; j >= r; --j) {
      const double left = knot[j - degree], right = knot[1 + j - r];
      ratios[r][j] = (arguments[r - 1] - left) / (right - left);
    }
  }
  for (int k = 0; k < splines; ++k) {
    VyrNurbsPole d[kMost + 1];
    for (int j = 0; j <= degree; ++j) d[j] = first[j * splines + k];
    for (int r = 1; r <= degree; ++r) {
      for (int j = degree; j >= r; --j) d[j] = d[j - 1] * (1.0 - ratios[r][j]) + d[j] * ratios[r][j];
    }
    blossoms.push_back(d[degree]);
  }
}

}  // namespace

VyrNurbsPoles VyrNurbsBasis::ConvertPoles(const VyrNurbsPoles& poles, const VyrNurbsBasis& part) const {
  const auto addBlossoms = degree_ == 1   ? AddBlossoms<1>
                           : degree_ == 2 ? AddBlossoms<2>
                           : degree_ == 3 ? AddBlossoms<3>
                           : degree_ == 5 ? AddBlossoms<5>
                                          : AddBlossoms<kMaxDegree>;
  const int splines = static_cast<int>(poles.size()) / GetNbPoles();
  VyrNurbsPoles converted;
  converted.reserve(static_cast<std::size_t>(part.GetNbPoles()) * splines);
  for (int i = 0; i < part.GetNbPoles(); ++i) {
    // Any span that the pole reaches will do, as long as it is not empty. A part of no length has none.
    int reached = std::max(i, degree_);
    const int last = static_cast<int>(part.knots_.size()) - 2;
    while (reached < last && !(part.knots_[reached] < part.knots_[reached + 1])) ++reached;
    const int span = FindSpan(0.5 * (part.knots_[reached] + part.knots_[reached + 1]));
    addBlossoms(&knots_[span], degree_, &part.knots_[i + 1], &poles[GetFirstPole(span) * splines], splines, converted);
  }
  return converted;
}

bool VyrNurbsBasis::Extend(double low, double high, VyrNurbsPoles& poles) {
  double lightest = poles[0].w;
  for (const VyrNurbsPole& pole : poles) lightest = std::min(lightest, pole.w);
  // The derivatives on a shorter span would be rounding alone.
  const double least = VyrGetDefaultTolerance().GetParametricTolerance();
  // So little beyond an end, as a share of the span there, its polynomial goes on: a span of its own would bend at
  // will.
  constexpr double kLittle = 1e-3;
  double from = GetLow(), to = GetHigh();
  if (low < from - least && from - low < kLittle * (knots_[degree_ + 1] - from)) from = low;
  if (high > to + least && high - to < kLittle * (to - knots_[FindSpan(to)])) to = high;
  const VyrNurbsBasis longer = GetPart(from, to);
  const VyrNurbsPoles polesOfLonger = from < GetLow() || to > GetHigh() ? ConvertPoles(poles, longer) : poles;
  // As it is a conic goes on as itself, but not far.
  for (const bool isLevelled : {false, true}) {
    VyrNurbsBasis basis = longer;
    VyrNurbsPoles extended = polesOfLonger;
    if (high > to + least) basis.ExtendHigh(high, isLevelled, extended);
    if (low < from - least) {
      basis.Reverse(extended);
      basis.ExtendHigh(-low, isLevelled, extended);
      basis.Reverse(extended);
    }
    const auto isLight = [lightest](const VyrNurbsPole& pole) { return !(pole.w > 0.01 * lightest); };
    if (std::any_of(extended.begin(), extended.end(), isLight)) continue;
    *this = std::move(basis);
    poles = std::move(extended);
    return true;
  }
  return false;
}

void VyrNurbsBasis::Reverse(VyrNurbsPoles& poles) {
  const int count = GetNbPoles(), splines = static_cast<int>(poles.size()) / count;
  for (int i = 0; i < count / 2; ++i) {
    std::swap_ranges(&poles[i * splines], &poles[i * splines] + splines, &poles[(count - 1 - i) * splines]);
  }
  std::reverse(knots_.begin(), knots_.end());
  for (double& knot : knots_) knot = -knot;
}

namespace {

using Taylor = std::array<VyrNurbsPole, 3>;  // value and derivatives

// Weights that fall towards the end would soon come to nothing beyond it. A common factor of all coordinates changes no
// point: with the right one the weights stay as they are, on the average of the splines.
void LevelWeights(std::vector<Taylor>& ends) {
  double first = 0, second = 0;
  for (const Taylor& at : ends) first -= at[1].w / at[0].w / ends.size();
  for (const Taylor& at : ends) second -= (at[2].w + 2 * first * at[1].w) / at[0].w / ends.size();
  for (Taylor& at : ends) {
    at[2] += at[1] * (2 * first);
    at[2] += at[0] * second;
    at[1] += at[0] * first;
  }
}

// How fast the speed falls at most, as a share of it; 0 where it does not.
double FindSlowing(const std::vector<Taylor>& ends) {
  double slowing = 0;
  for (const Taylor& at : ends) {
    const double speed = at[1].x * at[1].x + at[1].y * at[1].y + at[1].z * at[1].z;
    const double against = -(at[1].x * at[2].x + at[1].y * at[2].y + at[1].z * at[2].z);
    if (speed > 0) slowing = std::max(slowing, against / speed);
  }
  return slowing;
}

}  // namespace

// The new span carries the Taylor polynomial of order two at the old end, which becomes a knot that keeps continuous
// curvature. Its polar form at the new knots gives the poles that reach into it.
void VyrNurbsBasis::ExtendHigh(double high, bool isLevelled, VyrNurbsPoles& poles) {
  const int count = GetNbPoles(), splines = static_cast<int>(poles.size()) / count;
  const double end = GetHigh();
  const int span = FindSpan(end);
  double values[3 * kWidth];
  Eval(span, end, 2, values);
  std::vector<Taylor> ends(splines);
  for (int k = 0; k < splines; ++k) {
    for (int j = 0; j <= degree_; ++j) {
      for (int d = 0; d < 3; ++d)
        ends[k][d] += poles[(GetFirstPole(span) + j) * splines + k] * values[d * (degree_ + 1) + j];
    }
  }
  if (isLevelled) LevelWeights(ends);
  // A way that slows down would turn back. A term of third order along it keeps at least half of the speed; quadratics,
  // which have none, go on at an even speed, with the same curvature. Conics go on as they are.
  const bool isRational =
      isLevelled || std::ranges::any_of(ends, [](const Taylor& at) { return at[1].w != 0 || at[2].w != 0; });
  const double slowing = isRational ? 0 : FindSlowing(ends);
  const double cubic = degree_ > 2 ? slowing * slowing / 6 : 0;
  const bool isEven = degree_ == 2 && slowing > 0;
  for (Taylor& at : ends) {
    if (isEven) at[2] += at[1] * slowing;
  }
  // Another factor or speed needs poles of its own.
  const int kept = isLevelled ? degree_ : isEven ? 1 : std::max(degree_ - 2, 0);

  std::vector<double> knots(knots_.begin(), knots_.end() - degree_ - 1);
  knots.insert(knots.end(), kept, end);
  knots.insert(knots.end(), degree_ + 1, high);
  const int firstNew = count + kept - degree_;
  VyrNurbsPoles extended(poles.begin(), poles.begin() + static_cast<std::ptrdiff_t>(firstNew) * splines);
  for (int i = firstNew; i < count + kept; ++i) {
    double sum = 0.0, products = 0.0,
           triples = 0.0;  // elementary symmetric functions of the knots, counted from the old end
    for (int j = i + 1; j <= i + degree_; ++j) {
      triples += products * (knots[j] - end);
      products += sum * (knots[j] - end);
      sum += knots[j] - end;
    }
    const double first = sum / degree_, second = degree_ > 1 ? products / (degree_ * (degree_ - 1)) : 0.0;
    for (int k = 0; k < splines; ++k) {
      VyrNurbsPole pole = ends[k][0];
      pole += ends[k][1] * first;
      pole += ends[k][2] * second;
      if (cubic > 0) pole += ends[k][1] * (cubic * triples * 6 / (degree_ * (degree_ - 1) * (degree_ - 2)));
      extended.push_back(pole);
    }
  }
  knots_ = std::move(knots);
  poles = std::move(extended);
}

VyrNurbsPoles VyrMakeNurbsPoles(const std::vector<VyrMathPoint>& points, const VyrRawColldouble* weights) {
  if (weights && weights->Size() != static_cast<int>(points.size())) throw VyrKroInputError("NurbsInWeightCount");
  VyrNurbsPoles poles;
  poles.reserve(points.size());
  for (const VyrMathPoint& point : points) {
    const double weight = weights ? (*weights)[static_cast<int>(poles.size()) + 1] : 1;
    if (!(weight > 0) || !VyrIsFinite(weight)) throw VyrKroInputError("NurbsInWeight");
    if (!VyrIsFinite(point)) throw VyrKroInputError("NurbsInPole");
    poles.push_back({point.GetX() * weight, point.GetY() * weight, point.GetZ() * weight, weight});
  }
  return poles;
}
