#include "VyrMaxOffset.h"

#include <algorithm>

#include "VyrSurface.h"
#include "VyrTolerance.h"

VyrMaxOffset::VyrMaxOffset(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                           const VyrSurLimits& limits)
    : VyrGeoOperator(factory, configuration), surface_(surface), limits_(limits) {}

int VyrMaxOffset::Run() {
  range_ = VyrFindCurvatureRange(*surface_, limits_);
  done_ = true;
  return 0;
}

bool VyrMaxOffset::CheckOffset(double offset) {
  if (!done_) Run();
  // The offset surface has its first fold where a radius of curvature is used up.
  const double left = 1 - std::max(offset * range_.greatest, offset * range_.least);
  return range_.folds.empty() && left > surface_->GetTolerance().GetThreshold();
}
