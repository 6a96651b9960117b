// Steps around a cut: reports, simplification, warnings, the end of the run.
#include <optional>

#include "HybridFactories.h"
#include "NewTopoProtectedUtilities.h"
#include "PBELightLocalUtilities.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCartesianPoint.h"
#include "VyrCellGroups.h"
#include "VyrCellsOf.h"
#include "VyrCutErrors.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtHybBoolean.h"
#include "VyrExtrapolOpWireOnShell.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHostedRun.h"
#include "VyrHybErrors.h"
#include "VyrHybSplit.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroDiagnosis.h"
#include "VyrKroJournalItem.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLyingOn.h"
#include "VyrMacroPoint.h"
#include "VyrPolyTopOper.h"
#include "VyrRemoveLocated.h"
#include "VyrReportedCells.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrSimplifyOperator.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCheckJournal.h"
#include "VyrTopCutting.h"
#include "VyrTopJournalScanner.h"
#include "VyrTopJournalTools.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVertex.h"
#include "VyrVertexInVolume.h"
#include "VyrWire.h"

// ---- Inputs

namespace {
// Kind and dimension must be passed as a matching pair, because the static_cast to Kind is
// unchecked: VyrShell goes with 2 and VyrWire with 1. Domains of another dimension are left out
// and the rest keep the order of the body, so a body with two shells and a free wire gives two
// shells or one wire. The list is empty when nothing matches.
template <class Kind>
VyrListPtr<Kind> GetFreeDomains(const VyrBody* body, int dimension) {
  VyrListPtr<Kind> domains;
  for (VyrDomain* const domain : VyrDomainsOf(body)) {
    if (domain->GetDimension() == dimension) domains.Append(static_cast<Kind*>(domain));
  }
  return domains;
}
}  // namespace

// The first body is passed by reference and read again after the call, so SetRemoveBody gets
// whatever body the builder leaves there. When the builder returns false, neither the remove body
// nor activatedCells_ is touched.
void VyrExtHybBoolean::ActivateBodies(VyrTopData* topData, VyrBody*& first, VyrBody* second) {
  VyrListPtrVyrCell cells, copies;
  VyrTopBooleanOperator builder(GetFactory(), topData);
  if (!builder.ActivateBodies(first, second, nullptr, nullptr, &cells, &copies)) return;
  SetRemoveBody(first);
  // The two lists run in parallel and count from 1: copies[i] belongs to cells[i].
  for (int i = 1; i <= cells.Size(); ++i) activatedCells_[cells[i]] = copies[i];
}

VyrListPtr<VyrShell> VyrExtHybBoolean::GetShells(const VyrBody* body) {
  return GetFreeDomains<VyrShell>(body, 2);
}
VyrListPtrVyrWire VyrExtHybBoolean::GetWires(const VyrBody* body) {
  return GetFreeDomains<VyrWire>(body, 1);
}

// Cells and senses are filled in step, so the same index gives an edge and its sense in its wire.
// Edges that belong to a shell alone are not taken, since the walk covers the wire domains of the
// body.
VyrExtHybBoolean::Choice VyrExtHybBoolean::TakeAllEdges(const VyrBody* body) {
  Choice all;
  for (const VyrWire* const wire : GetWires(body)) {
    for (int i = 1; i <= wire->GetNbCells(); ++i) {
      short sense = 1;
      all.cells.Append(wire->GetCell(i, &sense));
      all.senses.Append(sense);
    }
  }
  return all;
}

// Checks run from cheap to specific: all three bodies must exist, then both wires must lie wholly
// on the support, then the support must be a single shell. A wire that merely crosses the support,
// or lies on it in part, is refused.
VyrShell* VyrExtHybBoolean::FindSupportShell(VyrBody* support, VyrBody* firstWire, VyrBody* secondWire) {
  if (VyrIsMissing({support, firstWire, secondWire})) throw VyrUnexpectedHybInput("a body is missing");
  for (VyrBody* const wire : {firstWire, secondWire}) {
    if (VyrTopCutting::IsCuttingOrLyingOn(wire, support) != VyrLiesWholly) throw VyrTopOpIntError("TopOpInNotLyingOn");
  }
  // A body with one shell and one free wire has two domains and is refused too. The dimension test
  // is also what the cast below relies on.
  if (support->GetNbDomains() != 1 || support->GetDomain(1)->GetDimension() != 2) {
    throw VyrUnexpectedHybInput("the support must be one shell");
  }
  return static_cast<VyrShell*>(support->GetDomain(1));
}

