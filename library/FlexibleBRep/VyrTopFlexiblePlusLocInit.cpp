/*
 * Checks that the gathered inputs fit together and chooses the course of the run. Init calls the
 * checks in a fixed order, and the first that fails throws. Moves of wires leave early; otherwise
 * the run goes on as the move of a complete shell, as a replacement of curves, or with its moved
 * edges reduced. The local helpers take the pass as const and answer by return value or exception,
 * and Init stores what they find.
 */
#include <algorithm>

#include "FlexiblePlusSupport.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// Do the inputs fit together, and which way does the run take?

namespace {
void CheckMovedCells(const VyrFlexiblePass& pass) {
  const bool nothingMoves = pass.faceSets.empty() && pass.edgeSets.empty() && pass.vertexTransfos.empty();
  // A given point is enough to go on, and so is a levelCRT of 0 or more; a negative one means that
  // no level was asked for.
  if (nothingMoves && pass.newPoints.empty() && pass.options.levelCRT < 0) {
    ThrowInvalidInput("nothing moves: new surfaces alone need SetCRTLevel(100)");
  }
  if (!pass.newPoints.empty() && pass.given.tangentEdges.Size()) {
    ThrowInvalidInput("new points of vertices and tangent edges exclude each other");
  }
}

void CheckGapCreationTolerance(const VyrFlexiblePass& pass) {
  // With a resolution of 0.001, a value of 0.0005 passes in silence, 0.005 and 0.05 pass with the
  // milder and the stronger warning, and 0.5 is refused. A mean dimension matters only for values
  // above the resolution.
  const double given = pass.options.gapCreationTolerance;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (given > 100 * pass.resolution) {
    out << "\n WARNING: FORBIDDEN VALUE: _GapCreationTol=" << given << " > 100xRes\n";
    ThrowInvalidInput("a gap creation tolerance is at most 100 resolutions");
  }
  if (given <= pass.resolution) return;
  if (pass.options.meanDim) ThrowInvalidInput("a mean dimension allows no gap above the resolution");
  out << (given > 10 * pass.resolution ? "\n WARNING: _GapCreationTol > 10xRes\n"
                                       : "\n WARNING: _GapCreationTol > Res\n");
}

// All moved edges and vertices lie in shells, or all in wires.
bool MovesWires(const VyrFlexiblePass& pass) {
  VyrListPtrVyrDomain domains;
  pass.body->GetAllDomains(domains, 1, 3);
  if (!domains.Size()) return false;
  bool someInShell = false, someFree = false;
  // The conditional picks one of the two flags to raise, so after the loops they tell whether
  // cells inside and outside of shells occur.
  const auto place = [&](VyrCell* cell) { (VyrTopTools::GetShell(pass.body, cell) ? someInShell : someFree) = true; };
  for (VyrEdge* const edge : pass.GetMovedEdges()) place(edge);
  for (const VyrFlexibleVertexTransfo& moved : pass.vertexTransfos) place(moved.vertex);
  for (const VyrFlexibleVertexPoint& moved : pass.newPoints) place(moved.vertex);
  // This also covers a pass in which no edge or vertex moves at all.
  if (!someFree) return false;
  // Faces to be moved count as cells of shells, even if no edge or vertex in a shell was named.
  if (someInShell || !pass.faceSets.empty()) ThrowInvalidInput("cells of wires and of shells do not move in one run");
  return true;
}

bool ReplacesCurves(const VyrFlexiblePass& pass) {
  // Below the MixedInputs level, given curves alone lead to the CRT checks, which then demand
  // level 100; from that level on they do not.
  return pass.options.levelCRT != -1 ||
         (!pass.given.resCurves.empty() && !pass.IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_MixedInputs)) ||
         pass.borderBlocEdges.Size() || !pass.given.laydowns.empty() || pass.given.vanishingFaces.Size() ||
         pass.given.vanishingEdges.Size() || !pass.given.adjFaceChanges.empty() || !pass.given.edgeFolds.empty() ||
         !pass.given.vertexFolds.empty();
}

// The shell that moves as a whole while nothing else stands in the body and nothing else is asked; else null.
VyrShell* FindFullyMovedShell(const VyrFlexiblePass& pass) {
  // Any further request needs the general way, even if the face set covers the whole shell.
  if (pass.faceSets.size() != 1 || !pass.edgeSets.empty() || !pass.vertexTransfos.empty() || !pass.newPoints.empty() ||
      !pass.given.newSurfaces.empty() || pass.given.tangentEdges.Size() || ReplacesCurves(pass)) {
    return nullptr;
  }
  const VyrListPtrVyrFace& faces = pass.faceSets.front().faces;
  VyrShell* const shell = VyrTopTools::GetShell(pass.body, faces[1]);
  if (!shell || faces.Size() != shell->GetNbCells()) return nullptr;
  // Equal counts, and each face found in the shell, make the set the whole shell. This conclusion
  // needs a list without duplicates, which AddFaceSet provides.
  if (std::ranges::any_of(faces, [&](const VyrFace* face) { return !shell->GetPosition(face); })) return nullptr;
  VyrListPtrVyrDomain domains;
  pass.body->GetAllDomains(domains);
  // A domain of dimension 3 may stand beside the shell. A second shell or a wire would stay
  // behind, so it rules the full move out.
  const auto isOther = [&](const VyrDomain* domain) { return domain != shell && domain->GetDimension() != 3; };
  return std::ranges::any_of(domains, isOther) ? nullptr : shell;
}

