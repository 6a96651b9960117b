/*
 * Builds the faces of the joined shell from the working faces, groups them into shells of the
 * target body, then reports and finishes the edges. The steps feed each other through members:
 * MakeTopology gives the working faces their cells and fills newFaces_, MakeDomains gathers those
 * cells into domains, and ListMergedEdges fills mergedEdges_, which MakeSimplify prunes and
 * MakeConvexity cuts. So the faces must be built before the domains, and the merged edges listed
 * before the last two steps. A first pass gets one shell per face and skips edge reporting and
 * cutting.
 */
#include <algorithm>

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeConvexitySplitter.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShell.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrJoinDiagnosis.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrTolerance.h"
#include "VyrTopToolsCreateDomains.h"

// Turns the working copies back into a body, and finishes it.

void VyrHybAssembleShell::MakeTopology() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeTopology\n";
  if (IsDumpLongActive()) Dump();
  // Failures are gathered rather than thrown at once, so that a single diagnosis can show all the
  // faces of faces_ that could not be built.
  std::vector<VyrHybFace*> failed;
  for (VyrHybCell* cell : faces_) {
    auto* const face = static_cast<VyrHybFace*>(cell);
    try {
      face->BuildResultFace(resultShell_);
      // A detached working face no longer stands for its input cell, so the cell it has now is a
      // new one. MakeSimplify relies on this list in border mode.
      if (face->IsDetached() && face->GetCell()) newFaces_.Append(face->GetCell());
    } catch (const VyrError&) {
      VyrKroOutput::GetErr() << "VyrHybAssembleShell::MakeTopology :Erreur sur HybFace = " << face->GetNumber() << "("
                             << face->GetTag() << ")\n";
      failed.push_back(face);
    }
  }
  if (IsDumpActive()) {
    const auto write = [&out](const char* label, const VyrCell* cell, const char* without) {
      if (cell) {
        out << label << cell->GetTag();
      } else {
        out << without;
      }
    };
    for (const VyrHybCell* face : faces_) {
      face->DumpName(out);
      write(" OriginalFace = ", face->GetOriginalCell(), " NULL == OriginalFace ");
      write(" FinalFace = ", face->GetCell(), " NULL == FinalFace ");
      out << "\n";
    }
  }
  if (!failed.empty()) {
    // The original cells are used because a face whose build failed may have no result cell to
    // show.
    VyrListPtrVyrCell cells;
    for (const VyrHybFace* face : failed) cells.Append(face->GetOriginalCell());
    VyrBody* const body = MakeBodyOfCells(cells);
    if (!GetSuppressMode()) {
      constexpr const char* kKey = "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555";
      VyrThrowDiagnosis(kKey, VyrMakeDiagnosis(kKey, {body}));
    }
    // In suppress mode the join goes on without the failed faces: their originals go to the
    // suppress body. They are dropped only here, once the loops over faces_ are over.
    AddToSuppressBody(body);
    for (VyrHybFace* face : failed) DropFace(face);
  }
  // Isolated faces are built outside the try block, so an error in one of them leaves this method
  // at once and is not handled by suppress mode.
  for (VyrHybCell* face : isolatedFaces_) static_cast<VyrHybFace*>(face)->BuildResultFace(resultShell_);
  resultShell_ = nullptr;
  Advance(1, 2);
}

