/*
 * Turns the input bodies into the working faces, edges, vertices and shells of the join, and
 * checks them before anything is merged. MakeHybTopo fixes the order: cells first, then the marks
 * of a local join, then the shells grown over the faces. CheckHybTopo works on the result and
 * deals with faces that lie on themselves. The walks over faces share the counter `stamp_`, and
 * each walk takes a new value to tell which faces it has met. The last two methods handle the
 * lists of cells that are to be matched: one rejects malformed lists, the other turns them into
 * groups of working vertices.
 */
#include <algorithm>

#include "InputOrder.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrHybErrors.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrHybNewShell.h"
#include "VyrHybNewVertex.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrShell.h"
#include "VyrVertex.h"

// Builds the working copies of the inputs.

void VyrHybNewAssembleShell::MakeHybTopo() {
  // The elder of two edges that are merged gives its curve: not that of the sheet which happens to come first.
  CreateHybCells(VyrOrderInputs(GetInputBodies()));
  // Needs the edges and borders made just before, since it looks up the working edge of each
  // listed cell and marks the faces around it.
  if (IsLocalJoinActive()) MarkLocalJoin();
  CreateHybShells();
  DumpFaces();
  Advance(4);
}

// Two orders are at work: the input list sets the order of the faces, while `order` sets the order
// in which their boundaries are made. The warning on shared cells comes after both, as it reads
// which bodies each cell belongs to.
void VyrHybNewAssembleShell::CreateHybCells(const VyrListPtrVyrBody& order) {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeHybTopo_NewAlgo\n";
  FreezeInputs();
  const bool sharesCells = CreateHybFaces(GetInputBodies(), order);
  if (faces_.empty()) throw VyrUnexpectedHybInput("there are no faces to join");
  if (sharesCells && IsWarningWanted()) WarnOfSharedCells();
  MarkInitialEdges();
}

// Goes over the bodies three times: for the faces, for their boundaries, and for the bodies that
// each face belongs to. The later passes use GetHFace without a test, so `order` may only name
// bodies whose faces the first pass has copied.
bool VyrHybNewAssembleShell::CreateHybFaces(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrBody& order) {
  const auto visitFaces = [](VyrBody* body, const auto& use) {
    VyrListPtrVyrDomain shells;
    body->GetAllDomains(shells, 2, 2);
    for (const VyrDomain* const shell : shells) {
      for (int i = 1; i <= shell->GetNbCells(); ++i) {
        short orientation = 1;
        auto* const face = static_cast<VyrFace*>(shell->GetCell(i, &orientation));
        use(face, orientation);
      }
    }
  };
  // Faces keep the order of the list, in which the first one orients its shell.
  for (VyrBody* const body : bodies) {
    if (VyrIsMissing({body})) continue;
    visitFaces(body, [this](VyrFace* face, short orientation) {
      // A face used by several shells gets one copy, with the orientation of its first use. An
      // orientation of -1 is kept and any other value counts as 1.
      if (!GetHFace(face)) CreateHFace(face, orientation == -1 ? -1 : 1);
    });
  }
  const int stamp = ++stamp_;
  for (VyrBody* const body : order) {
    if (!body) continue;
    visitFaces(body, [&](VyrFace* face, short) {
      VyrHybNewFace* const copy = GetHFace(face);
      // The stamp keeps a face that is used more than once from getting its boundaries twice.
      // Faces for which CreateBoundings answers true are kept for FindCulprits, which tells them
      // as touching themselves.
      if (copy->VisitFirst(stamp) && copy->CreateBoundings()) facesToSearch_.Insert(copy);
    });
  }
  bool sharesCells = false;
  for (VyrBody* const body : bodies) {
    // With |= AddBody runs for each face even when the answer is already true. A short-circuit
    // would leave later faces without their body.
    if (body) visitFaces(body, [&](VyrFace* face, short) { sharesCells |= GetHFace(face)->AddBody(body) == 1; });
  }
  return sharesCells;
}

