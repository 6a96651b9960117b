/*
 * Trims two wires against each other on a support body. RunOperator gives the order: the two are
 * intersected into one cutting body, each wire is disconnected at it, and the cells to keep are
 * collected per wire as choices, from which the result is built. A wire that has no crossing, or
 * that fails in a cutting step, is cut by extrapolation instead when that mode is on.
 * isExtrapolated_ holds this decision per wire, and the later cutting steps skip a wire that it
 * marks. At the end the pieces are joined into one wire where no vertex branches.
 */
#include "VyrHybTrimWireOnSupport.h"

#include "HybridFactories.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreateTopAssemble.h"
#include "VyrCutErrors.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrHashTable.h"
#include "VyrHybAssemble.h"
#include "VyrHybIntersect.h"
#include "VyrKroJournalList.h"
#include "VyrOperatorIds.h"
#include "VyrRemoveLocated.h"
#include "VyrScratch.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrVertex.h"
#include "VyrWire.h"

VyrHybTrimWireOnSupport::VyrHybTrimWireOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 VyrBody* body2, VyrBody* support)
    : VyrHybTrimWireOnSupport(factory, topData, body1, kNoSide, body2, kNoSide, support) {}

VyrHybTrimWireOnSupport::VyrHybTrimWireOnSupport(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 short side1, VyrBody* body2, short side2, VyrBody* support)
    : VyrExtHybTrim(factory, topData, body1, side1, body2, side2, nullptr, support) {
  SetOperatorId(VyrOperatorId_TrimWireOnSupport.c_str());
}

const VyrString* VyrHybTrimWireOnSupport::GetOperatorId() {
  return &VyrOperatorId_TrimWireOnSupport;
}

// ---- Run

int VyrHybTrimWireOnSupport::RunOperator() {
  RefuseAfterRun();
  const auto steps = [this] {
    // Comes first, since FindCrossings intersects on this shell.
    supportShell_ = FindSupportShell(bodySupport_, body1ToCutCopy_, body2ToCut_);
    GetTopoOperator()->ForceActivate(bodySupport_);
    FindCrossings();
    Choices choices;
    // Without a cutting body FindCrossings has marked both wires or thrown, so both choices then
    // come from the loop below.
    if (cuttingBody_) choices = Cut();
    for (const int operand : {1, 2}) {
      // Read after Cut, because a failure there sets the flag too. The assignment replaces
      // whatever the failed attempt had already put into the choice.
      if (isExtrapolated_[operand - 1]) choices[operand - 1] = CutByExtrapolation(operand);
    }
    BuildResult(choices);
    MakeReport();
    SimplifyAlongCut();
    CleanUp();
    Assemble();
  };
  return RunCut({.inputs = {body1ToCut_, body2ToCut_}, .steps = steps, .warnsOfSides = false, .locatesErrors = false});
}

void VyrHybTrimWireOnSupport::FindCrossings() {
  VyrTopData data(GetSoftwareConfiguration(), GetInternalReport());
  const std::unique_ptr<VyrHybIntersect> intersect(
      VyrCreateTopIntersect(GetFactory(), &data, body1ToCutCopy_, body2ToCut_));
  intersect->SetFreezeMode(0);
  intersect->SetOnShellMode(supportShell_, 1);
  intersect->Run();
  cuttingBody_ = intersect->GetResult();
  if (cuttingBody_) return SetRemoveBody(cuttingBody_);
  // No common cells means that nothing can cut the wires here, so only the extrapolation is left,
  // for both of them.
  if (!GetExtrapolMode()) throw VyrTopOpInError("TopOpInHybOpBodyNotIntersecting_ERR_6601");
  isExtrapolated_ = {true, true};
}

// Each step for both wires before the next one: the first would end the marks by which the other is cut.
VyrHybTrimWireOnSupport::Choices VyrHybTrimWireOnSupport::Cut() {
  SmartDuplicateCutting(cuttingBody_);
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) ActivateCuttings(body);
  ForEachOperand([&](VyrBody* body) {
    StartReport();
    SmartDuplicateOperande(body);
  });
  ForEachOperand([&](VyrBody* body) {
    for (VyrWire* const wire : GetWires(body)) MakeDisconnectionWithSigns(body, wire, 1);
  });
  // Indexed from 0 while operands count from 1: wire 1 fills choices[0], wire 2 choices[1].
  Choices choices;
  ForEachOperand([&](VyrBody* body) { Select(body, choices[GetCurrentOperandeNumber() - 1]); });
  VyrTopCutting::DestroyCutting(duplicatedCuttingBody_, {body1ToCutCopy_, body2ToCut_});
  return choices;
}

