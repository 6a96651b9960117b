#pragma once
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrMathPoint.h"
#include "VyrSurface.h"

// Traces a pair of points on the exact geometry, with the surfaces that carry them.
inline void VyrWriteExactedPair(VyrKroOutput& out, const VyrMathPoint (&points)[2], const VyrFace* const (&faces)[2]) {
  for (const int i : {0, 1}) {
    const VyrMathPoint& point = points[i];
    out << "Point " << i + 1 << " : X : " << point.GetX() << " Y : " << point.GetY() << " Z : " << point.GetZ() << "\n";
  }
  out << "Distance :" << points[0].DistanceTo(points[1]) << "\n";
  for (const int i : {0, 1}) {
    out << "Persistent Tag Surface " << i + 1 << " : " << faces[i]->GetSurface()->GetPersistentTag() << "\n";
  }
}
