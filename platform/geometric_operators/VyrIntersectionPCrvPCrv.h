/*
 * Offers the intersection of two space curves for p-curves: the class adds just a constructor and
 * inherits its solving from VyrIntersectionCrvCrv.
 */
#pragma once
#include "VyrIntersectionCrvCrv.h"

// Common points and stretches of two p-curves, as a rule of one surface, measured in space.
class VyrIntersectionPCrvPCrv : public VyrIntersectionCrvCrv {
public:
  VYR_META_CLASS(VyrIntersectionPCrvPCrv, VyrIntersectionCrvCrv)
  VyrIntersectionPCrvPCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPCurve* c1,
                          VyrPCurve* c2);
};

// Two VyrPCurve pointers choose this overload over the one for VyrCurve, since an exact type goes
// before a conversion to the base.
VyrIntersectionPCrvPCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrPCurve* c1, VyrPCurve* c2, VyrSkillValue skill = VyrSkillAdvanced);
// Here each curve is followed by its own limits.
VyrIntersectionPCrvPCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                               VyrPCurve* c1, const VyrCrvLimits& limits1, VyrPCurve* c2,
                                               const VyrCrvLimits& limits2, VyrSkillValue skill = VyrSkillAdvanced);
