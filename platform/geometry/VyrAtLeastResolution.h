#pragma once
#include <algorithm>

#include "VyrGeoFactory.h"

// A tolerance as operators keep it: the resolution stands in for what is below it or not a number.
inline double VyrAtLeastResolution(const VyrGeoFactory& factory, double tolerance) {
  return std::max(factory.GetResolution(), tolerance);  // the first one where they can't be compared
}
