#include "VyrShallowPair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>

#include "VyrSurSurEquations.h"

namespace {

struct GapSample {
  double x[4];           // on the piece, then its foot on the other surface
  double gap;            // along the normal of the piece
  VyrMathVector across;  // cross product of the normals: the way of a branch, as long as the slope of the gap
  double rise[2];        // of the gap, for a step of one in each parameter of the piece
};

// Whether the second derivatives stay alike over a piece, so that a few places stand for all.
bool IsEven(const VyrPiece& piece, double resolution) {
  const double hu = piece.range.Size(0) / 2, hv = piece.range.Size(1) / 2;
  const double* const ddd = piece.bounds.ddd;
  const double change =
      ddd[0] * hu * hu * hu + 3 * ddd[1] * hu * hu * hv + 3 * ddd[2] * hu * hv * hv + ddd[3] * hv * hv * hv;
  return change < 4 * piece.spread + resolution / 100;
}

// From the foot that is there already.
bool TakeSample(const VyrGeoView& own, const VyrGeoView& other, GapSample& sample) {
  VyrGeoJet a, b;
  VyrEvalTurned(own, sample.x, 1, a);
  constexpr int kMostTurns = 10;
  for (int turn = 0; turn < kMostTurns; ++turn) {
    VyrEvalTurned(other, sample.x + 2, 1, b);
    double du, dv;
    if (!VyrSolveInTangentPlane(b, a.point - b.point, du, dv)) return false;
    sample.x[2] += du;
    sample.x[3] += dv;
    if ((b.d[0] * du + b.d[1] * dv).Norm() > 1e-9) continue;
    VyrMathVector n = a.d[0] ^ a.d[1], m = b.d[0] ^ b.d[1];
    if (n.Normalize() == 0 || m.Normalize() == 0) return false;
    sample.gap = (a.point - b.point) * n;
    sample.across = n ^ m;
    for (const int i : {0, 1}) sample.rise[i] = a.d[i] * m;
    return true;
  }
  return false;
}

// Whether the gap grows one way or another all over the piece: then it has no more than one line at each height.
bool IsNowhereLevel(const std::array<GapSample, 9>& samples, const VyrGeoRange& range) {
  // The rise over the piece changes evenly between the samples, so that the least one lies between two of them.
  std::array<std::complex<double>, 9> rises;
  std::ranges::transform(samples, rises.begin(), [&](const GapSample& sample) {
    return std::complex(sample.rise[0] * range.Size(0), sample.rise[1] * range.Size(1));
  });
  const auto multiply = [](std::complex<double> a, std::complex<double> b) { return std::real(a * std::conj(b)); };
  std::complex<double> least = rises[0];
  for (std::size_t i = 0; i < rises.size(); ++i) {
    for (std::size_t j = 0; j < i; ++j) {
      const std::complex<double> way = rises[j] - rises[i];
      const double length = std::norm(way);
      const double ratio = length > 0 ? std::clamp(-multiply(rises[i], way) / length, 0.0, 1.0) : 0;
      if (std::norm(rises[i] + way * ratio) < std::norm(least)) least = rises[i] + way * ratio;
    }
  }
  double uneven = 0;
  for (int k = 1; k < 5; ++k) {
    const double rounding = 1e-6 * std::abs(rises[k] - rises[9 - k]);
    uneven = std::max(uneven, rounding + std::abs(rises[k] + rises[9 - k] - 2.0 * rises[0]));
  }
  return std::abs(least) > uneven && std::ranges::all_of(rises, [&](std::complex<double> rise) {
           return multiply(rise, least) > 0.9 * std::norm(least);
         });
}

}  // namespace

VyrShallowPair VyrMeasureShallowPair(const VyrGeoView& a, const VyrPiece& onA, const VyrGeoView& b, const VyrPiece& onB,
                                     double resolution) {
  VyrShallowPair result;
  if (!IsEven(onA, resolution) || !IsEven(onB, resolution)) return result;
  const double sizeA = onA.box.GetSize().Norm(), sizeB = onB.box.GetSize().Norm();
  const bool isFirst = sizeA <= sizeB;
  const VyrGeoView &own = isFirst ? a : b, &other = isFirst ? b : a;
  const VyrPiece &piece = isFirst ? onA : onB, &facing = isFirst ? onB : onA;

  // The middle comes first, so that the other feet are near.
  std::array<GapSample, 9> samples;
  for (int k = 0; k < 9; ++k) {
    const int place = (k + 4) % 9;
    GapSample& sample = samples[k];
    sample.x[0] = std::lerp(piece.range.low[0], piece.range.high[0], 0.5 * (place % 3));
    sample.x[1] = std::lerp(piece.range.low[1], piece.range.high[1], 0.5 * (place / 3));
    for (const int i : {0, 1}) sample.x[2 + i] = k == 0 ? facing.range.Middle(i) : samples[0].x[2 + i];
    if (!TakeSample(own, other, sample)) return result;
  }
  const auto byGap = [](const GapSample& one, const GapSample& two) { return one.gap < two.gap; };
  const auto [least, most] = std::minmax_element(samples.begin(), samples.end(), byGap);
  const double range = most->gap - least->gap;
  // Between the places it may run a little farther.
  if (least->gap - range / 4 > resolution || most->gap + range / 4 < -resolution) {
    result.fate = VyrShallowPair::Apart;
    return result;
  }
  const auto setPlace = [&](double ratio) {
    for (int i = 0; i < 4; ++i) result.at[isFirst ? i : (i + 2) % 4] = std::lerp(least->x[i], most->x[i], ratio);
  };
  const VyrMathVector& across = samples[0].across;
  if (range < resolution / 1000) {
    setPlace(0);
    if (std::abs(least->gap) < resolution) result.fate = VyrShallowPair::Together;
    return result;
  }
  // Mostly the gap grows in ways that differ by less than 30 degrees.
  result.mayHoldValley = std::ranges::any_of(samples, [&](const GapSample& sample) {
    return (sample.across - across).SquareNorm() > across.SquareNorm() / 4;
  });
  if (result.mayHoldValley && !IsNowhereLevel(samples, piece.range)) return result;
  for (const GapSample& sample : samples) result.bend = std::max(result.bend, sample.across.GetAngleTo(across));
  result.way = across;
  result.fate = std::max(least->gap, -most->gap) > range / 4 ? VyrShallowPair::Apart : VyrShallowPair::CrossesOnce;
  result.slope = across.Norm();
  setPlace(std::clamp(-least->gap / range, 0.0, 1.0));
  return result;
}
