/*
 * Cuts the requested edge motions down to those that have to be computed separately.
 * ReduceMovedEdges first sorts edges beside still faces into resting and freely moving ones, then
 * clears redundant points and edges, lets the face set grow by invariant neighbours, and finally
 * prunes what the larger set has made superfluous. The steps share the pass and switch an edge set
 * off through isActive instead of deleting it, so later steps skip inactive sets. PruneWireEdges
 * is a separate entry that treats straight edges in sets with an identity motion.
 */
#include <algorithm>
#include <memory>

#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFlexiblePass.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"
#include "VyrTopData.h"
#include "VyrTopHealErrors.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

// Which of the moved edges really need a motion of their own? The others go with their faces, or stay.

namespace {
VyrListPtrVyrFace GetFacesOf(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces;
  TopologicalBasic::GetBnddFaces(edge, body, faces);
  return faces;
}

// Callers read faces[1] without checking, which rests on this condition; an edge without faces
// fails it as well.
VyrListPtrVyrFace GetOneOrTwoFaces(VyrEdge* edge, VyrBody* body) {
  VyrListPtrVyrFace faces = GetFacesOf(edge, body);
  Require(faces.Size() == 1 || faces.Size() == 2, "an edge between three faces or more does not move by itself");
  return faces;
}

// Asks for the curve as a whole, not its points: a line along x stays when shifted along x, but
// not when shifted along y.
bool StaysInPlace(const VyrEdge* edge, const VyrMathTransformation& transfo) {
  const VyrEdgeCurve* const curve = edge->GetCurve();
  for (int i = 1; i <= curve->GetNbCurves(); ++i) {
    if (!curve->GetCurve(i)->IsInvariant(transfo)) return false;
  }
  return true;
}

// The images of the three axes determine the rotation part, and the translation is measured
// separately. With a tolerance of 0.001 a turn by 0.0005 radians passes, one by 0.01 does not.
bool IsIdentityWithin(const VyrMathTransformation& transfo, double tolerance) {
  const VyrMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  return transfo.GetVector().Norm() < tolerance && std::ranges::all_of(axes, [&](const VyrMathVector& axis) {
           return (transfo * axis - axis).Norm() < tolerance;
         });
}

bool IsEdgeMovable(const VyrFlexiblePass& pass, VyrEdge* edge, const VyrListPtrVyrFace& faces,
                   const VyrMathTransformation& transfo) {
  // Below this level short translations are refused: with a resolution of 0.001 anything under
  // 0.01.
  if (!pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1) && transfo.GetVector().Norm() < 10 * pass.resolution)
    return false;
  VyrFace* const first = faces[1];
  if (pass.FindFaceSet(first) || pass.HasNewSurface(first)) return false;
  const VyrSurface* const surface = first->GetSurface();
  const bool isClosed = surface->IsClosedU() || surface->IsClosedV();
  // An edge on a surface closed in either direction moves alone only from this level on.
  if (isClosed && !pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_FreeBorderAuthMove)) return false;
  if (pass.faceSets.empty()) return true;
  VyrTopData data(pass.configuration);
  // Once faces move, a single one of them around the end vertex is enough to refuse the edge. If
  // the surroundings cannot be walked, the edge is refused, too.
  const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(edge->GetEndVertex(), pass.body, &data));
  if (!around) return false;
  while (VyrCell* const cell = around->Next()) {
    if (cell->GetDimension() == 2 && pass.FindFaceSet(static_cast<VyrFace*>(cell))) return false;
  }
  return true;
}

// Moved edges whose faces all stay: some stay as well, the others must be able to move alone.
void SortEdgesOfStillFaces(VyrFlexiblePass& pass) {
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    VyrEdge* const edge = set.edges[1];
    const VyrListPtrVyrFace faces = GetOneOrTwoFaces(edge, pass.body);
    // One face that moves or gets a new surface is enough to leave the edge set as it is.
    if (std::ranges::any_of(faces,
                            [&](const VyrFace* face) { return pass.FindFaceSet(face) || pass.HasNewSurface(face); })) {
      continue;
    }
    if (StaysInPlace(edge, set.transfo)) {
      set.isActive = false;
    } else if (IsEdgeMovable(pass, edge, faces, set.transfo)) {
      pass.freeMovingEdges.Append(edge);
    } else if (faces.Size() == 1 && !pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1)) {
      ThrowInvalidInput();
    }
  }
}

