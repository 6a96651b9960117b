/*
 * Sees to it that faces joined along edges can be turned to fit each other, and reports doubtful
 * places. AnalyzeOrientation alternates between CheckOrientability, which gathers the misfit faces
 * and problem edges, and SolveOrientationProblems, which takes edges apart or removes faces, until
 * the groups fit or it throws. The diagnosis bodies gathered on the way end up in one warning. The
 * remaining methods look through the working cells and turn the original cells behind a finding
 * into warnings or an error.
 */
#include <algorithm>

#include "VyrBody.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrVertex.h"

namespace {

constexpr int kWarn = 701;  // warning mode in which doubtful results are told
// These choose between two message keys at the end of SolveOrientationProblems.
constexpr int kFoldedEdge = 6619, kUnorientableSkin = 6622;

}  // namespace

// ---------------------------------------------------------------------------------------------------- Orientation

void VyrHybNewAssembleShell::CheckOrientability(bool findProblems) {
  badlyOrientedFaces_.RemoveAll();
  // Without the search for problems the earlier edges are kept; just the faces are found anew.
  if (findProblems) edgesWithOrientationProblem_.RemoveAll();
  Faces done;
  for (const auto& face : faces_) {
    // A check covers the whole group it reaches from a face, so the group's other faces are
    // skipped. If the group does not fit, its faces are all listed, not just those at the clash.
    if (face->IsRemoved() || done.Contains(face.get())) continue;
    Faces reached;
    const bool fits =
        VyrHybOrientation::Check(face.get(), reached, findProblems ? &edgesWithOrientationProblem_ : nullptr);
    done.Insert(reached);
    if (!fits) badlyOrientedFaces_.Insert(reached);
  }
}

void VyrHybNewAssembleShell::AnalyzeOrientation() {
  const auto countFaces = [this] {
    return std::ranges::count_if(faces_, [](const auto& face) { return !face->IsRemoved(); });
  };
  if (verticesMerged_ || edgesMerged_) {
    // The number of faces limits the rounds. With 3 faces there are up to three repairs, at 3, 2
    // and 1, and a last check at 0 that throws if something still does not fit. It also throws
    // when no edge can be named as the cause, as there is nothing to work on.
    for (auto rounds = countFaces(); rounds >= 0; --rounds) {
      CheckOrientability(true);
      if (!badlyOrientedFaces_.Size()) break;
      if (!rounds || !edgesWithOrientationProblem_.Size()) ThrowForMobiusReason();
      SolveOrientationProblems({edgesWithOrientationProblem_.begin(), edgesWithOrientationProblem_.end()},
                               kUnorientableSkin);
      if (!countFaces()) ThrowForMobiusReason();
    }
  }
  CreateHybShells();  // the faces of each group, turned to fit
  if (warningFaceBodies_.Size() || warningEdgeBodies_.Size()) {
    AppendWarning(VyrMakeDiagnosis("TopOpIntJoinWngOnRBE_ERR_6620", warningFaceBodies_, warningEdgeBodies_).get());
    // Emptied once told, so that a later warning does not repeat them.
    warningFaceBodies_.RemoveAll();
    warningEdgeBodies_.RemoveAll();
  }
}

void VyrHybNewAssembleShell::SolveOrientationProblems(std::vector<VyrHybNewEdge*> edges, int code) {
  Edges small;
  for (VyrHybNewEdge* edge : edges) {
    if (edge->GetDegeneracy() == 2) small.Insert(edge);
  }
  // Collapsing small edges costs no face, so it is tried first, and may already be enough.
  if (VyrHybNewEdge::DegenerateEdgeGroups(small)) {
    CheckOrientability(false);
    if (!badlyOrientedFaces_.Size()) return;
  }
  // The widest gaps are the least sure to be meant as one edge.
  std::ranges::stable_sort(edges,
                           [](const VyrHybNewEdge* a, const VyrHybNewEdge* b) { return a->GetGap() > b->GetGap(); });
  VyrListPtrVyrCell lostFaces, lostEdges;
  for (VyrHybNewEdge* edge : edges) {
    // Work on an earlier edge may have removed this one or changed its faces. Both branches need
    // exactly two faces.
    if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2) continue;
    if (edge->GetGap() > resolution_) {
      // The diagnosis bodies are made while the edge is still whole. Taking it apart keeps both
      // faces but gives up their connection.
      if (GetWarningMode() == VyrKroWarning(kWarn)) edge->CreateDiagnosisBodies(warningFaceBodies_, warningEdgeBodies_);
      VyrHybNewEdge *first, *second;
      edge->Disassemble(first, second);
    } else {
      // A true coincidence: one of its faces is too many, and nothing tells which.
      VyrHybNewFace* const faces[2] = {edge->GetHFace(1), edge->GetHFace(2)};
      // The original cells are collected, and both faces were read from the edge, before either is
      // removed, since removal changes the edge.
      edge->CollectOriginalCells(lostFaces, lostEdges);
      // One edge above this angle changes the code for the rest of the call, so the message speaks
      // of folding even if other edges were flat.
      if (edge->GetAngle() > kRazorBladeAngle) code = kFoldedEdge;
      for (VyrHybNewFace* face : faces) {
        if (GetSuppressMode()) StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
        face->Remove(1);
      }
    }
    // Checked after each edge worked on, so that no more is taken apart than needed: the edges
    // with the narrower gaps stay joined if the wider ones were the cause.
    CheckOrientability(false);
    if (!badlyOrientedFaces_.Size()) break;
  }
  // Edges that were merely taken apart lose no face, and are not told here.
  if (!lostFaces.Size()) return;
  TellDiscardedFaces(lostFaces, lostEdges,
                     code == kFoldedEdge ? "TopOpIntJoinStopOnRBE_ERR_6619" : "TopOpIntJoinUnoriSkin_ERR_6622");
}

