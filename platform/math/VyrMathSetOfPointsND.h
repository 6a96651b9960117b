#pragma once
#include <vector>

// Growing list of number tuples of one length, copied by value. It counts from 0: callers walk it beside plain arrays.
class VyrMathSetOfPointsND {
public:
  explicit VyrMathSetOfPointsND(int dimension, int capacity = 10);

  int GetNumberOfPoints() const { return static_cast<int>(values_.size()) / dimension_; }
  int GetDimension() const { return dimension_; }
  void AddPoint(const double* coordinates);
  // Outside the list nothing is set.
  void SetPoint(int index, const double* coordinates);
  // Null outside; valid until the next point is added.
  const double* GetPoint(int index) const;
  void Reset() { values_.clear(); }
  // By one column; equal points keep their order.
  void Sort(int coordinate, bool decreasing = false);

private:
  int dimension_;
  std::vector<double> values_;
};
