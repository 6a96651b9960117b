/*
 * Splits the wires of a body by points, wires or shells and builds the result from the pieces
 * chosen, either by side or by keep and remove criteria. RunOperator has the cutting body made if
 * none was given. Cut then works on duplicates: it disconnects each wire, lets Select gather the
 * pieces and removes the cutting again before the result is built. Closed wires get special care,
 * since a single point opens them without parting them. Polyhedral bodies go to a separate cut
 * operator.
 */
#include "VyrHybSplitWire.h"

#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "PBELightLocalUtilities.h"
#include "VyrBody.h"
#include "VyrCutErrors.h"
#include "VyrErrors.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroJournalList.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrOperatorRecord.h"
#include "VyrPolyCutOper.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrWire.h"

VyrHybSplitWire::VyrHybSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit,
                                 VyrBody* splittingBody, VyrBody* cuttingBody)
    : VyrHybSplitWire(factory, topData, bodyToSplit, 0, splittingBody, cuttingBody) {
  // With these criteria active, Select does not call SelectBySide, so the side of 0 passed above
  // is not used for choosing.
  SetKeepRemoveActive(1);
}

VyrHybSplitWire::VyrHybSplitWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* bodyToSplit, short sideToKeep,
                                 VyrBody* splittingBody, VyrBody* cuttingBody)
    : VyrExtHybSplit(factory, topData, bodyToSplit, splittingBody, cuttingBody, nullptr, sideToKeep, nullptr) {
  SetOperatorId(VyrOperatorId_SplitWire.c_str());
}

const VyrString* VyrHybSplitWire::GetOperatorId() {
  return &VyrOperatorId_SplitWire;
}

// ---- Run

void VyrHybSplitWire::GenerateCuttingBody() {
  if (VyrGetFirstDimension(bodyToSplit_) != 1) {
    throw VyrUnexpectedHybInput<VyrTopOpInError>("the body to split must be a wire");
  }
  VyrTopData data(GetSoftwareConfiguration(), GetInternalReport());
  VyrBody* wire = bodyToSplit_;
  // Cells that both bodies use would lie on themselves.
  ActivateBodies(&data, wire, splittingBody_);
  // ActivateBodies takes the wire by reference and may replace it. The member has to follow,
  // because the cutting body made below lies on this wire and the later steps cut bodyToSplit_.
  bodyToSplit_ = wire;

  const int dimension = VyrGetFirstDimension(splittingBody_);
  // Points are laid down onto the wire, whereas wires and shells are intersected with it. Any
  // other dimension throws.
  if (dimension == 0) {
    cuttingBody_ = VyrLayDownForCut(GetFactory(), &data, splittingBody_, wire, GetTolerance());
  } else if (dimension == 1 || dimension == 2) {
    const std::unique_ptr<VyrHybIntersect> intersect(VyrCreateTopIntersect(GetFactory(), &data, wire, splittingBody_));
    // The settings have to be made before Run.
    intersect->SetFreezeMode(0);
    intersect->SetCheckReport(0);
    intersect->SetBooleanOperationWillFollow(1);
    intersect->SetWarningOnTangentDesign(1);
    intersect->Run();
    cuttingBody_ = intersect->GetResult();
  } else {
    throw VyrUnexpectedHybInput<VyrTopOpInError>("a wire is split by points, wires or shells");
  }
  if (cuttingBody_) {
    SetErrorBody(cuttingBody_);
    SetRemoveBody(cuttingBody_);
  } else if (!KeepsHalfSpace()) {
    throw VyrTopOpInError("TopOpIntHybOpInvalidSplitTrimInput_ERR_7560");
  }
}

int VyrHybSplitWire::RunOperator() {
  RefuseSecondRun();
  if (!bodyToSplit_ || !splittingBody_) throw VyrUnexpectedHybInput<VyrTopOpInError>("a body is missing");
  // Leaves -1, 0 and 1; a side of 2 or -2 throws.
  if (std::abs(sideToKeep_) > 1) {
    throw VyrUnexpectedHybInput<VyrTopOpInError>("wires know no selection without confusion");
  }
  // Taken before GenerateCuttingBody may replace the member, so that RunCut gets the body the
  // caller passed.
  VyrBody* const input = bodyToSplit_;
  if (!cuttingBody_) GenerateCuttingBody();
  // The two checks come after the result has been built from the choice that Cut returns.
  const auto steps = [this] {
    BuildResult(Cut());
    ReportCuttingVertices();
    CheckTangentDesignWire();
  };
  return RunCut({.inputs = {input}, .steps = steps});
}

VyrHybSplitWire::Choice VyrHybSplitWire::Cut() {
  if (cuttingBody_) SmartDuplicateCutting(cuttingBody_);
  ActivateCuttings(bodyToSplit_);
  // The cutting is active on the wire by now, and Disconnect and Select look up their copies in
  // what is duplicated here.
  SmartDuplicateOperandes(bodyToSplit_, nullptr);
  Choice choice;
  DisconnectWithOwnJournal(bodyToSplit_, [&] {
    // Every wire is disconnected before Select sorts the first piece.
    for (VyrWire* const wire : GetWires(bodyToSplit_)) Disconnect(wire);
    choice = Select();
  });
  // Comes last because Select may still use the duplicated cutting body as reference.
  if (duplicatedCuttingBody_) VyrTopCutting::DestroyCutting(duplicatedCuttingBody_, bodyToSplit_);
  return choice;
}

