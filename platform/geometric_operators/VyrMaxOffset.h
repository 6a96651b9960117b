#pragma once
#include "VyrCurvatureRange.h"
#include "VyrGeoOperator.h"
#include "VyrSurLimits.h"

// How far a part of a surface can be offset without degenerating.
class VyrMaxOffset : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrMaxOffset, VyrGeoOperator)
  VyrMaxOffset(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
               const VyrSurLimits& limits);
  int Run() override;
  // The offset is signed along the surface's normal.
  bool CheckOffset(double offset);

private:
  VyrSurface* surface_;
  VyrSurLimits limits_;
  VyrCurvatureRange range_;
  bool done_ = false;
};
