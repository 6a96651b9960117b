/*
 * Prepares the working copies on which the merges operate and checks them before and after. If the
 * tolerance is larger than the resolution, a delegate first joins the inputs at the resolution,
 * and its result takes their place as the source of the copies. MakeHybTopo makes one copy for
 * each distinct face and numbers the connected shells; CheckLocalJoin and CheckHybTopo then set
 * edges aside and drop faces that have collapsed or overlap themselves. All of them work on faces_
 * and edgeChain_, and dropped faces are reported to the journal before they are discarded.
 */
#include <algorithm>
#include <utility>

#include "VyrBody.h"
#include "VyrConfusionCrvCrv.h"
#include "VyrCreateTopAssemble.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssemble.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybErrors.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrPCurve.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTopCheckJournal.h"

// The first pass, and the working copies of the inputs before and after the merges.

namespace {

// Visits the cells of two-dimensional domains and passes over wires and volumes. The orientation
// handed on is either -1 or 1: whatever is not -1, such as 0, counts as 1.
template <class Treat>
void ForAllFaces(const VyrBody& body, Treat treat) {
  for (const VyrDomain* const shell : VyrDomainsOf(&body)) {
    if (shell->GetDimension() != 2) continue;
    for (int j = 1; j <= shell->GetNbCells(); ++j) {
      short orientation = 1;
      VyrCell* const face = shell->GetCell(j, &orientation);
      treat(static_cast<VyrFace*>(face), static_cast<short>(orientation == -1 ? -1 : 1));
    }
  }
}

}  // namespace

// ---- First pass

void VyrHybAssembleShell::MakeJoinFirstPass() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeJoinFirstPass\n";
  if (firstPassResult_) VyrKronull();
  // With a resolution of 0.001 and a tolerance of 0.1, the first join runs at 0.001 and this one
  // merges the rest at 0.1. The delegate's tolerance equals the resolution, so the same test fails
  // there and no third pass starts. A given list of cells to merge rules the first pass out.
  if (GetFirstPassMode() && resolution_ < GetTolerance() && !GetCellsToMergeMode()) {
    firstPassDone_ = true;
    if (IsDumpActive()) {
      out << "MakeJoinFirstPass : Tol = " << GetTolerance() << "--> First Pass a la resolution";
    }
    RunFirstPass();
  }
  Advance(0, 0);
}

