#pragma once
#include "VyrMathDirection.h"
#include "VyrSweepBasic.h"

// Sweeps a body along a straight line, from one signed distance to another, both measured from where the body stands.
// What would leave the model space is cut off there. Call SetSurfacicResult(0) before the run, or nothing is swept.
class VyrPrismBasic : public VyrSweepBasic {
public:
  VYR_META_CLASS(VyrPrismBasic, VyrSweepBasic)
  VyrPrismBasic(VyrGeoFactory* factory, VyrTopData* data, VyrBody* profile, const VyrMathDirection& direction,
                double start, double end);

protected:
  VyrBody* SweepCnt(VyrGeoFactory* factory) override;

private:
  VyrMathDirection direction_;
  double lengths_[2];
};