void VyrHybNewAssembleShell::MarkInitialEdges() {
  const bool knowsSeams = IsAtLevel(VyrKroVersionLevel_JoinShell_EdgeTwiceInLoop);
  for (const auto& edge : edges_) {
    edge->SetInitialEdge();
    for (const VyrBody* body : edge->GetBodies()) {
      // Collects one entry for each border, not for each face. An edge with one face in body A and
      // two in body B is an initial border because of A; a seam lists the same face twice and is
      // marked as twice in its loop, from the level that knows seams.
      std::vector<const VyrHybNewFace*> faces;
      for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
        if (border->GetFace()->IsOf(body)) faces.push_back(border->GetFace());
      }
      if (faces.size() == 1) edge->SetInitialBorder();
      if (knowsSeams && faces.size() == 2 && faces[0] == faces[1]) edge->SetTwiceInLoop();
    }
  }
}

void VyrHybNewAssembleShell::MarkLocalJoin() {
  // All edges are shut out first, and then those named in the list are let in again. Entries that
  // are null, not edges, or without a working edge are passed over.
  for (const auto& edge : edges_) edge->SetExcludedFromLocalJoin(true);
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) {
    out << " --- Dump Input Cells for Local Join --- nbCells = " << GetCellsToMerge().Size() << "\n";
    for (int i = 1; i <= GetCellsToMerge().Size(); ++i) {
      const VyrCell* const cell = GetCellsToMerge()[i];
      out << "       --> Cell (" << i << ") = " << (cell ? cell->GetTag() : 0) << "\n";
    }
  }
  for (const VyrCell* cell : GetCellsToMerge()) {
    if (!cell || cell->GetDimension() != 1) continue;
    VyrHybNewEdge* const edge = GetHEdge(static_cast<const VyrEdge*>(cell));
    if (!edge) continue;
    edge->SetExcludedFromLocalJoin(false);
    // ForEachPairOfFaces looks only at faces with this mark while a local join is active.
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) border->GetFace()->SetLocalJoinFace();
    if (!IsDumpActive()) continue;
    out << "  --> Local Join on Edge = ";
    edge->DumpTags(out);
    out << "\n";
  }
}

void VyrHybNewAssembleShell::CreateHybShells() {
  const int stamp = ++stamp_;
  bool isCoherent = true;
  for (const auto& face : faces_) {
    // Grow gets the same stamp for all shells, so a face reached by an earlier shell does not
    // start another one.
    if (face->IsRemoved() || face->IsVisited(stamp)) continue;
    shells_.push_back(std::make_unique<VyrHybNewShell>(static_cast<int>(shells_.size()) + 1));
    // Grow must run for each shell, which &= ensures even after an incoherent one. Incoherence is
    // reported below, but the shells are kept.
    isCoherent &= shells_.back()->Grow(face.get(), stamp);
  }
  if (isCoherent) return;
  VyrKroOutput::GetOut() << " !!! WNG, input skins have incoherent topology!! \n\n";
  if (IsHybCheckActive()) VyrKronull();
}

void VyrHybNewAssembleShell::CheckHybTopo() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybNewAssembleShell::CheckHybTopo_NewAlgo\n";
  VyrHybMergeFilters& exact = GetOrCreateMergeFilter(0, 0);
  // This part only reports: short and closed edges are named in the output and stay as they are.
  if (IsHybCheckActive()) {
    for (const auto& edge : edges_) {
      if (edge->IsRemoved() || edge->IsExcludedFromLocalJoin()) continue;
      const bool isShort = edge->GetDegeneracy() == 1;
      if (!isShort && !edge->IsClosed()) continue;
      edge->DumpTags(out);
      out << (isShort ? " is invalid because degenerated \n" : " is invalid because mono-vertex \n");
    }
  }
  // Faces that lie on themselves along two neighbouring edges lose the fold.
  Edges folded;
  Faces foldedFaces;
  for (std::size_t i = 0, count = faces_.size(); i < count; ++i) {
    VyrHybNewFace& face = *faces_[i];
    if (face.IsRemoved() || face.GetNbBorders() < 2) continue;
    const bool isFolded = face.CheckAutoIntersection(folded);
    if (isFolded) foldedFaces.Insert(&face);
    // Folded faces are told in the normal dump, the others only in the long one.
    if (!(isFolded ? IsDumpActive() : IsDumpLongActive())) continue;
    out << "CheckHybTopo face = " << face.GetCell()->GetTag()
        << (isFolded ? "  --> Face invalide - AutoIntersection : " : "  --> Face valide : ") << face.GetNbBorders()
        << " edges\n";
  }
  // Below this level the folded faces are removed or end the join with an error, and emptying the
  // set makes the loop below do nothing. From this level on the faces stay and their edges are
  // merged instead.
  if (!IsAtLevel(VyrKroVersionLevel_Join_SolveAllAutoMerging)) {
    TreatAutoMergingFaces(foldedFaces, folded);
    folded.RemoveAll();
  }
  for (VyrHybNewEdge* edge : folded) {
    // Tested at each turn, so an edge that went while an earlier one was solved is passed over.
    if (!edge->IsRemoved()) edge->SolveAutoMerging(exact);
  }
  Advance(3);
}