void SortEdgeSetsOfStillFaces(VyrFlexiblePass& pass) {
  const auto isStill = [&](const VyrFace* face) { return !pass.FindFaceSet(face) && !pass.HasNewSurface(face); };
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    // Sets in which each edge touches a moved or replaced face are not changed here.
    const bool hasFreeSide = std::ranges::any_of(
        set.edges, [&](VyrEdge* edge) { return std::ranges::all_of(GetOneOrTwoFaces(edge, pass.body), isStill); });
    if (!hasFreeSide) continue;
    VyrListPtrVyrEdge moving, sliding;
    for (VyrEdge* const edge : set.edges) {
      const VyrListPtrVyrFace faces = GetOneOrTwoFaces(edge, pass.body);
      if (StaysInPlace(edge, set.transfo)) {
        // Only noted for now: whether such an edge gets a new curve depends on the other edges of
        // its set.
        if (std::ranges::all_of(faces, isStill)) sliding.Append(edge);
      } else if (IsEdgeMovable(pass, edge, faces, set.transfo)) {
        moving.Append(edge);
      } else if (faces.Size() == 2) {
        ThrowInvalidInput();
      }
    }
    // With two moving edges and one sliding, all three become free edges; with the sliding one
    // alone the set is switched off and nothing is added.
    set.isActive = moving.Size() != 0;
    if (!set.isActive) continue;
    // Edges that slide along themselves beside them get new curves, too.
    pass.freeMovingEdges.Append(moving);
    pass.freeMovingEdges.Append(sliding);
  }
}

// Edges between moved faces that have the same motion.
void PruneEdgesInsideFaceSet(VyrFlexiblePass& pass) {
  VyrMathTransformation inverse;
  // Needs exactly one face set and an invertible motion; ComputeInverse reports success with 0.
  if (pass.faceSets.size() != 1 || pass.faceSets.front().transfo.ComputeInverse(inverse) != 0) return;
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    // Two equal motions cancel: a shift by 5 followed by the inverse shift by -5 is the identity.
    if (!set.isActive || !(set.transfo * inverse).IsIdentity()) continue;
    // One edge that is not between two moved faces keeps the whole set active.
    set.isActive = !std::ranges::all_of(set.edges, [&](VyrEdge* edge) {
      const VyrListPtrVyrFace faces = GetFacesOf(edge, pass.body);
      return faces.Size() == 2 && pass.FindFaceSet(faces[1]) && pass.FindFaceSet(faces[2]);
    });
  }
}

void CollectInnerVerticesOfEdgeSets(VyrFlexiblePass& pass) {
  VyrListPtrVyrVertex all;
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.isActive || set.edges.Size() < 2) continue;
    VyrListPtrVyrVertex ends;
    for (const VyrEdge* const edge : set.edges) {
      ends.Append(edge->GetStartVertex());
      ends.Append(edge->GetEndVertex());
    }
    // The duplicates in the first list are needed for counting, so they are removed from a copy.
    VyrListPtrVyrVertex vertices = ends;
    vertices.RemoveDuplicates();
    for (VyrVertex* const vertex : vertices) {
      const auto count = std::ranges::count(ends, vertex);
      if (count > 2) ThrowBadTopology();
      // In a chain of edges AB, BC and CD the vertices B and C occur twice and are inner; A and D
      // occur once. In a closed chain all are inner. Three occurrences mean a branch, which is
      // refused.
      if (count == 2) set.innerVertices.Append(vertex);
    }
    all.Append(set.innerVertices);
  }
  // An inner vertex gets its place from the edge set, so a point given for it separately is
  // dropped.
  std::erase_if(pass.newPoints, [&](const VyrFlexibleVertexPoint& given) { return all.Locate(given.vertex) != 0; });
}

