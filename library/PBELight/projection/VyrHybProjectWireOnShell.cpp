/*
 * Projects wires onto a shell, choosing between a plain projection, one that first makes the wires
 * continuous, and one that smooths before and after. The last two prepare wires in a scratch body,
 * run the plain projection on them, and then lead tables and report back to the wires that were
 * given. Result, reference, support and distance tables run in parallel, one row per solution, and
 * each later step rewrites them to match the current cells. In a smart context the resulting wire
 * can finally be prolonged to the border of the shell.
 */
#include "VyrHybProjectWireOnShell.h"

#include "NewTopoProtectedUtilities.h"
#include "SaveForDebug.h"
#include "VyrAllDomainsOf.h"
#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrContinuousWires.h"
#include "VyrDomainsOf.h"
#include "VyrEdge.h"
#include "VyrErrors.h"
#include "VyrExtrapolWireToShellBoundary.h"
#include "VyrFeatureLevel.h"
#include "VyrGeoFactory.h"
#include "VyrHybErrors.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrLine.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopJournalTools.h"
#include "VyrTopLayDownWiresOnShell.h"
#include "VyrTopProjectWiresOnShell.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "VyrWireSmoothing.h"

namespace {
constexpr int kItselfWithoutOrigin = 5;
}

VyrHybProjectWireOnShell::VyrHybProjectWireOnShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wires,
                                                   VyrBody* support, const VyrMathDirection* direction)
    : VyrExtHybProject(factory, topData, wires, support, direction) {
  SetOperatorId(VyrOperatorId_ProjectWireOnShell.c_str());
}

const VyrString* VyrHybProjectWireOnShell::GetDefaultOperatorId() {
  return &VyrOperatorId_ProjectWireOnShell;
}
const VyrString* VyrHybProjectWireOnShell::GetOperatorId() {
  return GetDefaultOperatorId();
}

VyrExtKroReplay* VyrHybProjectWireOnShell::IsRecordable(short& major, short& minor) {
  major = 1;
  minor = 3;
  return new VyrQuillonLightFactory;
}

// Takes over what the given tool transfers; a null tool clears the one held. The comparison
// matters because resetting the holder to the pointer it already has would destroy the tool and
// leave it dangling.
int VyrHybProjectWireOnShell::SetSimplifyTool(VyrSimplifyParallelTool* tool) {
  VyrSimplifyParallelTool* kept = nullptr;
  if (tool) tool->Transfer(kept);
  if (kept != simplifyTool_.get()) simplifyTool_.reset(kept);
  return 0;
}

// ---- Run

int VyrHybProjectWireOnShell::RunOperator() {
  // The level is looked up once per process and then stays fixed, so a change of the setting
  // during a session has no effect here.
  static const int kMakesContinuous = VyrGetFeatureLevel("Projection_MostContinuous", 32000);
  const auto run = [this] {
    if (domainToProject_ && domainToProject_->GetDimension() != 1) {
      throw VyrUnexpectedHybInput("the domain to project must be a wire");
    }
    if (domainSupport_ && domainSupport_->GetDimension() != 2) {
      throw VyrUnexpectedHybInput("the support must be a shell");
    }
    // Smoothing takes precedence over continuity, and laying down without smoothing goes straight
    // to Project. All three ways end in Project, which picks the actual operator.
    if (newSmoothing_) {
      ProjectSmoothly();
    } else if (context_ != POSAGE && IsAtLevel(kMakesContinuous)) {
      ProjectContinuously();
    } else {
      Project();
    }
    // Prolonging needs the finished result, and the touched shells are recalculated after it, as
    // both steps before may have worked on the support.
    if (smartContext_ && extrapolationMode_ > 0) ProlongToBorder();
    for (VyrShell* const shell : VyrAllDomainsOf<VyrShell>(support_)) GetTopoOperator()->RecalculateTouched(shell);
  };
  return RunSteps([&] {
    try {
      run();
    } catch (const VyrError&) {
      // The inputs are saved before the error goes on to RunSteps. The error itself is passed on
      // unchanged.
      SaveForDebug("XJW_Error_In_VyrHybProjectWireOnShell", {support_, bodyToProject_});
      throw;
    }
  });
}