void VyrHybAssembleShell::RunFirstPass() {
  // The delegate is told below neither to freeze nor to check its report, and MakeHybTopo will see
  // just the result of the first pass. If the report is to be checked, the inputs therefore have
  // to be frozen here.
  const bool freezes = VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_Journal_InternalEdges) &&
                       GetCheckReport() &&
                       (IsCheckJournalActive() || IsRunningInYrk() || VyrTopCheckJournal::CheckOn());
  for (VyrBody* body : GetInputBodies()) {
    // A null input ends the first pass before a delegate exists; MakeHybTopo then falls back on
    // the inputs and skips the missing ones.
    if (!body) return;
    if (freezes) body->Freeze(GetTopOperator());
    ForAllFaces(*body, [this](VyrFace* face, short orientation) {
      // A face that lies in two bodies is entered once, with the orientation met first. Appending
      // the sense only for a new face keeps both lists in step, entry by entry.
      if (firstPassFaces_.Insert(face)) firstPassSenses_.Append(orientation);
    });
  }
  // The delegate writes to the same journal as this operator. That is what later lets
  // GetCurrentFace and ListFirstPassEdges follow a cell across the first pass.
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  VyrListPtrVyrBody bodies(GetInputBodies());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(GetFactory(), &data, &bodies));
  if (!join) return;
  GetTopOperator()->TransferGenericSettingsToDelegateBeforeRun(join.get());  // the host sees and stops both passes
  join->SetTolerance(resolution_);
  join->SetFreezeMode(0);
  join->SetCheckReport(0);
  join->SetBorderMode(GetBorderMode());
  join->SetSimplifyMode(GetSimplifyMode());
  join->SetSuppressMode(GetSuppressMode());
  join->SetKeepSmallEdges(GetKeepSmallEdgesMode());
  join->SetAngleMode(GetAngleMode());
  join->SetAngleValue(GetAngleValue());
  const bool warns = IsWithWarningOnMergeVertices() && GetWarningMode() == VyrKroWarningOn;
  auto* const extension = static_cast<VyrExtHybAssemble*>(join->GetExtensible());
  // Under this status a delegate of this class skips the comparison of closed borders and the
  // lower domains, which are left to the outer run.
  extension->SetFirstPassIsRunningStatus(1);
  if (warns) {
    // The delegate joins at the resolution but has to judge shared cells by the full tolerance,
    // since the outer join will not warn again after a first pass. Its diagnoses are copied to
    // this operator below.
    extension->SetTolForWarningOnSharedCells(GetTolerance());
  }
  join->Run();
  firstPassResult_ = join->GetResult();
  if (const std::unique_ptr<VyrTopOpInError> warning{warns ? join->GetWarning() : nullptr}) {
    VyrListPtrVyrKroDiagnosis diagnoses;
    warning->GetDiagnosisList(diagnoses, 1);
    for (VyrKroDiagnosis* diagnosis : diagnoses) AppendWarning(diagnosis);
  }
  if (GetSuppressMode()) AddToSuppressBody(join->GetSuppressBody());
  if (!firstPassResult_) throw VyrUnexpectedHybInput("the shells cannot be joined one after the other");
  // The outer run counts on from where the first pass stopped, so the progress does not fall back.
  // An extension of another class leaves the count as it was.
  if (auto* classic = dynamic_cast<VyrHybAssembleShell*>(extension)) progress_ = classic->progress_;
}

// ---- Working copies

void VyrHybAssembleShell::MakeHybTopo() {
  // There is a single source of copies: the first pass result replaces the inputs altogether, so
  // no face is copied from both.
  VyrListPtrVyrBody bodies;
  if (firstPassResult_) {
    bodies.Append(firstPassResult_);
  } else {
    bodies.Append(GetInputBodies());
  }
  bool sharesCells = false;
  for (VyrBody* body : bodies) {
    if (VyrIsMissing({body})) continue;
    if (GetCheckReport() && body != firstPassResult_) body->Freeze(GetTopOperator());
    ForAllFaces(*body, [&](VyrFace* cell, short orientation) {
      // A cell has one copy, however many bodies use it. If two bodies share a face, the first
      // visit creates the copy and the second finds it and adds its body; the orientation of the
      // first visit stays.
      VyrHybFace* face = VyrHybFace::GetHybFace(cell);
      if (!face) {
        face = new VyrHybFace(this, cell, orientation);
        if (face->BuildEdges()) facesWithRepeatedVertex_.push_back(face);
        faces_.Append(face);
        // Cell and sense are entered together, so that the same position in both lists speaks of
        // the same face.
        initialFaces_.Insert(cell);
        initialSenses_.Append(orientation);
      }
      sharesCells |= face->AddBody(body) == 1;
    });
  }
  if (!faces_.Size()) throw VyrUnexpectedHybInput("there are no faces to join");
  // Has to wait until all faces are copied, because it depends on how many faces meet at an edge.
  ListFirstPassEdges();
  // The warning comes from one pass: from the first if there is one, otherwise from this run. The
  // outer join would otherwise repeat what the first pass has already said.
  if (sharesCells && GetWarningMode() == VyrKroWarningOn && IsWithWarningOnMergeVertices() &&
      (GetFirstPassIsRunningStatus() == 1 || !firstPassDone_)) {
    WarnOnSharedCells();
  }
  // Faces that hang together get one shell number, whatever their order was.
  VyrHybCell::NewMark();
  // The coherence check spreads from a face to those connected with it, and the marks keep faces
  // already reached from starting a shell of their own.
  for (VyrHybCell* cell : faces_) {
    if (cell->IsMarked()) continue;
    auto* const face = static_cast<VyrHybFace*>(cell);
    face->Mark();
    face->SetShellNumber(TakeShellNumber());
    if (!face->CheckSideCoherence(false, IsHybCheckActive()) && IsHybCheckActive()) VyrKronull();
  }
  // Counted in a loop of its own, because the numbers of all the faces are settled only when the
  // spreading is over.
  for (VyrHybCell* cell : faces_) ++GetShellSize(static_cast<VyrHybFace*>(cell)->GetShellNumber());
  if (IsDumpActive()) {
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << "\n -- VyrHybAssembleShell::MakeHybTopo -- \n";
    for (const auto& face : faceChain_) {
      face->DumpName(out);
      out << " (_NumShell=" << face->GetShellNumber() << ")\n";
      for (int i = 1; i <= face->GetNbEdges(); ++i) {
        const VyrHybEdge* const edge = face->GetEdge(i);
        out << "   ";
        edge->DumpName(out);
        out << " :  ";
        edge->GetVertex1()->DumpName(out);
        out << " -> ";
        edge->GetVertex2()->DumpName(out);
        out << "\n";
      }
    }
  }
  if (IsDumpLongActive()) Dump();
  Advance(2, 4);
}

