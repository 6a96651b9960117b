#pragma once
#include <vector>

#include "VyrMathDiagnostic.h"

// Dense square matrix, null at first; rows and columns count from 0.
class VyrMathNxNMatrix {
public:
  explicit VyrMathNxNMatrix(int size) : size_(size), values_(size * size) {}
  void Set(int row, int column, double value) { values_[row * size_ + column] = value; }

  // Puts the solutions in the place of the right sides, which stand one after the other. A singular matrix, judged
  // relative to its size, leaves them as they are; but with null right sides it answers success and null solutions.
  VyrMathDiagnostic Solve(double* rightSides, int count = 1) const;

private:
  int size_;
  std::vector<double> values_;
};
