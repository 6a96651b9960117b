#pragma once
#include <vector>

#include "VyrMathDiagnostic.h"

// Dense symmetric matrix, null at first; rows and columns count from 0.
class VyrMathNxNFullSymMatrix {
public:
  explicit VyrMathNxNFullSymMatrix(int size) : size_(size), values_(size * size) {}
  // Sets both halves at once.
  void Set(int row, int column, double value) { values_[row * size_ + column] = values_[column * size_ + row] = value; }
  // A matrix that is not positive definite, judged relative to its size, is singular and leaves the solution as it is.
  VyrMathDiagnostic SolveCholesky(const double* rightSide, double* solution) const;

private:
  int size_;
  std::vector<double> values_;
};
