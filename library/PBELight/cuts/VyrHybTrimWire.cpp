/*
 * Trims two wires against each other at their crossings and joins the kept parts into one result.
 * The run uses the cutting body it was given or intersects the wires itself, then disconnects
 * copies of them at the cut and picks cells by side or by the lists of kept and removed cells. Cut
 * must come before Select, which finds the copies through the duplicator. Polyhedral wires are
 * handed to an operator of their own.
 */
#include "VyrHybTrimWire.h"

#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrHashTable.h"
#include "VyrHybErrors.h"
#include "VyrHybIntersect.h"
#include "VyrIsAtLevel.h"
#include "VyrKroVersionLevels.h"
#include "VyrOperatorIds.h"
#include "VyrPolyCutOper.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopBodyTools.h"
#include "VyrTopBooleanOperator.h"
#include "VyrTopCutting.h"
#include "VyrTopTools.h"
#include "VyrWire.h"

// Both sides are 0 in this form, and the chosen cells tell what stays.
VyrHybTrimWire::VyrHybTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, VyrBody* body2,
                               VyrBody* cuttingBody)
    : VyrHybTrimWire(factory, topData, body1, 0, body2, 0, cuttingBody) {
  SetKeepRemoveActive(1);
}

VyrHybTrimWire::VyrHybTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1, short side1, VyrBody* body2,
                               short side2, VyrBody* cuttingBody)
    : VyrExtHybTrim(factory, topData, body1, side1, body2, side2, cuttingBody, nullptr) {
  SetOperatorId(VyrOperatorId_TrimWire.c_str());
}

const VyrString* VyrHybTrimWire::GetOperatorId() {
  return &VyrOperatorId_TrimWire;
}

// ---- Run

int VyrHybTrimWire::RunOperator() {
  RefuseAfterRun();
  if (!body1ToCutCopy_ || !body2ToCut_) throw VyrUnexpectedHybInput("a body is missing");
  const VyrListPtrVyrBody inputs{body1ToCut_, body2ToCut_};
  if (!cuttingBody_) GenerateCuttingBody();
  // Null at this point means that the intersection found nothing. The run is refused before any
  // copy has been made.
  if (!cuttingBody_) throw VyrUnexpectedHybInput("the wires do not cut each other");
  const auto steps = [this] {
    Cut();
    // The remaining steps need the finished body: the cut is reported, then simplified, and the
    // tangent check comes last so that it sees the wire as it will be handed out.
    BuildResult(Select());
    ReportCuttingVertices();
    SimplifyAlongCut();
    CheckTangentDesignWire();
  };
  return RunCut({.inputs = inputs, .steps = steps});
}

void VyrHybTrimWire::GenerateCuttingBody() {
  if (VyrGetFirstDimension(body1ToCutCopy_) != 1 || VyrGetFirstDimension(body2ToCut_) != 1) {
    throw VyrUnexpectedHybInput("both bodies must be wires");
  }
  // The intersection writes straight into the internal report, so its records need no merging
  // later.
  VyrTopData data(GetSoftwareConfiguration(), GetInternalReport());
  ActivateBodies(&data, body1ToCutCopy_, body2ToCut_);
  const std::unique_ptr<VyrHybIntersect> intersect(
      VyrCreateTopIntersect(GetFactory(), &data, body1ToCutCopy_, body2ToCut_));
  intersect->SetFreezeMode(0);
  intersect->SetCheckReport(0);
  intersect->SetBooleanOperationWillFollow(1);
  intersect->SetWarningOnTangentDesign(1);
  intersect->Run();
  cuttingBody_ = intersect->GetResult();
  // No crossing is not an error here; the member stays null and RunOperator decides what follows.
  if (!cuttingBody_) return;
  SetErrorBody(cuttingBody_);
  SetRemoveBody(cuttingBody_);
}