// ---- Journal

void VyrExtHybBoolean::ReportCuttingCell(VyrCell* cell, const VyrKroJournalList* journalOfCutting,
                                         const VyrCellHashTable* inputBorder) {
  constexpr int kOnlyReported = 1;
  // Where pieces branch, each wire of the result ends.
  if (!IsCellToReport(cell, GetTargetBody()) && !VyrIsReportedCell(GetTargetBody(), cell)) {
    // A cell that is neither to be reported for the target nor already reported there has no place
    // in the result, so it is journaled as deleted and the origin search is skipped.
    return ReportDeletionOnElem(cell, nullptr);
  }
  VyrListPtrVyrGeometry origins;
  VyrListPtrVyrKroJournal reports;
  // A cell the report already mentions is normally left alone. With inputBorder given, a further
  // creation is still reported, unless the first origin found belongs to that border; a cell with
  // no origin at all also falls through to the creation.
  if (GetReport() && GetReport()->SearchReportsAbout(cell, reports)) {
    if (!inputBorder) return;
    GetReport()->FindFirsts(cell, origins, kOnlyReported);
    if (origins.Size() && inputBorder->Contains(origins[1])) return;
  } else if (journalOfCutting && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_Journal_LyingOn)) {
    // The journal of the cutting body is consulted when the report says nothing about the cell. If
    // it knows an origin there, no creation is added, as the cell would otherwise look new in
    // spite of its history.
    journalOfCutting->FindFirsts(cell, origins, kOnlyReported);
    if (origins.Size()) return;
  }
  ReportCreationOnElem(nullptr, cell, nullptr);
}

// No input border is passed, so a vertex already named in the report gets no second entry. Without
// a copy of the cutting body there is nothing to report.
void VyrExtHybBoolean::ReportCuttingVertices() {
  if (!duplicatedCuttingBody_) return;
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(duplicatedCuttingBody_)) {
    ReportCuttingCell(vertex, GetExternalReport());
  }
}

// Null bodies are skipped, so callers may list optional inputs. The checker learns of each
// remaining body, whereas the copy entry also needs an external report and a target body, which
// therefore has to exist before this call if the copies are to be journaled.
void VyrExtHybBoolean::DeclareInputs(const VyrListPtrVyrBody& cut, const VyrListPtrVyrBody& others) {
  const auto declare = [&](const VyrListPtrVyrBody& bodies, int type, VyrKroJournal::Type copy) {
    for (VyrBody* const body : bodies) {
      if (!body) continue;
      GetReportChecker()->AddInputBody(body, type);
      if (GetExternalReport() && GetTargetBody()) GetExternalReport()->ReportCopy(copy, body, GetTargetBody());
    }
  };
  declare(cut, VyrTopCheckJournalInputBody, VyrKroJournal::CopyOfCutBody);
  declare(others, VyrTopCheckJournalInputObject, VyrKroJournal::CopyOfOtherBody);
}

// Outputs are corrected before finish runs and the remaining cells are reported after it, so that
// the second pass sees the target as finish leaves it. The finish step runs even when there is no
// journal or the version level is too low; just the corrections are skipped.
void VyrExtHybBoolean::CorrectInternalJournal(const VyrListPtrVyrBody& copiedInputs,
                                              const std::function<void()>& finish) {
  VyrKroJournalList* const journal = GetInternalReport();
  const bool isWanted = journal && VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybBoo_CorrectJournals);
  if (isWanted) VyrTopJournalTools(journal, GetTargetBody()).CorrectOutputs({});
  if (finish) finish();
  if (!isWanted) return;
  // Compacted while it is short: most cells are those that no cut has touched.
  journal->Tass();
  VyrTopJournalTools tools(journal, GetTargetBody());
  for (VyrBody* const body : copiedInputs) tools.AddInputCopyBody(body);
  VyrTopJournalTools::GetImage getImage;
  // The duplicator exists once CopySharedCells has run, which may happen inside finish, so it is
  // tested here and not earlier. Otherwise ReportRest receives an empty function.
  if (resultDuplicator_) getImage = [&](VyrCell* cell) { return resultDuplicator_->GetImage(cell); };
  const bool isMixed = tools.ReportRest(getImage);
  if (isMixed) journal->Tass();
}