// Asks the journal which input edges lie behind an edge that now has two faces or more. One origin
// is enough to enter it in the set, which keeps ReportFace from reporting its creation again. Two
// origins, say of an edge merged from one on each input, also mark it as made by a merge. Edges
// with a single face are left out.
void VyrHybAssembleShell::ListFirstPassEdges() {
  if (!firstPassResult_ || !GetReport()) return;
  for (const auto& edge : edgeChain_) {
    VyrListPtrVyrGeometry origins;
    if (edge->GetNbFaces() >= 2) GetReport()->FindFirsts(edge->GetOriginalCell(), origins, 1);
    if (origins.Size()) firstPassEdges_.insert(edge->GetOriginalCell());
    if (origins.Size() > 1) edge->SetMadeByMerge();
  }
}

// Without a list of cells every edge may take part. With one, an edge whose original cell is not
// listed becomes inactive, and CollectVertices passes over it; its vertices can then still come in
// through another edge. Edges without an original cell keep their status.
void VyrHybAssembleShell::CheckLocalJoin() {
  if (!GetCellsToMergeMode()) return;
  const bool dumps = IsDumpActive();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (dumps) {
    out << "\nVyrHybAssembleShell::CheckLocalJoin\n --- Dump Input Cells for Local Join --- nbCells = "
        << GetCellsToMerge().Size();
    for (int i = 1; i <= GetCellsToMerge().Size(); ++i) {
      const VyrCell* const cell = GetCellsToMerge()[i];
      out << "       --> Cell (" << i << ") = " << (cell ? cell->GetTag() : 0u);
    }
  }
  const std::unordered_set<const VyrCell*> given(GetCellsToMerge().begin(), GetCellsToMerge().end());
  for (const auto& edge : edgeChain_) {
    VyrCell* const cell = edge->GetOriginalCell();
    if (!cell) continue;
    const bool takesPart = given.contains(cell);
    if (!takesPart) edge->SetEdgeStatus(VyrHybEdge::kInactiveByLocalJoin);
    if (dumps) out << (takesPart ? "  --> Local Join on Edge = " : "  --> Inactive on Edge = ") << cell->GetTag();
  }
  if (IsDumpLongActive()) Dump();
}

// The report reads the edges and their face counts, so it must come before the discard. The face
// leaves faces_ here, so callers must not be walking along that list at the time.
void VyrHybAssembleShell::DropFace(VyrHybFace* face) {
  faces_.Remove(face);
  ReportFace(face, 0);
  face->Discard(1);
}

