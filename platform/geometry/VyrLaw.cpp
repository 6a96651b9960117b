/*
 * Evaluates and searches functions made of polynomial pieces, each written in the distance from
 * its own start. Evaluation first brings the parameter into the range and picks a piece, where the
 * side decides at a joint. Extremes and solutions both rest on the turns of a piece, which are the
 * roots of its derivative. Pieces must be in rising order and there must be at least one, as the
 * first and last give the range.
 */
#include "VyrLaw.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VyrCloneManager.h"
#include "VyrErrors.h"
#include "VyrGeoInput.h"
#include "VyrTolerance.h"

namespace {

constexpr int kDegree = 5;

// Works from the highest power down, so 1 + 2s + 3s² is computed as (3s + 2)s + 1.
double EvalPolynomial(const double* coefficients, int degree, double s) {
  double value = coefficients[degree];
  for (int k = degree - 1; k >= 0; --k) value = value * s + coefficients[k];
  return value;
}

// Roots strictly inside [0, length], rising. Between two roots of the derivative there is at most one.
std::vector<double> FindRoots(const double* coefficients, int degree, double length) {
  while (degree > 0 && coefficients[degree] == 0) --degree;
  // A constant has no roots here, even when it is zero throughout. Solve finds such a stretch
  // through the ends of the piece instead.
  if (degree == 0) return {};
  double derivative[kDegree];
  for (int k = 1; k <= degree; ++k) derivative[k - 1] = k * coefficients[k];
  std::vector<double> stops = FindRoots(derivative, degree - 1, length), roots;
  stops.insert(stops.begin(), 0.0);
  stops.push_back(length);
  // The law is monotone between neighbouring stops, so a change of sign brackets one root. For 3 -
  // 4s + s² over length 5 the stops are 0, 2 and 5 with values 3, -1 and 8, which gives the roots
  // 1 and 3.
  for (std::size_t i = 1; i < stops.size(); ++i) {
    double low = stops[i - 1], high = stops[i];
    const bool isRising = EvalPolynomial(coefficients, degree, high) > 0;
    if ((EvalPolynomial(coefficients, degree, low) > 0) == isRising) continue;
    // The limit grows with the length because doubles near the far end lie further apart; a fixed
    // smaller one might never be reached.
    while (high - low > length * std::numeric_limits<double>::epsilon()) {
      const double middle = 0.5 * (low + high);
      ((EvalPolynomial(coefficients, degree, middle) > 0) == isRising ? high : low) = middle;
    }
    // A root at the far end is left out, since the callers add that end themselves.
    if (high < length) roots.push_back(high);
  }
  return roots;
}

// Start, end and the places between where the piece turns, from its start.
std::vector<double> GetTurns(const VyrLaw::Piece& piece) {
  double derivative[kDegree];
  for (int k = 1; k <= kDegree; ++k) derivative[k - 1] = k * piece.coefficients[k];
  std::vector<double> turns = FindRoots(derivative, kDegree - 1, piece.end - piece.start);
  turns.insert(turns.begin(), 0.0);
  turns.push_back(piece.end - piece.start);
  return turns;
}

}  // namespace

double VyrLaw::Piece::Eval(double t) const {
  return EvalPolynomial(coefficients, kDegree, t - start);
}

double VyrLaw::Piece::EvalDerivative(int order, double t) const {
  double derivative[kDegree + 1];
  std::copy(coefficients, coefficients + kDegree + 1, derivative);
  for (int n = 0; n < order; ++n) {
    // Works in place: entry k is read before the next step overwrites it. Two passes turn s³ into
    // 3s² and then 6s, and orders above five leave zero.
    for (int k = 1; k <= kDegree; ++k) derivative[k - 1] = k * derivative[k];
    derivative[kDegree] = 0;
  }
  return EvalPolynomial(derivative, kDegree, t - start);
}

// The parameter comes into the range.
const VyrLaw::Piece& VyrLaw::FindPiece(double& t, int side) const {
  const double start = pieces_.front().start, end = pieces_.back().end;
  // Whole periods are taken off: over 0 to 4, 9 becomes 1 and -1 becomes 3. A parameter exactly at
  // the end stays there, so its value from the left can still be asked for. The clamp below then
  // catches rounding, and holds laws without a period at their ends.
  if (isPeriodic_ && (t < start || t > end)) t -= (end - start) * std::floor((t - start) / (end - start));
  t = std::clamp(t, start, end);
  // The first piece that ends at or after t, from the right the last one that starts at or before it.
  auto piece =
      std::lower_bound(pieces_.begin(), pieces_.end(), t, [](const Piece& p, double at) { return p.end < at; });
  if (side != 0 && piece + 1 != pieces_.end() && (piece + 1)->start <= t) ++piece;
  return *piece;
}

double VyrLaw::Eval(double t, int side) const {
  // FindPiece changes t, and it runs before the argument of Eval is read, so Eval gets the
  // parameter inside the range.
  return FindPiece(t, side).Eval(t);
}