void VyrHybAssembleShell::MakeDomains() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeDomains\n";
  VyrBody* const target = GetTargetBody();
  if (!target) return;
  const bool isFirstPass = GetFirstPassIsRunningStatus() == 1;
  VyrListPtrVyrCell faces;
  VyrRawCollint senses;
  // The two lists are filled in step: senses[i] is the orientation of faces[i]. Working faces
  // without a cell are left out of both.
  for (const VyrHybCells* cells : {&faces_, &isolatedFaces_}) {
    for (const VyrHybCell* cell : *cells) {
      if (!cell->GetCell()) continue;
      faces.Append(cell->GetCell());
      senses.Append(static_cast<const VyrHybFace*>(cell)->GetOrientation());
    }
  }
  if (isFirstPass) {
    if (IsDumpActive()) {
      out << "VyrHybAssembleShell::MakeDomains : construction basique en domaines mono-Face !!!";
    }
    // Each face gets a shell of its own, with its working orientation. Three faces give three
    // domains, whether or not they touch. No connection between faces is looked for in this pass.
    for (int i = 1; i <= faces.Size(); ++i) {
      VyrShell* const shell = target->CreateShell();
      shell->AddCell(faces[i], static_cast<short>(senses[i]));
      target->AddDomain(shell);
    }
    return;
  }
  if (IsDumpLongActive()) {
    out << "VyrHybAssembleShell::MakeDomains : construction par VyrCreateTopCreateDomains ... ";
  }
  // The domains are first built in a scratch body, so that a failure leaves the target without
  // half of its shells. The scratch body is removed on both the normal and the failing path.
  VyrBody* const built = GetFactory()->CreateBody();
  try {
    BuildDomains(built, faces);
  } catch (...) {
    GetFactory()->Remove(built);
    throw;
  }
  // The shells are listed before the first one is handed to the target, so the walk over the
  // scratch body's domains is finished by the time they move.
  VyrListPtrVyrDomain shells;
  for (int i = 1; i <= built->GetNbDomains(); ++i) shells.Append(built->GetDomain(i));
  // Below this software level the shells are added as the builder oriented them, without being
  // compared with the inputs.
  const bool orients = VyrIsAtLevel(GetSoftwareConfiguration(), 1);
  for (VyrDomain* domain : shells) {
    auto* const shell = static_cast<VyrShell*>(domain);
    target->AddDomain(orients ? OrientShell(shell) : shell);
    if (IsDumpActive()) {
      out << "VyrHybAssembleShell::MakeDomains : shell cree, contenant " << shell->GetNbCells() << " faces.";
    }
  }
  GetFactory()->Remove(built);
  if (IsDumpActive()) out << "VyrHybAssembleShell::MakeDomains : nb de shells : " << shells.Size();
}

// Runs the topological builder, which creates the shells in the given body; the caller reads them
// from there. Errors always leave by exception, and removing the body is left to the caller.
void VyrHybAssembleShell::BuildDomains(VyrBody* body, const VyrListPtrVyrCell& faces) {
  VyrRawCollint senses;
  senses.Size(faces.Size());
  // The builder gets the value 2 for every face instead of the working orientations. OrientShell
  // later settles the direction of each shell.
  for (int& sense : senses) sense = 2;
  VyrListPtrVyrDomain domains;
  VyrTopData data(GetSoftwareConfiguration());
  try {
    const std::unique_ptr<VyrTopToolsCreateDomains> builder(
        VyrCreateTopCreateDomains(body, faces, senses, domains, &data));
    builder->Run();
  } catch (const VyrError& caught) {
    VyrKroOutput::GetErr() << "VyrHybAssembleShell::MakeDomains : Erreur dans VyrTopToolsCreateDomains::Run \n";
    const auto* const input = dynamic_cast<const VyrTopOpInError*>(&caught);
    // When the builder's input error carries nothing to show, one that points at the faces with a
    // repeated vertex takes its place. If there is no such face, the original error goes on
    // unchanged.
    if (input && input->IsEmpty()) {
      if (const std::unique_ptr<VyrError> error = BuildRepeatedVertexError()) error->Raise();
    }
    throw;
  }
}

// Returns the position of the face among the inputs, counted from 1, or 0 if it is not there. A
// face that was rebuilt is not found directly, so its ancestors are read from the journal and the
// first one known to the table decides. Without a journal only the direct search is made.
int VyrHybAssembleShell::FindFace(const VyrCellHashTable& among, VyrCell* face, const char* label) {
  int position = among.Locate(face);
  if (!position && GetReport()) {
    VyrListPtrVyrGeometry ancestors;
    GetReport()->FindFirsts(face, ancestors, 1);
    for (int i = 1; i <= ancestors.Size() && !position; ++i) {
      position = among.Locate(static_cast<VyrCell*>(ancestors[i]));
    }
  }
  if (IsDumpLongActive()) {
    VyrKroOutput::GetOut() << " Recherche de la Face = " << face->GetTag() << label << position;
  }
  return position;
}

