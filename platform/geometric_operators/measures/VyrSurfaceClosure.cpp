/*
 * Tests whether two opposite borders of a surface patch coincide in position, by comparing points
 * in pairs.
 */
#include "VyrSurfaceClosure.h"

#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrSurfaceClosure::VyrSurfaceClosure(VyrSurface* surface, const VyrSurLimits& limits, int kind, double tolerance)
    : surface_(surface),
      limits_(limits),
      kind_(kind),
      tolerance_(std::max(tolerance, surface->GetTolerance().GetResolution())) {}

bool VyrSurfaceClosure::IsG0() const {
  // This gives seventeen pairs, both ends included; the first pair farther apart than the
  // tolerance settles the answer.
  constexpr int kSteps = 16;
  for (int i = 0; i <= kSteps; ++i) {
    const double ratio = double(i) / kSteps;
    const VyrSurParam low = kind_ == 1 ? limits_.GetParam(0, ratio) : limits_.GetParam(ratio, 0);
    const VyrSurParam high = kind_ == 1 ? limits_.GetParam(1, ratio) : limits_.GetParam(ratio, 1);
    if (surface_->GetDistance(low, high) > tolerance_) return false;
  }
  return true;
}
