#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

struct VyrCurveConfusion;

// Finds where two curves run together within a tolerance, in either sense. A continuous overlap is one confusion; one
// that covers a curve reaches its ends.
class VyrTryConfusionCrvCrv : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrTryConfusionCrvCrv, VyrGeoOperator)
  VyrTryConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* c1,
                        const VyrCrvLimits& limits1, VyrCurve* c2, const VyrCrvLimits& limits2, double tolerance);
  ~VyrTryConfusionCrvCrv() override;
  // 1 refuses a merge that would not be valid.
  void SetDetectInvalidMergedCurve(int mode);
  int Run() override;
  int GetNumberOfConfusions();
  void BeginningConfusion();
  bool NextConfusion();
  void GetConfusionLimits(VyrCurve* on, VyrCrvParam& low, VyrCrvParam& high);
  // An edge curve over the present stretch that gathers both curves, the first one as its reference, with all that they
  // hold. May be one of the two when that holds the other already; null when it cannot be built.
  VyrEdgeCurve* GetEdgeCurve();

private:
  struct Data;
  const VyrCurveConfusion& GetPart();

  std::unique_ptr<Data> data_;
};

VyrTryConfusionCrvCrv* VyrCreateTryConfusionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrCurve* c1, const VyrCrvLimits& limits1, VyrCurve* c2,
                                                   const VyrCrvLimits& limits2, double tolerance);
