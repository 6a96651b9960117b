#pragma once
#include "VyrConfusion.h"
#include "VyrCrvParam.h"

// Two parameters of one curve are one place when the stretch between them is no longer than the tolerance. The two ends
// of a closed curve are apart.
class VyrConfusionPtCrv : public VyrConfusion {
public:
  VYR_META_CLASS(VyrConfusionPtCrv, VyrConfusion)
  VyrConfusionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrCrvParam& a,
                    const VyrCrvParam& b, VyrCurve* curve, double tolerance);
  void SetParams(const VyrCrvParam& a, const VyrCrvParam& b);
  int Run() override;

private:
  VyrCurve* curve_;
  VyrCrvParam a_, b_;
};

VyrConfusionPtCrv* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrCrvParam& a, const VyrCrvParam& b, VyrCurve* curve, double tolerance,
                                      VyrSkillValue skill = VyrSkillBasic);