// Gives the shell the direction of its earliest input face. If its faces are found at positions 5,
// 0 and 3, the 0 is skipped and position 3 becomes the reference; if senses[3] is 1 while the
// shell uses that face with -1, a reversed shell is returned. The given shell comes back as it is
// when the senses agree or when no face can be traced to an input.
VyrShell* VyrHybAssembleShell::OrientShell(VyrShell* shell) {
  // After a first pass the faces come from its result, so the table and the senses must both be
  // taken from that pass; mixing them would compare unrelated positions.
  const VyrCellHashTable& inputs = firstPassDone_ ? firstPassFaces_ : initialFaces_;
  const VyrRawCollint& senses = firstPassDone_ ? firstPassSenses_ : initialSenses_;
  const char* const label = firstPassDone_ ? " trouvee dans FirstPass en position : " : " trouvee en position : ";
  int reference = 0;
  short orientation = 2;
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = shell->GetCell(i, &sense);
    const int position = FindFace(inputs, face, label);
    // On equal positions the face met first stays the reference, as when one input face was split
    // into several.
    if (!position || (reference && reference <= position)) continue;
    reference = position;
    orientation = sense;
  }
  if (!reference || senses[reference] == orientation) return shell;
  if (IsDumpActive()) {
    VyrKroOutput::GetOut() << "VyrHybAssembleShell::MakeDomains : le shell doit etre inverse ... ";
  }
  VyrShell* const reversed = GetTargetBody()->CreateShell();
  // Every face is added with its sense negated, which turns the shell over and keeps the faces
  // consistent with each other.
  for (int i = 1; i <= shell->GetNbCells(); ++i) {
    short sense = 1;
    VyrCell* const face = shell->GetCell(i, &sense);
    reversed->AddCell(face, -sense);
  }
  return reversed;
}

// Returns null when no face with a repeated vertex is left to show; the body is therefore created
// only when the first one turns up. Each face sits in a shell of its own, as they need not be
// connected.
std::unique_ptr<VyrError> VyrHybAssembleShell::BuildRepeatedVertexError() {
  VyrBody* body = nullptr;
  for (const VyrHybFace* face : facesWithRepeatedVertex_) {
    VyrFace* const cell = face->IsDiscarded() ? nullptr : GetCurrentFace(face);
    if (!cell) continue;
    if (!body) body = GetFactory()->CreateBody();
    VyrShell* const shell = body->CreateShell();
    shell->AddCell(cell);
    body->AddDomain(shell);
  }
  if (!body) return nullptr;
  constexpr const char* kKey = "TopOpIntHybOpInvalidAutoIntersectFace_ERR_7555";
  auto error = std::make_unique<VyrTopOpInError>(kKey);
  error->AppendDiagnosis(VyrMakeDiagnosis(kKey, {body}).get());
  return error;
}

// ---- Report

void VyrHybAssembleShell::MakeReport() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrKroJournalList* const journal = GetReport();
  const auto dumpReport = [&](const char* title) {
    if (!IsDumpReportActive()) return;
    out << title;
    if (journal) journal->Dump(out);
  };
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeReport\n";
  dumpReport("entree MakeReport ...");
  // What the first pass has merged may become a border again in the second one, which then tells of both.
  VyrBody* const target = GetFirstPassIsRunningStatus() ? nullptr : GetTargetBody();
  // At this level just the edges touched by the join are looked at: detached ones, those shared by
  // several bodies and those known from the first pass. An edge bounding two or more cells of the
  // target is inner and reported as deleted; with one cell it is a border and gets no report.
  if (target && journal && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_Journal_InternalEdges)) {
    for (const auto& edge : edgeChain_) {
      VyrCell* const cell = edge->IsDiscarded() ? nullptr : edge->GetCell();
      if (!cell) continue;
      if (!edge->IsDetached() && !edge->BelongsToSeveralBodies() && !firstPassEdges_.contains(cell)) continue;
      const bool isInner = cell->GetNbBoundedCells(target) >= 2;
      if (isInner) journal->ReportDeletion({cell});
      if (IsDumpReportActive()) {
        out << "Edge#" << cell->GetTag() << (isInner ? " is not on border ..." : " is on border ...");
      }
    }
  } else if (target && journal) {
    // At lower levels every edge of the target is tested, whether the join touched it or not, and
    // IsCellToReport decides.
    VyrListPtrVyrCell edges;
    target->GetAllCells(edges, 1);
    for (VyrCell* cell : edges) {
      const bool isBorder = IsCellToReport(cell, target) != 0;
      if (!isBorder) journal->ReportDeletion({cell});
      if (IsDumpReportActive()) {
        out << "Cell = " << cell->GetTag() << (isBorder ? " is on border ..." : " is not on border ...");
      }
    }
  }
  dumpReport("sortie MakeReport ...");
  Advance(1, 2);
}

