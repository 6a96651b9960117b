#include "JoinOrienter.h"

#include <algorithm>
#include <cmath>

#include "JoinCells.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybNewEdge.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrTolerance.h"

JoinOrienter::JoinOrienter(JoinCells& cells)
    : cells_(cells),
      findings_(cells.GetFindings()),
      join_(cells.GetJoin()),
      misfitEdges_(cells.GetEdgesWithOrientationProblem()) {}

void JoinOrienter::CheckOrientability(bool findProblems) {
  misfitFaces_.RemoveAll();
  if (findProblems) misfitEdges_.RemoveAll();
  Faces done;
  for (const auto& face : cells_.GetFaces()) {
    if (face->IsRemoved() || done.Contains(face.get())) continue;
    Faces reached;
    const bool fits = VyrHybOrientation::Check(face.get(), reached, findProblems ? &misfitEdges_ : nullptr);
    done.Insert(reached);
    if (!fits) misfitFaces_.Insert(reached);
  }
  if (!cells_.LeavesProblemsToTheEnd()) return;
  for (const auto& edge : cells_.GetEdges()) {
    if (edge->IsRemoved() || edge->GetFaceBorders().size() < 3) continue;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) facesAtJunctions_.Insert(border->GetFace());
  }
}

void JoinOrienter::AnalyzeOrientation() {
  if (!cells_.LeavesProblemsToTheEnd()) {
    AnalyzeOrientationAtOnce();
    return;
  }
  if (!cells_.GetMerges().HasMerged()) return;
  for (int rounds = cells_.GetNbRemainingFaces(); rounds > 0; --rounds) {
    CheckOrientability(true);
    // Without an edge to blame further rounds would change nothing.
    if (misfitFaces_.Size() && !misfitEdges_.Size()) findings_.ThrowForMobiusReason();
    SolveEdgesWithProblems();
    if (!misfitFaces_.Size()) break;
    if (rounds == 1 || !cells_.GetNbRemainingFaces()) findings_.ThrowForMobiusReason();
  }
  findings_.WarnOfDisassembledEdges();
}

// Older models were refused sooner.
void JoinOrienter::AnalyzeOrientationAtOnce() {
  if (!join_.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) && !join_.GetFailsafeMode()) {
    for (const VyrHybNewEdge* edge : misfitEdges_) {
      if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetHFace(1)->IsRemoved()) continue;
      Faces reached;
      if (!VyrHybOrientation::Check(edge->GetHFace(1), reached, nullptr)) findings_.ThrowForMobiusReason();
    }
    return;
  }
  if (!misfitEdges_.Size()) return;
  CheckOrientability(false);
  SolveSharpEdges();
  SolveEdgesWithProblems();
  if (misfitFaces_.Size()) findings_.ThrowForMobiusReason();
}

void JoinOrienter::SolveEdgesWithProblems() {
  while (misfitFaces_.Size() && misfitEdges_.Size()) {
    std::vector<VyrHybNewEdge*> edges;
    for (VyrHybNewEdge* edge : misfitEdges_) {
      if (!edge->IsRemoved() && edge->GetFaceBorders().size() == 2) edges.push_back(edge);
    }
    misfitEdges_.RemoveAll();
    SolveOrientationProblems(edges, kUnorientableSkin);
  }
}

void JoinOrienter::SolveSharpEdges() {
  while (misfitFaces_.Size()) {
    Edges sharp;
    for (const VyrHybNewFace* face : misfitFaces_) {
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

void JoinOrienter::SolveOrientationProblems(std::vector<VyrHybNewEdge*> edges, Blame blame) {
  if (cells_.LeavesProblemsToTheEnd()) {
    Edges small;
    for (VyrHybNewEdge* edge : edges) {
      if (edge->GetDegeneracy() == 2) small.Insert(edge);
    }
    if (VyrHybNewEdge::DegenerateEdgeGroups(small)) {
      CheckOrientability(false);
      if (!misfitFaces_.Size()) return;
    }
  }
  // The widest gaps are the least sure to be meant as one edge. Edges with one gap are settled together.
  std::ranges::stable_sort(edges,
                           [](const VyrHybNewEdge* a, const VyrHybNewEdge* b) { return a->GetGap() > b->GetGap(); });
  std::vector<double> gaps;
  for (const VyrHybNewEdge* edge : edges) gaps.push_back(edge->GetGap());
  const double same = join_.GetFactory()->GetTolerance().GetRelativePrecision();

  VyrListPtrVyrCell lostFaces, lostEdges;
  Faces discarded;
  bool isActive = false;
  for (std::size_t i = 0; i < edges.size(); ++i) {
    VyrHybNewEdge& edge = *edges[i];
    if (!edge.IsRemoved() && edge.GetFaceBorders().size() == 2) {
      isActive = true;
      if (gaps[i] > cells_.GetResolution()) {
        TakeApart(edge);
      } else {
        edge.CollectOriginalCells(lostFaces, lostEdges);
        ChooseFacesToDiscard(edge, discarded);
        if (cells_.LeavesProblemsToTheEnd() && edge.GetAngle() > kRazorBladeAngle) blame = kFoldedEdge;
      }
    }
    const bool endsGroup = i + 1 == edges.size() || gaps[i] - gaps[i + 1] > same;
    if (!isActive || !endsGroup) continue;
    isActive = false;
    for (VyrHybNewFace* face : discarded) {
      if (join_.GetSuppressMode()) join_.StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
      face->Remove(1);
    }
    discarded.RemoveAll();
    CheckOrientability(false);
    if (!misfitFaces_.Size()) break;
  }
  if (lostFaces.Size()) {
    findings_.TellDiscardedFaces(
        lostFaces, lostEdges,
        blame == kFoldedEdge ? "TopOpIntJoinStopOnRBE_ERR_6619" : "TopOpIntJoinUnoriSkin_ERR_6622");
  }
}

void JoinOrienter::TakeApart(VyrHybNewEdge& edge) {
  if (cells_.LeavesProblemsToTheEnd() && findings_.IsWarningWanted()) findings_.AppendEdgeForWarningBody(&edge);
  VyrHybNewEdge *first, *second;
  edge.Disassemble(first, second);
}

// The two lie on one another exactly: one is too many, and nothing tells which. A face that ends at a junction of
// several is kept for the sake of the others there.
void JoinOrienter::ChooseFacesToDiscard(const VyrHybNewEdge& edge, Faces& discarded) const {
  VyrHybNewFace* const faces[2] = {edge.GetHFace(1), edge.GetHFace(2)};
  if (faces[0] == faces[1]) VyrKronull();
  const bool atJunction[2] = {facesAtJunctions_.Contains(faces[0]), facesAtJunctions_.Contains(faces[1])};
  for (int i = 0; i < 2; ++i) {
    if (atJunction[0] == atJunction[1] || !atJunction[i]) discarded.Insert(faces[i]);
  }
}
