#pragma once
#include "VyrForward.h"

// Questions about the kind of a whole body.
class VyrTopBodyTools {
public:
  // The plane of a body that is one unbounded planar face, else null. The orientation is that of its normal in the
  // body: the face may be turned on its plane, and in its shell.
  static VyrPlane* GetInfinitePlanarBodySurface(VyrBody* body, short* orientation = nullptr);
  // Of a plane that does not cut them: 1 where its normal points to, -1 behind it, 0 when all cells lie in it. They may
  // touch it, also in their middle.
  static short FindSideOfPlane(const VyrListPtrVyrCell& cells, const VyrMathPoint& origin, const VyrMathVector& normal);
  // True when all edges are lines or polylines and all faces planar. The reason is 0 then.
  static bool IsBodyPolyLinearCompliant(VyrSoftwareConfiguration* configuration, VyrBody* body, int* reason = nullptr);
};
