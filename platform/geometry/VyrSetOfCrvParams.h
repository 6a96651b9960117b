#pragma once
#include <vector>

#include "VyrCrvParam.h"

// Fixed array of curve parameters: places at which an edge is cut. Counts from 0 and keeps the order.
class VyrSetOfCrvParams {
public:
  void SetNumberOfPoints(int count);
  int GetNumberOfPoints() const { return static_cast<int>(params_.size()); }
  void SetPoint(int index, const VyrCrvParam& param);
  // Unset outside the array.
  VyrCrvParam GetPoint(int index) const;

private:
  std::vector<VyrCrvParam> params_;
};
