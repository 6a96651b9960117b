// Trims of shells and wires, by selection modes and options.
#include "HybridFactories.h"
#include "HybridFactoryFrame.h"
#include "SaveForDebug.h"
#include "TrimFactories.h"
#include "VyrBody.h"
#include "VyrExtHybTrim.h"
#include "VyrHybErrors.h"
#include "VyrHybTrim.h"
#include "VyrIsMissing.h"

namespace {

// Tests each shell by itself, so the sides-free VyrCreateTopTrim that follows takes its shell
// branch and cannot return a wire trim.
void RequireShells(const VyrBody* shell1, const VyrBody* shell2) {
  if (VyrGetHybridDimension(shell1) != 2 || VyrGetHybridDimension(shell2) != 2) {
    throw VyrUnexpectedHybInput("both bodies must be shells; give the shell of a volume");
  }
}

// Measures with VyrGetFirstDimension, whereas VyrCreateTopTrim measures again with
// VyrGetHybridDimension; that second measure picks the algorithm.
void RequireWires(const VyrBody* wire1, const VyrBody* wire2) {
  if (VyrGetFirstDimension(wire1) != 1 || VyrGetFirstDimension(wire2) != 1) {
    throw VyrUnexpectedHybInput("both bodies must be wires");
  }
}

// The range check includes both ends and relies on the order of the enumerators: one inserted
// between POSITIVE_POSITIVE_SIDE and last would be accepted without a change here. Each caller
// passes its own last, since not all of them take the modes without confusion.
void RequireSelection(VyrHybSelectionMode selection, VyrHybSelectionMode last) {
  if (selection < POSITIVE_POSITIVE_SIDE || selection > last) {
    throw VyrUnexpectedHybInput("no such selection for these bodies");
  }
}

// The cast is unchecked. It holds because VyrNewHybTrim accepts nothing but a VyrExtHybTrim, and
// because the makers return on missing arguments before they have a front to pass.
VyrExtHybTrim& GetExtension(VyrHybTrim& front) {
  return static_cast<VyrExtHybTrim&>(*front.GetExtensible());
}

}  // namespace

// ---- Shells

VyrHybTrim* VyrCreateTopTrimShell(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1, VyrBody* shell2,
                                  VyrHybSelectionMode selection, VyrHybExtrapolationMode extrapolation) {
  if (VyrIsMissing({factory, topData, shell1, shell2})) return nullptr;
  SaveForDebug("VyrCreateTopTrimShell", {shell1, shell2});
  RequireShells(shell1, shell2);
  // Accepts the modes up to the last one without confusion. The test stands before the front is
  // made, because a throw after that would leave an operator that no caller can delete.
  RequireSelection(selection, NEGATIVE_NEGATIVE_SIDE_NO_CONFUSION);
  // The keep-remove maker does the common setup (check report, simplification, extrapolation). The
  // two calls after it then turn keep-remove off and put the selection in its place.
  VyrHybTrim* const front = VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2, extrapolation);
  GetExtension(*front).SetKeepRemoveActive(0);
  GetExtension(*front).DefineHybSelectionMode(selection);
  return front;
}

VyrHybTrim* VyrCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                VyrBody* shell2) {
  return VyrCreateTopTrimShellWithKeepRemove(factory, topData, shell1, shell2, TANGENT_DIRECTION);
}

VyrHybTrim* VyrCreateTopTrimShellWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                VyrBody* shell2, VyrHybExtrapolationMode extrapolation) {
  if (VyrIsMissing({factory, topData, shell1, shell2})) return nullptr;
  SaveForDebug("VyrCreateTopTrimShellWithKeepRemove", {shell1, shell2});
  RequireShells(shell1, shell2);
  // No sides are passed, so the caller still has to say what stays, through the front's options
  // or, as in VyrCreateTopTrimShell, through a selection mode.
  VyrHybTrim* const front = VyrCreateTopTrim(factory, topData, shell1, shell2, nullptr);
  front->SetCheckReport(0);
  GetExtension(*front).SetIsECSimplificationAuthorized(1);
  GetExtension(*front).SetExtrapolHybMode(extrapolation);
  return front;
}

VyrHybTrim* VyrCreateTopTrimShellWithWirePositionning(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* shell1,
                                                      VyrBody* shell2, VyrBody* positioningBody,
                                                      VyrHybSelectionMode selection) {
  // positioningBody is not among the needed arguments: null passes here and reaches
  // VyrCreateTopTrim as an absent cutting body.
  if (VyrIsMissing({factory, topData, shell1, shell2})) return nullptr;
  SaveForDebug("VyrCreateTopTrimShellWithWirePositionning", {shell1, shell2, positioningBody});
  RequireShells(shell1, shell2);
  // Stops at NEGATIVE_NEGATIVE_SIDE, so the modes without confusion that VyrCreateTopTrimShell
  // takes are refused here.
  RequireSelection(selection, NEGATIVE_NEGATIVE_SIDE);
  VyrHybTrim* const front = VyrCreateTopTrim(factory, topData, shell1, shell2, positioningBody);
  front->SetCheckReport(0);
  front->SetWirePositionningMode(1);
  GetExtension(*front).SetKeepRemoveActive(0);
  GetExtension(*front).SetExtrapolHybMode(TANGENT_DIRECTION);
  GetExtension(*front).DefineHybSelectionMode(selection);
  return front;
}

// ---- Wires

VyrHybTrim* VyrCreateTopTrimWire(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1, VyrBody* wire2,
                                 VyrHybSelectionMode selection) {
  if (VyrIsMissing({factory, topData, wire1, wire2})) return nullptr;
  SaveForDebug("VyrCreateTopTrimWire", {wire1, wire2});
  RequireWires(wire1, wire2);
  RequireSelection(selection, NEGATIVE_NEGATIVE_SIDE);
  // The first word of the mode belongs to wire1 and the second to wire2, and a positive side is
  // passed as -1, a negative one as 1. POSITIVE_NEGATIVE_SIDE thus gives -1 for wire1 and 1 for
  // wire2; NEGATIVE_NEGATIVE_SIDE matches neither test and gives 1 and 1.
  const bool isPositive1 = selection == POSITIVE_POSITIVE_SIDE || selection == POSITIVE_NEGATIVE_SIDE;
  const bool isPositive2 = selection == POSITIVE_POSITIVE_SIDE || selection == NEGATIVE_POSITIVE_SIDE;
  VyrHybTrim* const front =
      VyrCreateTopTrim(factory, topData, wire1, isPositive1 ? -1 : 1, wire2, isPositive2 ? -1 : 1, nullptr);
  front->SetCheckReport(0);
  return front;
}

VyrHybTrim* VyrCreateTopTrimWireWithKeepRemove(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* wire1,
                                               VyrBody* wire2) {
  if (VyrIsMissing({factory, topData, wire1, wire2})) return nullptr;
  SaveForDebug("VyrCreateTopTrimWireWithKeepRemove", {wire1, wire2});
  RequireWires(wire1, wire2);
  // Uses the overload without sides, unlike VyrCreateTopTrimWire, so no side is fixed when the
  // operator is handed over.
  VyrHybTrim* const front = VyrCreateTopTrim(factory, topData, wire1, wire2, nullptr);
  front->SetCheckReport(0);
  return front;
}
