/*
 * Tells whether a surface bends more sharply within given limits than the resolution allows, and
 * where. The curvature range is found on first demand and kept, and the answers are read from it.
 */
#include "VyrTwistAnalysis.h"

#include <cmath>

#include "VyrIsMissing.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

// The threshold is a curvature: with a resolution of 0.001 it is 1000, reached where the radius of
// curvature shrinks to 0.001.
VyrTwistAnalysis::VyrTwistAnalysis(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                                   const VyrSurLimits& limits)
    : VyrGeoOperator(factory, configuration),
      surface_(surface),
      limits_(limits),
      threshold_(1 / surface->GetTolerance().GetResolution()) {}

int VyrTwistAnalysis::Run() {
  range_ = VyrFindCurvatureRange(*surface_, limits_);
  done_ = true;
  return 0;
}

const VyrCurvatureRange& VyrTwistAnalysis::GetRange() {
  if (!done_) Run();
  return range_;
}

bool VyrTwistAnalysis::IsTwisted() {
  const VyrCurvatureRange& range = GetRange();
  return !range.folds.empty() || range.greatest > threshold_ || range.least < -threshold_;
}

bool VyrTwistAnalysis::GetTwistParams(VyrRawColldouble& uv) {
  if (!IsTwisted()) return false;
  // IsTwisted has filled range_ by now. The folds come first, then the extremes beyond the
  // threshold, so at least one place is reported whenever the result is true.
  std::vector<VyrMathPoint2D> places = range_.folds;
  if (range_.greatest > threshold_) places.push_back(range_.atGreatest);
  if (range_.least < -threshold_) places.push_back(range_.atLeast);
  for (const VyrMathPoint2D& place : places) {
    uv.Append(place.GetX());
    uv.Append(place.GetY());
  }
  return true;
}

VyrTwistAnalysis* VyrCreateTwistAnalysis(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrSurface* surface, const VyrSurLimits& limits) {
  if (VyrIsMissing({surface})) return nullptr;
  return new VyrTwistAnalysis(factory, configuration, surface, limits);
}
