/*
 * Puts the options and answers of a join on a front that hands them through Forward to a
 * VyrExtHybAssemble, where the work is done. Option values are therefore kept by the extension and
 * not in members here. The free functions at the end go past the front to the extension itself;
 * those meant for the new shell join first check which kind of extension they have. A front
 * without an extension leads them to VyrKronull and otherwise changes nothing.
 */
#include "VyrHybAssemble.h"

#include "VyrExtHybAssemble.h"
#include "VyrHybNewAssembleShell.h"
#include "VyrIsAtLevel.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrSoftwareConfiguration.h"

VyrHybAssemble::VyrHybAssemble(VyrGeoFactory* factory, VyrTopData* topData, VyrExtTopOperator* extension,
                               VyrListPtrVyrBody*)
    : VyrHybOperatorImp(factory, topData, extension) {
  // Runs in the constructor, so multi-result mode is settled before a caller can set options or
  // run. Below this level the mode stays as the base class left it.
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Assemble_MultipleTargetBodies)) {
    SetInMultiResultMode(1);
  }
}

void VyrHybAssemble::SetReturnSeparateBodies(unsigned char on) {
  Forward(&VyrExtHybAssemble::SetReturnSeparateBodies, on);
}
void VyrHybAssemble::SetMergeEdgesFromSameShell(short on) {
  Forward(&VyrExtHybAssemble::SetMergeEdgesFromSameShell, on);
}
void VyrHybAssemble::SetUseEdgeCurveForMerge(short on) {
  Forward(&VyrExtHybAssemble::SetUseEdgeCurveForMerge, on);
}
// The extension knows this option as SetMakeConvexity; look for that name to find its effect.
void VyrHybAssemble::SetConvexitySplitter(unsigned char on) {
  Forward(&VyrExtHybAssemble::SetMakeConvexity, on);
}
// Another pair of different names: the extension receives it as SetCorrectTargetJournals.
void VyrHybAssemble::SetJournalsRequired(unsigned char on) {
  Forward(&VyrExtHybAssemble::SetCorrectTargetJournals, on);
}
void VyrHybAssemble::SetAllMergedEdgesRequired(unsigned char on) {
  Forward(&VyrExtHybAssemble::SetAllMergedEdgesRequired, on);
}
void VyrHybAssemble::SetSimplifyModeForNoChange(int mode) {
  Forward(&VyrExtHybAssemble::SetSimplifyModeForNoChange, mode);
}
int VyrHybAssemble::GetSimplifyModeForNoChange() {
  return Forward(&VyrExtHybAssemble::GetSimplifyModeForNoChange);
}