void VyrHybAssembleShell::ListMergedEdges() {
  VyrCellHashTable merged;
  for (const auto& edge : edgeChain_) {
    if (edge->IsDiscarded() || !edge->IsMadeByMerge() || !edge->GetCell()) continue;
    merged.Insert(edge->GetCell());
  }
  // The list is rebuilt from nothing, so a later pass does not keep edges of the one before.
  mergedEdges_.RemoveAll();
  for (VyrCell* edge : merged) mergedEdges_.Append(static_cast<VyrEdge*>(edge));
}

// ---- Finish

void VyrHybAssembleShell::MakeSimplify() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (IsDumpActive()) out << "\nVyrHybAssembleShell::MakeSimplify\n";
  VyrBody* const target = GetTargetBody();
  if (VyrIsMissing({target})) return;
  if (!GetSimplifyMode()) return;
  VyrListPtrVyrCell faces;
  if (GetBorderMode()) {
    // Border mode simplifies just the faces made by the join. Some of them may have left the
    // target since MakeTopology, hence the test.
    for (VyrCell* face : newFaces_) {
      if (face->IsIn(target)) faces.Append(face);
    }
  } else {
    target->GetAllCells(faces, 2);
  }
  if (!faces.Size()) return;
  if (IsDumpLongActive()) {
    out << " Simplify Operator Inputs : \n  _TargetBody=" << target << " , tag=" << target->GetTag()
        << "  NbSimplifiedFace=" << faces.Size();
    for (int i = 1; i <= faces.Size(); ++i) out << " FacesToSimplify[" << i << "]= face #" << faces[i]->GetTag();
  }
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  // Edge events go to a journal of their own, apart from the global report, so that the merged
  // edges can be looked up in it after the run.
  const auto edgeJournal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrCellHashTable table;
  table.Insert(faces);
  VyrSimplifyOperator simplify(GetFactory(), &data);
  simplify.SetBody(target, nullptr);
  simplify.SetEdgeReporting(edgeJournal.get());
  simplify.SimplifyCells(table);
  simplify.Run();
  if (IsDumpLongActive()) {
    out << "\n MakeSimplify : Dump du journal de suivi des edges par la simplif";
    edgeJournal->Dump(out);
    out << "\n MakeSimplify : Dump du journal global de la simplif";
    if (GetReport()) GetReport()->Dump(out);
  }
  // Merged edges deleted by the simplification must leave mergedEdges_, or MakeConvexity would
  // hand them to the splitter. They are collected first because the list cannot change while it is
  // being walked.
  VyrListPtrVyrEdge gone;
  for (VyrEdge* edge : mergedEdges_) {
    VyrListPtrVyrKroJournal reports;
    edgeJournal->SearchReportsAbout(edge, reports);
    const auto isDeletion = [](VyrKroJournal* report) { return report->GetType() == VyrKroJournal::Deletion; };
    if (std::any_of(reports.begin(), reports.end(), isDeletion)) gone.Append(edge);
  }
  mergedEdges_.Remove(gone);
}

void VyrHybAssembleShell::MakeConvexity() {
  if (IsDumpActive()) VyrKroOutput::GetOut() << "\nVyrHybAssembleShell::MakeConvexity\n";
  // Edges are cut once, after the last pass.
  if (!GetFirstPassIsRunningStatus() &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_SharpnessEdgeCutting) && mergedEdges_.Size() &&
      GetTargetBody()) {
    VyrTopData data(GetSoftwareConfiguration(), GetReport());
    const std::unique_ptr<VyrEdgeConvexitySplitter> splitter(VyrCreateEdgeConvexitySplitter(
        GetFactory(), &data, GetTargetBody(), GetFactory()->GetTolerance().GetSharpnessAngle()));
    splitter->SetFreezeMode(VyrBodyFreezeOff);
    splitter->SetEdges(mergedEdges_);
    splitter->Run();
    // Without a result the current target body stays in place.
    if (VyrBody* result = splitter->GetResult()) SetTargetBody(result, 1);
    VyrListPtrVyrEdge cut, pieces;
    splitter->GetSplitEdges(cut);
    for (VyrEdge* edge : cut) splitter->GetPieces(edge, pieces);
    // The cut edges give way to their pieces, so mergedEdges_ goes on describing edges of the
    // current target.
    mergedEdges_.Remove(cut);
    mergedEdges_.Append(pieces);
  }
  // Progress advances even when nothing was cut.
  Advance(6, 12);
}
