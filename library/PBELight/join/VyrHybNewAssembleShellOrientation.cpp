/*
 * Checks whether neighbouring faces can be turned to agree, and gives up merged edges or whole
 * faces until they can. CheckOrientability fills misfits_ with the connected groups of faces that
 * do not fit and, on request, with the edges to blame. The solving methods use up those edges and
 * check again after each group of edges they settle. If misfits remain, ThrowForMobiusReason ends
 * the join. A feature level decides whether this goes in rounds or in one pass.
 */
#include <algorithm>
#include <cmath>

#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrTolerance.h"

// Turns the faces to fit each other, and undoes merges that make it impossible.

bool VyrHybNewAssembleShell::LeavesProblemsToTheEnd() const {
  static const int level = VyrGetFeatureLevel("Assemble_PerfLeaveOriProblemsUntilEnd",
                                              VyrKroVersionLevel_Assemble_PerfLeaveOriProblemsUntilEnd);
  return IsAtLevel(level);
}

void VyrHybNewAssembleShell::CheckOrientability(bool findProblems) {
  misfits_.faces.RemoveAll();
  // With false, the edges found earlier stay in the list, and only the faces are judged anew.
  if (findProblems) misfits_.edges.RemoveAll();
  Faces done;
  for (const auto& face : faces_) {
    // A face reached from an earlier one has been judged with its whole group.
    if (face->IsRemoved() || done.Contains(face.get())) continue;
    Faces reached;
    const bool fits = VyrHybOrientation::Check(face.get(), reached, findProblems ? &misfits_.edges : nullptr);
    done.Insert(reached);
    if (!fits) misfits_.faces.Insert(reached);
  }
  if (!LeavesProblemsToTheEnd()) return;
  // Marks the faces at edges where three or more meet, for ChooseFacesToDiscard. The marks add up
  // over repeated checks.
  for (const auto& edge : edges_) {
    if (edge->IsRemoved() || edge->GetFaceBorders().size() < 3) continue;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) facesAtJunctions_.Insert(border->GetFace());
  }
}

void VyrHybNewAssembleShell::AnalyzeOrientation() {
  if (!LeavesProblemsToTheEnd()) {
    AnalyzeOrientationAtOnce();
    return;
  }
  if (!hasMerged_) return;
  // The number of faces bounds the rounds: with 5 faces left, a fifth round that still ends with
  // misfits throws.
  for (int rounds = GetNbRemainingFaces(); rounds > 0; --rounds) {
    CheckOrientability(true);
    // Without an edge to blame further rounds would change nothing.
    if (misfits_.faces.Size() && !misfits_.edges.Size()) ThrowForMobiusReason();
    SolveEdgesWithProblems();
    if (!misfits_.faces.Size()) break;
    if (rounds == 1 || !GetNbRemainingFaces()) ThrowForMobiusReason();
  }
  if (!warned_.IsEmpty()) WarnOfDisassembledEdges();
}

// Older models were refused sooner.
void VyrHybNewAssembleShell::AnalyzeOrientationAtOnce() {
  // Here nothing is repaired: the first group that cannot be turned to fit ends the join.
  if (!IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) && !GetFailsafeMode()) {
    for (const VyrHybNewEdge* edge : misfits_.edges) {
      if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetHFace(1)->IsRemoved()) continue;
      Faces reached;
      if (!VyrHybOrientation::Check(edge->GetHFace(1), reached, nullptr)) ThrowForMobiusReason();
    }
    return;
  }
  if (!misfits_.edges.Size()) return;
  // Passing false keeps the edges already gathered, which SolveEdgesWithProblems needs after the
  // sharp ones are settled.
  CheckOrientability(false);
  SolveSharpEdges();
  SolveEdgesWithProblems();
  if (misfits_.faces.Size()) ThrowForMobiusReason();
}

void VyrHybNewAssembleShell::SolveEdgesWithProblems() {
  while (misfits_.faces.Size() && misfits_.edges.Size()) {
    std::vector<VyrHybNewEdge*> edges;
    for (VyrHybNewEdge* edge : misfits_.edges) {
      if (!edge->IsRemoved() && edge->GetFaceBorders().size() == 2) edges.push_back(edge);
    }
    // Emptied after copying, so that the loop goes on only if solving has brought in new edges.
    misfits_.edges.RemoveAll();
    SolveOrientationProblems(edges, kUnorientableSkin);
  }
}

void VyrHybNewAssembleShell::SolveSharpEdges() {
  while (misfits_.faces.Size()) {
    Edges sharp;
    for (const VyrHybNewFace* face : misfits_.faces) {
      for (const VyrHybNewFaceBounding* border : face->GetBorders()) {
        VyrHybNewEdge* const edge = border->GetEdge();
        if (edge->IsShared() && edge->GetFaceBorders().size() == 2 && edge->GetAngle() > kRazorBladeAngle) {
          sharp.Insert(edge);
        }
      }
    }
    if (!sharp.Size()) return;
    SolveOrientationProblems({sharp.begin(), sharp.end()}, kFoldedEdge);
  }
}

