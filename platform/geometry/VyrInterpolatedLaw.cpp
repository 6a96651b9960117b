#include "VyrInterpolatedLaw.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VyrErrors.h"
#include "VyrTolerance.h"

namespace {

// Unknowns of two neighbours in the order of Place are at most this far apart.
constexpr int kBand = 5;

// Symmetric positive system with few diagonals.
class BandSystem {
public:
  explicit BandSystem(int size) : rows_(size), right_(size) {}

  void Add(int i, int j, double value) {
    if (j <= i) rows_[i][i - j] += value;
  }
  void AddRight(int i, double value) { right_[i] += value; }
  void Fix(int i, double value) {
    for (int k = 1; k <= kBand; ++k) {
      if (i >= k) right_[i - k] -= rows_[i][k] * value, rows_[i][k] = 0;
      if (i + k < Size()) right_[i + k] -= rows_[i + k][k] * value, rows_[i + k][k] = 0;
    }
    rows_[i][0] = 1;
    right_[i] = value;
  }

  // Cholesky, in place.
  const std::vector<double>& Solve() {
    for (int i = 0; i < Size(); ++i) {
      for (int j = std::max(0, i - kBand); j <= i; ++j) {
        double sum = rows_[i][i - j];
        for (int k = std::max(0, i - kBand); k < j; ++k) sum -= rows_[i][i - k] * rows_[j][j - k];
        rows_[i][i - j] = i == j ? std::sqrt(sum) : sum / rows_[j][0];
      }
      for (int k = std::max(0, i - kBand); k < i; ++k) right_[i] -= rows_[i][i - k] * right_[k];
      right_[i] /= rows_[i][0];
    }
    for (int i = Size() - 1; i >= 0; --i) {
      for (int k = i + 1; k <= std::min(Size() - 1, i + kBand); ++k) right_[i] -= rows_[k][k - i] * right_[k];
      right_[i] /= rows_[i][0];
    }
    return right_;
  }

private:
  int Size() const { return static_cast<int>(rows_.size()); }

  std::vector<std::array<double, kBand + 1>> rows_;
  std::vector<double> right_;
};

// Coefficients over [0, 1] of the polynomial with these values, first and second derivatives at both ends.
void GetHermite(const double ends[6], double c[6]) {
  const double y0 = ends[0], d0 = ends[1], s0 = ends[2], y1 = ends[3], d1 = ends[4], s1 = ends[5];
  const double rise = y1 - y0;
  c[0] = y0;
  c[1] = d0;
  c[2] = s0 / 2;
  c[3] = 10 * rise - 6 * d0 - 4 * d1 - 1.5 * s0 + 0.5 * s1;
  c[4] = -15 * rise + 8 * d0 + 7 * d1 + 1.5 * s0 - s1;
  c[5] = 6 * rise - 3 * d0 - 3 * d1 - 0.5 * s0 + 0.5 * s1;
}

}  // namespace

VyrInterpolatedLaw::VyrInterpolatedLaw(VyrGeoFactory* factory, int count, const double* parameters,
                                       const double* values)
    : VyrLaw(factory) {
  for (int i = 0; i < count; ++i) knots_.push_back({parameters[i], values[i]});
  Interpolate();
}

void VyrInterpolatedLaw::SetFirstDerivative(int point, double value) {
  Impose(point, 0, value);
}
void VyrInterpolatedLaw::SetSecondDerivative(int point, double value) {
  Impose(point, 1, value);
}

void VyrInterpolatedLaw::Impose(int point, int derivative, double value) {
  if (point < 0 || point >= static_cast<int>(knots_.size())) throw VyrKroInputError("LawInPoint");
  if (!std::isfinite(value)) throw VyrKroInputError("LawInDerivative");
  knots_[point].derivatives[derivative] = value;
  knots_[point].isImposed[derivative] = true;
  Interpolate();
}

void VyrInterpolatedLaw::SetPeriodic(int on) {
  isPeriodic_ = on != 0;
  Interpolate();
}

void VyrInterpolatedLaw::Scale(double factor) {
  VyrLaw::Scale(factor);
  for (Knot& knot : knots_) {
    knot.value *= factor;
    for (double& derivative : knot.derivatives) derivative *= factor;
  }
}

