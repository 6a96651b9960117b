/*
 * Finds groups of faces that cannot be turned to fit each other, and takes merges apart or drops
 * faces until they can. LeavesProblemsToTheEnd chooses between rounds of checking and repairing,
 * and a single pass over misfit edges that were noted before. CheckOrientability fills
 * misfitFaces_, and on request misfitEdges_; the repairs read both tables, so a change to the
 * merges has to be followed by a new check. Merges with a gap above the resolution are undone,
 * while at narrower ones faces are discarded. If no repair helps, the join ends in
 * ThrowForMobiusReason.
 */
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
#include "VyrHybNewVertex.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrTolerance.h"

// The table of misfit edges is the one that JoinCells hands out, not a copy:
// AnalyzeOrientationAtOnce starts from what is already in it, and clearing it here clears it
// there.
JoinOrienter::JoinOrienter(JoinCells& cells)
    : cells_(cells),
      findings_(cells.GetFindings()),
      join_(cells.GetJoin()),
      misfitEdges_(cells.GetEdgesWithOrientationProblem()) {}

// The verdict holds for all faces that one walk reaches, so misfitFaces_ gets the whole group and
// not just the faces at the bad edge. Without findProblems the misfit edges stay as they are.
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
    // Faces are only ever added to this table. One that has been at a junction keeps its
    // protection from being discarded, even if the junction is taken apart later.
    if (edge->IsRemoved() || edge->GetFaceBorders().size() < 3) continue;
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) facesAtJunctions_.Insert(border->GetFace());
  }
}

void JoinOrienter::AnalyzeOrientation() {
  if (!cells_.LeavesProblemsToTheEnd()) {
    AnalyzeOrientationAtOnce();
    return;
  }
  // Without a merge no check is run, and facesAtJunctions_ stays empty.
  if (!cells_.GetMerges().HasMerged()) return;
  // The bound is fixed before the first round: with 5 faces there are at most 5 rounds, and
  // misfits left after the fifth throw.
  for (int rounds = cells_.GetNbRemainingFaces(); rounds > 0; --rounds) {
    CheckOrientability(true);
    if (misfitFaces_.Size()) LeaveOutTwistedStrips();
    // Without an edge to blame further rounds would change nothing.
    if (misfitFaces_.Size() && !misfitEdges_.Size()) findings_.ThrowForMobiusReason();
    SolveEdgesWithProblems();
    // With no face left misfitFaces_ would be empty as well and look like success, so this test
    // has to come first.
    if (!cells_.GetNbRemainingFaces()) findings_.ThrowForMobiusReason();
    if (!misfitFaces_.Size()) break;
    if (rounds == 1) findings_.ThrowForMobiusReason();
  }
  findings_.WarnOfDisassembledEdges();
}

// Older models were refused sooner.
void JoinOrienter::AnalyzeOrientationAtOnce() {
  // At these levels nothing is repaired. A noted edge is only a suspicion, so its group is walked
  // again in the present state before the join is refused.
  if (!join_.IsAtLevel(VyrKroVersionLevel_Join_ReduceFailures) && !join_.GetFailsafeMode()) {
    for (const VyrHybNewEdge* edge : misfitEdges_) {
      if (edge->IsRemoved() || edge->GetFaceBorders().size() != 2 || edge->GetHFace(1)->IsRemoved()) continue;
      Faces reached;
      if (!VyrHybOrientation::Check(edge->GetHFace(1), reached, nullptr)) findings_.ThrowForMobiusReason();
    }
    return;
  }
  if (!misfitEdges_.Size()) return;
  // Called with false, since the edges noted earlier are still needed by SolveEdgesWithProblems,
  // after the sharp ones have been dealt with.
  CheckOrientability(false);
  SolveSharpEdges();
  SolveEdgesWithProblems();
  if (misfitFaces_.Size()) findings_.ThrowForMobiusReason();
}

namespace {

// A stretch of a face between two edges that run together within the tolerance, each with one neighbour.
struct Strip {
  VyrHybNewFaceBounding* sides[2];
  VyrHybNewFaceBounding* neighbours[2];

