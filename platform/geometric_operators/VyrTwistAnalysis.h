#pragma once
#include "VyrCurvatureRange.h"
#include "VyrGeoOperator.h"
#include "VyrSurLimits.h"

// Whether a surface folds, has a vanishing normal or too strong a curvature in a rectangle.
class VyrTwistAnalysis : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrTwistAnalysis, VyrGeoOperator)
  VyrTwistAnalysis(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                   const VyrSurLimits& limits);
  // A curvature above it counts as a twist.
  void SetCurvatureThreshold(double curvature) { threshold_ = curvature; }
  int Run() override;
  bool IsTwisted();
  // Places as u, v, u, v; false when they are not known.
  bool GetTwistParams(VyrRawColldouble& uv);

private:
  const VyrCurvatureRange& GetRange();

  VyrSurface* surface_;
  VyrSurLimits limits_;
  double threshold_;
  VyrCurvatureRange range_;
  bool done_ = false;
};

VyrTwistAnalysis* VyrCreateTwistAnalysis(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                         VyrSurface* surface, const VyrSurLimits& limits);
