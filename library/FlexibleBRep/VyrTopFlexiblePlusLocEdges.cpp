/*
 * Sorts the edges that were given a motion: some are noted as free to move without their faces,
 * and some sets are switched off because the motion leaves them in place or the moved faces
 * already determine them. The methods share the edge sets, the face sets and the new points. A set
 * that is no longer active is skipped when the operator gets its inputs, while edges in the free
 * list are given to it as moving alone. The number of faces at an edge decides many cases: one
 * means a border, two an inner edge. Lists of cells count from 1.
 */
#include <algorithm>
#include <memory>

#include "FlexiblePlusSupport.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

// Which of the moved edges really need a motion of their own? The others go with their faces, or stay.

namespace {
VyrListPtrVyrFace GetFacesOf(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, body, faces);
  return faces;
}

VyrListPtrVyrFace GetOneOrTwoFaces(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces = GetFacesOf(edge, body);
  // An edge without faces, or one where more than two faces meet, is refused.
  if (faces.Size() < 1 || faces.Size() > 2) ThrowInvalidInput();
  return faces;
}

bool StaysInPlace(const VyrEdge* edge, const VyrMathTransformation& transfo) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  // All curves that represent the edge have to be invariant; a single one that changes means that
  // the edge moves.
  for (int i = 1; i <= curve->GetNbCurves(); ++i) {
    if (!curve->GetCurve(i)->IsInvariant(transfo)) return false;
  }
  return true;
}

bool IsIdentityWithin(const VyrMathTransformation& transfo, double tolerance) {
  // Tests the shift first and then what the motion does to the three axes. With a tolerance of
  // 0.001 a shift of 0.0005 passes, but a turn of 0.002 radians about z moves the x axis by about
  // 0.002 and fails.
  const VyrMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  return transfo.GetVector().Norm() < tolerance && std::ranges::all_of(axes, [&](const VyrMathVector& axis) {
           return (transfo * axis - axis).Norm() < tolerance;
         });
}
}  // namespace

bool VyrTopFlexiblePlusLoc::IsEdgeMovable(VyrEdge* edge, const VyrListPtrVyrFace& faces,
                                          const VyrMathTransformation& transfo) const {
  // Below this level a shift under ten times the resolution is refused, for instance 0.005 at a
  // resolution of 0.001. A turn about an axis through the origin has no shift and is refused with
  // it.
  if (!IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1) && transfo.GetVector().Norm() < 10 * resolution_) return false;
  // Only the first face is examined, so the list must not be empty; callers ensure that through
  // GetOneOrTwoFaces.
  VyrFace* const first = faces[1];
  if (FindFaceSet(first) || HasNewSurface(first)) return false;
  const VyrSurface* const surface = first->GetSurface();
  const bool isClosed = surface->IsClosedU() || surface->IsClosedV();
  if (isClosed && !IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorderAuthMove)) return false;
  if (faceSets_.empty()) return true;
  VyrTopData data(configuration_);
  // An edge is not free if a moved face lies at its end vertex, because that face brings a motion
  // of its own to the vertex.
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(edge->GetEndVertex(), body_, &data));
  if (!around) return false;
  while (VyrCell* const cell = around->Next()) {
    // Dimension 2 means a face, and the cast is allowed only behind that test.
    if (cell->GetDimension() == 2 && FindFaceSet(static_cast<VyrFace*>(cell))) return false;
  }
  return true;
}

void VyrTopFlexiblePlusLoc::PrepareTrEdges() {
  for (EdgeSet& set : edgeSets_) {
    VyrEdge* const edge = set.edges[1];
    const VyrListPtrVyrFace faces = GetOneOrTwoFaces(edge, body_);
    // Beside a face that moves or gets a new surface, the edge is not free; its set stays active
    // as it is.
    if (std::ranges::any_of(faces, [&](const VyrFace* face) { return FindFaceSet(face) || HasNewSurface(face); })) {
      continue;
    }
    if (StaysInPlace(edge, set.transfo)) {
      set.isActive = false;
    } else if (IsEdgeMovable(edge, faces, set.transfo)) {
      freeMovingEdges_.Append(edge);
    } else if (faces.Size() == 1 && !IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1)) {
      // At later levels such a border edge stays active without being free.
      ThrowInvalidInput();
    }
  }
}

void VyrTopFlexiblePlusLoc::PrepareTrEdgeSets() {
  const auto isStill = [&](const VyrFace* face) { return !FindFaceSet(face) && !HasNewSurface(face); };
  for (EdgeSet& set : edgeSets_) {
    // One edge that has only still faces around it is enough for the whole set to be examined.
    const bool hasFreeSide = std::ranges::any_of(
        set.edges, [&](VyrEdge* edge) { return std::ranges::all_of(GetOneOrTwoFaces(edge, body_), isStill); });
    if (!hasFreeSide) continue;
    bool someMove = false;
    for (VyrEdge* const edge : set.edges) {
      if (StaysInPlace(edge, set.transfo)) continue;
      const VyrListPtrVyrFace faces = GetOneOrTwoFaces(edge, body_);
      if (IsEdgeMovable(edge, faces, set.transfo)) {
        freeMovingEdges_.Append(edge);
        someMove = true;
      } else if (faces.Size() == 2) {
        // An inner edge that would have to move but cannot makes the input fail, while a border
        // edge in the same position is passed over.
        ThrowInvalidInput();
      }
    }
    if (!someMove) set.isActive = false;
  }
}

