#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrMathTransformation2D.h"

// The same curve of the parameter plane on another surface, with the same parameters.
class VyrCloneAndMovePCurve : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrCloneAndMovePCurve, VyrGeoOperator)
  VyrCloneAndMovePCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPCurve* curve,
                        const VyrCrvLimits& limits, VyrSurface* target, double tolerance);
  // Applied to (u, v) first.
  void SetTransformation(const VyrMathTransformation2D& map);
  int Run() override;
  // Stays when the operator goes.
  VyrPCurve* GetPCurve();

private:
  VyrPCurve* curve_;
  VyrCrvLimits limits_;
  VyrSurface* target_;
  double tolerance_;
  VyrMathTransformation2D map_;
  VyrPCurve* result_ = nullptr;
  bool done_ = false;
};

VyrCloneAndMovePCurve* VyrCreateCloneAndMovePCurve(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrPCurve* curve, const VyrCrvLimits& limits, VyrSurface* target,
                                                   double tolerance);
