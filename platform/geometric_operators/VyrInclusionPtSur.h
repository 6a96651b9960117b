#pragma once
#include "VyrGeoSolutions.h"
#include "VyrPointForms.h"
#include "VyrSkillValue.h"

class VyrKroOutput;

// Parameters at which a surface passes within a tolerance of a point: every foot inside the limits, on a seam both of
// its sides, in fixed order. A foot outside the limits is none.
class VyrInclusionPtSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrInclusionPtSur, VyrGeoSolutions)
  VyrInclusionPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                    VyrSurface* surface, double tolerance);
  void SetPoint(const VyrMathPoint& point);
  void Dump(VyrKroOutput& output) override;

private:
  void Solve() override;

  VyrMathPoint point_;
};

// The integer changes nothing.
VyrInclusionPtSur* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrSurface* surface, double tolerance, int = 1,
                                      VyrSkillValue skill = VyrSkillAdvanced);
VyrInclusionPtSur* CreateInclusion(VyrGeoFactory* factory, const VyrMathPoint& point, VyrSurface* surface,
                                   double tolerance, int = 1, VyrSkillValue skill = VyrSkillAdvanced);
