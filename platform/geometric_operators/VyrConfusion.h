#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathPoint.h"
#include "VyrSkillValue.h"

// Whether two things are the same place within a tolerance; by itself for two points.
class VyrConfusion : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrConfusion, VyrGeoOperator)
  VyrConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& a,
               const VyrMathPoint& b, double tolerance);
  int Run() override;
  // 0 is no.
  virtual int IsConfused();

protected:
  VyrConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, double tolerance);

  double tolerance_;
  int answer_ = -1;  // -1 until it ran

private:
  VyrMathPoint a_, b_;
};

VyrConfusion* VyrCreateConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPoint* a,
                                 VyrPoint* b, double tolerance, VyrSkillValue skill = VyrSkillBasic);
