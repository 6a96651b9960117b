#pragma once
#include "VyrIntersectionSurSur.h"

// The complete intersection of two surfaces, made with its constructor.
class VyrIntersectionSurSurGen : public VyrIntersectionSurSur {
public:
  VYR_META_CLASS(VyrIntersectionSurSurGen, VyrIntersectionSurSur)
  VyrIntersectionSurSurGen(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* s1,
                           VyrSurface* s2);
};