void VyrHybSplitWire::Disconnect(VyrWire* wire) {
  VyrWire* const copy = GetCopy(wire);
  if (VyrIsMissing({copy})) throw VyrUnexpectedHybInput<VyrTopOpInError>("a domain has no copy to cut");
  // Cutting a circle at one point gives a single open wire, while two points give two pieces. The
  // first case is an error only if the caller asked for it and the configuration is at this level;
  // otherwise the cut goes ahead.
  if (wire->IsClosed() && copy->IsTouched() && PartsNothing() && GetErrorForClosedWireWithSingleVertexMode() &&
      VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_ClosedWireBySingleVertex)) {
    throw VyrInvalidPropagate(kVyrClosedWireCutOnce);
  }
  // Only a splitting shell takes the variant with signs.
  SetWireClosureDiagnosis(splittingBody_->GetDimension() == 2 ? MakeDisconnectionWithSigns(bodyToSplit_, wire, 0)
                                                              : MakeDisconnection(bodyToSplit_, wire));
}

// A point lies once on each wire that it touches. An open one falls apart there, closed ones alone do not.
bool VyrHybSplitWire::PartsNothing() const {
  const auto isPoint = [](const VyrBody* body) { return body && !body->GetDimension() && body->GetNbDomains() == 1; };
  const auto staysWhole = [](const VyrWire* wire) { return wire->IsClosed() || !wire->IsTouched(); };
  // A cutting body of one point is enough for a yes, as Disconnect asks this for closed wires
  // only.
  if (isPoint(duplicatedCuttingBody_)) return true;
  // One splitting point where two closed wires meet may be laid down as two points. No wire falls
  // apart then, so the answer is still true; an open wire touched there makes it false. A cutting
  // body given by the caller is not looked at in this way.
  const bool isLaidHere = duplicatedCuttingBody_ && !GetInputCuttingBody() && isPoint(splittingBody_);
  return isLaidHere && std::ranges::all_of(GetWires(bodyToSplit_), staysWhole);
}

VyrWire* VyrHybSplitWire::GetCopy(VyrWire* wire) const {
  // Needs the duplicator, so it can be called only once the operands have been duplicated in Cut.
  return static_cast<VyrWire*>(operandesDuplicator_->GetImage(static_cast<VyrDomain*>(wire)));
}

VyrHybSplitWire::Choice VyrHybSplitWire::Select() {
  Choice choice;
  PlaceAgainstAllBut(bodyToSplit_);
  for (VyrWire* const wire : GetWires(bodyToSplit_)) {
    VyrWire* const copy = GetCopy(wire);
    if (IsKeepRemoveActive()) {
      // Both branches add to the same choice, which gathers the pieces of all wires.
      SeparateDomainsWithKeepRemove(copy, 1, choice.cells, choice.senses, 1);
    } else {
      SelectBySide(wire, copy, choice);
    }
    GetTopoOperator()->CleanDisconnectInfo(copy);
    GetTopoOperator()->RecalculateTouched(wire);
  }
  PlaceAgainstAllBut(nullptr);
  // Applied after the loop, because the criteria are to see the pieces of all wires at once.
  if (IsKeepRemoveActive()) SelectWithKeepRemoveCriteria(1, choice.cells, choice.senses);
  return choice;
}

void VyrHybSplitWire::SelectBySide(const VyrWire* wire, VyrWire* copy, Choice& choice) {
  // Only a cutting body made of edges serves as reference; for one made of points it stays null.
  VyrBody* const reference =
      duplicatedCuttingBody_ && duplicatedCuttingBody_->GetDimension() == 1 ? duplicatedCuttingBody_ : nullptr;
  // A closed wire that may be opened at a single point has one piece with both ends at that point,
  // so it is separated without signs and no side is required of it. Configurations below the level
  // take this way for all wires.
  const bool mayCloseOnItself = wire->IsClosed() && !GetErrorForClosedWireWithSingleVertexMode();
  if (mayCloseOnItself || !VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_ClosingPointManagement)) {
    SeparateDomains(copy, sideToKeep_, 1, reference, choice.cells, choice.senses);
    return;
  }
  SeparateDomainsWithSigns(copy, sideToKeep_, 1, reference, choice.cells, choice.senses);
  // Points part a closed wire, but have no sides there.
  if (splittingBody_->GetDimension() > 0) RequireSide(copy);
}

// ---- Polyhedral bodies

int VyrHybSplitWire::RunPolyOperator() {
  RefuseSecondRun();
  const int side = GetPolySide(sideToKeep_);
  // A missing body or a side of zero returns 1, while RunOperator throws for missing bodies.
  if (!bodyToSplit_ || !splittingBody_ || !side) return 1;
  return RunPolyCut([&](VyrTopData& data) {
    std::unique_ptr<VyrPolyCutOper> poly(
        VyrCreatePolySplitWireTopOper(GetFactory(), &data, bodyToSplit_, splittingBody_, side));
    if (!poly) return poly;
    SetPolyOptions(*poly);
    // Stopping at the closure is allowed exactly when a closed wire cut at one vertex is no error,
    // which matches the test in Disconnect.
    poly->AuthorizeStopAtClosure(!GetErrorForClosedWireWithSingleVertexMode());
    return poly;
  });
}
