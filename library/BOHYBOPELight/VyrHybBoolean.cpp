/*
 * Carries the options and queries of boolean operators from the front to a VyrExtHybBoolean
 * through Forward, keeping no copy of a value here. Options are set before the run, and the cell
 * queries pass the caller's list on by reference for the extension to fill. VyrHybDisconnect
 * builds on this class and so offers the same options.
 */
#include "VyrHybBoolean.h"

#include "VyrExtHybBoolean.h"
#include "VyrIsMissing.h"

VyrHybBoolean::VyrHybBoolean(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybBoolean* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybBoolean::SetErrorBody(VyrBody* body) {
  Forward(&VyrExtHybBoolean::SetErrorBody, body);
}
void VyrHybBoolean::SetRemoveBody(VyrBody* body) {
  Forward(&VyrExtHybBoolean::SetRemoveBody, body);
}
void VyrHybBoolean::SetExtrapolMode(int on) {
  Forward(&VyrExtHybBoolean::SetExtrapolMode, on);
}
int VyrHybBoolean::GetExtrapolMode() {
  return Forward(&VyrExtHybBoolean::GetExtrapolMode);
}
void VyrHybBoolean::SetWirePositionningMode(int on) {
  Forward(&VyrExtHybBoolean::SetWirePositionningMode, on);
}
int VyrHybBoolean::GetWirePositionningMode() {
  return Forward(&VyrExtHybBoolean::GetWirePositionningMode);
}
void VyrHybBoolean::SetWarningOnTangentDesign(int on) {
  Forward(&VyrExtHybBoolean::SetWarningOnTangentDesign, on);
}
int VyrHybBoolean::GetTangentDesignMode() {
  return Forward(&VyrExtHybBoolean::GetTangentDesignMode);
}
// The order is cells to remove, then cells to keep. Both have the same type, so swapped arguments
// compile and turn the selection round.
void VyrHybBoolean::SetSelectedCells(const VyrListPtrVyrCell& cellsToRemove, const VyrListPtrVyrCell& cellsToKeep) {
  Forward(&VyrExtHybBoolean::SetSelectedCells, cellsToRemove, cellsToKeep);
}
void VyrHybBoolean::SetSelectedCellsByLayDownMode(int on) {
  Forward(&VyrExtHybBoolean::SetSelectedCellsByLayDownMode, on);
}
int VyrHybBoolean::GetSelectedCellsByLayDownMode() {
  return Forward(&VyrExtHybBoolean::GetSelectedCellsByLayDownMode);
}
int VyrHybBoolean::GetNbAmbiguousCells() {
  return Forward(&VyrExtHybBoolean::GetNbAmbiguousCells);
}
// The answer comes in two parts, the returned int and the list, and both are the extension's own.
int VyrHybBoolean::GetAmbiguousCells(VyrListPtrVyrCell& cells) {
  return Forward(&VyrExtHybBoolean::GetAmbiguousCells, cells);
}
int VyrHybBoolean::GetNbConfusionCells() {
  return Forward(&VyrExtHybBoolean::GetNbConfusionCells);
}
int VyrHybBoolean::GetConfusionCells(VyrListPtrVyrCell& cells) {
  return Forward(&VyrExtHybBoolean::GetConfusionCells, cells);
}
int VyrHybBoolean::IsResultTangentDesign() {
  return Forward(&VyrExtHybBoolean::IsResultTangentDesign);
}
int VyrHybBoolean::GetTangentDesignCells(VyrListPtrVyrCell& cells) {
  return Forward(&VyrExtHybBoolean::GetTangentDesignCells, cells);
}

// Works on the extension directly because the front has no member for this switch. A null front is
// turned into a null extension, so one test covers both cases and the call then changes nothing.
// The value 0 is the opposite of what VyrCreateTopTrimShellWithKeepRemove gives its trims.
void DesactiveFatEdgeTreatment(VyrHybBoolean* front) {
  auto* const extension = front ? static_cast<VyrExtHybBoolean*>(front->GetExtensible()) : nullptr;
  if (VyrIsMissing({extension})) return;
  extension->SetIsECSimplificationAuthorized(0);
}
