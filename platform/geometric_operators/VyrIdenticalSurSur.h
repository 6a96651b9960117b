#pragma once
#include "VyrGeoOperator.h"
#include "VyrSkillValue.h"

// Whether two surface objects are one surface in space, whatever their limits and parametrisation.
class VyrIdenticalSurSur : public VyrGeoOperator {
public:
  VYR_META_CLASS(VyrIdenticalSurSur, VyrGeoOperator)
  VyrIdenticalSurSur(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2);
  // A cheap look at the kinds: false rules the pair out.
  static bool FilterSurfacesToTestTested(VyrSurface* s1, VyrSurface* s2);
  int Run() override;
  bool GetAnswer();

private:
  VyrSurface *s1_, *s2_;
  bool done_ = false, answer_ = false;
};

VyrIdenticalSurSur* CreateIdentical(VyrGeoFactory* factory, VyrSurface* s1, VyrSurface* s2,
                                    VyrSkillValue skill = VyrSkillBasic);
