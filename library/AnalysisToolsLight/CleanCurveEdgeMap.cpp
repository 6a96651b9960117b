/*
 * Ties a 3D edge and its limits to a 2D edge and to faces with their orientations. The 3D edge and
 * its limits are read and replaced together, so they stay a pair.
 */
#include "CleanCurveEdgeMap.h"

#include "VyrKronull.h"

CleanCurveEdgeMap::CleanCurveEdgeMap(VyrEdge* edge3D, const VyrCrvLimits& limits, VyrEdge* edge2D,
                                     const VyrListPtrVyrCell& faces, const VyrRawCollint& orientations,
                                     VyrEdge* previous)
    : edge3D_(edge3D),
      limits_(limits),
      edge2D_(edge2D),
      faces_(faces),
      orientations_(orientations),
      previous_(previous) {
  if (!edge3D || !edge2D) VyrKronull();
}

VyrEdge* CleanCurveEdgeMap::GetEdge3D(VyrCrvLimits* limits) const {
  if (limits) *limits = limits_;
  return edge3D_;
}

// Leaves the 2D edge, faces and orientations as they were.
void CleanCurveEdgeMap::SetEdge3D(VyrEdge* edge, const VyrCrvLimits& limits) {
  if (!edge) VyrKronull();
  edge3D_ = edge;
  limits_ = limits;
}

VyrRawCollint CleanCurveEdgeMap::GetFaces(VyrListPtrVyrCell& faces) const {
  faces = faces_;
  return orientations_;
}