void VyrHybNewAssembleShell::ThrowForMobiusReason() {
  // Bodies gathered so far show where the trouble is; without them the message names no place.
  const bool isLocated = warningFaceBodies_.Size() > 0;
  VyrThrowDiagnosis("TopOpIntJoinError_ERR_6618", isLocated ? VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6622",
                                                                               warningFaceBodies_, warningEdgeBodies_)
                                                            : VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6621"));
}

// ---------------------------------------------------------------------------------------------------- Findings

void VyrHybNewAssembleShell::TellDiscardedFaces(const VyrListPtrVyrCell& faces, const VyrListPtrVyrCell& edges,
                                                const char* key) {
  if (GetSuppressMode()) return;  // they stand in the body of suppressed faces
  const VyrRef<VyrKroDiagnosis> diagnosis = VyrMakeDiagnosis(key, {MakeBodyOfCells(faces)}, {MakeBodyOfCells(edges)});
  // Outside failsafe mode this ends the join. In failsafe mode it goes on, and the lost faces are
  // handed over in a body of their own with the diagnosis.
  if (!GetFailsafeMode()) VyrThrowDiagnosis(key, diagnosis);
  bodiesOfSuppressedFaces_.Append(MakeBodyOfCells(faces));
  AppendFailsafeDiagnosis(diagnosis.get());
}

void VyrHybNewAssembleShell::WarnOfEdges(const char* key, const VyrListPtrVyrCell& faces,
                                         const VyrListPtrVyrCell& edges) {
  if (!faces.Size()) return;
  AppendWarning(VyrMakeDiagnosis(key, {MakeBodyOfCells(faces)}, {MakeBodyOfCells(edges)}).get());
}

void VyrHybNewAssembleShell::CheckUnmergedEdges() {
  if (GetWarningMode() != VyrKroWarning(kWarn)) return;
  constexpr const char* kNonManifold = "TopOpIntJoinNonManifold_ERR_6624";
  VyrListPtrVyrCell faces, edges;
  if (GetNonManifoldAllowed_InternalValue() >= 1) {
    for (const auto& edge : edges_) {
      // Passes over edges with fewer than three faces, and those that an input already had that
      // way.
      if (edge->IsRemoved() || edge->GetFaceBorders().size() < 3 || !edge->IsShared() || edge->IsInitialEdge())
        continue;
      edge->CollectOriginalCells(faces, edges);
    }
    WarnOfEdges(kNonManifold, faces, edges);
  }
  if (!ambiguousVertexMet_) return;
  Edges around;
  // The count is read once, so vertices added while collecting would not be visited.
  for (std::size_t i = 0, count = vertices_.size(); i < count; ++i) {
    VyrHybNewVertex& vertex = *vertices_[i];
    if (!vertex.IsRemoved() && vertex.IsAmbiguous()) vertex.CollectMergeableEdges(around, GetOrCreateMergeFilter(1, 0));
  }
  // The lists still hold the edges of the first warning, which would otherwise be told again.
  faces.RemoveAll();
  edges.RemoveAll();
  for (const VyrHybNewEdge* edge : around) edge->CollectOriginalCells(faces, edges);
  WarnOfEdges(kNonManifold, faces, edges);
}

