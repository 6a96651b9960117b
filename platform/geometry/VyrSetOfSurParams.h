#pragma once
#include <vector>

#include "VyrErrors.h"
#include "VyrSurParam.h"

// Fixed array of surface parameters on one surface, counted from 0. Its maker keeps it alive as long as an intersection
// uses it. May be empty.
class VyrSetOfSurParams {
public:
  explicit VyrSetOfSurParams(const VyrSurface* surface = nullptr, int count = 0)
      : surface_(surface), reference_(0, 0, surface) {
    SetNumberOfPoints(count);
  }

  void SetNumberOfPoints(int count) { points_.resize(count > 0 ? count : 0, VyrSurParam(0, 0, surface_)); }
  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }

  void SetPoint(int index, const VyrSurParam& param) {
    if (!IsInside(index)) throw VyrKroInputError("SetOfSurParamsInIndex");
    points_[index] = param;
  }
  // The default parameter outside the array.
  VyrSurParam GetPoint(int index) const { return IsInside(index) ? points_[index] : VyrSurParam(0, 0, surface_); }

  // A marked parameter.
  void SetReference(const VyrSurParam& param) { reference_ = param; }
  const VyrSurParam& GetReference() const { return reference_; }

private:
  bool IsInside(int index) const { return index >= 0 && index < GetNumberOfPoints(); }

  const VyrSurface* surface_;
  VyrSurParam reference_;
  std::vector<VyrSurParam> points_;
};