// A closed border follows its end when that gets a new point.
void PruneClosedBorderEdges(VyrFlexiblePass& pass) {
  const int level = pass.edgesComeInSets ? VyrKroVersionLevel_FlexPlus_R29SP3_BorderClosedCurves
                                         : VyrKroVersionLevel_FlexPlus_R30SP1_BorderClosedCurves;
  // A point given without a transformation does not count as staying.
  const auto stays = [&](const VyrFlexibleVertexPoint& given) {
    return given.transfo && IsIdentityWithin(*given.transfo, pass.resolution);
  };
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.isActive || set.edges.Size() != 1) continue;
    const VyrEdge* const edge = set.edges[1];
    const VyrListPtrVyrFace faces = GetFacesOf(set.edges[1], pass.body);
    if (faces.Size() != 1) continue;
    const VyrSurface* const surface = faces[1]->GetSurface();
    bool isClosed = false;
    // An edge can have several parameter curves on the same surface; one closed curve among them
    // is enough.
    for (VyrPCurve* pcurve = edge->GetCurve()->GetPCurve(surface); pcurve && !isClosed;
         pcurve = edge->GetCurve()->GetPCurve(surface, pcurve)) {
      isClosed = pcurve->IsClosed();
    }
    const VyrFlexibleVertexPoint* const start = pass.FindNewPoint(edge->GetStartVertex());
    const VyrFlexibleVertexPoint* const end = pass.FindNewPoint(edge->GetEndVertex());
    if (!isClosed || !start || !end) continue;
    // The set remains active only if the level is reached and both ends stay within the
    // resolution.
    if (!pass.IsAtLevel(level) || !stays(*start) || !stays(*end)) set.isActive = false;
  }
}

void PruneEdgesBetweenDistinctSurfaces(VyrFlexiblePass& pass) {
  if (pass.faceSets.size() != 1) return;
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.isActive) continue;
    // Goes over a copy, because edges are removed from the set on the way.
    for (VyrEdge* const edge : VyrListPtrVyrEdge(set.edges)) {
      const VyrListPtrVyrFace faces = GetFacesOf(edge, pass.body);
      if (faces.Size() != 2 || !pass.FindFaceSet(faces[1]) || !pass.FindFaceSet(faces[2])) continue;
      // Between two moved faces an edge keeps its own motion only where both have the same basic
      // surface.
      if (!faces[1]->GetBasicSurface()->IsSameSurface(faces[2]->GetBasicSurface())) set.edges.Remove(edge);
    }
    if (!set.edges.Size()) set.isActive = false;
  }
}

// Inside a shell a vertex follows its faces.
void DropNewPointsOffBorder(VyrFlexiblePass& pass) {
  std::erase_if(pass.newPoints, [&](const VyrFlexibleVertexPoint& given) {
    VyrListPtrVyrCell edges;
    TopologicalBasic::GetBnddCells(given.vertex, pass.body, edges);
    // A point is kept if at least one edge at its vertex has exactly one face. A vertex without
    // edges loses its point.
    return std::ranges::none_of(edges, [&](VyrCell* cell) {
      if (cell->GetDimension() != 1) return false;
      VyrListPtrVyrFace faces;
      TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(cell), pass.body, faces);
      return faces.Size() == 1;
    });
  });
}
}  // namespace

void ReduceMovedEdges(VyrFlexiblePass& pass) {
  const bool prunes = pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1);
  pass.edgesComeInSets ? SortEdgeSetsOfStillFaces(pass) : SortEdgesOfStillFaces(pass);
  if (prunes) {
    if (pass.edgesComeInSets) CollectInnerVerticesOfEdgeSets(pass);
    DropNewPointsOffBorder(pass);
    PruneEdgesInsideFaceSet(pass);
  }
  // Comes after the pruning inside the face set, which thus sees only the faces moved so far, and
  // before the last step, which must also see the added ones.
  ExtendFaceSetToInvariantFaces(pass);
  if (prunes) PruneClosedBorderEdges(pass);
  if (pass.invarFacesMode == 2) PruneEdgesBetweenDistinctSurfaces(pass);
}

// A straight edge that stays in its place while one end moves need not follow a motion of its own.
void PruneWireEdges(VyrFlexiblePass& pass) {
  for (VyrFlexiblePass::EdgeSet& set : pass.edgeSets) {
    if (!set.transfo.IsIdentity()) continue;
    for (VyrEdge* const edge : VyrListPtrVyrEdge(set.edges)) {
      const VyrFlexibleVertexPoint* const start = pass.FindNewPoint(edge->GetStartVertex());
      const VyrFlexibleVertexPoint* const end = pass.FindNewPoint(edge->GetEndVertex());
      if (!edge->GetCurve()->IsStraight() || !start || !end) continue;
      const bool startStays = start->transfo && start->transfo->IsIdentity();
      const bool endStays = end->transfo && end->transfo->IsIdentity();
      // If a segment from (0,0) to (10,0) keeps its start while its end goes to (10,5), it cannot
      // rest as a whole and leaves the set. Two resting or two moving ends change nothing.
      if (startStays != endStays) set.edges.Remove(edge);
    }
    // A set that has lost its last edge is switched off, as there is nothing left to move.
    if (!set.edges.Size()) set.isActive = false;
  }
}