// Below the level of the boolean software the edges are projected one by one, even when laying
// down.
void VyrHybProjectWireOnShell::Project() {
  if (!IsAtLevel(VyrKroVersionLevel_Projection_BooleanSoftware)) return ProjectEdgeByEdge();
  if (context_ == POSAGE) return LayDown();
  ProjectOnShell();
}

// Holds the settings that projecting and laying down share. It has to be called before Run; what
// just one of the operators knows is set by its caller.
void VyrHybProjectWireOnShell::SetCommonOptions(VyrTopLayOnShell& op) {
  op.SetTargetBody(GetTargetBody());
  op.SetSuppressFlattenDomain(suppressFlattenDomainMode_ != 0);
  op.SetSimplification(simplificationMode_ == 1);
  op.SetDomainSupport(domainSupport_);
  op.SetDomainToProject(domainToProject_);
  op.SetCoveredFaces(coveredFaces_);
  op.SetRemoveArtefacts(removeArtefacts_);
  op.SetWarningMode(GetWarningMode());
  op.SetFreezeMode(0);  // the end of the run does it
}

void VyrHybProjectWireOnShell::ProjectOnShell() {
  // Unlike LayDown, this data carries no report. The report and the four tables are therefore
  // fetched from the operator after Run.
  VyrTopData data(GetSoftwareConfiguration());
  const auto create = trapError_ ? &VyrCreateTopProjectWiresOnShellTrapError : &VyrCreateTopProjectWiresOnShell;
  const std::unique_ptr<VyrTopProjectWiresOnShell> op(
      create(GetFactory(), &data, direction_.get(), bodyToProject_, support_));
  SetCommonOptions(*op);
  if (maxDistance_) op->SetMaxDistanceValue(*maxDistance_);
  op->SetSmartContext(smartContext_);
  op->Run();
  op->GetResult(GetReport());
  op->GetCorrespondences(resultCells_, referenceCells_, supportCells_, distances_);
  NewTopoProtectedUtilities::TransferWarning(op.get(), this);
}

void VyrHybProjectWireOnShell::LayDown() {
  // The operator gets the report and the target body directly, so neither has to be fetched
  // afterwards.
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  const std::unique_ptr<VyrTopLayDownWiresOnShell> op(
      VyrCreateLayDownWiresOnShell(GetFactory(), &data, GetTargetBody(), bodyToProject_, support_));
  SetCommonOptions(*op);
  op->SetTolerance(GetTolerance());
  if (isForCut_) op->SetForCut();
  if (IsOldJournalActive()) op->ActivateOldJournal();
  op->Run();
  isCompletelyLaidDown_ = op->IsCompletelyLaidDown();
  NewTopoProtectedUtilities::TransferWarning(op.get(), this);
}

// ---- Wires prepared before

void VyrHybProjectWireOnShell::ProjectInstead(VyrBody* wires, VyrDomain* domain) {
  // Remembers the given body and domain and puts them back when the scope ends, also when Project
  // throws. Without this, the members would go on pointing to a scratch body that the caller is
  // about to drop.
  struct Given {
    VyrHybProjectWireOnShell& run;
    VyrBody* body = run.bodyToProject_;
    VyrDomain* domain = run.domainToProject_;
    ~Given() { run.bodyToProject_ = body, run.domainToProject_ = domain; }
  } const given{*this};
  bodyToProject_ = wires;
  domainToProject_ = domain;
  Project();
}

// Projects a continuous version of the wires, made in a scratch body. Its own journal links the
// prepared edges to the given ones; it first corrects the reference table and is then merged into
// the report.
void VyrHybProjectWireOnShell::ProjectContinuously() {
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  {
    const VyrScratch<VyrBody> wires(
        GetFactory(), VyrMakeContinuousWires(bodyToProject_, support_, GetSoftwareConfiguration(), *journal));
    // Nothing was prepared, so the given wires are projected as they are, and there is no journal
    // to merge.
    if (!wires.Get()) return Project();
    VyrDomain* domain = nullptr;
    for (int i = 1; domainToProject_ && i <= wires.Get()->GetNbDomains(); ++i) {
      // The chosen domain is carried over by its position: if the third domain of the given body
      // was chosen, the third of the prepared body is projected. The preparation has to keep the
      // order of the domains for this.
      if (bodyToProject_->GetDomain(i) == domainToProject_) domain = wires.Get()->GetDomain(i);
    }
    ProjectInstead(wires.Get(), domain);
  }
  ReferToGivenWires(*journal);
  GetReport()->InsertJournal(journal.get());
  GetReport()->Tass();
}

