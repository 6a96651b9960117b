/*
 * Builds the result of an update from the old result and the new input, and falls back on a full
 * run when that does not work out. ConstructPartialResult calls F_FastUpdate, which prepares a
 * journal and, unless the old result can be taken over whole, lets BuildResult classify and add
 * the domains of the changed inputs. A failure at any depth comes back as false or 1, and the body
 * is then emptied. The journal is corrected after the body is filled, because the corrections
 * compare against its cells.
 */
#include "SaveForDebug.h"
#include "VyrBody.h"
#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrDomain.h"
#include "VyrDomainsOf.h"
#include "VyrEdgeManagerForFastRun.h"
#include "VyrEnvironment.h"
#include "VyrIsAtLevel.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrPAD.h"
#include "VyrPartitionTableForFastRun.h"
#include "VyrSuperJournalForFastRun.h"
#include "VyrUnfinishedBody.h"

namespace {

constexpr int kFree = 3;  // location in a body

}  // namespace

// A body that is half filled is no result: the operator then runs in full.
void VyrContextForFastRunBoxSolutionExt::ConstructPartialResult(VyrBody*& body, VyrKroJournalList*& journal) {
  // Zero is success. Otherwise the first domain is removed until none is left, since the others
  // move up each time.
  if (F_FastUpdate(body, journal) == 0) return;
  while (body && body->GetNbDomains() > 0) body->RemoveDomain(body->GetDomain(1), 1);
  SetStatus(VyrFastRunImpossible);
}

// Returns 0 when the body is filled and 1 when the update cannot be done.
int VyrContextForFastRunBoxSolutionExt::F_FastUpdate(VyrBody*& body, VyrKroJournalList*& journal) {
  VyrBody* const oldResult = GetOldResult(1);
  if (!body || !oldResult || !GetOldJournal(1) || !oldToNewInputPAD_) {
    VyrKronull();
    return 1;
  }
  // Kept and released by the context.
  auto* const fastJournal = new VyrKroJournalList(GetSoftwareConfiguration());
  SetFastJournal(fastJournal);
  // The new journal starts as a copy of the old one, and later steps switch off or add reports in
  // it.
  GetOldJournal(1)->Duplicate(fastJournal);
  if (GetScenarioType() == 0) {
    // In scenario 0 the domains of the old result are taken as they are, without classification.
    for (VyrDomain* const domain : VyrDomainsOf(oldResult)) body->AddDomain(domain, kFree);
  } else if (!BuildResult(body, fastJournal)) {
    return 1;
  }
  // The caller's journal is written only after success, so a failed update leaves no reports in
  // it.
  if (journal) fastJournal->Duplicate(journal);
  return 0;
}

bool VyrContextForFastRunBoxSolutionExt::BuildResult(VyrBody* body, VyrKroJournalList* fastJournal) {
  // What was made for this and found no place leaves the factory at its end, whatever happens.
  const VyrUnfinishedBody loose(body->GetFactory());
  struct Ending {
    // This runs on every way out and before `loose` ends, as it was declared later. The edge
    // manager thus lets go of its unused edges and vertices first.
    ~Ending() { edges = nullptr; }
    VyrRef<VyrEdgeManagerForFastRun>& edges;
  } const ending{edgeManager_};

  if ((scenarioType_ >= 2 && !edgeManager_) || ComputeJ() != 0) return false;  // a check serves one update
  classification_ = std::make_unique<VyrPartitionTableForFastRun>(oldToNewInputPAD_.get());
  const VyrListPtrVyrBody &before = *GetOldInputList(), &now = *GetNewInputList();
  for (int i = 1; i <= now.Size(); ++i) {
    // The two lists run in parallel. An input that is the same body in both runs adds no domain
    // here; what the old run made with it comes in with the old result.
    if (now[i] == before[i]) continue;
    for (VyrDomain* const domain : VyrDomainsOf(now[i])) {
      if (!AddToResult(domain, body, fastJournal)) return false;
    }
  }
  SaveForDebug("F_FastUpdate_BeforeFreeze", {body});
  // Has to precede the journal steps below, which look at what the body contains.
  if (GetScenarioType() == 3) body->Completed(1);

  fastJournal->Tass();
  // From scenario 2 on the edge reports are always rewritten, before that only below this version
  // level.
  if (scenarioType_ >= 2 ||
      !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_FastFillet_PerfoImprovement_JournalTreatments)) {
    blackBox_.RewriteEdgeReports(fastJournal, body);
  }
  // Comes after the rewriting so that reports added there are checked as well.
  if (GetScenarioType() == 3) VyrFastRunBlackBox::DeactivateReportsOutsideBody(fastJournal, body);
  if (VyrDebugUtilitiesForFastUpdate::Is_Kro_Topo_FastRun_Traces()) {
    VyrKroOutput::GetOut() << "New Journal before partial run : \n" << *fastJournal;
  }
  return true;
}

bool VyrContextForFastRunBoxSolutionExt::AddToResult(VyrDomain* newDomain, VyrBody* body,
                                                     VyrKroJournalList* fastJournal) {
  // Domains have odd kinds: dimension 2 gives 5 and dimension 3 gives 7. RebuildMixedDomain relies
  // on this to tell domains from cells.
  const int kind = 2 * newDomain->GetDimension() + 1;
  classification_->ComputePartition(newDomain, kind, this);
  VyrListPtrVyrTopology domains;
  switch (classification_->GetPartition(newDomain)) {
    case VyrPartitionUnchanged:
    case VyrPartitionFromNewInput:
      domains.Append(newDomain);
      break;
    case VyrPartitionFromOldResult:
      // Without a matching old domain or an image of it the list stays empty, which counts as
      // failure.
      if (const auto* const images = blackBox_.GetOldResultImage(CorrespondingLumpInOldInput(newDomain))) {
        domains = *images;
      }
      break;
    case VyrPartitionMixed:
      domains = blackBox_.RebuildMixedDomain(newDomain, kind, body, fastJournal);
      break;
    default:
      break;
  }
  for (VyrTopology* domain : domains) body->AddDomain(static_cast<VyrDomain*>(domain), kFree);
  // An empty list stands for every failure above, including a domain without a partition, and
  // BuildResult gives up on it.
  return domains.Size() > 0;
}
