#include "VyrEquations.h"

#include <cmath>

namespace {

constexpr int kMostUnknowns = VyrEquations::kMost;
constexpr int kMostNewtonTurns = 30;

double Norm(const double* values, int count) {
  double sum = 0;
  for (int i = 0; i < count; ++i) sum += values[i] * values[i];
  return std::sqrt(sum);
}

// Turns two columns of the first rows. False where that changes nothing.
bool Rotate(int rows, int p, int q, double c, double s, double matrix[kMostUnknowns][kMostUnknowns]) {
  bool hasChanged = false;
  for (int i = 0; i < rows; ++i) {
    const double x = matrix[i][p], y = matrix[i][q];
    matrix[i][p] = c * x - s * y;
    matrix[i][q] = s * x + c * y;
    hasChanged = hasChanged || matrix[i][p] != x || matrix[i][q] != y;
  }
  return hasChanged;
}

// Singular value decomposition by rotations of the columns: columns of `work` become orthogonal, `turned` holds the
// right singular vectors in its columns. One that comes to nothing never gets orthogonal for all its digits: there the
// end is that no rotation changes anything.
void OrthogonalizeColumns(int rows, int columns, double work[kMostUnknowns][kMostUnknowns],
                          double turned[kMostUnknowns][kMostUnknowns]) {
  for (int i = 0; i < columns; ++i) {
    for (int j = 0; j < columns; ++j) turned[i][j] = i == j;
  }
  constexpr int kMostSweeps = 40;
  for (int sweep = 0; sweep < kMostSweeps; ++sweep) {
    bool rotated = false;
    for (int p = 0; p < columns; ++p) {
      for (int q = p + 1; q < columns; ++q) {
        double pp = 0, qq = 0, pq = 0;
        for (int i = 0; i < rows; ++i) {
          pp += work[i][p] * work[i][p];
          qq += work[i][q] * work[i][q];
          pq += work[i][p] * work[i][q];
        }
        if (std::abs(pq) <= 1e-16 * std::sqrt(pp * qq) || pq == 0) continue;
        const double zeta = (qq - pp) / (2 * pq);
        const double t = (zeta < 0 ? -1 : 1) / (std::abs(zeta) + std::sqrt(1 + zeta * zeta));
        const double c = 1 / std::sqrt(1 + t * t), s = c * t;
        const bool hasTurned = Rotate(columns, p, q, c, s, turned);
        rotated = Rotate(rows, p, q, c, s, work) || hasTurned || rotated;
      }
    }
    if (!rotated) return;
  }
}

// Takes the part along unit vectors out of a vector, twice for the sake of rounding, and makes it a unit vector too.
// Answers its length before.
double MakeOrthogonal(int size, int count, const double units[kMostUnknowns][kMostUnknowns], double* vector,
                      double* parts) {
  for (int turn = 0; turn < 2; ++turn) {
    for (int k = 0; k < count; ++k) {
      double along = 0;
      for (int j = 0; j < size; ++j) along += vector[j] * units[k][j];
      for (int j = 0; j < size; ++j) vector[j] -= along * units[k][j];
      if (parts) parts[k] += along;
    }
  }
  const double length = Norm(vector, size);
  for (int j = 0; length > 0 && j < size; ++j) vector[j] /= length;
  return length;
}

// The solution of systems that are far from singular and have no more rows than columns: most of them, and much faster.
// False for the others.
bool SolveRegular(int rows, int columns, const double* matrix, const double* right, double* step,
                  double* freeDirection) {
  constexpr double kRegular = 1e-4;
  if (rows > columns || (freeDirection && rows + 1 != columns)) return false;
  double units[kMostUnknowns][kMostUnknowns], weights[kMostUnknowns], longest = 0;
  for (int i = 0; i < rows; ++i) longest = std::max(longest, Norm(matrix + i * columns, columns));
  for (int i = 0; i < rows; ++i) {
    double parts[kMostUnknowns] = {};
    std::copy(matrix + i * columns, matrix + (i + 1) * columns, units[i]);
    const double length = MakeOrthogonal(columns, i, units, units[i], parts);
    if (!(length > kRegular * longest)) return false;
    weights[i] = right[i];
    for (int k = 0; k < i; ++k) weights[i] -= parts[k] * weights[k];
    weights[i] /= length;
  }
  for (int j = 0; j < columns; ++j) {
    step[j] = 0;
    for (int i = 0; i < rows; ++i) step[j] += weights[i] * units[i][j];
  }
  if (!freeDirection) return true;
  // The unknown that the rows hold least.
  int freest = 0;
  double least = 2;
  for (int j = 0; j < columns; ++j) {
    double held = 0;
    for (int i = 0; i < rows; ++i) held += units[i][j] * units[i][j];
    if (held < least) least = held, freest = j;
  }
  std::fill(freeDirection, freeDirection + columns, 0.0);
  freeDirection[freest] = 1;
  MakeOrthogonal(columns, rows, units, freeDirection, nullptr);
  return true;
}

// The step of the unknowns that are not held at a limit. One that sits on its limit and pushes outwards is held.
void BoundedStep(const VyrEquations& equations, const double* x, const double* values, const double* derivatives,
                 const double* low, const double* high, double* step, int& rank) {
  const int n = equations.unknowns, m = equations.equations;
  bool held[kMostUnknowns] = {};
  double right[kMostUnknowns];
  for (int i = 0; i < m; ++i) right[i] = -values[i];
  while (true) {
    double matrix[kMostUnknowns * kMostUnknowns];
    for (int i = 0; i < m; ++i) {
      for (int j = 0; j < n; ++j) matrix[i * n + j] = held[j] ? 0.0 : derivatives[i * n + j];
    }
    rank = VyrSolveLeast(m, n, matrix, right, step);
    bool again = false;
    for (int j = 0; j < n; ++j) {
      const bool outwards = (low && x[j] <= low[j] && step[j] < 0) || (high && x[j] >= high[j] && step[j] > 0);
      if (outwards && !held[j]) held[j] = again = true;
      if (held[j]) step[j] = 0;
    }
    if (!again) return;
  }
}

}  // namespace

