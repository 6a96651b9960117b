/*
 * Makes the parallel of a body with one or more wires by running one VyrTopParallelCx2 for each
 * wire. With several wires, their results are cut against one another unless trimming is off, and
 * what is left is gathered in one body. Each wire then reports to a journal of its own, these
 * gather in `told`, and the caller's journal gets them when all have succeeded. HandOver comes
 * after that, as it needs the caller's journal to trace where the result came from.
 */
#include "VyrTopParallelCx11Light.h"

#include "LayDownForParallel.h"
#include "NewTopoProtectedUtilities.h"
#include "OffsetBand.h"
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCompositeLaw.h"
#include "VyrDistanceTool.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrExtTopParallel.h"
#include "VyrExtrapolParallelTool.h"
#include "VyrExtremityCode.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrParallelRelimitOpe.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrSimplifyParallelTool.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopParallelCx2.h"
#include "VyrUnfinishedBody.h"
#include "VyrVertex.h"
#include "VyrWire.h"
#include "WireBodies.h"

namespace {

// What one wire gave. Its operator lives as long, since it tells where its cells came from.
struct WireParallel {
  std::unique_ptr<VyrScratch<VyrBody>> wire;  // none for the only wire, whose run names the given body in its record
  // Members are destroyed from the last up, so the result and the operator go before the journal
  // and the wire they were made with.
  VyrRef<VyrKroJournalList> journal;
  std::unique_ptr<VyrTopParallelCx2> parallel;
  std::unique_ptr<VyrScratch<VyrBody>> result;
};

void AddDomains(const VyrBody* from, VyrBody* into) {
  for (VyrDomain* const domain : VyrDomainsOf(from)) into->AddDomain(domain, 3);
}

// Ways along the shell start from the wires as they lie there: those that are new become the given list's.
std::vector<OffsetBand> FindBands(VyrExtrapolParallelTool& tool, const std::vector<WireParallel>& parallels,
                                  VyrTopData& data, double layDownTolerance, WireBodies& laid) {
  std::vector<OffsetBand> bands;
  const std::optional<double> width = OffsetBand::FindWidth(tool);
  VyrDistanceTool* distanceTool = nullptr;
  VyrBody* support = nullptr;
  tool.GetDistanceTool(distanceTool);
  tool.GetSupport(support);
  for (const WireParallel& one : parallels) {
    if (!width) break;
    // Needs a wire body of its own for each entry, which RunExactOperator makes just for several
    // wires, the case in which it calls Relimit.
    VyrBody *const given = one.wire->Get(), *wire = given;
    // A distance in space starts from the wire as given; one along the shell needs it laid down
    // first.
    if (!distanceTool->MeasuresInSpace())
      LayDownForParallel(laid.factory, &data, given, support, wire, layDownTolerance, 0);
    if (wire != given) laid.bodies.push_back(wire);
    bands.emplace_back(tool, wire, nullptr, *width);
  }
  return bands;
}

// Cuts the wires' parallels against one another. Null when nothing is left.
VyrBody* Relimit(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrBody* support,
                 VyrExtrapolParallelTool& tool, short side, const std::vector<WireParallel>& parallels,
                 double layDownTolerance, VyrKroJournalList* journal) {
  VyrTopData silent(configuration);
  // Declared before the relimitation and so destroyed after it: the bands handed to it are built
  // on these laid wires.
  WireBodies laid(factory);
  const std::unique_ptr<VyrParallelRelimitOpe> relimitation(
      VyrCreateParallelRelimitOpe(factory, &silent, support, side));
  VyrListPtrVyrGeometry saved{support};
  for (const WireParallel& one : parallels) {
    VyrBody* const body = one.result->Get();
    if (!body) continue;
    // Both ends of each domain enter as images of the wire's ends: a result of three wires gives
    // three codes for the starts and the same three for the ends.
    const std::vector<int> codes(body->GetNbDomains(), VyrExtremityImage);
    relimitation->SetWire(body, codes, codes);
    saved.Append(body);
  }
  SaveForDebug("ParallelRelimitOpe_Cx11", saved);
  relimitation->SetReporting(journal != nullptr);
  relimitation->SetBands(FindBands(tool, parallels, silent, layDownTolerance, laid));
  relimitation->Run();
  // The cut is reported to a journal of its own first, and that one is inserted whole.
  const auto own = VyrRef<VyrKroJournalList>::Adopt(journal ? new VyrKroJournalList(configuration) : nullptr);
  const VyrScratch<VyrBody> cut(factory, relimitation->GetResult(own.get()));
  if (journal) journal->InsertJournal(own.get());
  VyrUnfinishedBody wires(factory);
  for (VyrDomain* const wire : VyrDomainsOf(cut.Get())) {
    // Lone vertices and wires without cells are left out, so a body of nothing else counts as
    // nothing left.
    if (wire->GetDimension() == 1 && wire->GetNbCells()) wires.Get()->AddDomain(wire, 3);
  }
  return wires.Get()->GetNbDomains() ? wires.Keep() : nullptr;
}

// The journal leads to the copies. Those of vertices that came from nowhere do so, too.
VyrBody* MakeChangeableCopy(VyrGeoFactory* factory, VyrTopData* topData, VyrKroJournalList* journal, VyrBody* wires) {
  VyrUnfinishedBody copy(factory);
  for (VyrVertex* const vertex : VyrCellsOf<VyrVertex>(wires)) {
    // Touch comes before the duplicator, whose TransferTouch hands the marks on to the copies.
    vertex->Touch(wires);
    VyrListPtrVyrGeometry origins;
    if (journal) journal->FindFirsts(vertex, origins, 1);
    if (journal && !origins.Size()) journal->ReportCreation({}, vertex);
  }
  const std::unique_ptr<VyrSmartBodyDuplicator> copies(copy.Get()->CreateSmartDuplicator(wires, topData));
  copies->TransferTouch(1);
  copies->Run();
  return copy.Keep();
}

}  // namespace

