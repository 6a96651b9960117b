/*
 * Stores all tuples in one flat array, where tuple i starts at i times the dimension. Growing or
 * sorting can replace that array, so pointers from GetPoint do not outlive either.
 */
#include "VyrMathSetOfPointsND.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "VyrErrors.h"

VyrMathSetOfPointsND::VyrMathSetOfPointsND(int dimension, int capacity) : dimension_(dimension) {
  if (dimension < 1) throw VyrMathInputError("MathNoDimension", "VyrMathematics");
  // Widened before multiplying, so that large lists do not overflow an int; a negative capacity
  // counts as 0.
  values_.reserve(static_cast<size_t>(std::max(capacity, 0)) * dimension);
}

void VyrMathSetOfPointsND::AddPoint(const double* coordinates) {
  // The point may be one of our own, which moves when the list grows.
  const double* const first = values_.data();
  // The function objects order unrelated pointers too, where a plain < promises no result.
  const bool isOwn = std::less_equal<>()(first, coordinates) && std::less<>()(coordinates, first + values_.size());
  const std::ptrdiff_t place = isOwn ? coordinates - first : 0;
  values_.resize(values_.size() + dimension_);
  // An own point is found again by its offset, since resize may have freed the old storage.
  std::copy_n(isOwn ? values_.data() + place : coordinates, dimension_, values_.end() - dimension_);
}

void VyrMathSetOfPointsND::SetPoint(int index, const double* coordinates) {
  if (GetPoint(index)) std::copy_n(coordinates, dimension_, values_.begin() + index * dimension_);
}

const double* VyrMathSetOfPointsND::GetPoint(int index) const {
  return index >= 0 && index < GetNumberOfPoints() ? values_.data() + index * dimension_ : nullptr;
}

void VyrMathSetOfPointsND::Sort(int coordinate, bool decreasing) {
  if (coordinate < 0 || coordinate >= dimension_) throw VyrMathInputError("MathNoCoordinate", "VyrMathematics");
  // Sorts indices first, then copies whole tuples in that order, so the coordinates of a point
  // stay together.
  std::vector<int> order(GetNumberOfPoints());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
    const double first = GetPoint(a)[coordinate], second = GetPoint(b)[coordinate];
    return decreasing ? first > second : first < second;
  });
  std::vector<double> sorted;
  sorted.reserve(values_.size());
  for (int index : order) sorted.insert(sorted.end(), GetPoint(index), GetPoint(index) + dimension_);
  values_ = std::move(sorted);
}