  // Below 0 where the neighbours lie the other way round than the sides that they were merged with.
  double GetTwist() const {
    // Adds up, over both ends, the scalar product of the offset between the sides and that between
    // the neighbours. With the sides at heights 0 and 1 and their neighbours at 1 and 0, each end
    // gives -1 * 1, in all -2.
    double sum = 0;
    for (VyrHybNewVertex* const end : {sides[0]->GetFirstVertex(), sides[0]->GetLastVertex()}) {
      const auto getPlace = [end](const VyrHybNewFaceBounding* border) {
        // The edges may run in opposite directions, so the vertex decides which end point is
        // meant. An edge that does not start there is taken to end there, which holds because the
        // two edges of a strip share both vertices.
        return border->GetPoint(border->GetEdge()->GetStartVertex() == end ? 1 : 2);
      };
      sum += (getPlace(sides[0]) - getPlace(sides[1])) * (getPlace(neighbours[0]) - getPlace(neighbours[1]));
    }
    return sum;
  }
};

std::vector<Strip> FindTwistedStrips(const JoinOrienter::Faces& faces) {
  const auto isPair = [](const VyrHybNewEdge* edge) { return edge->GetFaceBorders().size() == 2; };
  std::vector<Strip> strips;
  for (const VyrHybNewFace* const face : faces) {
    for (VyrHybNewFaceBounding* const side : face->GetBorders()) {
      const VyrHybNewEdge* const edge = side->GetEdge();
      if (!isPair(edge)) continue;
      for (const VyrHybNewEdge* const other : edge->GetStartVertex()->GetEdges()) {
        // Looking around the start vertex is enough, as a partner has to share both ends. The
        // order of tags keeps a pair from coming up again with its roles swapped.
        if (other->GetTag() <= edge->GetTag() || !isPair(other) || edge->GetNbCommonVertices(other) != 2) continue;
        const auto &near = edge->GetFaceBorders(), &far = other->GetFaceBorders();
        // Each edge has two borders: one on this face, the other on the neighbour. If neither
        // border of the other edge lies on this face, back is 1 and the test below rejects the
        // pair.
        const int own = near[0] == side ? 0 : 1, back = far[0]->GetFace() == face ? 0 : 1;
        const Strip strip{{side, far[back]}, {near[1 - own], far[1 - back]}};
        const VyrHybNewFace* const next[] = {strip.neighbours[0]->GetFace(), strip.neighbours[1]->GetFace()};
        if (far[back]->GetFace() != face || next[0] == face || next[1] == face || next[0] == next[1]) continue;
        // Elsewhere the face would fall in two.
        const bool isAtEnd = side->FindNeighbourBorder(1) == far[back] || side->FindNeighbourBorder(2) == far[back];
        if (isAtEnd && strip.GetTwist() < 0) strips.push_back(strip);
      }
    }
  }
  // The most negative twist comes first, so -2 is tried before -0.5.
  std::ranges::stable_sort(strips, {}, &Strip::GetTwist);
  return strips;
}

}  // namespace

// Where faces slip by more than a strip is wide, each side of it may have found the other one's neighbour. Without the
// strip the two neighbours meet.
void JoinOrienter::LeaveOutTwistedStrips() {
  for (const Strip& strip : FindTwistedStrips(misfitFaces_)) {
    VyrHybNewEdge* edges[2];
    VyrHybCommonPart part;
    // The strips were listed once, before the first was left out. An earlier turn may have
    // detached borders that a later strip shares.
    if (std::ranges::any_of(strip.sides, &VyrHybNewFaceBounding::IsDetached) ||
        std::ranges::any_of(strip.neighbours, &VyrHybNewFaceBounding::IsDetached)) {
      continue;
    }
    for (const int k : {0, 1}) edges[k] = strip.neighbours[k]->GetEdge();
    VyrHybMergeFilters& filter = cells_.GetMerges().GetOrCreateMergeFilter(1, 0);
    // Tried while the strip is still in place, because nothing below attaches a side again.
    // Neighbours without a common part leave the strip untouched.
    if (!VyrHybNewEdge::CreateMergeEcrv(filter, edges[0], 0, edges[1], 0, part, true)) continue;
    for (VyrHybNewFaceBounding* const side : strip.sides) side->Detach();
    if (VyrHybNewEdge::CreateMergeEcrv(filter, edges[0], -1, edges[1], -1, part, true)) {
      edges[0]->MergeWith(edges[1], part);
    }
    // The misfit edges are collected anew too, as AnalyzeOrientation goes on to ask whether there
    // is still an edge to blame.
    CheckOrientability(true);
    if (!misfitFaces_.Size()) return;
  }
}

void JoinOrienter::SolveEdgesWithProblems() {
  while (misfitFaces_.Size() && misfitEdges_.Size()) {
    std::vector<VyrHybNewEdge*> edges;
    for (VyrHybNewEdge* edge : misfitEdges_) {
      if (!edge->IsRemoved() && edge->GetFaceBorders().size() == 2) edges.push_back(edge);
    }
    // Emptied before the solving, whose own checks do not refill it. The loop therefore ends
    // unless the solving puts further edges in.
    misfitEdges_.RemoveAll();
    SolveOrientationProblems(edges, kUnorientableSkin);
  }
}

void JoinOrienter::SolveSharpEdges() {
  while (misfitFaces_.Size()) {
    // Collected anew in each turn, as the misfit faces change with each solution. The table takes
    // an edge once although it is met from both of its faces.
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
  // Noted before anything is taken apart, so that the grouping does not depend on what becomes of
  // the edges.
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
    // Gaps of 0.05, 0.05 and 0.02 make two groups, if same is far smaller than 0.03. The edge at
    // 0.02 is only touched if the check after the first group still finds misfits.
    const bool endsGroup = i + 1 == edges.size() || gaps[i] - gaps[i + 1] > same;
    if (!isActive || !endsGroup) continue;
    isActive = false;
    // Faces go only at the end of a group, so its edges are all judged with the faces still there,
    // and a face chosen at two edges is removed once.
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
    // If just one of them is at a junction the other one goes; if both are or neither is, both go.
    if (atJunction[0] == atJunction[1] || !atJunction[i]) discarded.Insert(faces[i]);
  }
}