// Cells that stand in the result as they are give way to copies.
void VyrExtHybBoolean::CopySharedCells() {
  VyrBody* const result = GetTargetBody();
  const VyrScratch<VyrBody> shared(GetFactory(), GetFactory()->CreateBody());
  // Removing the first domain moves the next one into its place, so index 1 is read each time
  // until it yields null: three domains take three passes. Each domain is added to the scratch
  // body before it leaves the result.
  while (VyrDomain* const domain = result->GetDomain(1)) {
    shared.Get()->AddDomain(domain, domain->GetLocation());
    result->RemoveDomain(domain);
  }
  VyrTopData data(GetSoftwareConfiguration());
  // Kept as a member because CorrectInternalJournal later asks it for the images of cells.
  resultDuplicator_.reset(result->CreateSmartDuplicator(shared.Get(), &data));
  resultDuplicator_->SetFullDuplication(1);
  resultDuplicator_->Run();
  // Stored cells must follow their copies, as the originals no longer stand in the result. A cell
  // without an image keeps its old entry.
  for (StoredCell& stored : separateCells_) {
    if (VyrCell* const copy = resultDuplicator_->GetImage(stored.cell.get())) stored.cell = copy;
  }
  if (!GetReport()) return;
  VyrListPtr<VyrKroJournal> items;
  VyrTopJournalTools::GetAllItemsWithoutTass(GetReport(), items);
  // The objects are collected before anything is reported, so the modifications added below are
  // not walked themselves. Several items can name the same object; without RemoveDuplicates its
  // copy would be reported several times.
  VyrListPtrVyrGeometry made;
  for (VyrKroJournal* const item : items) item->GetItem()->GetLastObjs(made);
  made.RemoveDuplicates();
  for (VyrGeometry* const object : made) {
    VyrCell* const cell = VyrAs<VyrCell>(object);
    VyrCell* const copy = cell ? resultDuplicator_->GetImage(cell) : nullptr;
    if (copy) GetReport()->Report(VyrKroJournal::Modification, {cell}, {copy});
  }
}

// ---- Simplification

void VyrExtHybBoolean::MakeSimplifEcrvs() {
  // The option must equal 1 exactly; other nonzero values do not authorize the simplification.
  constexpr short kIsAuthorized = 1;
  if (options_.isECSimplificationAuthorized != kIsAuthorized || !duplicatedCuttingBody_) return;
  VyrListPtrVyrEdge edges;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(duplicatedCuttingBody_)) {
    // The copy of the cutting body may hold edges that did not end up in the target, and those are
    // not handed on.
    if (edge->IsIn(GetTargetBody())) edges.Append(edge);
  }
  GetTopoOperator()->SimplifyECrvs(edges, GetTargetBody(), 0);
}

// The report travels in the top data, so changes made here are journaled with the rest of the run.
// No result is fetched after Run: the target body itself is what the operator works on.
void VyrExtHybBoolean::SimplifyTargetBody(const VyrCellHashTable& cells) {
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  VyrSimplifyOperator simplify(GetFactory(), &data);
  simplify.SetBody(GetTargetBody());
  simplify.SimplifyByCells(cells);
  simplify.Run();
}

// ---- Warnings

VyrExtHybBoolean::Doubts::Doubts(VyrExtHybBoolean& user) : cut(user) {}