void VyrHybAssembleShell::PrepareEdges(VyrHybFace& face) {
  // Works on a copied list, since removing degenerated edges and cutting loops both change the
  // edges of the face. Edges that vanish in the first step are recognised below by their discarded
  // state.
  std::vector<VyrHybEdge*> edges;
  for (int i = 1; i <= face.GetNbEdges(); ++i) edges.push_back(face.GetEdge(i));
  if (std::ranges::any_of(edges, [](auto* e) { return e->GetEdgeStatus() == VyrHybEdge::kDegeneratedEdge; })) {
    const int count = face.RemoveDegeneratedEdges(false);
    if (IsDumpActive()) {
      VyrKroOutput::GetOut() << "CheckHybTopo face = " << face.GetTag() << "  --> EliminateDegenerateEdges done on "
                             << count << " degenerates Unmerged edges\n";
    }
  }
  // Loops of one closed edge are cut, so that they can be merged.
  for (VyrHybEdge* edge : edges) {
    if (!edge->IsDiscarded() && edge->IsClosed() && edge->IsActive() && !edge->IsDegenerated()) {
      face.CutAMonoEdgeLoop(edge);
    }
  }
}

// Sorts the faces by their number of edges and gathers those to be dropped or rejected. They are
// treated after the loop, because dropping a face shortens the list that the loop walks along.
void VyrHybAssembleShell::CheckHybTopo() {
  const bool dumps = IsDumpActive(), dumpsLong = IsDumpLongActive();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (dumps) out << "\nVyrHybAssembleShell::CheckHybTopo\n";
  const double tolerance = GetTolerance();
  // Holds for a tolerance close to the resolution: with a resolution of 0.001, a tolerance of
  // 0.0015 differs by 0.0005 and passes, while 0.003 differs by 0.002 and does not.
  const bool mergesGaps =
      std::abs(tolerance - resolution_) < resolution_ &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_JoinForRegularize_MergeEdgesWithGap);
  std::vector<VyrHybFace*> invalid, dropped;
  std::vector<std::pair<VyrHybEdge*, VyrHybEdge*>> pairs;
  std::vector<VyrHybEdge::Common> commons;
  for (VyrHybCell* cell : faces_) {
    auto* const face = static_cast<VyrHybFace*>(cell);
    PrepareEdges(*face);
    const int count = face->GetNbEdges();
    if (dumps && count < 3) {
      static constexpr const char* kTexts[] = {
          "  --> Face degeneree : ", "  --> Face avec loop mono-edge : ", "  --> Face avec loop bi-edges : "};
      out << kTexts[count] << count << (count == 1 ? " edge\n" : count == 0 ? " edges" : " edges\n");
    }
    if (count < 2) {
      // A seam between two poles is border enough.
      if (count == 0 || face->GetEdge(1)->IsActive()) dropped.push_back(face);
    } else if (count == 2) {
      // If both edges can be given one common curve, the face between them has no width and is
      // dropped. If not, it is a real face with two edges and stays.
      VyrHybEdge *const first = face->GetEdge(1), *const second = face->GetEdge(2);
      VyrHybEdge::Common common = VyrHybEdge::MakeMergedEdgeCurve(first, second);
      if (!common && mergesGaps) common = VyrHybEdge::MakeMergedEdgeCurveOnFaces(first, second);
      if (!common) continue;
      dropped.push_back(face);
      if (!mergesGaps) continue;
      // Pairs and curves are appended together, because MergeEdgesOfDroppedFaces matches them by
      // position.
      pairs.emplace_back(first, second);
      commons.push_back(common);
    } else if (GetBorderMode() && !face->HasActiveEdge()) {
      if (dumpsLong) out << "  --> la Face is not on Border, no more Check ...\n";
    } else if (tolerance <= resolution_) {
      // Overlaps are looked for at the finest tolerance alone, that is in a first pass or in a
      // join without one; a coarser join skips this test.
      if (face->HasSelfOverlappingEdges(tolerance)) {
        if (dumps) out << "  --> Face invalide - AutoIntersection : " << count << " edges\n";
        invalid.push_back(face);
      } else if (dumpsLong) {
        out << "  --> Face valide : " << count << " edges\n";
      }
    }
  }
  // Invalid faces come first, since they may end the run with an error. The pairs come last: once
  // their face is gone, the merged edge counts just the faces on its outer sides.
  TreatInvalidFaces(invalid);
  for (VyrHybFace* face : dropped) DropFace(face);
  MergeEdgesOfDroppedFaces(pairs, commons);
  if (dumpsLong) Dump();
  Advance(2, 4);
}

