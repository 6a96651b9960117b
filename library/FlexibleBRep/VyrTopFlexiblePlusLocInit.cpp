#include <algorithm>

#include "FlexiblePlusSupport.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopFlexiblePlusLoc.h"
#include "VyrTopTools.h"
#include "VyrVertex.h"

// Do the inputs fit together, and which way does the run take?

void VyrTopFlexiblePlusLoc::Init() {
  CheckMovedCells();
  if (options_.levelCRT <= 0 && generalSurfaces_) ThrowInvalidInput();
  CheckGapCreationTolerance();
  DetectWires();
  if (wireMode_) {
    if (options_.levelCRT >= 0) ThrowInvalidInput();
    if (IsAtLevel(VyrKroVersionLevel_FlexPlus_R29SP3_Wire)) PruneWireEdges();
    return;
  }
  DetectFullMove();
  CheckCanonicalTangentEdges();
  if (ReplacesCurves()) {
    CheckCRTInputs();
    return;
  }
  if (fullMove_) return;

  const bool prunes = IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1);
  edgesComeInSets_ ? PrepareTrEdgeSets() : PrepareTrEdges();
  if (prunes) {
    if (edgesComeInSets_) CollectInnerVerticesOfEdgeSets();
    DropNewPointsOffBorder();
    PruneEdgesInsideFaceSet();
  }
  ExtendFaceSetToInvariantFaces();
  if (prunes) PruneClosedBorderEdges();
  if (invarFacesMode_ == 2) PruneEdgesBetweenDistinctSurfaces();
}

void VyrTopFlexiblePlusLoc::CheckMovedCells() const {
  const bool nothingMoves = faceSets_.empty() && edgeSets_.empty() && vertexTransfos_.empty();
  if (nothingMoves && newPoints_.empty() && options_.levelCRT < 0) ThrowInvalidInput("nothing moves");
  if (!newPoints_.empty() && given_.tangentEdges.Size()) {
    ThrowInvalidInput("new points of vertices and tangent edges exclude each other");
  }
}

void VyrTopFlexiblePlusLoc::CheckGapCreationTolerance() const {
  const double given = options_.gapCreationTolerance;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (given > 100 * resolution_) {
    out << "\n WARNING: FORBIDDEN VALUE: _GapCreationTol=" << given << " > 100xRes\n";
    ThrowInvalidInput("a gap creation tolerance is at most 100 resolutions");
  }
  if (given <= resolution_) return;
  if (options_.meanDim) ThrowInvalidInput();
  out << (given > 10 * resolution_ ? "\n WARNING: _GapCreationTol > 10xRes\n" : "\n WARNING: _GapCreationTol > Res\n");
}

// All moved edges and vertices lie in shells, or all in wires.
void VyrTopFlexiblePlusLoc::DetectWires() {
  VyrListPtrVyrDomain domains;
  body_->GetAllDomains(domains, 1, 3);
  if (!domains.Size()) return;
  bool someInShell = false, someFree = false;
  const auto place = [&](VyrCell* cell) { (VyrTopTools::GetShell(body_, cell) ? someInShell : someFree) = true; };
  for (VyrEdge* const edge : GetMovedEdges()) place(edge);
  for (const VyrFlexibleVertexTransfo& moved : vertexTransfos_) place(moved.vertex);
  for (const VyrFlexibleVertexPoint& moved : newPoints_) place(moved.vertex);
  if (!someFree) return;
  if (someInShell || !faceSets_.empty()) ThrowInvalidInput("cells of wires and of shells do not move in one run");
  wireMode_ = true;
}

// The whole shell moves, nothing else stands in the body and nothing else is asked.
void VyrTopFlexiblePlusLoc::DetectFullMove() {
  if (faceSets_.size() != 1 || !edgeSets_.empty() || !vertexTransfos_.empty() || !newPoints_.empty() ||
      !given_.newSurfaces.empty() || given_.tangentEdges.Size() || ReplacesCurves()) {
    return;
  }
  const VyrListPtrVyrFace& faces = faceSets_.front().faces;
  VyrShell* const shell = VyrTopTools::GetShell(body_, faces[1]);
  if (!shell || faces.Size() != shell->GetNbCells()) return;
  if (std::ranges::any_of(faces, [&](const VyrFace* face) { return !shell->GetPosition(face); })) return;
  VyrListPtrVyrDomain domains;
  body_->GetAllDomains(domains);
  const auto isOther = [&](const VyrDomain* domain) { return domain != shell && domain->GetDimension() != 3; };
  if (std::ranges::any_of(domains, isOther)) return;
  fullMove_ = true;
  fullMoveShell_ = shell;
}

