/*
 * Decides which neighbours of the moved faces join them. With a single face set,
 * ExtendFaceSetToInvariantFaces collects the adjacent canonical faces that the motion maps onto
 * their own surfaces and, depending on invarFacesMode, adds them all, adds a selected part, or
 * only records them as candidates. With several sets no face is added; smooth borders are recorded
 * instead. The results travel in the VyrFlexiblePass: the face set itself changes, addedFaces
 * tells what was added, and invariantCandidates keeps faces for other tries.
 */
#include <algorithm>
#include <memory>

#include "CommonEdges.h"
#include "EdgeSets.h"
#include "TopoUtilitiesForLight.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrFlexiblePass.h"
#include "VyrPlane.h"
#include "VyrShell.h"
#include "VyrSphere.h"
#include "VyrTopData.h"
#include "VyrTopTools.h"
#include "VyrTorus.h"
#include "VyrVertex.h"
#include "VyrVertexIterator.h"

// Neighbours of the moved faces whose surfaces the motion leaves as they are may move along instead of being stretched.

namespace {
bool IsRound(const VyrFace* face) {
  VyrSurface* const surface = face->GetBasicSurface();
  return VyrAs<VyrSphere>(surface) || VyrAs<VyrTorus>(surface);
}

// A face on any other kind of surface rules out its whole group of neighbours, or the extension
// altogether when it is itself among the moved faces.
bool IsCanonical(const VyrFace* face) {
  VyrSurface* const surface = face->GetBasicSurface();
  return VyrAs<VyrPlane>(surface) || VyrAs<VyrCylinder>(surface) || VyrAs<VyrCone>(surface) || IsRound(face);
}

// The first try only studies small surroundings.
bool IsLarge(const VyrListPtrVyrFace& moved, const VyrListPtrVyrEdge& border, const VyrListPtrVyrFace& adjacent) {
  // With 25 border edges, 8 adjacent faces and 3 moved ones the second condition holds; with 9
  // moved faces the decision falls to the loop counts below.
  if (border.Size() > 40 || (border.Size() > 20 && adjacent.Size() > moved.Size())) return true;
  int loops = 0;
  for (const VyrFace* const face : adjacent) {
    if (face->GetNbDomains() > 10) return true;
    loops += face->GetNbDomains();
  }
  return loops > 40;
}

// A half-turn may turn a plane over.
bool KeepsSide(const VyrSurface& surface, const VyrMathTransformation& transfo) {
  // One sample point is enough: it is moved, found again on the surface, and the turned old normal
  // is compared with the normal there. A failed evaluation counts as not keeping the side.
  const VyrSurParam from = surface.GetDefaultParam();
  VyrSurParam to;
  VyrMathVector before, after;
  // For the plane z = 0 a half-turn about x takes the normal (0,0,1) to (0,0,-1), so the product
  // is -1 and the test fails; a half-turn about z gives +1.
  return surface.GetParam(transfo * surface.EvalPoint(from), to) && surface.EvalNormal(from, before) &&
         surface.EvalNormal(to, after) && (transfo * before) * after > 0;
}

bool SlidesOnItsSurface(const VyrFace* face, const VyrMathTransformation& transfo) {
  const VyrSurface& surface = *face->GetSurface();
  return surface.IsInvariant(transfo) && KeepsSide(surface, transfo);
}

// Groups of neighbours that are canonical throughout, and stay on their surfaces.
VyrListPtrVyrFace FindInvariantFaces(const VyrBody& body, const VyrListPtrVyrFace& adjacent,
                                     const VyrMathTransformation& transfo) {
  // The groups come one after another in a single list that counts from 1: sizes 3 and 2 mean
  // cells 1 to 3 and 4 to 5.
  VyrListPtrVyrCell ordered;
  VyrRawCollint sizes;
  body.GroupConnectedCells(adjacent, ordered, sizes);
  VyrListPtrVyrFace invariant;
  int first = 1;
  for (const int size : sizes) {
    VyrListPtrVyrFace group;
    for (int i = first; i < first + size; ++i) group.Append(static_cast<VyrFace*>(ordered[i]));
    // Must come before the group can be skipped, or the next group would start at the wrong cell.
    first += size;
    if (!std::ranges::all_of(group, IsCanonical)) continue;
    for (VyrFace* const face : group) {
      // A canonical group need not go as a whole; its faces are taken one by one.
      if (SlidesOnItsSurface(face, transfo)) invariant.Append(face);
    }
  }
  return invariant;
}

// Of the neighbours of the moved faces that a motion leaves as they are, those that belong to the moved set all the
// same: smooth borders and corners would open without them.
struct StayingNeighbours {
  VyrBody* body;
  VyrSoftwareConfiguration* configuration;
  VyrShell* shell;  // null: each edge has its own
  // Both lists belong to the caller and must outlive this object.
  const VyrListPtrVyrFace& moved;
  const VyrListPtrVyrFace& invariant;
  const VyrListPtrVyrEdge movedEdges;

