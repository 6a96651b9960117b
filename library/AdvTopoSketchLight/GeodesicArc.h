#pragma once
#include <optional>

#include "VyrForward.h"
#include "VyrMathPoint.h"

class GeodesicFan;

// The places of a shell as far from the centre of a fan as the radius, measured along geodesics: from those that leave
// at the angle `from` on, as far as they turn. Where the shell does not hold all of them, those from the start (side 0)
// to the border, or from there to the end. The wire is the caller's, and lies on the shell; null where there is none.
VyrBody* MakeGeodesicArc(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                         const GeodesicFan& fan, double radius, double from, double turn, int side);
// All parts that begin and end at the border instead of at an end of the arc, in one body; null without any.
VyrBody* MakeGeodesicArcsBetweenBorders(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                                        const GeodesicFan& fan, double radius, double from, double turn);
// The half of them that closes a parallel around an end of its guide, behind a quarter turn. Each part of the fan makes
// wires of its own.
VyrBody* MakeGeodesicArcsAroundEnd(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                                   const GeodesicFan& fan, double radius);
// One of these places; none where the shell ends before.
std::optional<VyrMathPoint> FindGeodesicEnd(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                            VyrBody* shell, const GeodesicFan& fan, double radius, double angle);