// Cleans the wires, projects the cleaned copies, and cleans the result once more. Each cleaning
// has a journal of its own, and the tables are corrected by the output journal before the input
// journal.
void VyrHybProjectWireOnShell::ProjectSmoothly() {
  if (!simplifyTool_) throw VyrUnexpectedHybInput("the tool that simplifies is missing");
  VyrWireSmoothing smoothing(GetFactory(), GetSoftwareConfiguration(), *simplifyTool_, newSmoothing_, GetTolerance());
  VyrListPtrVyrDomain wires;
  if (domainToProject_) {
    wires.Append(domainToProject_);
  } else {
    // Without a chosen domain all wires take part, except in a smart context, where the loop below
    // drops wires from the end until the first one is left.
    bodyToProject_->GetAllDomains(wires, 1, 1);
  }
  while (smartContext_ && wires.Size() > 1) wires.RemovePosition(wires.Size());
  {
    const VyrScratch<VyrBody> cleaned(GetFactory(), GetFactory()->CreateBody());
    smoothing.CleanInput(wires, support_, cleaned.Get());
    if (VyrCX_NKro* const saver = VyrCX_NKro::GetDebug("XJW_Result_Smoothing_Input")) {
      const VyrScratch<VyrLine> way(GetFactory(),
                                    direction_ ? GetFactory()->CreateLine(VyrMathO, *direction_) : nullptr);
      saver->Save({cleaned.Get(), support_, way.Get()});
    }
    // No domain is named, because the choice was already made when the list of wires was built.
    ProjectInstead(cleaned.Get(), nullptr);
  }
  SaveForDebug("XJW_Result_Projection", {support_, GetTargetBody()});
  smoothing.CleanOutput(GetTargetBody(), outputWireCleaning3DMode_ ? nullptr : support_);
  SaveForDebug("XJW_Result_Smoothing_Output", {support_, GetTargetBody()});
  if (IsDumpActive()) smoothing.Dump(VyrKroOutput::GetOut());
  // The output journal brings the rows to the cells now in the target body, and the input journal
  // then turns their references into given edges. The first step looks rows up by the cells of the
  // projection, so it needs the table as the projection left it.
  UpdateDistanceTab(*smoothing.GetOutputJournal());
  ReferToGivenWires(*smoothing.GetInputJournal());
  for (VyrKroJournalList* const journal : {smoothing.GetInputJournal(), smoothing.GetOutputJournal()}) {
    GetReport()->InsertJournal(journal);
  }
  GetReport()->Tass();
}

// Rebuilds the tables after the result was cleaned. The old rows are copied and cleared, then each
// edge and each single vertex of the target body collects the rows of the cells it came from.
void VyrHybProjectWireOnShell::UpdateDistanceTab(const VyrKroJournalList& cleaning) {
  const VyrListPtrVyrCell results(resultCells_), references(referenceCells_), supports(supportCells_);
  const VyrRawColldouble distances(distances_);
  resultCells_.RemoveAll(), referenceCells_.RemoveAll(), supportCells_.RemoveAll(), distances_.RemoveAll();

  VyrListPtrVyrCell cells;
  GetTargetBody()->GetAllCells(cells, 1);
  for (const VyrDomain* const domain : VyrDomainsOf(GetTargetBody())) {
    if (domain->GetDimension() == 0) cells.Append(domain->GetCell(1));
  }
  for (VyrCell* const cell : cells) {
    VyrListPtrVyrGeometry origins;
    cleaning.FindFirsts(cell, origins, kItselfWithoutOrigin);
    // Of what came from one edge the farthest solution counts.
    const int before = resultCells_.Size();
    for (VyrGeometry* const origin : origins) {
      for (int i = 1; i <= results.Size(); ++i) {
        if (results[i] != origin) continue;
        // The search starts behind the rows of earlier cells, so just the rows of this cell are
        // compared. If two pieces of one edge, at distances 2 and 7, became one cell, the row of 2
        // is stored first and then takes over distance and support of 7. On a tie the later row
        // wins.
        const int known = referenceCells_.Locate(references[i], before + 1);
        if (!known) {
          StoreCell(cell, references[i], supports[i], distances[i]);
        } else if (distances[i] >= distances_[known]) {
          supportCells_[known] = supports[i];
          distances_[known] = distances[i];
        }
      }
    }
  }
}