  // Also hands back the two faces of the edge. They keep the caller's null values when no shell is
  // found, so callers set them beforehand.
  bool IsSmooth(VyrEdge* edge, VyrFace* (&faces)[2]) const {
    VyrShell* const owner = shell ? shell : VyrTopTools::GetShell(body, edge);
    if (!owner || VyrTopTools::GetBnddFacesOnShell(edge, owner, body, faces, 2) != 2) return false;
    return IsSmoothEdge(configuration, edge, faces[0], body, owner) != 0;
  }

  // The vertices are those at which further ones may lie.
  void AddAlongBorder(const VyrListPtrVyrEdge& border, bool allStay, VyrListPtrVyrFace& found,
                      VyrListPtrVyrVertex& vertices) const {
    for (VyrEdge* const edge : border) {
      VyrFace* faces[2] = {nullptr, nullptr};
      // IsSmooth has to run first, even for an edge that moves itself, because it fills the faces
      // that the vertex test below reads.
      if (IsSmooth(edge, faces) && !movedEdges.Locate(edge)) {
        for (VyrFace* const face : faces) {
          if (invariant.Locate(face)) found.AppendIfAbsent(face);
        }
      }
      // When every adjacent face is invariant all border vertices count; otherwise only those of
      // edges that touch an invariant face.
      if (!allStay && !invariant.Locate(faces[0]) && !invariant.Locate(faces[1])) continue;
      vertices.AppendIfAbsent(edge->GetStartVertex());
      vertices.AppendIfAbsent(edge->GetEndVertex());
    }
  }

