#pragma once
#include "VyrForward.h"

// Questions about the kind of a whole body.
class VyrTopBodyTools {
public:
  // The plane of a body that is one unbounded planar face, else null.
  static VyrPlane* GetInfinitePlanarBodySurface(VyrBody* body, short* orientation = nullptr);
  // True when all edges are lines or polylines and all faces planar. The reason is 0 then.
  static bool IsBodyPolyLinearCompliant(VyrSoftwareConfiguration* configuration, VyrBody* body, int* reason = nullptr);
};
