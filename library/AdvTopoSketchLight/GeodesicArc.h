#pragma once
#include "VyrForward.h"
#include "VyrMathVector.h"

// The places of a shell as far from a centre on it as the radius, measured along geodesics. The first one leaves in the
// direction `from`; the next ones turn towards `aside`, both unit vectors in the shell there, by the angle. The wire is
// the caller's, and lies on the shell; null where the shell does not hold all of it.
VyrBody* MakeGeodesicArc(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* shell,
                         VyrVertex* centre, double radius, const VyrMathVector& from, const VyrMathVector& aside,
                         double turn);