// Leaving the scope delivers the diagnoses according to the warning mode. With VyrKroWarningOn
// they are appended with their location; with VyrKroWarningOff they are not appended; in another
// mode they are appended and lose their location. In the last two cases the bodies that showed the
// place are deleted.
VyrExtHybBoolean::Doubts::~Doubts() {
  VyrListPtr<VyrKroDiagnosis> diagnoses;
  if (found) found->GetDiagnosisList(diagnoses, 1);
  const VyrKroWarning mode = cut.GetWarningMode();
  VyrListPtrVyrBody shown, others;
  for (VyrKroDiagnosis* const diagnosis : diagnoses) {
    if (mode != VyrKroWarningOff) cut.AppendWarning(diagnosis);
    if (mode == VyrKroWarningOn) continue;
    diagnosis->GetLocation(shown, others);
    // The location is emptied before the bodies are removed below, so that no diagnosis still
    // refers to a deleted body.
    diagnosis->SetLocation({});
  }
  for (VyrBody* const body : shown) cut.GetFactory()->Remove(body);
}

void VyrExtHybBoolean::AppendLocatedWarning(const char* key, const VyrListPtrVyrCell& cells) {
  if (!cells.Size()) return;
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(new VyrKroDiagnosis(key));
  // If no body can be made for the cells, the warning is still given, just without a place.
  if (VyrBody* const place = CreateDiagnosisBody(cells)) warning->SetLocation({place});
  AppendWarning(warning.get());
}

void VyrExtHybBoolean::ComputeWarningAmbiguousCells() {
  if (GetWarningMode() != VyrKroWarningOn) return;
  VyrListPtrVyrCell cells;
  GetAmbiguousCells(cells);
  AppendLocatedWarning("TopOpInHybOpWarningAmbiguousCells_ERR_6609", cells);
}

void VyrExtHybBoolean::ComputeWarningConfusionCells() {
  if (GetWarningMode() != VyrKroWarningOn) return;
  VyrListPtrVyrCell cells;
  GetConfusionCells(cells);
  AppendLocatedWarning("TopOpInHybOpWarningConfusionCells_ERR_6610", cells);
}

void VyrExtHybBoolean::ComputeWarningTangentDesignCells() {
  if (GetWarningMode() != VyrKroWarningOn) return;
  VyrListPtrVyrCell cells;
  GetTangentDesignCells(cells);
  // CollectTangentDesignFaces can add the same face once per tangent edge, so repeats are dropped
  // before the cells are shown.
  cells.RemoveDuplicates();
  AppendLocatedWarning("TopOpInHybOpWarningTangentDesignCells_ERR_6611", cells);
}

// The warning needs full warning mode, keepRemoveActive off and a closed wire with a vertex; a
// null wire is accepted and gives none.
void VyrExtHybBoolean::SetWireClosureDiagnosis(VyrWire* wire) {
  const bool isWanted = GetWarningMode() == VyrKroWarningOn && !options_.keepRemoveActive;
  const VyrVertex* const closing = isWanted && wire && wire->IsClosed() ? wire->GetVertex(0) : nullptr;
  if (!closing) return;
  // The place is a separate body with a new vertex at the same coordinates, so the diagnosis does
  // not share a cell with the wire.
  VyrBody* const place = GetFactory()->CreateBody();
  VyrVertexInVolume* const domain = place->CreateVertexDomain();
  domain->AddCell(place->CreateVertex(GetFactory()->CreateCartesianPoint(closing->GetMathPoint())));
  place->AddDomain(domain);
  const auto warning = VyrRef<VyrKroDiagnosis>::Adopt(
      new VyrKroDiagnosis("TopObInBoolWarningClosedWirePositionning_ERR_4705", "VyrTopologicalObjects"));
  warning->SetLocation({place});
  AppendWarning(warning.get());
}

// Marks are taken off the geometry whether or not anyone wants the cells, so they do not stay
// behind on the result. Since a mark disappears when first met, a curve shared by two edges
// records the first edge alone.
void VyrExtHybBoolean::CheckTangentDesignWire() {
  const bool isWanted = options_.tangentDesignMode || GetWarningMode() == VyrKroWarningOn;
  const auto takeMark = [&](VyrGeometry* geometry, VyrCell* cell) {
    VyrKroAttribute* const mark = geometry ? geometry->GetAttribute(VyrKroAttrTangentCrvCrvWarning::_UAID) : nullptr;
    if (!mark) return;
    geometry->RemoveAttribute(mark);
    if (isWanted) tangentDesignCells_.Append(cell);
  };
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(GetTargetBody())) takeMark(edge->GetCurve(), edge);
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(GetTargetBody())) {
    VyrPoint* const point = vertex->GetPoint();
    // A vertex may rest on several points, each of which can carry a mark. The loop condition also
    // covers a vertex without a point.
    for (int i = 1; point && i <= point->GetNbPoints(); ++i) takeMark(point->GetPoint(i), vertex);
  }
}

