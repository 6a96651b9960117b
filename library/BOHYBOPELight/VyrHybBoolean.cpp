#include "VyrHybBoolean.h"

#include "VyrExtHybBoolean.h"

using Ext = VyrExtHybBoolean;

VyrHybBoolean::VyrHybBoolean(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybBoolean* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybBoolean::SetErrorBody(VyrBody* body) {
  Forward(&Ext::SetErrorBody, body);
}
void VyrHybBoolean::SetRemoveBody(VyrBody* body) {
  Forward(&Ext::SetRemoveBody, body);
}
void VyrHybBoolean::SetExtrapolMode(int on) {
  Forward(&Ext::SetExtrapolMode, on);
}
int VyrHybBoolean::GetExtrapolMode() {
  return Forward(&Ext::GetExtrapolMode);
}
void VyrHybBoolean::SetWirePositionningMode(int on) {
  Forward(&Ext::SetWirePositionningMode, on);
}
int VyrHybBoolean::GetWirePositionningMode() {
  return Forward(&Ext::GetWirePositionningMode);
}
void VyrHybBoolean::SetWarningOnTangentDesign(int on) {
  Forward(&Ext::SetWarningOnTangentDesign, on);
}
int VyrHybBoolean::GetTangentDesignMode() {
  return Forward(&Ext::GetTangentDesignMode);
}
void VyrHybBoolean::SetSelectedCells(const VyrListPtrVyrCell& cellsToRemove, const VyrListPtrVyrCell& cellsToKeep) {
  Forward(&Ext::SetSelectedCells, cellsToRemove, cellsToKeep);
}
void VyrHybBoolean::SetSelectedCellsByLayDownMode(int on) {
  Forward(&Ext::SetSelectedCellsByLayDownMode, on);
}
int VyrHybBoolean::GetSelectedCellsByLayDownMode() {
  return Forward(&Ext::GetSelectedCellsByLayDownMode);
}
int VyrHybBoolean::GetNbAmbiguousCells() {
  return Forward(&Ext::GetNbAmbiguousCells);
}
int VyrHybBoolean::GetAmbiguousCells(VyrListPtrVyrCell& cells) {
  return Forward(&Ext::GetAmbiguousCells, cells);
}
int VyrHybBoolean::GetNbConfusionCells() {
  return Forward(&Ext::GetNbConfusionCells);
}
int VyrHybBoolean::GetConfusionCells(VyrListPtrVyrCell& cells) {
  return Forward(&Ext::GetConfusionCells, cells);
}
int VyrHybBoolean::IsResultTangentDesign() {
  return Forward(&Ext::IsResultTangentDesign);
}
int VyrHybBoolean::GetTangentDesignCells(VyrListPtrVyrCell& cells) {
  return Forward(&Ext::GetTangentDesignCells, cells);
}

void DesactiveFatEdgeTreatment(VyrHybBoolean* front) {
  auto* const extension = front ? static_cast<Ext*>(front->GetExtensible()) : nullptr;
  if (!extension) return VyrKronull();
  extension->SetIsECSimplificationAuthorized(0);
}
