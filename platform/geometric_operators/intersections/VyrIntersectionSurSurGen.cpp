/*
 * Hands both surfaces on to VyrIntersectionSurSur and adds no behaviour of its own here.
 */
#include "VyrIntersectionSurSurGen.h"

VyrIntersectionSurSurGen::VyrIntersectionSurSurGen(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                                   VyrSurface* s1, VyrSurface* s2)
    : VyrIntersectionSurSur(factory, configuration, s1, s2) {}