void VyrTopFlexiblePlusLoc::CheckCanonicalTangentEdges() const {
  if (!given_.tangentEdges.Size()) return;
  if (faceSets_.empty()) ThrowInvalidInput("an edge can stay tangent where faces move only");
  VyrShell* const shell = VyrTopTools::GetShell(body_, faceSets_.front().faces[1]);
  if (!shell) ThrowInvalidInput();
  for (VyrEdge* const edge : given_.tangentEdges) {
    VyrFace* faces[2] = {nullptr, nullptr};
    VyrTopTools::GetBnddFacesOnShell(edge, shell, body_, faces, 2);
    const FaceSet* const sets[] = {faces[0] ? FindFaceSet(faces[0]) : nullptr,
                                   faces[1] ? FindFaceSet(faces[1]) : nullptr};
    const bool movesAsOne = sets[0] && sets[0] == sets[1];
    const bool staysAside = faceSets_.size() == 1 && !sets[0] && !sets[1];
    if (HasNewSurface(faces[0]) || HasNewSurface(faces[1]) || movesAsOne || staysAside) {
      ThrowInvalidInput("an edge can stay tangent between faces only that move against each other");
    }
  }
}

bool VyrTopFlexiblePlusLoc::ReplacesCurves() const {
  return options_.levelCRT != -1 ||
         (!given_.resCurves.empty() && !IsAtLevel(VyrKroVersionLevel_FlexPlus_R31SP2_MixedInputs)) ||
         borderBlocEdges_.Size() || !given_.laydowns.empty() || given_.vanishingFaces.Size() ||
         given_.vanishingEdges.Size() || !given_.adjFaceChanges.empty() || !given_.edgeFolds.empty() ||
         !given_.vertexFolds.empty();
}

void VyrTopFlexiblePlusLoc::CheckCRTInputs() const {
  const auto require = [](bool holds) {
    if (!holds) ThrowInvalidInput();
  };
  const auto hasEdge = [](const auto& list, const VyrEdge* edge) {
    return std::ranges::any_of(list, [&](const auto& given) { return given.edge == edge; });
  };
  require(options_.levelCRT == 100);
  if (given_.resCurves.empty() && !borderBlocEdges_.Size() && given_.laydowns.empty()) {
    ThrowInvalidInput("no edge is given its new curve");
  }
  require(edgeSets_.empty() && vertexTransfos_.empty() && !given_.tangentEdges.Size());
  require(!wireMode_ && options_.checkResultMode == 0 && !options_.meanDim);
  for (const VyrFace* const face : given_.vanishingFaces) {
    require(!FindFaceSet(face) && !HasNewSurface(face));
    require(std::ranges::none_of(given_.adjFaceChanges, [&](const auto& change) { return change.newFace == face; }));
  }
  const auto requireFreeEdge = [&](const VyrEdge* edge) {
    require(!hasEdge(given_.resCurves, edge) && !borderBlocEdges_.Locate(edge) && !hasEdge(given_.laydowns, edge));
  };
  for (const VyrEdge* const edge : given_.vanishingEdges) requireFreeEdge(edge);
  for (const VyrTopHealAdjFaceChange& change : given_.adjFaceChanges)
    require(!given_.vanishingEdges.Locate(change.edge));
  for (const VyrTopHealEdgeFold& fold : given_.edgeFolds) {
    requireFreeEdge(fold.edge);
    require(!given_.vanishingEdges.Locate(fold.edge));
  }
  for (const VyrTopHealVertexFold& fold : given_.vertexFolds) require(!HasNewPoint(fold.vertex));
  const bool edgesLeave = given_.vanishingEdges.Size() || !given_.adjFaceChanges.empty();
  require(edgesLeave == (given_.vanishingFaces.Size() != 0));
  require(given_.edgeFolds.empty() || !given_.vanishingFaces.Size());
  require(given_.edgeFolds.empty() == given_.vertexFolds.empty());
}

// A straight edge that stays in its place while one end moves need not follow a motion of its own.
void VyrTopFlexiblePlusLoc::PruneWireEdges() {
  const auto findEnd = [&](const VyrVertex* vertex) {
    return std::ranges::find_if(newPoints_, [&](const auto& given) { return given.vertex == vertex; });
  };
  for (EdgeSet& set : edgeSets_) {
    if (!set.transfo.IsIdentity()) continue;
    for (VyrEdge* const edge : VyrListPtrVyrEdge(set.edges)) {
      const auto start = findEnd(edge->GetStartVertex()), end = findEnd(edge->GetEndVertex());
      if (!edge->GetCurve()->IsStraight() || start == newPoints_.end() || end == newPoints_.end()) continue;
      const bool startStays = start->transfo && start->transfo->IsIdentity();
      const bool endStays = end->transfo && end->transfo->IsIdentity();
      if (startStays != endStays) set.edges.Remove(edge);
    }
    if (!set.edges.Size()) set.isActive = false;
  }
}

// Inside a shell a vertex follows its faces.
void VyrTopFlexiblePlusLoc::DropNewPointsOffBorder() {
  std::erase_if(newPoints_, [&](const VyrFlexibleVertexPoint& given) {
    VyrListPtrVyrCell edges;
    TopologicalBasic::GetBnddCells(given.vertex, body_, edges);
    return std::ranges::none_of(edges, [&](VyrCell* cell) {
      if (cell->GetDimension() != 1) return false;
      VyrListPtrVyrFace faces;
      TopologicalBasic::GetBnddFaces(static_cast<VyrEdge*>(cell), body_, faces);
      return faces.Size() == 1;
    });
  });
}
