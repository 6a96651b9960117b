#include "VyrHybAssemble.h"

#include "VyrExtHybAssemble.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrSoftwareConfiguration.h"

using Ext = VyrExtHybAssemble;

VyrHybAssemble::VyrHybAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrExtTopOperator* extension,
                               VyrListPtrVyrBody*)
    : VyrHybOperatorImp(factory, topData, extension) {
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Assemble_MultipleTargetBodies)) {
    SetInMultiResultMode(1);
  }
}

void VyrHybAssemble::SetReturnSeparateBodies(unsigned char on) {
  Forward(&Ext::SetReturnSeparateBodies, on);
}
void VyrHybAssemble::SetMergeEdgesFromSameShell(short on) {
  Forward(&Ext::SetMergeEdgesFromSameShell, on);
}
void VyrHybAssemble::SetUseEdgeCurveForMerge(short on) {
  Forward(&Ext::SetUseEdgeCurveForMerge, on);
}
void VyrHybAssemble::SetConvexitySplitter(unsigned char on) {
  Forward(&Ext::SetMakeConvexity, on);
}
void VyrHybAssemble::SetJournalsRequired(unsigned char on) {
  Forward(&Ext::SetCorrectTargetJournals, on);
}
void VyrHybAssemble::SetAllMergedEdgesRequired(unsigned char on) {
  Forward(&Ext::SetAllMergedEdgesRequired, on);
}
void VyrHybAssemble::SetSimplifyModeForNoChange(int mode) {
  Forward(&Ext::SetSimplifyModeForNoChange, mode);
}
int VyrHybAssemble::GetSimplifyModeForNoChange() {
  return Forward(&Ext::GetSimplifyModeForNoChange);
}

void VyrHybAssemble::SetAngleMode(int on) {
  Forward(&Ext::SetAngleMode, on);
}
int VyrHybAssemble::GetAngleMode() {
  return Forward(&Ext::GetAngleMode);
}
void VyrHybAssemble::SetAngleValue(double degrees) {
  Forward(&Ext::SetAngleValue, degrees);
}
double VyrHybAssemble::GetAngleValue() {
  return Forward(&Ext::GetAngleValue);
}
void VyrHybAssemble::SetAllAngleErrorInOneShot(int on) {
  Forward(&Ext::SetAllAngleErrorInOneShot, on);
}
int VyrHybAssemble::GetAllAngleErrorInOneShotMode() {
  return Forward(&Ext::GetAllAngleErrorInOneShotMode);
}
void VyrHybAssemble::SetBorderMode(int on) {
  Forward(&Ext::SetBorderMode, on);
}
int VyrHybAssemble::GetBorderMode() {
  return Forward(&Ext::GetBorderMode);
}
void VyrHybAssemble::SetFirstPassMode(int on) {
  Forward(&Ext::SetFirstPassMode, on);
}
int VyrHybAssemble::GetFirstPassMode() {
  return Forward(&Ext::GetFirstPassMode);
}
void VyrHybAssemble::SetQuickMode(int on) {
  VyrKroOutput::GetOut() << " !! VyrHybAssemble::SetQuickMode method is no more supported !!\n";
  Forward(&Ext::SetQuickMode, on);
}
void VyrHybAssemble::SetKeepSmallEdges(int on) {
  Forward(&Ext::SetKeepSmallEdges, on);
}
int VyrHybAssemble::GetKeepSmallEdgesMode() {
  return Forward(&Ext::GetKeepSmallEdgesMode);
}
void VyrHybAssemble::SetSimplifyMode(int on) {
  Forward(&Ext::SetSimplifyMode, on);
}
int VyrHybAssemble::GetSimplifyMode() {
  return Forward(&Ext::GetSimplifyMode);
}
void VyrHybAssemble::SetSuppressMode(int on) {
  Forward(&Ext::SetSuppressMode, on);
}
int VyrHybAssemble::GetSuppressMode() {
  return Forward(&Ext::GetSuppressMode);
}
VyrBody* VyrHybAssemble::GetSuppressBody() {
  return Forward(&Ext::GetSuppressBody);
}
void VyrHybAssemble::SetCellsToMerge(VyrListPtrVyrCell cells) {
  Forward(&Ext::SetCellsToMerge, cells);
}
void VyrHybAssemble::SetMatchingCells(const VyrListPtrVyrCell& cells) {
  SetMatchingCells(&cells);
}
void VyrHybAssemble::SetMatchingCells(const VyrListPtrVyrCell* cells) {
  Forward(static_cast<void (Ext::*)(const VyrListPtrVyrCell*)>(&Ext::SetMatchingCells), cells);
}
void VyrHybAssemble::SetVolumeCreationMode(unsigned char on) {
  Forward(&Ext::SetVolumeCreationMode, on);
}
VyrBody* VyrHybAssemble::GetAllMergedEdges() {
  return Forward(&Ext::GetAllMergedEdges);
}

namespace {

Ext* ExtensionOf(VyrHybAssemble* front) {
  auto* extension = front ? static_cast<Ext*>(front->GetExtensible()) : nullptr;
  if (!extension) VyrKronull();
  return extension;
}

// Null, and a report, unless the front runs the new shell join.
VyrHybNewAssembleShell* NewJoinOf(VyrHybAssemble* front) {
  Ext* extension = ExtensionOf(front);
  if (!extension) return nullptr;
  if (extension->GetType() == NewShellStitching) return static_cast<VyrHybNewAssembleShell*>(extension);
  VyrKronull();
  return nullptr;
}

}  // namespace

void KeepInformationClasses(VyrHybAssemble* front) {
  if (Ext* extension = ExtensionOf(front)) extension->SetKeepElemTillDelete(1);
}

void SetMergeInternalEdges(VyrHybAssemble* front, short on) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->SetMergeInternalEdges(on);
}

void SetNonManifoldAllowed(VyrHybAssemble* front, short on) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->SetNonManifoldAllowed_InternalValue(on);
}

void GetImageEdgesFromInitialEdge(VyrHybAssemble* front, VyrEdge* edge, VyrBody* body, VyrFace* face,
                                  VyrListPtrVyrEdge& images) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->GetImageEdgesFromInitialEdge(edge, body, face, images);
}
