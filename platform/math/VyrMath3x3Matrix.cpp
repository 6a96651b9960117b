/*
 * Measures a matrix by its row sums, and finds coordinates by handing three equations to the
 * general elimination.
 */
#include "VyrMath3x3Matrix.h"

#include "VyrMathNxNMatrix.h"

double VyrMath3x3Matrix::InfiniteNorm() const {
  const VyrMath3x3Matrix rows = Transposed();
  double greatest = 0;
  for (const VyrMathVector& row : rows.columns_) {
    const double sum = std::abs(row.GetX()) + std::abs(row.GetY()) + std::abs(row.GetZ());
    // std::max would drop a NaN, since every comparison with it is false, and the norm would look
    // small.
    if (std::isnan(sum)) return sum;  // near to no other matrix
    greatest = std::max(greatest, sum);
  }
  return greatest;
}

VyrMathDiagnostic VyrMath3x3Matrix::SolveFor(const VyrMathVector& right, VyrMathVector& coordinates) const {
  VyrMathNxNMatrix system(3);
  for (int column = 0; column < 3; ++column) {
    double coord[3];
    columns_[column].GetCoord(coord);
    for (int row = 0; row < 3; ++row) system.Set(row, column, coord[row]);
  }
  double solution[3];
  right.GetCoord(solution);
  const VyrMathDiagnostic diagnostic = system.Solve(solution);
  // After a failure the array still holds the right side, so the caller's coordinates are left
  // alone.
  if (diagnostic == VyrMathSuccess) coordinates.SetCoord(solution[0], solution[1], solution[2]);
  return diagnostic;
}
