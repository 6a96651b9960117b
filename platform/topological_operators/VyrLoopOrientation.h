#pragma once
#include "VyrGeoOperator.h"

// Tells an outer loop (1: matter on its left) from a hole (-1), on closed surfaces too.
class VyrLoopOrientation : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrLoopOrientation, VyrGeoOperator)
  VyrLoopOrientation(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration);
  int Run() override;
  int GetResult();
};

VyrLoopOrientation* CreateLoopOrientationOperator(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                  VyrFace* face, VyrLoop* loop);
VyrLoopOrientation* CreateLoopOrientationOperator(VyrLoop* loop, VyrSoftwareConfiguration* configuration);
// For a closed chain of p-curves: above 0 when it turns positively.
VyrLoopOrientation* VyrCreateOrientationLoop(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, int n,
                                             VyrPCurve** pcurves, VyrCrvLimits* limits);
