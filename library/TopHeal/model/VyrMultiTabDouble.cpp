/*
 * Stores a table of doubles row by row in one vector, with rows and columns counted from 1.
 */
#include "VyrMultiTabDouble.h"

#include <algorithm>
#include <cmath>

#include "VyrKronull.h"

// Negative sizes become 0. The values are sized from the clamped members, which must therefore be
// declared before them.
VyrMultiTabDouble::VyrMultiTabDouble(int rows, int columns)
    : rows_(std::max(rows, 0)), columns_(std::max(columns, 0)), values_(std::size_t(rows_) * columns_) {}

VyrMultiTabDouble::~VyrMultiTabDouble() = default;

bool VyrMultiTabDouble::IsInside(int i, int j) const {
  const bool isInside = i >= 1 && i <= rows_ && j >= 1 && j <= columns_;
  if (!isInside) VyrKronull();
  return isInside;
}

// With 3 columns, (2, 1) is at offset 3. Outside the table the result is 0.0.
double VyrMultiTabDouble::GetValue(int i, int j) const {
  return IsInside(i, j) ? values_[std::size_t(i - 1) * columns_ + j - 1] : 0.0;
}

void VyrMultiTabDouble::SetValue(int i, int j, double value) {
  if (IsInside(i, j)) values_[std::size_t(i - 1) * columns_ + j - 1] = value;
}

void VyrMultiTabDouble::SetAll(double value) {
  if (values_.empty()) VyrKronull();
  std::fill(values_.begin(), values_.end(), value);
}

void VyrMultiTabDouble::LocateClosest(double value, int& i, int& j) const {
  i = j = -1;
  if (values_.size() < 2) VyrKronull();
  if (values_.empty()) return;
  const auto closest = std::min_element(values_.begin(), values_.end(),
                                        [&](double a, double b) { return std::abs(a - value) < std::abs(b - value); });
  // With 3 columns, offset 4 gives row 2, column 2. Among equally close values the first in row
  // order wins.
  const int position = static_cast<int>(closest - values_.begin());
  i = position / columns_ + 1;
  j = position % columns_ + 1;
}