  // Faces that meet a moved one in the vertex only.
  void AddAt(VyrVertex* vertex, VyrListPtrVyrFace& found) const {
    VyrTopData data(configuration);
    // The iterator works with the data declared above it, which is therefore destroyed after it.
    // Without an iterator both lists stay empty and nothing is added.
    const std::unique_ptr<VyrVertexIterator> around(CreateRadialIterator(vertex, body, &data));
    VyrListPtrVyrEdge edges;
    VyrListPtrVyrFace faces;
    while (VyrCell* const cell = around ? around->Next() : nullptr) {
      if (cell->GetDimension() == 1) edges.AppendIfAbsent(static_cast<VyrEdge*>(cell));
      if (cell->GetDimension() == 2) faces.AppendIfAbsent(static_cast<VyrFace*>(cell));
    }
    // A vertex on an edge with a motion of its own is left alone.
    if (std::ranges::any_of(edges, [&](const VyrEdge* edge) { return movedEdges.Locate(edge) != 0; })) return;
    if (edges.Size() == 2 && faces.Size() == 2) {
      for (int i = 1; i <= 2; ++i) {
        // The index 3 - i picks the opposite face: 2 for i = 1, and 1 for i = 2.
        VyrFace *const face = faces[i], *const other = faces[3 - i];
        if (!invariant.Locate(face) || moved.Locate(face)) continue;
        if (IsRound(face) || (moved.Locate(other) && IsRound(other))) found.AppendIfAbsent(face);
      }
    } else if (edges.Size() >= 4) {
      // Surfaces are compared by pointer, so a face that is not itself in the invariant list still
      // passes if it shares its surface with one that is. With three edges neither branch applies.
      const bool allStay = std::ranges::all_of(faces, [&](const VyrFace* face) {
        return moved.Locate(face) || std::ranges::any_of(invariant, [&](const VyrFace* other) {
                 return other->GetSurface() == face->GetSurface();
               });
      });
      const bool someSmooth = std::ranges::any_of(edges, [&](VyrEdge* edge) {
        VyrFace* beside[2] = {nullptr, nullptr};
        return IsSmooth(edge, beside);
      });
      if (!allStay || !someSmooth) return;
      // Either all the faces around the corner that do not move yet come along, or none.
      for (VyrFace* const face : faces) {
        if (!moved.Locate(face)) found.AppendIfAbsent(face);
      }
    }
  }
};

// Moved faces that only slide on their surfaces, and whose borders neighbours hold or run along the way: they look the
// same when they stay.
VyrListPtrVyrFace FindIdleFaces(const VyrFlexiblePass& pass, const VyrFlexiblePass::FaceSet& set) {
  const auto runsAlong = [&](const VyrEdge* edge) {
    const VyrEdgeCurve& curve = *edge->GetCurve();
    for (int i = 1; i <= curve.GetNbCurves(); ++i) {
      if (!curve.GetCurve(i)->IsInvariant(set.transfo)) return false;
    }
    return true;
  };
  VyrListPtrVyrFace idle;
  for (VyrFace* const face : set.faces) {
    if (!IsCanonical(face) || !SlidesOnItsSurface(face, set.transfo)) continue;
    VyrListPtrVyrEdge loop;
    GetPseudoLoop(face, loop, nullptr, nullptr, nullptr);
    const bool isHeld = std::ranges::all_of(loop, [&](VyrEdge* edge) {
      // An edge with a neighbour holds the face only if the two lie on different surfaces; a free
      // edge must be mapped onto itself, as the rim of a disc is that turns about its axis.
      const VyrFace* const beside = GetAdjFace(edge, face, pass.body, nullptr);
      return beside ? !beside->GetSurface()->IsSameSurface(face->GetSurface()) : runsAlong(edge);
    });
    if (isHeld) idle.Append(face);
  }
  // The last try removes these faces from the moved set, which must not become empty: 2 idle faces
  // of 3 are returned, 3 of 3 give an empty list.
  return idle.Size() < set.faces.Size() ? idle : VyrListPtrVyrFace();
}

// Where several sets move, a neighbour cannot go with all of them. A smooth border between canonical surfaces is then
// told to stay one, after a first try without.
void KeepSmoothBordersOfSets(VyrFlexiblePass& pass) {
  // Checked once, before the loop, so the tangent edges appended further down do not end it early.
  if (pass.options.levelCRT > 0 || pass.given.tangentEdges.Size() || !pass.given.newSurfaces.empty() ||
      !pass.newPoints.empty())
    return;
  for (VyrFlexiblePass::FaceSet& set : pass.faceSets) {
    VyrListPtrVyrEdge internal, border;
    GetInternalAndBorderEdge(pass.body, set.faces, internal, border);
    for (VyrEdge* const edge : border) {
      VyrShell* const shell = VyrTopTools::GetShell(pass.body, edge);
      VyrFace* faces[2] = {nullptr, nullptr};
      if (!shell || VyrTopTools::GetBnddFacesOnShell(edge, shell, pass.body, faces, 2) != 2) continue;
      VyrFace* const beside = pass.FindFaceSet(faces[0]) ? faces[1] : faces[0];
      // The neighbour must not belong to any set, and its surface must be left as it is by the
      // motion of this very set.
      if (pass.FindFaceSet(beside) || !IsCanonical(faces[0]) || !IsCanonical(faces[1]) ||
          !beside->GetSurface()->IsInvariant(set.transfo) ||
          !IsSmoothEdge(pass.configuration, edge, faces[0], pass.body, shell)) {
        continue;
      }
      // The first try only notes the neighbour; the second one imposes tangency on the edge.
      if (pass.invarFacesMode == 1) pass.invariantCandidates.AppendIfAbsent(beside);
      if (pass.invarFacesMode == 2) pass.given.tangentEdges.Append(edge);
    }
  }
}
}  // namespace