// ---- Cells that belong together whatever the tolerance says

void VyrHybNewAssembleShell::CheckMatchingCells() const {
  for (const VyrListPtrVyrCell& cells : GetListOfListOfCellsToMatch()) {
    const auto isOdd = [&](const VyrCell* cell) {
      // The null test comes first and the search stops at the first odd cell, so cells[1] is not
      // read when it is null. Two vertices or two edges pass; a vertex with an edge, or two faces,
      // throw. An empty list passes.
      return !cell || cell->GetDimension() > 1 || cell->GetDimension() != cells[1]->GetDimension();
    };
    if (std::ranges::any_of(cells, isOdd)) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  }
}

std::vector<std::vector<VyrHybNewVertex*>> VyrHybNewAssembleShell::FindMatchingVertices() {
  std::vector<std::vector<VyrHybNewVertex*>> groups;
  VyrHashTable<VyrHybNewVertex> known;  // a vertex belongs to the first group that names it
  // Runs parallel to `known`: the vertex that Locate numbers n has its group at n - 1. Both grow
  // together in `add`.
  std::vector<int> groupOf;
  const auto add = [&](VyrHybNewVertex* vertex, int group) {
    if (!known.Insert(vertex)) return;
    groupOf.push_back(group);
    groups[group].push_back(vertex);
  };
  const auto getGroup = [&](VyrHybNewVertex* vertex) {
    if (!known.Contains(vertex)) {
      groups.emplace_back();
      add(vertex, static_cast<int>(groups.size()) - 1);
    }
    return groupOf[known.Locate(vertex) - 1];
  };
  for (const VyrListPtrVyrCell& cells : GetListOfListOfCellsToMatch()) {
    if (!cells.Size() || cells[1]->GetDimension() != 0) continue;
    // Opened before the vertices are looked up, so a group can stay empty or hold a single vertex.
    groups.emplace_back();
    for (VyrCell* cell : cells) {
      VyrHybNewVertex* const vertex = GetHVtx(static_cast<VyrVertex*>(cell));
      if (vertex) add(vertex, static_cast<int>(groups.size()) - 1);
    }
  }
  // Of edges the ends belong together that lie near each other.
  for (const VyrListPtrVyrCell& cells : GetListOfListOfCellsToMatch()) {
    if (!cells.Size() || cells[1]->GetDimension() != 1) continue;
    const VyrHybNewEdge* const first = GetHEdge(static_cast<VyrEdge*>(cells[1]));
    // Each edge is compared with the first of its list, not with the others. If the first has no
    // working edge, the whole list is left out.
    for (int i = 2; first && i <= cells.Size(); ++i) {
      const VyrHybNewEdge* const edge = GetHEdge(static_cast<VyrEdge*>(cells[i]));
      if (!edge) continue;
      VyrHybNewVertex* const ends[2] = {first->GetStartVertex(), first->GetEndVertex()};
      VyrHybNewVertex* others[2] = {edge->GetStartVertex(), edge->GetEndVertex()};
      const auto isNear = [&](int a, int b) { return ends[a]->CanMergeWith(others[b], GetTolerance()); };
      // Handles edges that run in opposite directions. If the first goes from P to Q and this one
      // from Q to P, the swap puts both ends at P under index 0.
      if (!isNear(0, 0) && isNear(0, 1)) std::swap(others[0], others[1]);
      for (int end = 0; end < 2; ++end) {
        // Ends beyond the tolerance stay apart although their edges are listed together. A group
        // for the first edge's end is only opened once a partner is near.
        if (isNear(end, end)) add(others[end], getGroup(ends[end]));
      }
    }
  }
  return groups;
}