// Replaces prepared edges in the reference table by the given edges they came from. An edge made
// from three given ones keeps its row for the first and gets two more rows for the others, with
// the same result, support and distance. A row without an edge among its origins stays as it is.
void VyrHybProjectWireOnShell::ReferToGivenWires(const VyrKroJournalList& preparation) {
  // The count is fixed beforehand because StoreCell appends rows in the loop, and those already
  // refer to given edges.
  const int count = resultCells_.Size();
  for (int i = 1; i <= count; ++i) {
    VyrListPtrVyrGeometry origins;
    preparation.FindFirsts(referenceCells_[i], origins, kItselfWithoutOrigin);
    bool isFirst = true;
    for (VyrGeometry* const origin : origins) {
      auto* const edge = VyrAs<VyrEdge>(origin);
      if (edge && isFirst) {
        referenceCells_[i] = edge;
      } else if (edge) {
        StoreCell(resultCells_[i], edge, supportCells_[i], distances_[i]);
      }
      isFirst = isFirst && !edge;
    }
  }
}

// ---- Border

void VyrHybProjectWireOnShell::ProlongToBorder() {
  // Several pieces end where the wire leaves the shell.
  const bool isOneWire = GetTargetBody()->GetNbDomains() == 1 && GetTargetBody()->GetDomain(1)->GetDimension() == 1;
  // Goes on just with a single resulting wire and a support of one domain. In other cases the
  // result stays unprolonged.
  if (!isOneWire || support_->GetNbDomains() != 1) return;
  // A separate journal records this step alone, so that the copies of the wire can be looked up in
  // it before it joins the report.
  const auto journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), journal.get());
  std::unique_ptr<VyrExtrapolWireToShellBoundary> op(VyrCreateExtrapolWireToShellBoundary(
      GetFactory(), &data, GetTargetBody(), support_, static_cast<VyrDynExtrapolationMode>(extrapolationMode_)));
  op->SetToleranceForLayDown(tmMaxDeviation_);
  op->SetFreezeMode(0);  // the end of the run does it
  // If the run fails or nothing was prolonged, the target body, the tables and the report are left
  // untouched.
  if (op->Run() != 0 || !op->GetExtrapolationDone()) return;
  VyrBody* const prolonged = op->GetResult();
  op.reset();  // it holds the wire that goes now
  // The wire was copied. Its solutions go on with the copies.
  for (VyrCell*& cell : resultCells_) {
    VyrListPtrVyrGeometry lasts;
    journal->FindLasts(cell, lasts, 1);
    for (VyrGeometry* const last : lasts) {
      auto* const copy = VyrAs<VyrCell>(last);
      // Descendants of another dimension are passed over, so an edge in the table is not replaced
      // by a vertex. A cell without a matching descendant keeps its entry.
      if (copy && copy->GetDimension() == cell->GetDimension()) cell = copy;
    }
  }
  SetTargetBody(prolonged, 1);
  GetReport()->InsertJournal(journal.get());
  GetReport()->Tass();
}

// ---- Result

void VyrHybProjectWireOnShell::RattrapJournal(VyrKroJournalList* journal, VyrBody* result, VyrListPtrVyrBody& inputs) {
  VyrTopJournalTools tools(journal, result);
  tools.AddInputBodies(inputs);
  if (IsOldJournalActive()) tools.ActivateOldJournal();
  tools.ReplaceOperandes();
}

// Below the level looked up here, fetching the result makes the operator ready to run again: the
// mark of a finished run is cleared, and a report is provided anew if fetching took it away.
VyrBody* VyrHybProjectWireOnShell::GetTheResult(VyrKroJournalList* journal) {
  static const int kRunsOnce =
      VyrGetFeatureLevel("SmartProject_HiddenSeamAllowed", VyrKroVersionLevel_SmartProject_HiddenSeamAllowed);
  // This has to be asked before the base method runs, since that call can take the internal report
  // away. An operator that had none does not get one.
  const bool hadReport = GetInternalReport() != nullptr;
  VyrBody* const result = VyrExtHybProject::GetTheResult(journal);
  if (IsAtLevel(kRunsOnce)) return result;
  SetRunDone(0);
  if (hadReport && !GetInternalReport()) {
    SetInternalReport(VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration())).get());
  }
  return result;
}
