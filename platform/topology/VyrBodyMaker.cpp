#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"

// The arguments only tell where a body comes from.
VyrBody* VyrGeoFactory::CreateBody(int, const char*, const char*, int) {
  return new VyrBody(this);
}

VyrBody* VyrGeoFactory::CreatePolyBody(const std::vector<VyrMathPoint>&, const std::vector<std::vector<int>>&, int) {
  VyrThrowNotImplemented();
}
