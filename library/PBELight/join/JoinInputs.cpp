/*
 * Turns the input bodies of a join into working copies and looks those over for edges and faces
 * that would spoil it. MakeHybTopo copies the faces with their borders, marks how the edges stood
 * at the start, opens the chosen edges of a local join, and then makes the shells. CheckHybTopo
 * reads those copies, so they have to be there first; faces that lie on themselves are mended at
 * their edges or taken out, depending on the level of the join. The copies live in the shared
 * JoinCells.
 */
#include "JoinInputs.h"

#include <algorithm>

#include "InputOrder.h"
#include "JoinCells.h"
#include "VyrAllDomainsOf.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtHybAssemble.h"
#include "VyrFace.h"
#include "VyrFaceBoundaryIntersectionChecker.h"
#include "VyrHybErrors.h"
#include "VyrHybMergeFilters.h"
#include "VyrHybNewFace.h"
#include "VyrHybNewFaceBounding.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrVertex.h"

JoinInputs::JoinInputs(JoinCells& cells) : cells_(cells), join_(cells.GetJoin()) {}

void JoinInputs::MakeHybTopo() {
  // The elder of two edges that are merged gives its curve: not that of the sheet which happens to come first.
  CreateHybCells(VyrOrderInputs(join_.GetInputBodies()));
  // The marks sit on copied edges, so the copies have to exist by now.
  if (join_.IsLocalJoinActive()) MarkLocalJoin();
  cells_.CreateHybShells();
  cells_.Dump();
  join_.Advance(4);
}

void JoinInputs::CreateHybCells(const VyrListPtrVyrBody& order) {
  if (join_.IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybNewAssembleShell::MakeHybTopo_NewAlgo\n";
  const bool sharesCells = CreateHybFaces(join_.GetInputBodies(), order);
  // An empty list and bodies without faces both end here.
  if (cells_.GetFaces().empty()) throw VyrUnexpectedHybInput("there are no faces to join");
  if (sharesCells && cells_.GetFindings().IsWarningWanted()) cells_.GetFindings().WarnOfSharedCells();
  MarkInitialEdges();
}

// Three passes: one copy for a face, then its borders, then the bodies that hold it. A face that
// two bodies share gets a single copy, since GetHFace already finds it the second time.
bool JoinInputs::CreateHybFaces(const VyrListPtrVyrBody& bodies, const VyrListPtrVyrBody& order) {
  const auto visitFaces = [](VyrBody* body, const auto& use) {
    for (const VyrShell* const shell : VyrAllDomainsOf<VyrShell>(body)) {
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
      if (!cells_.GetHFace(face)) cells_.CreateHFace(face, orientation == -1 ? -1 : 1);
    });
  }
  const int stamp = cells_.TakeStamp();
  for (VyrBody* const body : order) {
    if (!body) continue;
    visitFaces(body, [&](VyrFace* face, short) {
      VyrHybNewFace* const copy = cells_.GetHFace(face);
      // The stamp lets a face that comes up in several bodies make its borders once. A true answer
      // from CreateBoundings puts the face among the suspects.
      if (copy->VisitFirst(stamp) && copy->CreateBoundings()) cells_.GetFindings().AddSuspect(copy);
    });
  }
  bool sharesCells = false;
  for (VyrBody* const body : bodies) {
    // The |= does not cut the call short: AddBody has to run for the remaining faces even when a
    // shared one has been found.
    if (body) visitFaces(body, [&](VyrFace* face, short) { sharesCells |= cells_.GetHFace(face)->AddBody(body) == 1; });
  }
  return sharesCells;
}

// Borders are counted body by body. An edge shared by two bodies with one face in each was free in
// both, so it counts as an initial border although two faces meet there.
void JoinInputs::MarkInitialEdges() {
  const bool knowsSeams = join_.IsAtLevel(VyrKroVersionLevel_JoinShell_EdgeTwiceInLoop);
  for (const auto& edge : cells_.GetEdges()) {
    edge->SetInitialEdge();
    for (const VyrBody* body : edge->GetBodies()) {
      std::vector<const VyrHybNewFace*> faces;
      for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) {
        if (border->GetFace()->IsOf(body)) faces.push_back(border->GetFace());
      }
      if (faces.size() == 1) edge->SetInitialBorder();
      // A face that runs along the edge twice, as a cylinder does at its seam, is in the list
      // twice.
      if (knowsSeams && faces.size() == 2 && faces[0] == faces[1]) edge->SetTwiceInLoop();
    }
  }
}

void JoinInputs::MarkLocalJoin() {
  // Shut out first, then let in again by the list. Without edges in that list every edge stays
  // excluded.
  for (const auto& edge : cells_.GetEdges()) edge->SetExcludedFromLocalJoin(true);
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) {
    out << " --- Dump Input Cells for Local Join --- nbCells = " << join_.GetCellsToMerge().Size() << "\n";
    for (int i = 1; i <= join_.GetCellsToMerge().Size(); ++i) {
      const VyrCell* const cell = join_.GetCellsToMerge()[i];
      out << "       --> Cell (" << i << ") = " << (cell ? cell->GetTag() : 0) << "\n";
    }
  }
  for (const VyrCell* cell : join_.GetCellsToMerge()) {
    if (!cell || cell->GetDimension() != 1) continue;
    VyrHybNewEdge* const edge = cells_.GetHEdge(static_cast<const VyrEdge*>(cell));
    if (!edge) continue;
    edge->SetExcludedFromLocalJoin(false);
    for (const VyrHybNewFaceBounding* border : edge->GetFaceBorders()) border->GetFace()->SetLocalJoinFace();
    if (!join_.IsDumpActive()) continue;
    out << "  --> Local Join on Edge = ";
    edge->DumpTags(out);
    out << "\n";
  }
}

