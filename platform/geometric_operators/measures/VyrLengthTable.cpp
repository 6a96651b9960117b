/*
 * Measures lengths along a curve and finds the parameter at a given length. Unless the speed is
 * even, the constructor cuts the curve into pieces that a single Gauss integral measures, and
 * keeps their ends in ends_ and the lengths up to them in sums_. GetSum reads this table and
 * integrates only the remainder, while GetParam inverts it. With even speed sums_ stays empty and
 * both public queries only multiply or divide.
 */
#include "VyrLengthTable.h"

#include "VyrCurve.h"
#include "VyrCurveLength.h"
#include "VyrErrors.h"
#include "VyrMathConstants.h"

namespace {

// Gauss-Legendre with eight places.
constexpr double kPlaces[4] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
constexpr double kWeights[4] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
constexpr int kMostDepth = 24;

// Two integrals of one piece are the same.
bool IsStable(double whole, double halves) {
  // The 1 keeps the test within reach for pieces of almost no length, where a purely relative
  // limit would fail on rounding.
  return std::abs(whole - halves) <= 1e-12 * (1 + std::abs(halves));
}

}  // namespace

VyrLengthTable::VyrLengthTable(const VyrCurve& curve, double low, double high)
    : curve_(curve), evenSpeed_(VyrGetEvenSpeed(curve)) {
  if (evenSpeed_ > 0) {
    ends_ = {low, high};
    return;
  }
  std::vector<double> breaks;
  curve_.GetBreaks(low, high, breaks);
  breaks.push_back(high);
  ends_.push_back(low);
  sums_.push_back(0);
  double from = low;
  for (double to : breaks) {
    AddPiece(from, to, Integrate(from, to), 0);
    from = to;
  }
}

double VyrLengthTable::GetSpeed(double t) const {
  VyrCrvEvalLocal local;
  curve_.EvalAt(t, 1, local);
  return local.d1.Norm();
}

double VyrLengthTable::Integrate(double from, double to) const {
  const double middle = 0.5 * (from + to), half = 0.5 * (to - from);
  double sum = 0;
  for (int i = 0; i < 4; ++i) {
    sum += kWeights[i] * (GetSpeed(middle - half * kPlaces[i]) + GetSpeed(middle + half * kPlaces[i]));
  }
  // The weights add up to 2, the width of the standard interval, so half the width scales the sum.
  // It is negative if `to` lies before `from`, which GetLength relies on.
  return sum * half;
}

double VyrLengthTable::IntegrateFinely(double from, double to, double whole, int depth) const {
  const double middle = 0.5 * (from + to), first = Integrate(from, middle), second = Integrate(middle, to);
  if (IsStable(whole, first + second) || depth == kMostDepth) return first + second;
  return IntegrateFinely(from, middle, first, depth + 1) + IntegrateFinely(middle, to, second, depth + 1);
}

// A piece is kept when one integral measures it: then one also measures every part of it.
void VyrLengthTable::AddPiece(double from, double to, double whole, int depth) {
  const double middle = 0.5 * (from + to), first = Integrate(from, middle), second = Integrate(middle, to);
  if (IsStable(whole, first + second) || depth == kMostDepth) {
    ends_.push_back(to);
    // sums_ grows together with ends_, so both keep the same index.
    sums_.push_back(sums_.back() + first + second);
    return;
  }
  AddPiece(from, middle, first, depth + 1);
  AddPiece(middle, to, second, depth + 1);
}

double VyrLengthTable::GetSum(double t) const {
  if (t < GetLow()) return -IntegrateFinely(t, GetLow(), Integrate(t, GetLow()), 0);
  if (t > GetHigh()) return sums_.back() + IntegrateFinely(GetHigh(), t, Integrate(GetHigh(), t), 0);
  // The last end not behind t. With ends 0, 1 and 3, t = 2 gives piece 1 and adds the integral
  // from 1 to 2; t = 3 gives the last entry and adds nothing.
  const std::size_t piece = std::upper_bound(ends_.begin(), ends_.end(), t) - ends_.begin() - 1;
  return sums_[piece] + (t == ends_[piece] ? 0.0 : Integrate(ends_[piece], t));
}

double VyrLengthTable::GetLength(double from, double to) const {
  if (evenSpeed_ > 0) return (to - from) * evenSpeed_;
  const auto isSplit = std::upper_bound(ends_.begin(), ends_.end(), std::min(from, to));
  const bool inOnePiece = isSplit != ends_.begin() && isSplit != ends_.end() && std::max(from, to) <= *isSplit;
  // Within one piece a direct integral avoids the digits lost by subtracting two large sums.
  return inOnePiece ? Integrate(from, to) : GetSum(to) - GetSum(from);
}

double VyrLengthTable::GetParam(double from, double length) const {
  if (evenSpeed_ > 0) return from + length / evenSpeed_;
  const double wanted = GetSum(from) + length;
  const std::size_t next = std::upper_bound(sums_.begin(), sums_.end(), wanted) - sums_.begin();
  // The piece that holds it, or the way on beyond an end.
  double low = next > 0 ? ends_[next - 1] : -VyrMathInfinite,
         high = next < ends_.size() ? ends_[next] : VyrMathInfinite;
  double t = next == 0 ? GetLow()
             : next == ends_.size()
                 ? GetHigh()
                 : std::lerp(low, high, (wanted - sums_[next - 1]) / (sums_[next] - sums_[next - 1]));
  constexpr int kMostTurns = 60;
  for (int turn = 0; turn < kMostTurns; ++turn) {
    const double missing = wanted - GetSum(t), speed = GetSpeed(t);
    (missing > 0 ? low : high) = t;
    // A Newton step, as the speed is the derivative of the length. Zero speed gives an infinite
    // step, which the next test turns away.
    double step = speed > 0 ? missing / speed : VyrMathInfinite;
    if (t + step < low || t + step > high) {
      if (low == -VyrMathInfinite || high == VyrMathInfinite) throw VyrGeoObIntError("GeoObLengthBeyondCurve_ERR_107");
      // Halving replaces a step that leaves the bracket, and this needs both sides to be finite.
      step = 0.5 * (low + high) - t;
    }
    t += step;
    if (std::abs(step) <= 4e-16 * (1 + std::abs(t))) break;
  }
  return t;
}