void VyrHybAssemble::SetAngleMode(int on) {
  Forward(&VyrExtHybAssemble::SetAngleMode, on);
}
int VyrHybAssemble::GetAngleMode() {
  return Forward(&VyrExtHybAssemble::GetAngleMode);
}
// The angle goes on in degrees as given, with no conversion on the way: 0.5 arrives as 0.5.
void VyrHybAssemble::SetAngleValue(double degrees) {
  Forward(&VyrExtHybAssemble::SetAngleValue, degrees);
}
double VyrHybAssemble::GetAngleValue() {
  return Forward(&VyrExtHybAssemble::GetAngleValue);
}
void VyrHybAssemble::SetAllAngleErrorInOneShot(int on) {
  Forward(&VyrExtHybAssemble::SetAllAngleErrorInOneShot, on);
}
int VyrHybAssemble::GetAllAngleErrorInOneShotMode() {
  return Forward(&VyrExtHybAssemble::GetAllAngleErrorInOneShotMode);
}
void VyrHybAssemble::SetBorderMode(int on) {
  Forward(&VyrExtHybAssemble::SetBorderMode, on);
}
int VyrHybAssemble::GetBorderMode() {
  return Forward(&VyrExtHybAssemble::GetBorderMode);
}
void VyrHybAssemble::SetFirstPassMode(int on) {
  Forward(&VyrExtHybAssemble::SetFirstPassMode, on);
}
int VyrHybAssemble::GetFirstPassMode() {
  return Forward(&VyrExtHybAssemble::GetFirstPassMode);
}
// The notice is written at each call, even for 0, and the value still reaches the extension
// afterwards.
void VyrHybAssemble::SetQuickMode(int on) {
  VyrKroOutput::GetOut() << " !! VyrHybAssemble::SetQuickMode method is no more supported !!\n";
  Forward(&VyrExtHybAssemble::SetQuickMode, on);
}
void VyrHybAssemble::SetKeepSmallEdges(int on) {
  Forward(&VyrExtHybAssemble::SetKeepSmallEdges, on);
}
int VyrHybAssemble::GetKeepSmallEdgesMode() {
  return Forward(&VyrExtHybAssemble::GetKeepSmallEdgesMode);
}
void VyrHybAssemble::SetSimplifyMode(int on) {
  Forward(&VyrExtHybAssemble::SetSimplifyMode, on);
}
int VyrHybAssemble::GetSimplifyMode() {
  return Forward(&VyrExtHybAssemble::GetSimplifyMode);
}
void VyrHybAssemble::SetSuppressMode(int on) {
  Forward(&VyrExtHybAssemble::SetSuppressMode, on);
}
int VyrHybAssemble::GetSuppressMode() {
  return Forward(&VyrExtHybAssemble::GetSuppressMode);
}
VyrBody* VyrHybAssemble::GetSuppressBody() {
  return Forward(&VyrExtHybAssemble::GetSuppressBody);
}
void VyrHybAssemble::SetCellsToMerge(VyrListPtrVyrCell cells) {
  Forward(&VyrExtHybAssemble::SetCellsToMerge, cells);
}
// Passes the address of the caller's own list, so both overloads end in the same call to the
// extension. Null can come in only through the pointer overload.
void VyrHybAssemble::SetMatchingCells(const VyrListPtrVyrCell& cells) {
  SetMatchingCells(&cells);
}
void VyrHybAssemble::SetMatchingCells(const VyrListPtrVyrCell* cells) {
  // The cast spells out the signature, because Forward cannot deduce its types from the bare name
  // of an overloaded member.
  Forward(static_cast<void (VyrExtHybAssemble::*)(const VyrListPtrVyrCell*)>(&VyrExtHybAssemble::SetMatchingCells),
          cells);
}
void VyrHybAssemble::SetVolumeCreationMode(unsigned char on) {
  Forward(&VyrExtHybAssemble::SetVolumeCreationMode, on);
}
VyrBody* VyrHybAssemble::GetAllMergedEdges() {
  return Forward(&VyrExtHybAssemble::GetAllMergedEdges);
}

namespace {

// Treats a null front and a front without extension alike: VyrKronull is called and null comes
// back, so callers must test the result. The cast is unchecked, and since the constructor takes
// the wider VyrExtTopOperator, it rests on the maker having supplied a join extension.
VyrExtHybAssemble* ExtensionOf(VyrHybAssemble* front) {
  auto* extension = front ? static_cast<VyrExtHybAssemble*>(front->GetExtensible()) : nullptr;
  if (!extension) VyrKronull();
  return extension;
}

// Null, and a report, unless the front runs the new shell join.
VyrHybNewAssembleShell* NewJoinOf(VyrHybAssemble* front) {
  VyrExtHybAssemble* extension = ExtensionOf(front);
  // ExtensionOf has already reported this case; returning at once avoids a second report.
  if (!extension) return nullptr;
  // static_cast checks nothing at run time, so the type must be compared first. Without that,
  // another join's extension would be used as a VyrHybNewAssembleShell.
  if (extension->GetType() == NewShellStitching) return static_cast<VyrHybNewAssembleShell*>(extension);
  VyrKronull();
  return nullptr;
}

}  // namespace

// Needs only ExtensionOf, as the option belongs to VyrExtHybAssemble and so does not depend on the
// join's type.
void KeepInformationClasses(VyrHybAssemble* front) {
  if (VyrExtHybAssemble* extension = ExtensionOf(front)) extension->SetKeepElemTillDelete(1);
}

void SetMergeInternalEdges(VyrHybAssemble* front, short on) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->SetMergeInternalEdges(on);
}

void SetNonManifoldAllowed(VyrHybAssemble* front, short on) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->SetNonManifoldAllowed_InternalValue(on);
}

// When NewJoinOf gives null, images stays exactly as the caller passed it, including old entries.
// Start with an empty list to tell the cases apart.
void GetImageEdgesFromInitialEdge(VyrHybAssemble* front, VyrEdge* edge, VyrBody* body, VyrFace* face,
                                  VyrListPtrVyrEdge& images) {
  if (VyrHybNewAssembleShell* join = NewJoinOf(front)) join->GetImageEdgesFromInitialEdge(edge, body, face, images);
}