// For each edge of the cutting body with tangent surfaces, this looks up the cells of both bodies
// that carry the edge and keeps the faces lying on one of those surfaces. Surfaces are compared by
// pointer, so an equal but separate surface does not count.
void VyrExtHybBoolean::CollectTangentDesignFaces(VyrBody* cuttingBody, VyrBody* first, VyrBody* second) {
  const bool isWanted = options_.tangentDesignMode || GetWarningMode() == VyrKroWarningOn;
  if (!isWanted || !cuttingBody) return;
  for (VyrEdge* const edge : VyrCellsOf<VyrEdge>(cuttingBody)) {
    VyrSurface* surfaces[2] = {nullptr, nullptr};
    if (!VyrFindTangentSurfaces(GetFactory(), GetSoftwareConfiguration(), edge, surfaces)) continue;
    VyrListPtrVyrCell carriers;
    for (VyrBody* const body : {first, second}) edge->GetLyingOnCells(body, carriers);
    for (VyrCell* const carrier : carriers) {
      // This test has to come before the cast to VyrFace, because the carriers may have other
      // dimensions.
      if (carrier->GetDimension() != 2) continue;
      for (VyrSurface* const surface : surfaces) {
        if (static_cast<VyrFace*>(carrier)->GetSurface() == surface) tangentDesignCells_.Append(carrier);
      }
    }
  }
}

// ---- The run

void VyrExtHybBoolean::RunLocated(const std::function<void()>& steps) {
  // All three handlers clean up and mark the run as done before an exception leaves. A
  // VyrTopOpInError keeps its own content, any other VyrError becomes a VyrInvalidPosition for a
  // failed step, and foreign exceptions pass on unchanged.
  try {
    steps();
  } catch (const VyrTopOpInError& error) {
    CleanUp();
    SetRunDone(1);
    ThrowWithErrorBodies(error);
  } catch (const VyrError&) {
    CleanUp();
    SetRunDone(1);
    ThrowWithErrorBodies(VyrInvalidPosition(kVyrFailedStep));
  } catch (...) {
    CleanUp();
    SetRunDone(1);
    throw;
  }
}

// The working bodies go first, then the warnings are computed, and the journal is corrected last,
// with run.finish called inside that correction. FinishCut stands outside the guarded part, so it
// is reached after success alone and its own exceptions do not trigger CleanUp. The return value
// is 0; failures are signalled by exceptions.
int VyrExtHybBoolean::RunCut(const CutRun& run) {
  const auto runAll = [&] {
    DumpInputs();
    run.steps();
    ReleaseCuttingBody();
    RemoveWorkingCopies();
    if (run.warnsOfSides) {
      ComputeWarningAmbiguousCells();
      ComputeWarningConfusionCells();
    }
    ComputeWarningTangentDesignCells();
    RemoveErrorBodies();
    VyrHostedRun::Ask();
    CorrectInternalJournal(run.inputs, run.finish);
  };
  if (run.locatesErrors) {
    RunLocated(runAll);
  } else {
    // Without error location the exception leaves with its original type, and SetRunDone is not
    // called here, unlike in RunLocated.
    try {
      runAll();
    } catch (...) {
      CleanUp();
      throw;
    }
  }
  FinishCut();
  return 0;
}

void VyrExtHybBoolean::CleanUp() {
  for (VyrBody* const body : GetOperands()) NewTopoProtectedUtilities::CleanTemporaryBoolean(body);
  ReleaseCuttingBody();
  NewTopoProtectedUtilities::CleanTemporaryBoolean(disconnectBody_);
}

void VyrExtHybBoolean::ReleaseCuttingBody() {
  VyrBody* const body = cuttingBody_;
  if (!body) return;
  // Copying it has marked its vertices.
  body->ResetTouched();
  // A cutting body that belongs to the caller just has its marks reset. An owned one is announced
  // through BodyWillBeDeleted before the factory removes it.
  if (!ownsCuttingBody_) return;
  BodyWillBeDeleted(body);
  GetFactory()->Remove(body, 1);
}

