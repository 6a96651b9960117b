/*
 * Splits the wires of one body where a second wire crosses them on a common support shell, and
 * keeps the side asked for. The run first intersects the two on the support; if they cross, the
 * wire is disconnected and sorted by side. If they do not cross, or if that cut fails, an
 * extrapolated split takes over, provided the mode for it is on. isExtrapolated_ carries this
 * decision between the steps, and both ways end in a Choice of cells and senses from which one
 * result is built.
 */
#include "VyrHybSplitWireOnSupport.h"

#include "HybridFactories.h"
#include "VyrBody.h"
#include "VyrCutErrors.h"
#include "VyrErrors.h"
#include "VyrHybIntersect.h"
#include "VyrKroJournalList.h"
#include "VyrOperatorIds.h"
#include "VyrRemoveLocated.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrWire.h"

VyrHybSplitWireOnSupport::VyrHybSplitWireOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire,
                                                   short sideToKeep, VyrBody* cuttingWire, VyrBody* support)
    : VyrExtHybSplit(factory, topData, wire, cuttingWire, nullptr, support, sideToKeep, nullptr) {
  SetOperatorId(VyrOperatorId_SplitWireOnSupport.c_str());
}

const VyrString* VyrHybSplitWireOnSupport::GetDefaultOperatorId() {
  return &VyrOperatorId_SplitWireOnSupport;
}

void VyrHybSplitWireOnSupport::SetInputsToReportChecker() {
  DeclareInputs({bodyToSplit_}, {splittingBody_, bodySupport_});
}

int VyrHybSplitWireOnSupport::RunOperator() {
  RefuseAfterRun();
  const auto steps = [this] {
    supportShell_ = FindSupportShell(bodySupport_, bodyToSplit_, splittingBody_);
    GetTopoOperator()->ForceActivate(bodySupport_);
    FindCrossings();
    Choice choice;
    if (cuttingBody_) choice = Cut();
    // Cut sets this flag itself when it fails, so it is tested after the cut and not in an else
    // branch. The extrapolated choice then replaces the empty one.
    if (isExtrapolated_) choice = CutByExtrapolation();
    BuildResult(choice);
    GetInternalReport()->InsertJournal(operande1Report_.get());
    GetTopoOperator()->SetJournal(GetInternalReport());
    ReportCuttingVertices();
    CleanUp();
  };
  return RunCut({.inputs = {bodyToSplit_}, .steps = steps, .locatesErrors = false});
}

void VyrHybSplitWireOnSupport::FindCrossings() {
  SetCurrentOperandeNumber(1);
  operande1Report_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  VyrTopData data(GetSoftwareConfiguration(), operande1Report_.get());
  const std::unique_ptr<VyrHybIntersect> intersect(
      VyrCreateTopIntersect(GetFactory(), &data, bodyToSplit_, splittingBody_));
  intersect->SetFreezeMode(0);
  intersect->SetOnShellMode(supportShell_, 1);
  intersect->Run();
  cuttingBody_ = intersect->GetResult();
  if (cuttingBody_) return SetRemoveBody(cuttingBody_);
  if (!GetExtrapolMode()) throw VyrTopOpInError("TopOpInHybOpBodyNotIntersecting_ERR_6601");
  isExtrapolated_ = true;
}

VyrHybSplitWireOnSupport::Choice VyrHybSplitWireOnSupport::Cut() try {
  Choice choice;
  SmartDuplicateCutting(cuttingBody_);
  ActivateCuttings(bodyToSplit_);
  SmartDuplicateOperande(bodyToSplit_);
  // Where the wires overlap along edges, the cutting body has dimension 1 and serves as reference
  // for the sides. Mere crossing points give no reference.
  VyrBody* const reference = duplicatedCuttingBody_->GetDimension() == 1 ? duplicatedCuttingBody_ : nullptr;
  for (int i = 1; i <= bodyToSplit_->GetNbDomains(); ++i) {
    if (bodyToSplit_->GetDomain(i)->GetDimension() != 1) continue;
    auto* const wire = static_cast<VyrWire*>(bodyToSplit_->GetDomain(i));
    VyrWire* const copy = MakeDisconnectionWithSigns(bodyToSplit_, wire, 1);
    PlaceAgainstAllBut(bodyToSplit_);
    SeparateDomainsWithSigns(copy, sideToKeep_, 1, reference, choice.cells, choice.senses);
    RequireSide(copy);
    PlaceAgainstAllBut(nullptr);
    GetTopoOperator()->CleanDisconnectInfo(copy);
    GetTopoOperator()->RecalculateTouched(wire);
  }
  VyrTopCutting::DestroyCutting(duplicatedCuttingBody_, bodyToSplit_);
  return choice;
} catch (const VyrError& error) {
  // What was gathered before the error is dropped: an empty choice goes back and RunOperator turns
  // to extrapolation.
  VyrRemoveLocated(error);
  if (!GetExtrapolMode()) throw VyrInvalidPropagate(kVyrWholeOnSupport);
  isExtrapolated_ = true;
  return {};
}

// The wire is cut where the other one would go on to the border of the support.
VyrHybSplitWireOnSupport::Choice VyrHybSplitWireOnSupport::CutByExtrapolation() {
  // A cut that failed half way has jumped over its own DestroyCutting, so its duplicate is
  // destroyed here, before the working state is cleared.
  if (duplicatedCuttingBody_) VyrTopCutting::DestroyCutting(duplicatedCuttingBody_, bodyToSplit_);
  CleanUp_1();
  // A new journal drops the records of the intersection, so none of them reach the internal report
  // when RunOperator inserts this one.
  operande1Report_ = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
  extrapolResultBody_ = ComputeSplitByExtrapol(bodyToSplit_, splittingBody_, bodySupport_, sideToKeep_);
  return extrapolResultBody_ ? TakeAllEdges(extrapolResultBody_) : Choice();
}