// The cutting body is duplicated and activated before the wires are copied, and the wires are
// disconnected last, when both operands have their copies.
void VyrHybTrimWire::Cut() {
  SmartDuplicateCutting(cuttingBody_);
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) ActivateCuttings(body);
  SmartDuplicateOperandes(body1ToCutCopy_, body2ToCut_);
  for (VyrBody* const body : {body1ToCutCopy_, body2ToCut_}) {
    for (VyrWire* const wire : GetWires(body)) SetWireClosureDiagnosis(MakeDisconnection(body, wire));
  }
}

VyrHybTrimWire::Choices VyrHybTrimWire::Select() {
  // A braced list is evaluated from left to right, so the first wire is separated before the
  // second. Both need the cutting to be active, which is why it is switched off only afterwards.
  Choices choices{Separate(body1ToCutCopy_, 1), Separate(body2ToCut_, 2)};
  VyrTopCutting::DesactivateCutting(duplicatedCuttingBody_);
  for (const int operand : {1, 2}) {
    Choice& choice = choices[operand - 1];
    if (IsKeepRemoveActive()) SelectWithKeepRemoveCriteria(operand, choice.cells, choice.senses);
  }
  return choices;
}

// What both have in common comes from the first one.
VyrHybTrimWire::Choice VyrHybTrimWire::Separate(VyrBody* body, int operand) {
  Choice choice;
  const short side = operand == 1 ? GetSideToKeep1() : GetSideToKeep2();
  PlaceAgainstAllBut(body);
  for (VyrWire* const wire : GetWires(body)) {
    // Cells are picked from the copy, while the wire it was made from is needed again below to be
    // recalculated.
    auto* const copy = static_cast<VyrWire*>(operandesDuplicator_->GetImage(static_cast<VyrDomain*>(wire)));
    if (IsKeepRemoveActive()) {
      SeparateDomainsWithKeepRemove(copy, operand, choice.cells, choice.senses, 1);
    } else if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Split_ClosingPointManagement)) {
      // The comparison is true for the first operand only, so an edge that both wires share is
      // taken once and not twice.
      SeparateDomainsWithSigns(copy, side, operand == 1, nullptr, choice.cells, choice.senses);
    } else {
      SeparateDomains(copy, side, operand == 1, nullptr, choice.cells, choice.senses);
    }
    GetTopoOperator()->CleanDisconnectInfo(copy);
    GetTopoOperator()->RecalculateTouched(wire);
  }
  // Lifts the setting made for this body, so that it does not reach into the placing of the next
  // one.
  PlaceAgainstAllBut(nullptr);
  return choice;
}

// ---- Polyhedral bodies

unsigned char VyrHybTrimWire::Is_MixedPolyExactInputs_Allowed() {
  // The first exact body found decides, and the second is then not looked at. In a mixed pair
  // there is just one such body; with none at all the answer is 1.
  for (VyrBody* const body : {body1ToCut_, body2ToCut_}) {
    if (VyrTopTools::IsAKroExactTopology(body)) {
      return VyrTopBodyTools::IsBodyPolyLinearCompliant(GetSoftwareConfiguration(), body);
    }
  }
  return 1;
}

int VyrHybTrimWire::RunPolyOperator() {
  RefuseAfterRun();
  const int side1 = GetPolySide(GetSideToKeep1()), side2 = GetPolySide(GetSideToKeep2());
  if (!body1ToCut_ || !body2ToCut_) return 1;
  // A side of 0 ends the run as done without cutting, while a missing body returns the same 1 but
  // leaves the run unmarked.
  if (!side1 || !side2) {
    SetRunDone(1);
    return 1;
  }
  return RunPolyCut([&](VyrTopData& data) {
    std::unique_ptr<VyrPolyCutOper> poly(
        VyrCreatePolyTrimWiresTopOper(GetFactory(), &data, body1ToCut_, body2ToCut_, side1, side2));
    // The lists of cells are passed on only in the mode that uses them; otherwise the two sides
    // given above decide. A null operator skips the options and is returned as it is.
    if (poly && IsKeepRemoveActive()) poly->SetSelectedCells(removeCells_, keepCells_);
    if (poly) poly->SetSimplifyMode(CountsForPolyhedral(GetSimplifyMode()));
    return poly;
  });
}