void JoinInputs::CheckHybTopo() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (join_.IsDumpActive()) out << "\nVyrHybNewAssembleShell::CheckHybTopo_NewAlgo\n";
  VyrHybMergeFilters& exact = cells_.GetMerges().GetOrCreateMergeFilter(0, 0);
  if (join_.IsHybCheckActive()) {
    for (const auto& edge : cells_.GetEdges()) {
      if (edge->IsRemoved() || edge->IsExcludedFromLocalJoin()) continue;
      const bool isShort = edge->GetDegeneracy() == 1;
      if (!isShort && !edge->IsClosed()) continue;
      edge->DumpTags(out);
      out << (isShort ? " is invalid because degenerated \n" : " is invalid because mono-vertex \n");
    }
  }
  // Faces that lie on themselves along two neighbouring edges lose the fold.
  VyrHashTable<VyrHybNewEdge> folded;
  VyrHashTable<VyrHybNewFace> foldedFaces;
  for (std::size_t i = 0, count = cells_.GetFaces().size(); i < count; ++i) {
    VyrHybNewFace& face = *cells_.GetFaces()[i];
    // With fewer than two borders there are no two neighbouring edges to compare.
    if (face.IsRemoved() || face.GetNbBorders() < 2) continue;
    const bool isFolded = face.CheckAutoIntersection(folded);
    if (isFolded) foldedFaces.Insert(&face);
    if (!(isFolded ? join_.IsDumpActive() : join_.IsDumpLongActive())) continue;
    out << "CheckHybTopo face = " << face.GetCell()->GetTag()
        << (isFolded ? "  --> Face invalide - AutoIntersection : " : "  --> Face valide : ") << face.GetNbBorders()
        << " edges\n";
  }
  if (!join_.IsAtLevel(VyrKroVersionLevel_Join_SolveAllAutoMerging)) {
    // Older levels give up the whole faces. The table is emptied so that the loop below finds no
    // edge to fold.
    TreatAutoMergingFaces(foldedFaces, folded);
    folded.RemoveAll();
  }
  for (VyrHybNewEdge* edge : folded) {
    if (!edge->IsRemoved()) edge->SolveAutoMerging(exact);
  }
  join_.Advance(3);
}

// Takes out faces that lie on themselves, after telling of them. From the one-shot level on that
// is up to TellDiscardedFaces, which may throw; below it, suppress mode stores the faces, and
// otherwise a diagnosis with the crossings is raised.
void JoinInputs::TreatAutoMergingFaces(const VyrHashTable<VyrHybNewFace>& faces,
                                       const VyrHashTable<VyrHybNewEdge>& edges) {
  constexpr const char* kKey = "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555";
  if (!faces.Size()) return;
  VyrListPtrVyrCell cells;
  for (const VyrHybNewFace* face : faces) cells.Append(face->GetOriginCell());
  if (join_.IsAtLevel(VyrKroVersionLevel_Assemble_OneShot)) {
    // Without an edge to show, the faces stay.
    if (!edges.Size()) return;
    VyrListPtrVyrCell faceCells, edgeCells;
    for (const VyrHybNewEdge* edge : edges) edge->CollectOriginalCells(faceCells, edgeCells);
    cells_.GetFindings().TellDiscardedFaces(faceCells, edgeCells, kKey);
  } else if (!join_.GetSuppressMode()) {
    VyrBody* const body = join_.MakeBodyOfCells(cells);
    VyrTopData data(join_.GetSoftwareConfiguration());
    const std::unique_ptr<VyrFaceBoundaryIntersectionChecker> checker(
        VyrCreateFaceBoundaryIntersectionChecker(join_.GetFactory(), &data, body));
    checker->SetDiagnosisMode(1);
    checker->SetTopologicalResultMode(1);
    checker->Run();
    VyrListPtrVyrBody shown{body};
    if (VyrBody* crossings = checker->GetResult()) shown.Append(crossings);
    VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, shown));
  }
  for (VyrHybNewFace* face : faces) {
    if (join_.GetSuppressMode()) join_.StoreSuppressedFaces(static_cast<VyrFace*>(face->GetOriginCell()));
    face->Remove(1);
  }
}

void JoinInputs::CheckMatchingCells(const VyrExtHybAssemble& join) {
  for (const VyrListPtrVyrCell& cells : join.GetListOfListOfCellsToMatch()) {
    // A group of two edges and a vertex fails, as the vertex has dimension 0 and the first cell 1.
    // Lists count from 1, so cells[1] is the first cell; if it is null, its own turn comes before
    // the others are compared with it. An empty group passes.
    const auto isOdd = [&](const VyrCell* cell) {
      return !cell || cell->GetDimension() > 1 || cell->GetDimension() != cells[1]->GetDimension();
    };
    if (std::ranges::any_of(cells, isOdd)) throw VyrTopOpIntError("TopOpIntHybOpInvalidRunManagement_ERR_7551");
  }
}