double VyrLaw::EvalThrough(const VyrLaw& mapping, double t) const {
  constexpr double kInwards = 1e-6;  // mappings of one wire, made anew, are less exact than laws
  double start, end;
  mapping.GetParameterRange(start, end);
  // The piece is chosen a little towards the middle of the mapping's values, then evaluated at the
  // true place. If the mapping runs from 0 to 10 and t maps to 10, the choice is made at 9.999995,
  // which picks the piece that ends at 10 and not the one that starts there.
  const double at = mapping.Eval(t), way = (std::midpoint(mapping.Eval(start), mapping.Eval(end)) - at) * kInwards;
  double inside = at + way;
  const Piece& piece = FindPiece(inside, 1);
  // Taking the step back from the changed value, not from the first one, keeps any shift by whole
  // periods. The clamp stops the piece from being used beyond its ends.
  return piece.Eval(std::clamp(inside - way, piece.start, piece.end));
}

void VyrLaw::GetExtrema(double& least, double& greatest) const {
  least = greatest = pieces_.front().Eval(pieces_.front().start);
  for (const Piece& piece : pieces_) {
    // Takes a distance from the start of the piece and uses that piece's own polynomial, so both
    // values at a jump are counted.
    const auto visit = [&](double s) {
      const double value = EvalPolynomial(piece.coefficients, kDegree, s);
      least = std::min(least, value);
      greatest = std::max(greatest, value);
    };
    // Up to degree one the extremes lie at the ends, so no roots need to be sought.
    const bool isStraight =
        std::all_of(piece.coefficients + 2, piece.coefficients + kDegree + 1, [](double c) { return c == 0; });
    if (isStraight) {
      visit(0);
      visit(piece.end - piece.start);
    } else {
      std::ranges::for_each(GetTurns(piece), visit);
    }
  }
}

void VyrLaw::GetParameterRange(double& start, double& end) const {
  start = pieces_.front().start;
  end = pieces_.back().end;
}

int VyrLaw::Solve(double value, double tolerance, VyrRawColldouble& parameters) const {
  if (!VyrIsDistance(tolerance)) throw VyrKroInputError("LawInTolerance");
  struct Solution {
    double parameter, error;
  };
  std::vector<Solution> solutions;
  // One solution as long as the law does not leave the value, which it would do at a turn or at the end of a piece; the
  // best place stays.
  bool isAway = true;
  // Must be called with rising parameters, as it remembers whether the last place was away from
  // the value. With tolerance 0.1, errors of 0.05, 0 and 0.08 in a row make one solution, at the
  // place with error 0; a following 0.5 closes it. An error that is not a number counts as away.
  const auto visit = [&](double t, double error) {
    const bool wasAway = std::exchange(isAway, !(error <= tolerance));
    if (isAway) return;
    // The first hit always comes from away and finds the list empty, so the other branch has a
    // last solution to compare with. Asking for a larger parameter keeps a joint of two pieces
    // from being listed twice.
    if (wasAway && (solutions.empty() || t > solutions.back().parameter)) {
      solutions.push_back({t, error});
    } else if (error < solutions.back().error) {
      solutions.back() = {t, error};
    }
  };
  for (const Piece& piece : pieces_) {
    double shifted[kDegree + 1];
    std::copy(piece.coefficients, piece.coefficients + kDegree + 1, shifted);
    // Lowering the constant term by the value turns the places where the law has that value into
    // roots.
    shifted[0] -= value;
    // Crossings, and turns or ends that come close enough.
    std::vector<double> places = GetTurns(piece);
    const std::vector<double> roots = FindRoots(shifted, kDegree, piece.end - piece.start);
    places.insert(places.end(), roots.begin(), roots.end());
    std::sort(places.begin(), places.end());
    for (const double s : places) {
      // The places hold exact copies of the roots, so comparing for equality works. A root counts
      // as error 0, because evaluating there could leave a rounding rest larger than a very small
      // tolerance.
      const bool isRoot = std::binary_search(roots.begin(), roots.end(), s);
      const double error = isRoot ? 0 : std::abs(EvalPolynomial(shifted, kDegree, s));
      visit(piece.start + s, error);
    }
  }
  for (const Solution& solution : solutions) parameters.Append(solution.parameter);
  return static_cast<int>(solutions.size());
}

void VyrLaw::Scale(double factor) {
  if (!VyrIsFinite(factor)) throw VyrKroInputError("LawInFactor");
  for (Piece& piece : pieces_) {
    // The constant term is scaled with the others, so values and derivatives all change by the
    // factor while the parameters stay.
    for (double& coefficient : piece.coefficients) coefficient *= factor;
  }
}

void VyrLaw::CopyContent(const VyrLaw& source) {
  pieces_ = source.pieces_;
  isPeriodic_ = source.isPeriodic_;
  scaleOption_ = source.scaleOption_;
}

VyrGeometry* VyrLaw::CreateImage(VyrCloneManager& manager) const {
  // Laws are copied whole; the manager serves here just to name the factory that receives the
  // image.
  return Copy(manager.GetFactory());
}
