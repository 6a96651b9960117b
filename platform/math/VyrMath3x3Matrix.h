/*
 * Keeps a matrix as three column vectors and builds its arithmetic on theirs. Products and
 * differences work column by column and return new matrices. Whatever needs rows goes through
 * Transposed first.
 */
#pragma once
#include "VyrMathDiagnostic.h"
#include "VyrMathVector.h"

// Three columns; the identity by default.
class VyrMath3x3Matrix {
public:
  constexpr VyrMath3x3Matrix() : columns_{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}} {}
  constexpr VyrMath3x3Matrix(const VyrMathVector& a, const VyrMathVector& b, const VyrMathVector& c)
      : columns_{a, b, c} {}

  // Columns count from 0.
  constexpr const VyrMathVector& GetColumn(int i) const { return columns_[i]; }
  constexpr VyrMath3x3Matrix Transposed() const {
    const VyrMathVector &a = columns_[0], &b = columns_[1], &c = columns_[2];
    // The braces take columns, so the x values of a, b and c, a row here, become the first column
    // there.
    return {{a.GetX(), b.GetX(), c.GetX()}, {a.GetY(), b.GetY(), c.GetY()}, {a.GetZ(), b.GetZ(), c.GetZ()}};
  }
  // Signed volume spanned by the columns: (2, 0, 0), (0, 3, 0), (0, 0, 4) give 24, and swapping
  // two columns gives -24.
  constexpr double Determinant() const { return columns_[0] * (columns_[1] ^ columns_[2]); }
  // Greatest sum of absolute values in a row.
  double InfiniteNorm() const;
  // Coordinates of a vector in the basis of the columns.
  VyrMathDiagnostic SolveFor(const VyrMathVector& right, VyrMathVector& coordinates) const;

private:
  VyrMathVector columns_[3];
};

// Adds up the columns weighted by the coordinates of v, the way back from SolveFor.
constexpr VyrMathVector operator*(const VyrMath3x3Matrix& m, const VyrMathVector& v) {
  return m.GetColumn(0) * v.GetX() + m.GetColumn(1) * v.GetY() + m.GetColumn(2) * v.GetZ();
}
// The product applies b first and then a, so the order of the factors matters.
constexpr VyrMath3x3Matrix operator*(const VyrMath3x3Matrix& a, const VyrMath3x3Matrix& b) {
  return {a * b.GetColumn(0), a * b.GetColumn(1), a * b.GetColumn(2)};
}
constexpr VyrMath3x3Matrix operator-(const VyrMath3x3Matrix& a, const VyrMath3x3Matrix& b) {
  return {a.GetColumn(0) - b.GetColumn(0), a.GetColumn(1) - b.GetColumn(1), a.GetColumn(2) - b.GetColumn(2)};
}
