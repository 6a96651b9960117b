#pragma once
#include "VyrGeoOperator.h"
#include "VyrMathVector2D.h"
#include "VyrSkillValue.h"
#include "VyrSurParam.h"

// Lengthens a surface in place: the old part keeps shape and parameters, its limits grow. Closed borders, poles and
// apexes are never crossed. A failure throws and leaves the present limits as they were.
class VyrExtrapolSurface : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrExtrapolSurface, VyrGeoOperator)
  // Kinds: 1 low u, 2 high u, 3 low v, 4 high v, 5 both low, 8 both high. Amounts are parameter lengths beyond `from`,
  // negative at the low corner.
  VyrExtrapolSurface(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& from, int kind,
                     const VyrSurParam& amounts, int option = 0, VyrSoftwareConfiguration* configuration = nullptr,
                     int vectorForm = 1);
  int Run() override;

private:
  VyrSurface* surface_;
  VyrSurParam from_, amounts_;
  int kind_;
};

VyrExtrapolSurface* CreateExtrapolation(VyrGeoFactory* factory, VyrSurface* surface, const VyrSurParam& from, int side,
                                        const VyrMathVector2D& amount, int option = 0,
                                        VyrSkillValue skill = VyrSkillAdvanced,
                                        VyrSoftwareConfiguration* configuration = nullptr, int vectorForm = 1);

// How far a surface must grow beyond its limits for the curve to stay on it: the reached parameter tells the sides, the
// ratio of the limits' extent the amount. False leaves both unusable.
bool GetExtrapolSurfaceHeuristicRatio(VyrSurface* surface, VyrSurLimits& surfaceLimits, VyrCurve* curve,
                                      VyrCrvLimits& curveLimits, const VyrSurParam& from, VyrSurParam& reached,
                                      double& ratio, VyrSoftwareConfiguration* configuration);
