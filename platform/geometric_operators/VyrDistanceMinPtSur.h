#pragma once
#include "VyrGeoSolutions.h"
#include "VyrPointForms.h"
#include "VyrSkillValue.h"

// All feet of a point on a surface inside limits and maximum distance, the nearest first; none is a valid answer. Made
// with limits it answers the nearest place of the limited surface instead, borders included: there is always one.
class VyrDistanceMinPtSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrDistanceMinPtSur, VyrGeoSolutions)
  VyrDistanceMinPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                      VyrSurface* surface);
  VyrDistanceMinPtSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrMathPoint& point,
                      VyrSurface* surface, const VyrSurLimits& limits);
  void SetPoint(const VyrMathPoint& point);
  // The next run looks near the start only, and everywhere when that finds no foot.
  void SetInit(const VyrMathPoint& point, const VyrSurParam& start);
  // Both modes are one algorithm.
  void SetMode(bool mode);

private:
  void Solve() override;
  bool SolveNearStart();

  VyrMathPoint point_;
  bool hasStart_ = false;
  VyrSurParam start_;
  const bool withBorders_ = false;
};

// Modes 1 and 2 are one algorithm.
VyrDistanceMinPtSur* VyrCreateDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                          const VyrMathPoint& point, VyrSurface* surface, int mode = 1,
                                          VyrSkillValue skill = VyrSkillAdvanced);
VyrDistanceMinPtSur* VyrCreateDistanceMinLim(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             const VyrMathPoint& point, VyrSurface* surface, const VyrSurLimits& limits,
                                             int mode = 1, VyrSkillValue skill = VyrSkillBasic);