// A wire that the step fails to cut is left to the extrapolation, when that is allowed.
template <class Step>
void VyrHybTrimWireOnSupport::ForEachOperand(Step step) {
  // A wire marked in one pass is left out of the next ones. If wire 1 fails while it is
  // duplicated, disconnection and selection run for wire 2 alone.
  for (const int operand : {1, 2}) {
    if (isExtrapolated_[operand - 1]) continue;
    // Set before the step, since StartReport and Select read the number to find their journal,
    // side and choice.
    SetCurrentOperandeNumber(operand);
    try {
      step(operand == 1 ? body1ToCutCopy_ : body2ToCut_);
    } catch (const VyrError& error) {
      // The caught error ends here in both cases: it is either replaced by the one thrown below or
      // turned into the mark.
      VyrRemoveLocated(error);
      if (!GetExtrapolMode()) throw VyrInvalidPropagate(kVyrWholeOnSupport);
      isExtrapolated_[operand - 1] = true;
    }
  }
}

void VyrHybTrimWireOnSupport::StartReport() {
  (GetCurrentOperandeNumber() == 1 ? operande1Report_ : operande2Report_) =
      VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(GetSoftwareConfiguration()));
}

// What both have in common comes from the first one.
void VyrHybTrimWireOnSupport::Select(VyrBody* body, Choice& choice) {
  const bool isFirst = GetCurrentOperandeNumber() == 1;
  PlaceAgainstAllBut(body);
  for (VyrWire* const wire : GetWires(body)) {
    // Sides are judged on the image of the wire in the copy made for the current operand, while
    // RecalculateTouched below gets the wire itself. Cells and senses of several wires of one body
    // gather in the same choice.
    auto* const copy = static_cast<VyrWire*>(GetCurrentOpDuplicator()->GetImage(static_cast<VyrDomain*>(wire)));
    SeparateDomainsWithSigns(copy, isFirst ? GetSideToKeep1() : GetSideToKeep2(), isFirst, nullptr, choice.cells,
                             choice.senses);
    GetTopoOperator()->CleanDisconnectInfo(copy);
    GetTopoOperator()->RecalculateTouched(wire);
  }
  PlaceAgainstAllBut(nullptr);
}

// The wire is cut where the other one would go on to the border of the support.
VyrHybTrimWireOnSupport::Choice VyrHybTrimWireOnSupport::CutByExtrapolation(int operand) {
  const bool isFirst = operand == 1;
  // A reference to the member, so the assignment below also stores the split body in splitResult1_
  // or splitResult2_.
  VyrBody*& kept = isFirst ? splitResult1_ : splitResult2_;
  SetCurrentOperandeNumber(operand);
  // A new journal replaces the one begun in Cut, so entries of a failed attempt do not reach the
  // report.
  StartReport();
  // The wire to be cut comes first and the other one second, so the two calls swap the bodies
  // along with the side.
  kept = isFirst ? ComputeSplitByExtrapol(body1ToCutCopy_, body2ToCut_, bodySupport_, GetSideToKeep1())
                 : ComputeSplitByExtrapol(body2ToCut_, body1ToCutCopy_, bodySupport_, GetSideToKeep2());
  return kept ? TakeAllEdges(kept) : Choice();
}

void VyrHybTrimWireOnSupport::MakeReport() {
  for (const VyrRef<VyrKroJournalList>& journal : {operande1Report_, operande2Report_}) {
    GetInternalReport()->InsertJournal(journal.get());
  }
  GetTopoOperator()->SetJournal(GetInternalReport());
  ReportCuttingVertices();
}

void VyrHybTrimWireOnSupport::Assemble() {
  const int count = GetTargetBody()->GetNbDomains();
  // What branches can't be one wire.
  const auto isBranch = [this](const VyrVertex* vertex) { return vertex->GetNbBoundedCells(GetTargetBody()) > 2; };
  // Three edges that meet in one vertex give a count of 3, and the result stays in its pieces.
  // With fewer than two domains there is nothing to join.
  if (count < 2 || std::ranges::any_of(VyrCellsOf<VyrVertex>(GetTargetBody()), isBranch)) return;
  VyrListPtrVyrBody pieces;
  // pieces holds plain pointers, so the bodies made for the single domains must live here until
  // the join has run.
  std::vector<std::unique_ptr<VyrScratch<VyrBody>>> owners;
  for (int i = 1; i <= count; ++i) {
    owners.push_back(std::make_unique<VyrScratch<VyrBody>>(GetFactory(), GetFactory()->CreateBody()));
    owners.back()->Get()->AddDomain(GetTargetBody()->GetDomain(i));
    pieces.Append(owners.back()->Get());
  }
  VyrTopData data(GetSoftwareConfiguration(), GetReport());
  const std::unique_ptr<VyrHybAssemble> join(VyrCreateTopAssemble(GetFactory(), &data, &pieces));
  join->SetFreezeMode(0);
  join->SetCheckReport(0);
  join->Run();
  // A join without a result leaves the target body as it was.
  if (VyrBody* const joined = join->GetResult()) SetTargetBody(joined, 1);
}