// Edges between moved faces that have the same motion.
void VyrTopFlexiblePlusLoc::PruneEdgesInsideFaceSet() {
  // ComputeInverse gives 0 on success. A set moves like the faces if its motion times the inverse
  // is the identity: a shift by 5 along z and one by -5 cancel.
  VyrMathTransformation inverse;
  if (faceSets_.size() != 1 || faceSets_.front().transfo.ComputeInverse(inverse) != 0) return;
  for (EdgeSet& set : edgeSets_) {
    if (!set.isActive || !(set.transfo * inverse).IsIdentity()) continue;
    // One edge that does not lie between two moved faces keeps the whole set active.
    set.isActive = !std::ranges::all_of(set.edges, [&](VyrEdge* edge) {
      const VyrListPtrVyrFace faces = GetFacesOf(edge, body_);
      return faces.Size() == 2 && FindFaceSet(faces[1]) && FindFaceSet(faces[2]);
    });
  }
}

void VyrTopFlexiblePlusLoc::CollectInnerVerticesOfEdgeSets() {
  VyrListPtrVyrVertex all;
  for (EdgeSet& set : edgeSets_) {
    // A single closed edge has the same vertex at both ends, which would be counted twice and
    // taken for an inner one.
    if (!set.isActive || set.edges.Size() < 2) continue;
    VyrListPtrVyrVertex ends;
    for (const VyrEdge* const edge : set.edges) {
      ends.Append(edge->GetStartVertex());
      ends.Append(edge->GetEndVertex());
    }
    VyrListPtrVyrVertex vertices = ends;
    vertices.RemoveDuplicates();
    for (VyrVertex* const vertex : vertices) {
      // Edges from A to B and from B to C give the ends A, B, B, C, so B joins two edges and is an
      // inner vertex. A count of three or more is a branching, which is refused.
      const auto count = std::ranges::count(ends, vertex);
      if (count > 2) ThrowBadTopology();
      if (count == 2) set.innerVertices.Append(vertex);
    }
    all.Append(set.innerVertices);
  }
  // Inner vertices move with their set, so separate new points for them are dropped. Locate gives
  // 0 for a vertex that is not in the list.
  std::erase_if(newPoints_, [&](const VyrFlexibleVertexPoint& given) { return all.Locate(given.vertex) != 0; });
}

// A closed border follows its end when that gets a new point.
void VyrTopFlexiblePlusLoc::PruneClosedBorderEdges() {
  const int level = edgesComeInSets_ ? VyrKroVersionLevel_FlexPlus_R29SP3_BorderClosedCurves
                                     : VyrKroVersionLevel_FlexPlus_R30SP1_BorderClosedCurves;
  // Gives a pointer into newPoints_, which must not change while the pointers are in use.
  const auto find = [&](const VyrVertex* vertex) {
    const auto found = std::ranges::find_if(newPoints_, [&](const auto& given) { return given.vertex == vertex; });
    return found == newPoints_.end() ? nullptr : &*found;
  };
  const auto stays = [&](const VyrFlexibleVertexPoint& given) {
    // A point without a motion does not count as staying.
    return given.transfo && IsIdentityWithin(*given.transfo, resolution_);
  };
  for (EdgeSet& set : edgeSets_) {
    if (!set.isActive || set.edges.Size() != 1) continue;
    const VyrEdge* const edge = set.edges[1];
    const VyrListPtrVyrFace faces = GetFacesOf(set.edges[1], body_);
    if (faces.Size() != 1) continue;
    const VyrSurface* const surface = faces[1]->GetSurface();
    bool isClosed = false;
    // An edge may have several curves on one surface; they are visited in turn until a closed one
    // is found.
    for (VyrPCurve* pcurve = edge->GetCurve()->GetPCurve(surface); pcurve && !isClosed;
         pcurve = edge->GetCurve()->GetPCurve(surface, pcurve)) {
      isClosed = pcurve->IsClosed();
    }
    const VyrFlexibleVertexPoint* const start = find(edge->GetStartVertex());
    const VyrFlexibleVertexPoint* const end = find(edge->GetEndVertex());
    if (!isClosed || !start || !end) continue;
    // From the level on, the set survives if both end points stay where they are. Below it the set
    // is switched off in either case.
    if (!IsAtLevel(level) || !stays(*start) || !stays(*end)) set.isActive = false;
  }
}

void VyrTopFlexiblePlusLoc::PruneEdgesBetweenDistinctSurfaces() {
  if (faceSets_.size() != 1) return;
  for (EdgeSet& set : edgeSets_) {
    if (!set.isActive) continue;
    // The loop needs a copy, because edges are taken out of the set on the way. GiveMovedEdges
    // pairs edges[i] with images[i], so taking edges out once the images exist would shift the
    // pairs.
    for (VyrEdge* const edge : VyrListPtrVyrEdge(set.edges)) {
      const VyrListPtrVyrFace faces = GetFacesOf(edge, body_);
      if (faces.Size() != 2 || !FindFaceSet(faces[1]) || !FindFaceSet(faces[2])) continue;
      // Different surfaces that move together can still be cut with each other to find the edge.
      // Two faces on one surface give no such cut, so their edge keeps its own motion.
      if (!faces[1]->GetBasicSurface()->IsSameSurface(faces[2]->GetBasicSurface())) set.edges.Remove(edge);
    }
    if (!set.edges.Size()) set.isActive = false;
  }
}