VyrTopParallelCx11Light::VyrTopParallelCx11Light(VyrGeoFactory* factory, VyrTopData* topData,
                                                 VyrExtrapolParallelTool* tool, VyrBody* wires)
    : VyrTopParallelImp(factory, topData) {
  wire_ = wires;
  if (tool) {
    extrapolationTool_ = tool;
    tool->GetSupport(support_);
    tool->GetDistanceTool(distanceTool_);
    if (RequireExtensible()->IsSelfReportingActivated()) tool->SetReport(GetJournal());
    DuplicateDistanceTool();
    RenewExtrapolationTool(tool->GetExtrapInfo());
  }
  VyrTopParallelImp::SetExtensionInputs(static_cast<VyrExtTopParallel*>(RequireExtensible()));
}

VyrTopParallelCx11Light::~VyrTopParallelCx11Light() = default;

void VyrTopParallelCx11Light::RequireDefinitionOfInputAndOutputObjects() {
  if (support_) AddInputBody(support_, VyrTopCheckJournalInputObject);
  if (wire_) AddInputBody(wire_, VyrTopCheckJournalInputObject);
  VyrTopParallelImp::RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopParallelCx11Light::ReadInputBodies(VyrListPtrVyrBody& first, VyrListPtrVyrBody& second) {
  first.RemoveAll();
  second.RemoveAll();
  if (support_) second.Append(support_);
  if (wire_) second.Append(wire_);
}

void VyrTopParallelCx11Light::HandOver(VyrUnfinishedBody& wires) {
  // Frozen wires are the result themselves. For a caller who wants to change them, the copy is
  // kept instead and `wires` is given up with its holder.
  if (GetFreezeMode() == VyrBodyFreezeOn) {
    wires.Get()->Completed(0, "VyrTopParallelCx11Light", GetTopData());
    result_ = wires.Keep();
  } else {
    result_ = MakeChangeableCopy(GetFactory(), GetTopData(), GetJournal(), wires.Get());
  }
  SetResult(result_);
}

int VyrTopParallelCx11Light::RunExactOperator() {
  VyrGeoFactory* const factory = GetFactory();
  if (VyrIsMissing({factory, distanceTool_, extrapolationTool_, wire_})) return 99;
  // An older result goes after the check, so a run that returns 99 leaves it in place.
  DropResult();
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrKroJournalList* const journal = GetJournal();
  const int count = wire_->GetNbDomains();
  SaveForDebug("ParallelMultiWireEntry", {support_, wire_, distanceTool_->GetLaw()});

  // The caller's journal learns nothing of a run that fails: what several wires tell waits until all are done.
  const auto told =
      VyrRef<VyrKroJournalList>::Adopt(count > 1 && journal ? new VyrKroJournalList(configuration) : nullptr);
  std::vector<WireParallel> parallels(count);
  std::unique_ptr<VyrError> failure;
  int nbDomains = 0;
  for (int i = 1; i <= count; ++i) {
    WireParallel& one = parallels[i - 1];
    if (count > 1) {
      one.wire = std::make_unique<VyrScratch<VyrBody>>(factory, factory->CreateBody());
      one.wire->Get()->AddDomain(wire_->GetDomain(i), 3);
    }
    one.result = std::make_unique<VyrScratch<VyrBody>>(factory, nullptr);
    // Several wires report side by side, and each journal is handed over when it is complete.
    if (told) one.journal = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration));
    // A lone wire is given the caller's journal directly, into which VyrTopParallelCx2 inserts its
    // own at the end of its run.
    VyrTopData data(configuration, one.journal ? one.journal.get() : journal);
    try {
      one.parallel =
          std::make_unique<VyrTopParallelCx2>(factory, &data, extrapolationTool_, one.wire ? one.wire->Get() : wire_);
      VyrTopParallelCx2& parallel = *one.parallel;
      // As a part it leaves out ReportCopies, which is called once below for all wires.
      parallel.BePart();
      parallel.GetOptions() = options_;
      parallel.SetSimplifOn(0);
      if (simplifyTool_) parallel.SetSimplifyTool(simplifyTool_.get());
      parallel.Freeze(GetFreezeMode());
      parallel.SetWarningMode(GetWarningMode());
      // A status other than 0 ends the whole run, also for wires that went well: it is 1, say,
      // when a wire has nothing to offset.
      if (const int status = parallel.Run()) return status;
      NewTopoProtectedUtilities::TransferWarning(&parallel, RequireExtensible());
      one.result->Replace(parallel.GetResult());
      // Counted before the cut: 0 means no wire gave anything, and then there is neither cut nor
      // result.
      if (one.result->Get()) nbDomains += one.result->Get()->GetNbDomains();
      if (told) {
        one.journal->Tass();
        told->InsertJournal(one.journal.get());
      }
    } catch (const VyrError& error) {
      // The first error counts and the loop goes on: when wires 2 and 3 of four fail, all four are
      // run, the error of 3 is dismissed and that of 2 is raised below.
      if (failure)
        VyrRemoveLocated(error);
      else
        failure = error.Clone();
    }
  }
  // Raised before `told` is inserted, so nothing that several wires told reaches the caller's
  // journal.
  if (failure) failure->Raise();

  VyrUnfinishedBody wires(factory);
  if (nbDomains) {
    if (count > 1 && !options_.noTrim) {
      const VyrScratch<VyrBody> cut(
          factory, Relimit(factory, configuration, support_, *extrapolationTool_, distanceTool_->GetSide(), parallels,
                           options_.layDownTolerance, told.get()));
      AddDomains(cut.Get(), wires.Get());
    } else {
      for (const WireParallel& one : parallels) AddDomains(one.result->Get(), wires.Get());
    }
  }
  // Has to precede HandOver: MakeChangeableCopy looks for the vertices' origins in the caller's
  // journal and would otherwise miss what the wires reported.
  if (told) journal->InsertJournal(told.get());
  if (nbDomains) HandOver(wires);
  ReportCopies();
  SaveForDebug("ParallelMultiWire Done", {support_, wire_, distanceTool_->GetLaw(), result_});
  return 0;
}