void CheckCanonicalTangentEdges(const VyrFlexiblePass& pass) {
  if (!pass.given.tangentEdges.Size()) return;
  if (pass.faceSets.empty()) ThrowInvalidInput("an edge can stay tangent where faces move only");
  VyrShell* const shell = VyrTopTools::GetShell(pass.body, pass.faceSets.front().faces[1]);
  if (!shell) ThrowInvalidInput();
  for (VyrEdge* const edge : pass.given.tangentEdges) {
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell, pass.body, faces, 2);
    const VyrFlexiblePass::FaceSet* const sets[] = {faces[0] ? pass.FindFaceSet(faces[0]) : nullptr,
                                                    faces[1] ? pass.FindFaceSet(faces[1]) : nullptr};
    // Two faces of one set keep their mutual position, and beside a single set so do two faces
    // that both stay. An edge between a face of set A and one of set B passes, and so does one
    // between a face of A and a face that stays, as long as neither has a new surface.
    const bool movesAsOne = sets[0] && sets[0] == sets[1];
    const bool staysAside = pass.faceSets.size() == 1 && !sets[0] && !sets[1];
    if (pass.HasNewSurface(faces[0]) || pass.HasNewSurface(faces[1]) || movesAsOne || staysAside) {
      ThrowInvalidInput("an edge can stay tangent between faces only that move against each other");
    }
  }
}

void CheckCRTInputs(const VyrFlexiblePass& pass) {
  const auto require = [](bool holds) {
    Require(holds, "a cell that vanishes or opens takes no other change, and comes with those that close or open it");
  };
  // Fits lists whose entries have a member named edge, here resCurves and laydowns.
  const auto hasEdge = [](const auto& list, const VyrEdge* edge) {
    return std::ranges::any_of(list, [&](const auto& given) { return given.edge == edge; });
  };
  Require(pass.options.levelCRT == 100,
          "given curves, edges laid down and cells that vanish or open need SetCRTLevel(100)");
  if (pass.given.resCurves.empty() && !pass.borderBlocEdges.Size() && pass.given.laydowns.empty()) {
    ThrowInvalidInput("no edge is given its new curve");
  }
  Require(
      pass.edgeSets.empty() && pass.vertexTransfos.empty() && !pass.given.tangentEdges.Size() && !pass.options.meanDim,
      "with SetCRTLevel only faces are moved, and there are neither tangent edges nor a mean dimension");
  // A vanishing face may not move or get a surface, nor may it be the face that an edge changes
  // to.
  for (const VyrFace* const face : pass.given.vanishingFaces) {
    require(!pass.FindFaceSet(face) && !pass.HasNewSurface(face));
    require(
        std::ranges::none_of(pass.given.adjFaceChanges, [&](const auto& change) { return change.newFace == face; }));
  }
  // Edges that vanish or fold open must not have a curve coming from elsewhere, be it given, laid
  // down or taken from a moved border.
  const auto requireFreeEdge = [&](const VyrEdge* edge) {
    require(!hasEdge(pass.given.resCurves, edge) && !pass.borderBlocEdges.Locate(edge) &&
            !hasEdge(pass.given.laydowns, edge));
  };
  for (const VyrEdge* const edge : pass.given.vanishingEdges) requireFreeEdge(edge);
  for (const VyrTopHealAdjFaceChange& change : pass.given.adjFaceChanges)
    require(!pass.given.vanishingEdges.Locate(change.edge));
  for (const VyrTopHealEdgeFold& fold : pass.given.edgeFolds) {
    requireFreeEdge(fold.edge);
    require(!pass.given.vanishingEdges.Locate(fold.edge));
  }
  for (const VyrTopHealVertexFold& fold : pass.given.vertexFolds) require(!pass.FindNewPoint(fold.vertex));
  // Edges that vanish or change their face require vanishing faces, and the other way round. One
  // vanishing face without such an edge compares false with true and is refused.
  const bool edgesLeave = pass.given.vanishingEdges.Size() || !pass.given.adjFaceChanges.empty();
  require(edgesLeave == (pass.given.vanishingFaces.Size() != 0));
  // Together with the rule before, this keeps edge folds apart from vanishing edges and changed
  // faces as well.
  require(pass.given.edgeFolds.empty() || !pass.given.vanishingFaces.Size());
  require(pass.given.edgeFolds.empty() == pass.given.vertexFolds.empty());
}
}  // namespace

void VyrTopFlexiblePlusLoc::Init() {
  CheckMovedCells(pass_);
  // AddNewSurface raises generalSurfaces_; whether a level was set can be judged only now, since
  // the caller may set it after the surfaces.
  if (pass_.options.levelCRT <= 0 && generalSurfaces_)
    ThrowInvalidInput("new surfaces other than cones and tori need SetCRTLevel(100)");
  CheckGapCreationTolerance(pass_);
  // Decided before the steps below, which reason about faces and their shell and do not apply to
  // wires.
  wireMode_ = MovesWires(pass_);
  if (wireMode_) {
    if (pass_.options.levelCRT >= 0) ThrowInvalidInput();
    if (pass_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R29SP3_Wire)) PruneWireEdges(pass_);
    return;
  }
  fullMoveShell_ = FindFullyMovedShell(pass_);
  CheckCanonicalTangentEdges(pass_);
  // The full move and this branch exclude each other, since FindFullyMovedShell returns null where
  // ReplacesCurves holds. Moved edges are reduced when neither applies.
  if (ReplacesCurves(pass_)) {
    CheckCRTInputs(pass_);
  } else if (!fullMoveShell_) {
    ReduceMovedEdges(pass_);
  }
}