// Outside suppress mode invalid faces end the join with a diagnosis. In suppress mode they are
// gathered in the suppress body, which is built while the faces still stand, and then dropped.
void VyrHybAssembleShell::TreatInvalidFaces(const std::vector<VyrHybFace*>& faces) {
  if (faces.empty()) return;
  VyrListPtrVyrCell cells;
  for (const VyrHybFace* face : faces) cells.Append(face->GetOriginalCell());
  VyrBody* const body = MakeBodyOfCells(cells);
  if (!GetSuppressMode()) ThrowAutoIntersection(body);
  AddToSuppressBody(body);
  for (VyrHybFace* face : faces) DropFace(face);
}

void VyrHybAssembleShell::MergeEdgesOfDroppedFaces(const std::vector<std::pair<VyrHybEdge*, VyrHybEdge*>>& pairs,
                                                   const std::vector<VyrHybEdge::Common>& commons) {
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const auto [first, second] = pairs[i];
    // Two narrow faces may share an edge. If the first pair has used it up, the second pair is
    // left alone.
    if (first->IsDiscarded() || second->IsDiscarded()) continue;
    VyrHybEdge* const merged = VyrHybEdge::MergeEdges(first, second, commons[i], true);
    if (!merged || !merged->GetVertex1() || !merged->GetVertex2()) {
      VyrKronull();
      continue;
    }
    // An end with no other edge means that the merged edge hangs loose, so it is reported as
    // deleted and discarded. If other edges hang on both ends, it is part of a border and stays.
    const auto isLast = [](const VyrHybVertex* vertex) { return vertex->GetEdges().size() == 1; };
    if (!isLast(merged->GetVertex1()) && !isLast(merged->GetVertex2())) continue;
    if (merged->GetNbFaces() != 1) VyrKronull();
    if (merged->GetOriginalCell()) GetReport()->ReportDeletion({merged->GetOriginalCell()});
    merged->Discard(1);
  }
}

void VyrHybAssembleShell::CheckResultingHybTopo() {
  const bool dumps = IsDumpActive();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (dumps) out << "\nVyrHybAssembleShell::CheckResultingHybTopo\n";
  // Repairs the faces whose vertices no longer balance after the merges by taking out degenerated
  // edges. Unlike CheckHybTopo it drops no face.
  std::vector<VyrHybFace*> invalid;
  for (VyrHybCell* cell : faces_) {
    auto* const face = static_cast<VyrHybFace*>(cell);
    if (face->IsVertexCountUnbalanced()) {
      if (dumps) out << "CheckResultingHybTopo face = " << face->GetTag() << "  --> Face invalide : \n";
      invalid.push_back(face);
    } else if (IsDumpLongActive()) {
      out << "  --> Face valide\n : ";
    }
  }
  for (VyrHybFace* face : invalid) {
    const int count = face->RemoveDegeneratedEdges(true);
    if (dumps) out << "  --> EliminateDegenerateEdges done on " << count << " degenerates Unmerged edges";
  }
  if (IsDumpLongActive()) Dump();
}

// ---- Warning

