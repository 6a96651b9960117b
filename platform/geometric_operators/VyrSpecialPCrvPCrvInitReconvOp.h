#pragma once
#include "VyrCrvLimits.h"
#include "VyrGeoOperator.h"

// From a pair of parameters to the nearby meeting point of two p-curves.
class VyrSpecialPCrvPCrvInitReconvOp : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrSpecialPCrvPCrvInitReconvOp, VyrGeoOperator)
  VyrSpecialPCrvPCrvInitReconvOp(VyrSoftwareConfiguration* configuration, VyrPCurve* c1, VyrPCurve* c2,
                                 const VyrCrvLimits& limits1, const VyrCrvLimits& limits2, const VyrCrvParam& start1,
                                 const VyrCrvParam& start2);
  // 1 stays near the start, without a jump to a farther meeting point.
  void SetUseRestrictedProjectionDomain(int mode);
  int Run() override;
  // 0 for a crossing or, failing that, the closest approach; otherwise the pair is not to be used.
  int GetResult(VyrCrvParam& on1, VyrCrvParam& on2);

private:
  VyrPCurve *c1_, *c2_;
  VyrCrvLimits limits1_, limits2_;
  VyrCrvParam start1_, start2_, result1_, result2_;
  bool restricted_ = false;
  int status_ = -1;
};

// The same in one call: refines the pair in place.
int VyrSpecialPCrvPCrvInitReconv(VyrSoftwareConfiguration* configuration, VyrPCurve* c1, VyrPCurve* c2,
                                 const VyrCrvLimits& limits1, const VyrCrvLimits& limits2, VyrCrvParam& on1,
                                 VyrCrvParam& on2);
