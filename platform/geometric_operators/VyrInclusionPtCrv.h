#pragma once
#include "VyrCurveBend.h"
#include "VyrGeoSolutions.h"
#include "VyrPointForms.h"
#include "VyrSkillValue.h"

// Where a curve passes within a tolerance of a point: every nearest place, not only the global one. Two at the closing
// point of a closed curve or where the curve passes twice, one as a rule, none when the point is off the curve. An end
// of the limits counts when it is the nearest place. With an edge curve the parameters are those of the curve `on`.
class VyrInclusionPtCrv : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrInclusionPtCrv, VyrGeoSolutions)
  VyrInclusionPtCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                    VyrCurve* on, double tolerance, VyrCurve* edgeCurve = nullptr);
  void SetPoint(const VyrMathPoint& point);
  // Of the curve between its limits, from what the search knows of it.
  VyrCurveBend MeasureBend();

private:
  void Solve() override;
  bool SolveOnLine();

  VyrMathPoint point_;
};

VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* curve, double tolerance,
                                      VyrSkillValue skill = VyrSkillAdvanced);
VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* curve, double tolerance,
                                      const VyrCrvLimits& limits, VyrSkillValue skill = VyrSkillAdvanced);
VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrMathPoint& point, VyrCurve* edgeCurve, VyrCurve* on, double tolerance,
                                      VyrSkillValue skill = VyrSkillAdvanced);
// The parameter stands for its point in space.
VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrPCurve* curve, double tolerance,
                                      VyrSkillValue skill = VyrSkillAdvanced);
VyrInclusionPtCrv* VyrCreateInclusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                      const VyrSurParam& param, VyrEdgeCurve* edgeCurve, VyrPCurve* curve,
                                      double tolerance, VyrSkillValue skill = VyrSkillAdvanced);
