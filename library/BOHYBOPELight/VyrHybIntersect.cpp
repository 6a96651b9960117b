/*
 * Carries the options and answers of an intersection to a VyrExtHybIntersect through Forward. The
 * domains, the result mode and the support are set first, then the inherited protocol runs the
 * operator and gives the result.
 */
#include "VyrHybIntersect.h"

#include "VyrExtHybIntersect.h"

VyrHybIntersect::VyrHybIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybIntersect* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybIntersect::SetFirstDomainToIntersect(VyrDomain* domain) {
  Forward(&VyrExtHybIntersect::SetFirstDomainToIntersect, domain);
}
void VyrHybIntersect::SetSecondDomainToIntersect(VyrDomain* domain) {
  Forward(&VyrExtHybIntersect::SetSecondDomainToIntersect, domain);
}
void VyrHybIntersect::SetBoundaryResultMode(int on) {
  Forward(&VyrExtHybIntersect::SetBoundaryResultMode, on);
}
int VyrHybIntersect::GetBoundaryResultMode() {
  return Forward(&VyrExtHybIntersect::GetBoundaryResultMode);
}
// The shell goes in together with the switch, but GetOnShellMode returns only an int, so a caller
// who needs the shell later must remember it.
void VyrHybIntersect::SetOnShellMode(VyrShell* shell, int on) {
  Forward(&VyrExtHybIntersect::SetOnShellMode, shell, on);
}
int VyrHybIntersect::GetOnShellMode() {
  return Forward(&VyrExtHybIntersect::GetOnShellMode);
}
void VyrHybIntersect::SetSingleSupportMode(int mode, VyrBody* reference) {
  Forward(&VyrExtHybIntersect::SetSingleSupportMode, mode, reference);
}
// Gives back two values: the mode as the return value and the body through the reference to the
// caller's pointer.
int VyrHybIntersect::GetSingleSupportMode(VyrBody*& reference) {
  return Forward(&VyrExtHybIntersect::GetSingleSupportMode, reference);
}
void VyrHybIntersect::SetBooleanOperationWillFollow(int mode) {
  Forward(&VyrExtHybIntersect::SetBooleanOperationWillFollow, mode);
}
int VyrHybIntersect::IsBooleanOperationWillFollow() {
  return Forward(&VyrExtHybIntersect::IsBooleanOperationWillFollow);
}
// The tangent design members repeat those of VyrHybBoolean because this class derives from
// VyrHybOperatorImp directly and cannot inherit them.
void VyrHybIntersect::SetWarningOnTangentDesign(int on) {
  Forward(&VyrExtHybIntersect::SetWarningOnTangentDesign, on);
}
int VyrHybIntersect::GetTangentDesignMode() {
  return Forward(&VyrExtHybIntersect::GetTangentDesignMode);
}
int VyrHybIntersect::IsResultTangentDesign() {
  return Forward(&VyrExtHybIntersect::IsResultTangentDesign);
}
int VyrHybIntersect::GetTangentDesignCells(VyrListPtrVyrCell& cells) {
  return Forward(&VyrExtHybIntersect::GetTangentDesignCells, cells);
}
