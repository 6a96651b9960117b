/*
 * Solves a symmetric system by scaling it, splitting it into a lower triangle times its transpose,
 * and substituting forwards and then backwards.
 */
#include "VyrMathNxNFullSymMatrix.h"

#include <algorithm>
#include <cmath>

VyrMathDiagnostic VyrMathNxNFullSymMatrix::SolveCholesky(const double* rightSide, double* solution) const {
  const int n = size_;
  std::vector<double> scale(n), lower(n * n), x(n);
  for (int i = 0; i < n; ++i) {
    if (!(values_[i * n + i] > 0)) return VyrMathSingularSystem;
    scale[i] = 1 / std::sqrt(values_[i * n + i]);
  }
  // The scaled matrix has a diagonal of 1, against which each pivot is judged.
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j <= i; ++j) {
      // Diagonals 4 and 9 with 3 beside them scale to 1, 1 and 0.5; the second pivot is then 1 -
      // 0.25 = 0.75.
      double sum = values_[i * n + j] * scale[i] * scale[j];
      for (int k = 0; k < j; ++k) sum -= lower[i * n + k] * lower[j * n + k];
      if (i != j) {
        lower[i * n + j] = sum / lower[j * n + j];
      } else if (sum > 1e-12) {
        lower[i * n + i] = std::sqrt(sum);
      } else {
        return VyrMathSingularSystem;
      }
    }
  }
  for (int i = 0; i < n; ++i) {
    x[i] = rightSide[i] * scale[i];
    for (int k = 0; k < i; ++k) x[i] -= lower[i * n + k] * x[k];
    x[i] /= lower[i * n + i];
  }
  for (int i = n - 1; i >= 0; --i) {
    // Indices are swapped because this pass uses the transpose of the lower triangle.
    for (int k = i + 1; k < n; ++k) x[i] -= lower[k * n + i] * x[k];
    x[i] /= lower[i * n + i];
  }
  for (int i = 0; i < n; ++i) {
    x[i] *= scale[i];
    if (!std::isfinite(x[i])) return VyrMathSingularSystem;
  }
  // Copied only once every value is finite, so the right side and the solution may be the same
  // array.
  std::copy(x.begin(), x.end(), solution);
  return VyrMathSuccess;
}