void VyrHybAssembleShell::WarnOnSharedCells() {
  // A negative value means that none was set, and the join's own tolerance counts. RunFirstPass
  // sets it to the outer tolerance.
  double tolerance = GetTolForWarningOnSharedCells();
  if (tolerance < 0) tolerance = GetTolerance();
  const auto isShared = [](const VyrHybCell* cell) { return cell->BelongsToSeveralBodies(); };
  VyrListPtrVyrCell faces, edges, vertices;
  for (const auto& face : faceChain_) {
    if (!face->IsDiscarded() && isShared(face.get())) faces.Append(face->GetOriginalCell());
  }
  // Cells that lie at one place on both bodies are only coincident.
  const auto agree = [](const auto& users, const auto& isOne) {
    // Compares users from different bodies, and one agreeing pair is enough. With users on bodies
    // 1, 1 and 2, the first is compared with the third and the second with the third, but not the
    // first with the second.
    for (std::size_t k = 0; k < users.size(); ++k) {
      for (std::size_t l = k + 1; l < users.size(); ++l) {
        if (users[k]->GetBody() != users[l]->GetBody() && isOne(users[k], users[l])) return true;
      }
    }
    return false;
  };
  for (const auto& edge : edgeChain_) {
    // An edge of a shared face is not named again, just as a vertex of a shared edge is passed
    // over below: the warning names the largest cell that is shared.
    if (edge->IsDiscarded() || !isShared(edge.get()) || std::ranges::any_of(edge->GetFaces(), isShared)) continue;
    // Compares the curves that the edge has on two faces between its two vertices. If a vertex has
    // no parameter on one of them the answer is no, so that pair cannot hold back the warning.
    const auto runTogether = [&](const VyrHybFace* a, const VyrHybFace* b) {
      VyrPCurve *const onA = edge->GetPCurve(a), *const onB = edge->GetPCurve(b);
      VyrCrvParam params[4];
      if (!edge->GetVertex1()->GetParamOnPCurve(edge.get(), onA, params[0]) ||
          !edge->GetVertex2()->GetParamOnPCurve(edge.get(), onA, params[1]) ||
          !edge->GetVertex1()->GetParamOnPCurve(edge.get(), onB, params[2]) ||
          !edge->GetVertex2()->GetParamOnPCurve(edge.get(), onB, params[3])) {
        VyrKronull();
        return false;
      }
      const std::unique_ptr<VyrConfusionCrvCrv> confusion(VyrCreateConfusion(
          GetFactory(), GetSoftwareConfiguration(), onA, onB, tolerance, params[0], params[1], params[2], params[3]));
      return confusion->IsConfused() != 0;
    };
    if (!agree(edge->GetFaces(), runTogether)) edges.Append(edge->GetOriginalCell());
  }
  for (const auto& vertex : vertexChain_) {
    if (vertex->IsDiscarded() || !isShared(vertex.get()) || std::ranges::any_of(vertex->GetEdges(), isShared)) continue;
    // The vertex is placed on the curve of both edges, and the two points may lie up to the
    // tolerance apart, the limit included. A point that cannot be found counts as not near.
    const auto areNear = [&](const VyrHybEdge* a, const VyrHybEdge* b) {
      VyrMathPoint p, q;
      return vertex->GetPointOnEdgeCurve(a, &p) && vertex->GetPointOnEdgeCurve(b, &q) && p.DistanceTo(q) <= tolerance;
    };
    if (!agree(vertex->GetEdges(), areNear)) vertices.Append(vertex->GetOriginalCell());
  }
  // An empty list gives no warning, so no empty body is built for it.
  const auto warn = [this](const char* key, const VyrListPtrVyrCell& cells) {
    if (cells.Size()) AppendWarning(VyrMakeDiagnosis(key, {MakeBodyOfCells(cells)}).get());
  };
  warn("TopOpInJoinSharedFaces_ERR_6614", faces);
  warn("TopOpInJoinSharedCells_ERR_6613", edges);
  warn("TopOpInJoinSharedCells_ERR_6615", vertices);
}