void VyrHybNewAssembleShell::SolveOrientationProblems(std::vector<VyrHybNewEdge*> edges, Blame blame) {
  if (LeavesProblemsToTheEnd()) {
    Edges small;
    for (VyrHybNewEdge* edge : edges) {
      if (edge->GetDegeneracy() == 2) small.Insert(edge);
    }
    // Edges shorter than the tolerance are tried first. If the faces fit once these are dealt
    // with, nothing else has to be given up.
    if (VyrHybNewEdge::DegenerateEdgeGroups(small)) {
      CheckOrientability(false);
      if (!misfits_.faces.Size()) return;
    }
  }
  // The widest gaps are the least sure to be meant as one edge. Edges with one gap are settled together.
  std::ranges::stable_sort(edges,
                           [](const VyrHybNewEdge* a, const VyrHybNewEdge* b) { return a->GetGap() > b->GetGap(); });
  // Read in advance, because the grouping below also compares edges that have been taken apart or
  // removed by then.
  std::vector<double> gaps;
  for (const VyrHybNewEdge* edge : edges) gaps.push_back(edge->GetGap());
  const double same = GetFactory()->GetTolerance().GetRelativePrecision();

  VyrListPtrVyrCell lostFaces, lostEdges;
  Faces discarded;
  bool isActive = false;
  for (std::size_t i = 0; i < edges.size(); ++i) {
    VyrHybNewEdge& edge = *edges[i];
    if (!edge.IsRemoved() && edge.GetFaceBorders().size() == 2) {
      isActive = true;
      // A gap above the resolution lets the merge be undone. Below it the edges coincide, and
      // faces have to go instead.
      if (gaps[i] > resolution_) {
        TakeApart(edge);
      } else {
        edge.CollectOriginalCells(lostFaces, lostEdges);
        ChooseFacesToDiscard(edge, discarded);
        if (LeavesProblemsToTheEnd() && edge.GetAngle() > kRazorBladeAngle) blame = kFoldedEdge;
      }
    }
    // Compares with the next gap: for 0.05, 0.05, 0.01 and a same of 0.001, the groups end at the
    // second and the third edge.
    const bool endsGroup = i + 1 == edges.size() || gaps[i] - gaps[i + 1] > same;
    if (!isActive || !endsGroup) continue;
    isActive = false;
    // Faces go only at the end of the group, so that its other edges are still judged with both
    // faces in place.
    for (VyrHybNewFace* face : discarded) {
      if (GetSuppressMode()) StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
      face->Remove(1);
    }
    discarded.RemoveAll();
    CheckOrientability(false);
    if (!misfits_.faces.Size()) break;
  }
  if (lostFaces.Size()) {
    TellDiscardedFaces(lostFaces, lostEdges,
                       blame == kFoldedEdge ? "TopOpIntJoinStopOnRBE_ERR_6619" : "TopOpIntJoinUnoriSkin_ERR_6622");
  }
}

void VyrHybNewAssembleShell::TakeApart(VyrHybNewEdge& edge) {
  // Noted while the edge is still whole.
  if (LeavesProblemsToTheEnd() && IsWarningWanted()) AppendEdgeForWarningBody(&edge);
  VyrHybNewEdge *first, *second;
  edge.Disassemble(first, second);
}

// The two lie on one another exactly: one is too many, and nothing tells which. A face that ends at a junction of
// several is kept for the sake of the others there.
void VyrHybNewAssembleShell::ChooseFacesToDiscard(const VyrHybNewEdge& edge, Faces& discarded) const {
  VyrHybNewFace* const faces[2] = {edge.GetHFace(1), edge.GetHFace(2)};
  if (faces[0] == faces[1]) VyrKronull();
  const bool atJunction[2] = {facesAtJunctions_.Contains(faces[0]), facesAtJunctions_.Contains(faces[1])};
  for (int i = 0; i < 2; ++i) {
    // Both faces go if both or neither lie at a junction; if just one does, the other goes.
    if (atJunction[0] == atJunction[1] || !atJunction[i]) discarded.Insert(faces[i]);
  }
}

void VyrHybNewAssembleShell::ThrowForMobiusReason() {
  // Gathered into local lists before ForgetFindings, so that the message does not depend on what
  // that drops.
  VyrListPtrVyrBody faceBodies(warned_.faces), edgeBodies(warned_.edges);
  faceBodies.Append(refused_.faces);
  edgeBodies.Append(refused_.edges);
  ForgetFindings();
  VyrThrowDiagnosis("TopOpIntJoinError_ERR_6618",
                    faceBodies.Size() ? VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6622", faceBodies, edgeBodies)
                                      : VyrMakeDiagnosis("TopOpIntJoinUnoriSkin_ERR_6621"));
}
