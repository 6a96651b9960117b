#pragma once
#include "VyrSurLimits.h"

// How two opposite borders of a limited surface join.
class VyrSurfaceClosure {
public:
  // Kind 1 looks along the first parameter, 2 along the second. Without a tolerance the resolution holds.
  VyrSurfaceClosure(VyrSurface* surface, const VyrSurLimits& limits, int kind, double tolerance = 0);
  // The borders meet all along.
  bool IsG0() const;

private:
  const VyrSurface* surface_;
  VyrSurLimits limits_;
  int kind_;
  double tolerance_;
};