void ExtendFaceSetToInvariantFaces(VyrFlexiblePass& pass) {
  if (pass.faceSets.size() > 1) return KeepSmoothBordersOfSets(pass);
  if (pass.options.levelCRT > 0 || pass.faceSets.size() != 1 || pass.given.tangentEdges.Size() ||
      !pass.given.newSurfaces.empty()) {
    return;
  }
  VyrFlexiblePass::FaceSet& set = pass.faceSets.front();
  // After two tries with them the last one goes as if they had not been given.
  if (pass.invarFacesMode > 0) pass.invariantCandidates = FindIdleFaces(pass, set);
  // Mode 3 takes the idle faces out and goes on as mode 1, but without the size limit. The mode
  // has to be remembered here because it is overwritten next.
  const bool isLast = pass.invarFacesMode == 3;
  if (isLast) {
    set.faces.Remove(pass.invariantCandidates);
    pass.invarFacesMode = 1;
  }
  VyrListPtrVyrFace moved = set.faces;
  // Returning here does not undo the removal of idle faces above.
  if (!std::ranges::all_of(moved, IsCanonical)) return;
  VyrListPtrVyrEdge internal, border, freeEdges;
  VyrListPtrVyrFace adjacent;
  GetInternalAndBorderEdge(pass.body, moved, internal, border);
  GetAdjFaces(pass.body, moved, border, adjacent, freeEdges);
  // If one half of a split cylinder moves, the other half has the same surface pointer, and the
  // function ends unless the edges between them are moved edges.
  const auto isOnFirst = [&](const VyrFace* face) { return face->GetSurface() == moved[1]->GetSurface(); };
  if (std::ranges::all_of(moved, isOnFirst)) {
    // Half a surface goes alone, unless an edge that moves, too, parts it.
    VyrListPtrVyrEdge stillBorder = border;
    stillBorder.Remove(pass.GetMovedEdges());
    VyrListPtrVyrFace rest;
    GetAdjFaces(pass.body, moved, stillBorder, rest, freeEdges);
    if (std::ranges::any_of(rest, isOnFirst)) return;
  }
  const VyrListPtrVyrFace invariant = FindInvariantFaces(*pass.body, adjacent, set.transfo);
  if (!invariant.Size()) return;
  // The second try takes every invariant neighbour without looking at borders or corners.
  if (pass.invarFacesMode == 2) {
    pass.addedFaces = invariant;
    set.faces.Append(invariant);
    return;
  }
  // Half-turns and large surroundings are tried without them first.
  const bool isFirst = pass.invarFacesMode == 1;
  if (pass.IsHalfTurn(set.transfo) || (isFirst && !isLast && IsLarge(moved, border, adjacent))) {
    // In mode 0 such a motion adds nothing and leaves no candidates.
    if (isFirst) pass.invariantCandidates.Append(invariant);
    return;
  }

  VyrListPtrVyrFace found;
  // A face whose whole loop lies on the border is enclosed by moved faces and joins them, smooth
  // or not.
  for (VyrFace* const face : invariant) {
    VyrListPtrVyrEdge loop;
    GetPseudoLoop(face, loop, nullptr, nullptr, nullptr);
    if (std::ranges::all_of(loop, [&](const VyrEdge* edge) { return border.Locate(edge) != 0; })) found.Append(face);
  }
  const StayingNeighbours neighbours{
      pass.body,
      pass.configuration,
      border.Size() && !pass.shellPerEdge ? VyrTopTools::GetShell(pass.body, border[1]) : nullptr,
      moved,
      invariant,
      pass.GetMovedEdges()};
  VyrListPtrVyrVertex vertices;
  neighbours.AddAlongBorder(border, invariant.Size() == adjacent.Size(), found, vertices);
  // Corners matter only if a neighbour has been found already or a moved face is a sphere or
  // torus.
  if (found.Size() || std::ranges::any_of(moved, IsRound)) {
    for (VyrVertex* const vertex : vertices) neighbours.AddAt(vertex, found);
  }
  pass.addedFaces = found;
  set.faces.Append(found);
  if (!isFirst) return;
  // Candidates are what was not added: idle faces plus invariant neighbours, less the found ones.
  pass.invariantCandidates.Append(invariant);
  pass.invariantCandidates.Remove(found);
}