int VyrSolveLeast(int rows, int columns, const double* matrix, const double* right, double* step, double threshold,
                  double* freeDirection) {
  if (SolveRegular(rows, columns, matrix, right, step, freeDirection)) return rows;
  double work[kMostUnknowns][kMostUnknowns], turned[kMostUnknowns][kMostUnknowns];
  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < columns; ++j) work[i][j] = matrix[i * columns + j];
  }
  OrthogonalizeColumns(rows, columns, work, turned);

  double singular[kMostUnknowns], greatest = 0;
  int freest = 0;
  for (int j = 0; j < columns; ++j) {
    double square = 0;
    for (int i = 0; i < rows; ++i) square += work[i][j] * work[i][j];
    singular[j] = std::sqrt(square);
    greatest = std::max(greatest, singular[j]);
    if (singular[j] < singular[freest]) freest = j;
  }
  int rank = 0;
  std::fill(step, step + columns, 0.0);
  for (int j = 0; j < columns; ++j) {
    if (singular[j] <= threshold * greatest || singular[j] == 0) continue;
    ++rank;
    double along = 0;
    for (int i = 0; i < rows; ++i) along += work[i][j] * right[i];
    along /= singular[j] * singular[j];
    for (int i = 0; i < columns; ++i) step[i] += along * turned[i][j];
  }
  if (freeDirection) {
    for (int i = 0; i < columns; ++i) freeDirection[i] = turned[i][freest];
  }
  return rank;
}

VyrRefinement VyrRefine(const VyrEquations& equations, double* x, const double* low, const double* high) {
  const int n = equations.unknowns, m = equations.equations;
  VyrRefinement result;
  double values[kMostUnknowns], derivatives[kMostUnknowns * kMostUnknowns];
  if (!equations.Eval(x, values, derivatives)) return result;
  result.residual = Norm(values, m);

  while (result.turns < kMostNewtonTurns) {
    ++result.turns;
    double step[kMostUnknowns];
    BoundedStep(equations, x, values, derivatives, low, high, step, result.rank);
    const double length = Norm(step, n), reach = 1 + Norm(x, n);
    if (!std::isfinite(length)) return result;
    if (length <= 1e-15 * reach) {
      result.converged = true;
      return result;
    }
    // Halve while the residual grows. Near rounding nothing grows or falls any more: that is the end.
    bool better = false;
    const double before = result.residual;
    for (double part = 1; part > 1e-6; part /= 2) {
      double next[kMostUnknowns], nextValues[kMostUnknowns], nextDerivatives[kMostUnknowns * kMostUnknowns];
      for (int j = 0; j < n; ++j) {
        next[j] = x[j] + part * step[j];
        if (low) next[j] = std::max(next[j], low[j]);
        if (high) next[j] = std::min(next[j], high[j]);
      }
      if (!equations.Eval(next, nextValues, nextDerivatives)) continue;
      const double residual = Norm(nextValues, m);
      if (!(residual < result.residual)) continue;
      better = true;
      std::copy(next, next + n, x);
      std::copy(nextValues, nextValues + m, values);
      std::copy(nextDerivatives, nextDerivatives + m * n, derivatives);
      result.residual = residual;
      break;
    }
    if (!better) {
      result.converged = length <= 1e-7 * reach;
      return result;
    }
    // Far from the origin rounding goes on falling by chance.
    if (length <= 1e-9 * reach && result.residual > 0.25 * before) {
      result.converged = true;
      return result;
    }
  }
  return result;
}
