/*
 * Answers what the steps of a pass ask about its faces, vertices and motions, by searching the
 * lists of the pass in order.
 */
#include "VyrFlexiblePass.h"

#include <algorithm>
#include <cmath>

#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrMathLine.h"

bool VyrFlexiblePass::HasNewSurface(const VyrFace* face) const {
  return std::ranges::any_of(given.newSurfaces,
                             [&](const VyrTopHealNewSurface& changed) { return changed.face == face; });
}

const VyrFlexibleVertexPoint* VyrFlexiblePass::FindNewPoint(const VyrVertex* vertex) const {
  const auto found = std::ranges::find(newPoints, vertex, &VyrFlexibleVertexPoint::vertex);
  // The pointer leads into the vector and is good until newPoints changes.
  return found == newPoints.end() ? nullptr : &*found;
}

const VyrFlexiblePass::FaceSet* VyrFlexiblePass::FindFaceSet(const VyrFace* face) const {
  // Locate answers a position counted from 1, and 0 for a face that is not there. The first set
  // that holds the face wins.
  const auto found = std::ranges::find_if(faceSets, [&](const FaceSet& set) { return set.faces.Locate(face) != 0; });
  return found == faceSets.end() ? nullptr : &*found;
}

VyrListPtrVyrEdge VyrFlexiblePass::GetMovedEdges() const {
  VyrListPtrVyrEdge edges;
  for (const EdgeSet& set : edgeSets) {
    if (set.isActive) edges.Append(set.edges);
  }
  return edges;
}

bool VyrFlexiblePass::IsAtLevel(int level) const {
  return VyrIsAtLevel(configuration, level);
}

bool VyrFlexiblePass::IsHalfTurn(const VyrMathTransformation& transfo) const {
  double angle = 0;
  VyrMathLine axis;
  // The angle is filled by IsRotation, so it may be compared only after that call has answered
  // true.
  return transfo.IsRotation(resolution, angle, axis) && std::abs(angle - VyrPI) < factory->GetResolution(1);
}