// Any relation other than zero is enough here, unlike in FindSupportShell, which insists on
// VyrLiesWholly. The touched state is recalculated first, even if no activation follows.
void VyrExtHybBoolean::ActivateCuttings(VyrBody* cut) {
  GetTopoOperator()->RecalculateTouched(cut);
  if (duplicatedCuttingBody_ && VyrTopCutting::IsCuttingOrLyingOn(duplicatedCuttingBody_, cut)) {
    VyrTopCutting::ActivateCutting(duplicatedCuttingBody_, cut, 0);
  }
}

// Below the version level the steps write straight into the current journal. From that level on
// they write into a journal of their own, which is treated by JournalDisconnectBoundary and then
// inserted into the whole one. If the steps throw, the insertion is not reached and their entries
// are dropped.
void VyrExtHybBoolean::DisconnectWithOwnJournal(VyrBody* cut, const std::function<void()>& steps) {
  if (!VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_LayDown_EqualDuplicated)) return steps();
  const VyrRef<VyrKroJournalList> whole(GetReport());
  auto own = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  // The destructor puts the previous journal back on every way out, exceptions included. Being
  // declared after both references, wayBack is destroyed before them, while the journals are still
  // held.
  struct WayBack {
    ~WayBack() { run.UseJournal(whole); }
    VyrExtHybBoolean& run;
    VyrKroJournalList* whole;
  } wayBack{*this, whole.get()};
  UseJournal(own.get());
  steps();
  JournalDisconnectBoundary(own, whole.get(), cut);
  whole->InsertJournal(own.get());
}

// The topological operator and this class must write to the same journal, so both are switched
// together.
void VyrExtHybBoolean::UseJournal(VyrKroJournalList* journal) {
  GetTopoOperator()->SetJournal(journal);
  SetInternalReport(journal);
}

// With an empty choice no domain is built, but the touched state of the target is still
// recalculated and the dump is still made if active.
void VyrExtHybBoolean::BuildTargetDomains(const Choice& choice, const VyrCellGroups* groups) {
  if (choice.cells.Size()) {
    VyrTopData data(GetSoftwareConfiguration());
    VyrListPtrVyrDomain made;
    // Groups made here live in this optional to the end of the block, so the pointer stays valid
    // while the builder runs. Groups from the caller are used as they are.
    std::optional<VyrCellGroups> own;
    if (!groups) groups = &own.emplace(choice.cells);
    // TurnAcross works on a copy, so the senses in the caller's choice remain unchanged. Without a
    // copy of the cutting body, the list of cut edges it receives is empty.
    VyrRawCollint senses = choice.senses;
    VyrListPtrVyrCell cut;
    if (duplicatedCuttingBody_) duplicatedCuttingBody_->GetAllCells(cut, 1);
    groups->TurnAcross(cut, senses);
    VyrTopToolsCreateDomains builder(GetTargetBody(), choice.cells, senses, made, &data);
    builder.UseGroups(groups);
    builder.PartAtBranches();
    builder.Run();
  }
  GetTopoOperator()->RecalculateTouched(GetTargetBody());
  if (!IsDumpLongActive()) return;
  VyrKroOutput::GetOut() << " --- Dump TargetBody apres select ---  \n";
  NewTopoProtectedUtilities::HomeMadeDump(GetTargetBody());
}

void VyrExtHybBoolean::RemoveWorkingCopies() {
  RemoveBodies();
  // The operator gets its working body set again and its operands cleared before the copies below
  // are deleted.
  GetTopoOperator()->SetWorkingBody(GetWorkingBodyOp());
  GetTopoOperator()->SetOperands({});
  for (VyrBody* const body : {duplicatedCuttingBody_, disconnectBody_}) {
    if (!body) continue;
    BodyWillBeDeleted(body);
    GetFactory()->Remove(body, 1);
  }
}

