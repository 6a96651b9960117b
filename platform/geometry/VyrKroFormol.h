#pragma once
#include <vector>

#include "VyrGeometry.h"
#include "VyrRef.h"

// Keeps geometry readable that an operator works on, until its destruction.
class VyrKroFormol {
public:
  explicit VyrKroFormol(int = 0) {}
  // Twice is harmless.
  void Lock(VyrGeometry* geometry) {
    if (geometry) held_.emplace_back(geometry);
  }

private:
  std::vector<VyrRef<VyrGeometry>> held_;
};
