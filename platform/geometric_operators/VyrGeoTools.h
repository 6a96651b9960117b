#pragma once
#include "VyrCrvParam.h"
#include "VyrForward.h"

// Short questions that need an operator inside.
class VyrGeoTools {
public:
  // The length of curve between two parameters is at most the tolerance. Closed 0: the stretch between them, so the two
  // ends of a closed curve are apart; 1: the shorter way round.
  static bool VyrGetConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrCrvParam& a,
                              const VyrCrvParam& b, VyrCurve* curve, double tolerance, int closed = 0);
  // The same for two points of one edge curve, the shorter way round.
  static bool VyrGetConfusion(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrPointOnEdgeCurve* a,
                              VyrPointOnEdgeCurve* b, VyrCurve* curve, double tolerance);
};
