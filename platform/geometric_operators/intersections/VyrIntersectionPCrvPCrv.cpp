/*
 * Sets up the operator that intersects two VyrPCurve objects; the intersecting itself is left to
 * VyrIntersectionCrvCrv. One overload passes the skill on to VyrMakeOperator, the other builds on
 * it and adds limits.
 */
#include "VyrIntersectionPCrvPCrv.h"

#include "VyrMakeOperator.h"
#include "VyrPCurve.h"

VyrIntersectionPCrvPCrv::VyrIntersectionPCrvPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                 VyrPCurve* c1, VyrPCurve* c2)
    : VyrIntersectionCrvCrv(factory, configuration, c1, c2) {}

VyrIntersectionPCrvPCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrPCurve* c1, VyrPCurve* c2, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionPCrvPCrv>(skill, {c1, c2}, factory, configuration, c1, c2);
}

VyrIntersectionPCrvPCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrPCurve* c1, const VyrCrvLimits& limits1, VyrPCurve* c2,
                                               const VyrCrvLimits& limits2, VyrSkillValue skill) {
  // Made as advanced whatever skill was asked for, so that both limits are set before the basic
  // skill calls Run below. Passing the caller's skill on here could run it on the unlimited curves
  // first.
  VyrIntersectionPCrvPCrv* made = VyrCreateIntersection(factory, configuration, c1, c2, VyrSkillAdvanced);
  if (!made) return nullptr;
  made->SetLimits(limits1, 1);
  made->SetLimits(limits2, 2);
  if (skill == VyrSkillBasic) made->Run();
  return made;
}
