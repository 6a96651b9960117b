#pragma once
#include "GeodesicPtPtTools.h"
#include "VyrMathConstants.h"

// The shortest way between two points that runs straight over planes and cylinders of a shell, as if they were laid out
// flat. Rays leave the first point all round; each one that comes by the second tells the way there.
struct StraightWay {
  double length = VyrMathInfinite;    // when none was found
  VyrMathVector directions[2];        // in which it leaves the first point, and the second one on its way back
  std::vector<VyrMathPoint> corners;  // of the shell, through which it leads, and where it leaves a border
};
// Whether every way of some length between two points runs over planes and cylinders alone.
bool RunsStraight(const VyrBody* shell, const VyrMathPoint& first, const VyrMathPoint& second, double length);
// None that is as long as `longest`. Along borders it follows a round one at one of the points first, such as the foot
// of a pin.
StraightWay FindStraightWay(const VyrGeodesicPtPtRun& run, const VyrGeodesicEnd& first, const VyrGeodesicEnd& second,
                            double longest, bool alongBorders);
