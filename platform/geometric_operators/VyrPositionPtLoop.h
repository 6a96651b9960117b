#pragma once
#include <memory>

#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"
#include "VyrSurParam.h"

// Position of a point of the parameter plane against a closed loop of p-curves, which may cross the seam of a closed
// surface.
class VyrPositionPtLoop : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrPositionPtLoop, VyrGeoOperator)
  // Without a tolerance (a negative one) the resolution holds.
  VyrPositionPtLoop(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                    const VyrSurParam& point, const VyrListPtr<VyrPCurve>& curves,
                    const VyrListPtr<VyrCrvLimits>& limits, const VyrRawCollint& orientations, double tolerance = -1.0);
  ~VyrPositionPtLoop() override;
  void SetPoint(const VyrSurParam& point);
  int Run() override;
  // -1 inside, 0 on the loop within the tolerance, 1 outside.
  int GetPosition();

private:
  struct Data;
  std::unique_ptr<Data> data_;
};