VyrLaw* VyrInterpolatedLaw::Copy(VyrGeoFactory* factory) const {
  auto* copy = new VyrInterpolatedLaw(factory);
  copy->CopyContent(*this);
  copy->knots_ = knots_;
  return copy;
}

// With all derivatives imposed the polynomials stay what they are.
VyrLaw* VyrInterpolatedLaw::CopyPart(VyrGeoFactory* factory, double from, double to) const {
  auto* part = new VyrInterpolatedLaw(factory);
  part->CopyContent(*this);
  part->isPeriodic_ = false;
  const auto add = [&](const Piece& piece, double t) {
    part->knots_.push_back({t, piece.Eval(t), {piece.EvalDerivative(1, t), piece.EvalDerivative(2, t)}, {true, true}});
  };
  for (const Piece& piece : pieces_) {
    if (piece.end <= from || piece.start >= to) continue;
    if (part->knots_.empty()) add(piece, std::max(piece.start, from));
    add(piece, std::min(piece.end, to));
  }
  part->Interpolate();
  return part;
}

void VyrInterpolatedLaw::Interpolate() {
  SolveDerivatives();
  KeepMonotone();
  pieces_.clear();
  for (std::size_t i = 1; i < knots_.size(); ++i) {
    const Knot &a = knots_[i - 1], &b = knots_[i];
    const double h = b.parameter - a.parameter;
    const double ends[6] = {a.value, a.derivatives[0] * h, a.derivatives[1] * h * h,
                            b.value, b.derivatives[0] * h, b.derivatives[1] * h * h};
    Piece piece{a.parameter, b.parameter, {}};
    GetHermite(ends, piece.coefficients);
    for (int k = 1; k < 6; ++k) piece.coefficients[k] /= std::pow(h, k);
    pieces_.push_back(piece);
  }
}

namespace {
// A span between two knots in the system of their derivatives: what the end values, slopes and second derivatives, by
// these units, add to the integral of the squared third derivative. Numbers of unknowns; -1 for what is known.
void AddSpan(BandSystem& system, double h, const int (&unknowns)[6], const double (&units)[6]) {
  constexpr double kPlaces[4] = {0.06943184420297371, 0.33000947820757187, 0.6699905217924281, 0.9305681557970262};
  constexpr double kWeights[4] = {0.17392742256872692, 0.32607257743127307, 0.32607257743127307, 0.17392742256872692};
  constexpr double kCalm = 1e-9;  // share of the second derivative
  for (int q = 0; q < 4; ++q) {
    double second[6], third[6];
    for (int k = 0; k < 6; ++k) {
      double ends[6] = {}, c[6];
      ends[k] = units[k];
      GetHermite(ends, c);
      const double t = kPlaces[q];
      second[k] = (2 * c[2] + t * (6 * c[3] + t * (12 * c[4] + t * 20 * c[5]))) / (h * h);
      third[k] = (6 * c[3] + t * (24 * c[4] + t * 60 * c[5])) / (h * h * h);
    }
    for (int k = 0; k < 6; ++k) {
      if (unknowns[k] < 0) continue;
      for (int l = 0; l < 6; ++l) {
        const double share = kWeights[q] * h * (third[k] * third[l] + kCalm * second[k] * second[l]);
        if (unknowns[l] < 0) {
          system.AddRight(unknowns[k], -share);
        } else {
          system.Add(unknowns[k], unknowns[l], share);
        }
      }
    }
  }
}
}  // namespace

