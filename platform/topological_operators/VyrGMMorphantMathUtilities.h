#pragma once
#include "VyrForward.h"

class VyrGMMorphantMathUtilities {
public:
  // Gives a flat box some thickness, so that a planar or straight body still yields limits of a size.
  static void AvoidFlatMathBox(VyrMathBox& box, VyrGeoFactory* factory);
};