void VyrHybNewAssembleShell::WarnOfSharedCells() {
  const auto hasSeveral = [](const VyrHybNewCell* cell) { return cell->GetBodies().Size() > 1; };
  const double tolerance = GetTolerance();
  VyrListPtrVyrCell faces, edges, vertices;
  for (const auto& face : faces_) {
    if (!face->IsRemoved() && hasSeveral(face.get())) faces.Append(face->GetOriginCell());
  }
  // Edges and vertices are only told when the bodies do not agree on where they are.
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || !hasSeveral(edge.get())) continue;
    const auto& borders = edge->GetFaceBorders();
    const auto isTold = [&](const VyrHybNewFaceBounding* border) { return hasSeveral(border->GetFace()); };
    // A shared face tells of its edges too, so they are not listed again. The vertices of shared
    // edges are treated likewise below.
    if (std::ranges::any_of(borders, isTold)) continue;
    bool agrees = false;
    for (const VyrHybNewFaceBounding* a : borders) {
      for (const VyrHybNewFaceBounding* b : borders) {
        if (a->GetFace()->GetSingleBody() == b->GetFace()->GetSingleBody()) continue;
        // One pair of faces from different bodies that agrees is enough. With tolerance 0.01, ends
        // 0.004 and 0.02 apart do not agree, since both must be within it.
        agrees |= edge->GetGap() <= tolerance && (a->GetPoint(1) - b->GetPoint(1)).Norm() <= tolerance &&
                  (a->GetPoint(2) - b->GetPoint(2)).Norm() <= tolerance;
      }
    }
    if (!agrees) edges.Append(edge->GetOriginCell());
  }
  for (const auto& vertex : vertices_) {
    if (vertex->IsRemoved() || !hasSeveral(vertex.get())) continue;
    if (std::ranges::any_of(vertex->GetEdges(), hasSeveral)) continue;
    bool agrees = false;
    for (const VyrHybNewEdge* a : vertex->GetEdges()) {
      for (const VyrHybNewEdge* b : vertex->GetEdges()) {
        // Edges of the same body prove nothing, and an edge without faces has no border to take a
        // point from.
        if (a->GetSingleBody() == b->GetSingleBody() || a->GetFaceBorders().empty() || b->GetFaceBorders().empty()) {
          continue;
        }
        // The first point of the border belongs to the start of the edge and the second to its
        // end, so the side is chosen by where this vertex stands.
        const VyrMathPoint p = a->GetFaceBorders()[0]->GetPoint(a->GetStartVertex() == vertex.get() ? 1 : 2);
        const VyrMathPoint q = b->GetFaceBorders()[0]->GetPoint(b->GetStartVertex() == vertex.get() ? 1 : 2);
        agrees |= (p - q).Norm() <= tolerance;
      }
    }
    if (!agrees) vertices.Append(vertex->GetOriginCell());
  }
  const auto warn = [this](const char* key, const VyrListPtrVyrCell& cells) {
    if (!cells.Size()) return;
    AppendWarning(VyrMakeDiagnosis(key, {MakeBodyOfCells(cells)}).get());
  };
  warn("TopOpInJoinSharedFaces_ERR_6614", faces);
  warn("TopOpInJoinSharedCells_ERR_6613", edges);
  warn("TopOpInJoinSharedCells_ERR_6615", vertices);
}

std::unique_ptr<VyrError> VyrHybNewAssembleShell::FindGuiltyFaces(std::vector<VyrHybNewFace*>& guilty) {
  constexpr double kFolded = 170;
  auto error = std::make_unique<VyrTopOpInError>("TopOpIntJoinError_ERR_6618");
  VyrListPtrVyrBody bodies;
  for (VyrHybNewFace* face : facesToSearch_) {
    if (face->IsRemoved()) continue;
    guilty.push_back(face);
    // A body for each face here, whereas the folded edges below are put together into one.
    bodies.Append(MakeBodyOfCells({face->GetOriginCell()}));
  }
  if (bodies.Size()) {
    error->AppendDiagnosis(VyrMakeDiagnosis("TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555", bodies).get());
  }
  VyrListPtrVyrCell faces, edges;
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetAngle() <= kFolded) continue;
    // Faces already listed above explain such an edge, so it is not reported a second time.
    if (facesToSearch_.Contains(edge->GetHFace(1)) || facesToSearch_.Contains(edge->GetHFace(2))) continue;
    edge->CollectOriginalCells(faces, edges);
    for (const int i : {1, 2}) {
      // A face can have several folded edges but is listed once.
      if (std::ranges::find(guilty, edge->GetHFace(i)) == guilty.end()) guilty.push_back(edge->GetHFace(i));
    }
  }
  if (faces.Size()) {
    error->AppendDiagnosis(
        VyrMakeDiagnosis("TopOpInJoinRazorBladeEdges_ERR_6616", {MakeBodyOfCells(faces)}, {MakeBodyOfCells(edges)})
            .get());
  }
  // Null tells the caller that no guilty face was found, and guilty is then left as it was.
  if (error->IsEmpty()) return nullptr;
  return error;
}