// The free derivatives make the integral of the squared third derivative least: then the third and fourth ones are
// continuous too. A little of the second one decides where that leaves a choice, as between two points. Everything is
// counted from the straight line between the ends, which then comes out exactly.
void VyrInterpolatedLaw::SolveDerivatives() {
  const int count = static_cast<int>(knots_.size()), free = isPeriodic_ ? count - 1 : count;
  Knot &start = knots_.front(), &end = knots_.back();
  const double range = end.parameter - start.parameter, rise = end.value - start.value;
  const auto isFree = [](const Knot& knot) { return !knot.isImposed[0] && !knot.isImposed[1]; };
  if (count == 2 && !isPeriodic_ && isFree(start) && isFree(end)) {
    for (Knot* const knot : {&start, &end}) knot->derivatives[0] = rise / range, knot->derivatives[1] = 0;
    return;
  }
  const auto getHeight = [&](const Knot& knot) {
    return knot.value - std::lerp(start.value, end.value, (knot.parameter - start.parameter) / range);
  };
  // Both ways round a closed law at once, so that its ends are neighbours.
  const auto place = [&](int knot) {
    knot %= free;
    return !isPeriodic_ ? 2 * knot : knot < (free + 1) / 2 ? 4 * knot : 4 * (free - 1 - knot) + 2;
  };
  BandSystem system(2 * free);
  for (int i = 1; i < count; ++i) {
    const double h = (knots_[i].parameter - knots_[i - 1].parameter) / range;
    const int unknowns[6] = {-1, place(i - 1), place(i - 1) + 1, -1, place(i), place(i) + 1};
    const double units[6] = {getHeight(knots_[i - 1]), h, h * h, getHeight(knots_[i]), h, h * h};
    AddSpan(system, h, unknowns, units);
  }
  for (int i = 0; i < count; ++i) {
    for (int k : {0, 1}) {
      const double line = k == 0 ? rise : 0;
      if (knots_[i].isImposed[k]) system.Fix(place(i) + k, knots_[i].derivatives[k] * std::pow(range, k + 1) - line);
    }
  }
  const std::vector<double>& solution = system.Solve();
  for (int i = 0; i < count; ++i) {
    for (int k : {0, 1}) {
      const double line = k == 0 ? rise : 0;
      if (!knots_[i].isImposed[k]) knots_[i].derivatives[k] = (solution[place(i) + k] + line) / std::pow(range, k + 1);
    }
  }
}

// The slope, a polynomial of degree four, keeps its sign when its Bernstein coefficients do.
bool VyrInterpolatedLaw::IsMonotoneAt(std::size_t interval) const {
  const Knot &a = knots_[interval], &b = knots_[interval + 1];
  const double h = b.parameter - a.parameter, mean = (b.value - a.value) / h;
  const double first = a.derivatives[0], second = first + h * a.derivatives[1] / 4;
  const double last = b.derivatives[0], fourth = last - h * b.derivatives[1] / 4;
  const double third = 5 * mean - first - second - fourth - last;
  if (mean == 0) return first == 0 && second == 0 && fourth == 0 && last == 0;
  const double least = std::min({first / mean, second / mean, third / mean, fourth / mean, last / mean});
  return least >= -VyrGetDefaultTolerance().GetRelativePrecision();
}

// Where the law would overshoot between two points, the free derivatives beside them are made smaller, step by step
// down to slopes of at most 5/4 of the mean ones without curvature, which never overshoot.
void VyrInterpolatedLaw::KeepMonotone() {
  constexpr int kSteps = 6;
  const std::size_t last = knots_.size() - 1;
  const auto getMean = [&](std::size_t i) {
    return (knots_[i + 1].value - knots_[i].value) / (knots_[i + 1].parameter - knots_[i].parameter);
  };
  std::vector<int> steps(last + 1, 0);
  const auto calm = [&](std::size_t i) {
    const double before = getMean(i > 0 ? i - 1 : isPeriodic_ ? last - 1 : 0);
    const double after = getMean(i < last ? i : isPeriodic_ ? 0 : last - 1);
    const double bound = before * after > 0 ? 1.25 * std::min(std::abs(before), std::abs(after)) : 0;
    Knot& knot = knots_[i];
    ++steps[i];
    if (!knot.isImposed[1]) knot.derivatives[1] *= steps[i] < kSteps ? 0.5 : 0;
    if (!knot.isImposed[0])
      knot.derivatives[0] = std::clamp(knot.derivatives[0], after > 0 ? 0 : -bound, after > 0 ? bound : 0);
  };
  for (bool isDone = false; !isDone;) {
    std::vector<bool> isHit(last + 1, false);
    for (std::size_t i = 0; i < last; ++i) {
      if (!IsMonotoneAt(i)) isHit[i] = isHit[i + 1] = true;
    }
    if (isPeriodic_) isHit[0] = isHit[last] = isHit[0] || isHit[last];
    isDone = true;
    for (std::size_t i = 0; i <= last; ++i) {
      if (!isHit[i] || steps[i] == kSteps) continue;
      calm(i);
      isDone = false;
    }
  }
}