void VyrExtHybBoolean::DumpInputBodies(std::initializer_list<std::pair<const char*, VyrBody*>> bodies) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << " --- Dump Input Bodies --- " << GetOperatorId()->c_str() << "\n";
  // Null bodies are passed over, so optional inputs can be listed without a test by the caller.
  for (const auto& [name, body] : bodies) {
    if (!body) continue;
    out << "       --> " << name << "\n";
    NewTopoProtectedUtilities::HomeMadeDump(body);
  }
}

// ---- Extrapolation

VyrBody* VyrExtHybBoolean::ComputeSplitByExtrapol(VyrBody* bodyToLay, VyrBody* wire, VyrBody* shell,
                                                  int orientation) try {
  // A missing factory is the one case that returns null; the failures checked further down throw.
  if (VyrIsMissing({GetFactory()})) return nullptr;
  VyrTopData data(GetSoftwareConfiguration(), GetCurrentOpReport());
  const std::unique_ptr<VyrExtrapolOpWireOnShell> extrapolation(
      VyrCreateExtrapolOpWireOnShell(GetFactory(), &data, wire, shell));
  extrapolation->SetFreezeMode(0);
  extrapolation->SetJournalFromEdges();
  extrapolation->Run();
  const VyrScratch<VyrBody> longer(GetFactory(), extrapolation->GetResult());
  if (!longer.Get())
    throw VyrUnexpectedHybInput("the cutting wire cannot be extrapolated to the border of the shell: make it longer");

  // The shell itself stays as it is.
  const auto ofShell = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  // The split writes to ofShell and not to the report in data, since its entries concern the
  // shell, which is not to appear changed. Both journals meet in SuppressDeleteInJournal, and that
  // step is skipped when data has no journal.
  VyrTopData ownData(GetSoftwareConfiguration(), ofShell.get());
  const std::unique_ptr<VyrHybSplit> split(
      VyrCreateTopSplit(GetFactory(), &ownData, shell, static_cast<short>(orientation), wire, longer.Get()));
  split->SetFreezeMode(0);
  split->SetCheckReport(0);
  split->Run();
  const VyrScratch<VyrBody> half(GetFactory(), split->GetResult());
  if (data.GetJournal()) SuppressDeleteInJournal(ofShell.get(), data.GetJournal());
  if (!half.Get()) throw VyrUnexpectedHybInput("the extrapolated wire does not split the shell");
  // The body is laid on the split half instead of the whole shell, and this step reports through
  // data again.
  return VyrLayDownForCut(GetFactory(), &data, bodyToLay, half.Get(), GetFactory()->GetResolution());
} catch (const VyrError& error) {
  // By now the locals of the function body have been destroyed. The original error is not passed
  // on: VyrRemoveLocated handles it, and the caller sees a VyrInvalidPropagate.
  VyrRemoveLocated(error);
  throw VyrInvalidPropagate("the cut leaves the wire whole on its support, also when it is extrapolated");
}

// ---- End of the run

void VyrExtHybBoolean::FinishCut() {
  // This is the same version level that enables the corrections in CorrectInternalJournal, so the
  // two tests have to change together.
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_HybBoo_CorrectJournals)) {
    SetNoRattrapJournalInGetResult();
  }
  FinishRun(true);
}

// A nonzero side is turned round and reduced to its sign: 1 gives -1 and -3 gives 1. Side 0 gives
// 2 when keep-remove is active and 0 otherwise.
int VyrExtHybBoolean::GetPolySide(short side) const {
  constexpr int kByCells = 2;
  return side ? (side > 0 ? -1 : 1) : IsKeepRemoveActive() ? kByCells : 0;
}

// A second run is refused before anything else is checked. Without an operator or a factory the
// result is 1; otherwise it is the delegate's own code.
int VyrExtHybBoolean::RunPolyCut(const std::function<std::unique_ptr<VyrPolyTopOper>(VyrTopData&)>& make,
                                 const std::function<void()>& finish) try {
  RefuseAfterRun();
  if (!GetTopOperator() || !GetFactory()) return 1;
  return RunDelegate(make, IsJournalRequested(), finish);
} catch (const VyrSubdPropagatePositionIntError& error) {
  // This call must not return, because the handler has no value to give back. Other exception
  // types pass through untranslated.
  VyrThrowCutError(error);
}
