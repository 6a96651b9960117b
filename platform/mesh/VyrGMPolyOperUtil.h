#pragma once
#include "VyrForward.h"

// Measures of exact and polyhedral topology alike.
class VyrGMPolyOperUtil {
public:
  // Tight oriented box from the tessellation, owned by the caller; null when there is nothing finite.
  static VyrMathAdvancedBox* ComputeTopMathAdvancedBox(VyrSoftwareConfiguration* configuration, VyrTopology* topology);
  // 0 on success, with 1 or -1 as the area-weighted normals agree with the direction.
  static long EstimateTopoAreaOrientation(VyrSoftwareConfiguration* configuration, VyrTopology* topology,
                                          const VyrMathDirection& direction, short& orientation);
};
