/*
 * Lays a wire down on a support by handing the work to a polyhedral operator and taking over its
 * result, diagnostic and analysis. The first status is kept, so a second call does not run again.
 */
#include "VyrExtLayDown.h"

#include "VyrBody.h"
#include "VyrKroJournalList.h"
#include "VyrPolyLayDownOper.h"
#include "VyrTopBodyTools.h"
#include "VyrTopTools.h"

VyrExtLayDown::VyrExtLayDown(VyrBody* wire, VyrBody* support) : wire_(wire), support_(support) {}

// An exact support qualifies if it yields an infinite planar surface, a polyhedral one if the wire
// body has dimension 0.
unsigned char VyrExtLayDown::Is_MixedPolyExactInputs_Allowed() {
  if (!VyrTopTools::IsAKroPolyhedralTopology(support_)) {
    return VyrTopBodyTools::GetInfinitePlanarBodySurface(support_) != nullptr;
  }
  return wire_->GetDimension() == 0;
}

int VyrExtLayDown::RunPolyOperator() {
  if (status_ != kNotRun) return status_;
  VyrTopOperator* const front = GetTopOperator();
  // Set before the checks, so that an early return leaves a failure behind.
  status_ = 1;
  if (!front || !front->GetSoftwareConfiguration() || !GetFactory()) return status_;
  VyrKroJournalList* journal = front->GetJournal() ? new VyrKroJournalList(front->GetSoftwareConfiguration()) : nullptr;
  // Declared before the data and the operator, hence destroyed after them: the journal outlives
  // both.
  struct JournalEnds {
    VyrKroJournalList*& journal;  // null when it was taken over
    ~JournalEnds() {
      if (journal) journal->Release();
    }
  } const journalEnds{journal};
  VyrTopData data(front->GetSoftwareConfiguration(), journal);
  const std::unique_ptr<VyrPolyLayDownOper> poly(VyrCreatePolyLayDownTopOper(GetFactory(), &data, wire_, support_));
  if (!poly || front->TransferGenericSettingsToDelegateBeforeRun(poly.get())) return status_;
  poly->SetTolerance(tolerance_);
  poly->SetDuplicationMode(1);
  poly->SetJournalType(journalType_);
  poly->SetSimplificationMode(simplifies_ != 0);
  int status = poly->Run();
  if (status == 0) {
    diagnostic_ = static_cast<VyrLayDownDiagnostic>(poly->GetDiagnostic());
    analysis_ = static_cast<VyrLayDownAnalysis>(poly->GetAnalysis());
    status = front->TransferResultDataFromDelegateAfterRun(poly.get(), journal);
  }
  return status_ = status;
}
