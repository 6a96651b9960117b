#pragma once
#include "VyrForward.h"

class VyrComputeUVTolerance {
public:
  // Parameter distance that answers to a length at a place. A flag marks a direction without extent there (pole, apex):
  // the caller then leaves its test out.
  static void VyrGetUVTolerance(VyrSoftwareConfiguration* configuration, VyrSurface* surface, const VyrSurParam& at,
                                double length, double& uvTolerance, bool& degenerateU, bool& degenerateV);
};
