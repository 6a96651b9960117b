#pragma once
#include "VyrGeoSolutions.h"
#include "VyrSkillValue.h"

// Where a curve meets a surface inside both limits, in rising parameter of the curve; its ends count when they lie on
// the surface. A part of the curve that runs in the surface is a stretch.
class VyrIntersectionCrvSur : public VyrGeoSolutions {
public:
  VYR_META_CLASS(VyrIntersectionCrvSur, VyrGeoSolutions)
  VyrIntersectionCrvSur(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrCurve* curve,
                        VyrSurface* surface);

  // Another curve against the same surface, of which all that earlier runs have found out is used again.
  void SetCurve(VyrCurve* curve, const VyrCrvLimits& limits);
  // False when nothing in the box comes near the surface.
  bool MayMeet(const VyrMathBox& box);

private:
  void Solve() override;
};

VyrIntersectionCrvSur* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* curve, VyrSurface* surface,
                                             VyrSkillValue skill = VyrSkillAdvanced);
