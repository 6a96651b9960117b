/*
 * Solves a square system for one or more right sides by elimination with full pivoting. Solve
 * copies everything into an Elimination, which scales the equations, brings the matrix to an upper
 * triangle and substitutes backwards. The answers replace the right sides in the caller's array,
 * and only on success. The order of the steps matters, since each one changes the copies that the
 * next one reads.
 */
#include "VyrMathNxNMatrix.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double kSingularPivot = 1e-12;  // relative to the greatest one
constexpr double kNullRightSide = 1e-9;   // after scaling the rows

// One elimination with its own copies. Rows and columns are scaled so that the greatest entry of each is 1.
class Elimination {
public:
  Elimination(const std::vector<double>& values, const double* rightSides, int size, int count)
      : size_(size), count_(count), a_(values), b_(size * count), columnScale_(size, 1), order_(size) {
    // The caller's right sides follow one another, each of the matrix size; B keeps them row by
    // row, so that a row operation runs through neighbouring values.
    for (int k = 0; k < count; ++k) {
      for (int row = 0; row < size; ++row) B(row, k) = rightSides[k * size + row];
    }
    for (int i = 0; i < size; ++i) order_[i] = i;
  }

  void Scale() {
    for (int row = 0; row < size_; ++row) {
      double greatest = 0;
      for (int column = 0; column < size_; ++column) greatest = std::max(greatest, std::abs(A(row, column)));
      // A null row or column cannot be scaled; it stays as it is, and Eliminate then finds the
      // matrix singular.
      if (greatest == 0) continue;
      for (int column = 0; column < size_; ++column) A(row, column) /= greatest;
      // Dividing a whole equation leaves its solution unchanged, provided the right side is
      // divided as well.
      for (int k = 0; k < count_; ++k) B(row, k) /= greatest;
    }
    for (int column = 0; column < size_; ++column) {
      double greatest = 0;
      for (int row = 0; row < size_; ++row) greatest = std::max(greatest, std::abs(A(row, column)));
      if (greatest == 0) continue;
      for (int row = 0; row < size_; ++row) A(row, column) /= greatest;
      // Dividing a column by 4 makes its unknown come out 4 times too large; SubstituteInto
      // divides by this value again.
      columnScale_[column] = greatest;
    }
  }

  bool HasNullRightSides() const {
    for (double value : b_) {
      // Negated so that a NaN does not count as null.
      if (!(std::abs(value) <= kNullRightSide)) return false;
    }
    return true;
  }

  // False for a singular matrix.
  bool Eliminate() {
    double firstPivot = 0;
    for (int step = 0; step < size_; ++step) {
      MovePivotTo(step);
      const double pivot = std::abs(A(step, step));
      if (step == 0) firstPivot = pivot;
      // A null matrix fails at the first step, as 0 is not greater than 0. A NaN fails the
      // comparison too.
      if (!(pivot > kSingularPivot * firstPivot) || !std::isfinite(pivot)) return false;
      for (int row = step + 1; row < size_; ++row) {
        const double factor = A(row, step) / A(step, step);
        if (factor == 0) continue;
        for (int column = step; column < size_; ++column) A(row, column) -= factor * A(step, column);
        for (int k = 0; k < count_; ++k) B(row, k) -= factor * B(step, k);
      }
    }
    return true;
  }

  // False, and nothing written, when a solution is no number.
  bool SubstituteInto(double* solutions) {
    for (int k = 0; k < count_; ++k) {
      for (int row = size_ - 1; row >= 0; --row) {
        // Goes from the last row up: the unknowns to the right of the diagonal are already solved.
        for (int column = row + 1; column < size_; ++column) B(row, k) -= A(row, column) * B(column, k);
        B(row, k) /= A(row, row);
      }
    }
    if (!std::all_of(b_.begin(), b_.end(), [](double value) { return std::isfinite(value); })) return false;
    for (int k = 0; k < count_; ++k) {
      // Undoes the column swaps: if order_ begins with 2, the first value solved belongs to
      // unknown 2. The scale is stored by original column, so it takes the same index.
      for (int i = 0; i < size_; ++i) solutions[k * size_ + order_[i]] = B(i, k) / columnScale_[order_[i]];
    }
    return true;
  }

private:
  double& A(int row, int column) { return a_[row * size_ + column]; }
  double& B(int row, int k) { return b_[row * count_ + k]; }

  void MovePivotTo(int step) {
    int bestRow = step, bestColumn = step;
    // Looks through the whole remaining square, not just one column. On a tie the place found
    // first stays.
    for (int row = step; row < size_; ++row) {
      for (int column = step; column < size_; ++column) {
        if (std::abs(A(row, column)) > std::abs(A(bestRow, bestColumn))) bestRow = row, bestColumn = column;
      }
    }
    if (bestRow != step) {
      for (int column = 0; column < size_; ++column) std::swap(A(bestRow, column), A(step, column));
      for (int k = 0; k < count_; ++k) std::swap(B(bestRow, k), B(step, k));
    }
    if (bestColumn != step) {
      // Swaps in the finished rows above as well, because they must keep naming the unknowns in
      // the same order as the rows below.
      for (int row = 0; row < size_; ++row) std::swap(A(row, bestColumn), A(row, step));
      std::swap(order_[bestColumn], order_[step]);
    }
  }

  int size_, count_;
  std::vector<double> a_, b_, columnScale_;
  std::vector<int> order_;
};
}  // namespace

VyrMathDiagnostic VyrMathNxNMatrix::Solve(double* rightSides, int count) const {
  Elimination elimination(values_, rightSides, size_, count);
  elimination.Scale();
  // Asked after Scale, because the limit is meant for scaled rows, and before Eliminate, which
  // changes the right sides.
  const bool isNull = elimination.HasNullRightSides();
  if (elimination.Eliminate()) {
    return elimination.SubstituteInto(rightSides) ? VyrMathSuccess : VyrMathSingularSystem;
  }
  // A singular matrix still has the null solution when the right sides are null. With rows (1, 1)
  // and (1, 1), right side (0, 0) answers (0, 0) with success, while (1, 1) is reported as
  // singular although solutions exist.
  if (!isNull) return VyrMathSingularSystem;
  std::fill_n(rightSides, size_ * count, 0.0);
  return VyrMathSuccess;
}
