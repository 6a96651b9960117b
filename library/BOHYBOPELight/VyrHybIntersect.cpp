#include "VyrHybIntersect.h"

#include "VyrExtHybIntersect.h"

using Ext = VyrExtHybIntersect;

VyrHybIntersect::VyrHybIntersect(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybIntersect* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybIntersect::SetFirstDomainToIntersect(VyrDomain* domain) {
  Forward(&Ext::SetFirstDomainToIntersect, domain);
}
void VyrHybIntersect::SetSecondDomainToIntersect(VyrDomain* domain) {
  Forward(&Ext::SetSecondDomainToIntersect, domain);
}
void VyrHybIntersect::SetBoundaryResultMode(int on) {
  Forward(&Ext::SetBoundaryResultMode, on);
}
int VyrHybIntersect::GetBoundaryResultMode() {
  return Forward(&Ext::GetBoundaryResultMode);
}
void VyrHybIntersect::SetOnShellMode(VyrShell* shell, int on) {
  Forward(&Ext::SetOnShellMode, shell, on);
}
int VyrHybIntersect::GetOnShellMode() {
  return Forward(&Ext::GetOnShellMode);
}
void VyrHybIntersect::SetSingleSupportMode(int mode, VyrBody* reference) {
  Forward(&Ext::SetSingleSupportMode, mode, reference);
}
int VyrHybIntersect::GetSingleSupportMode(VyrBody*& reference) {
  return Forward(&Ext::GetSingleSupportMode, reference);
}
void VyrHybIntersect::SetBooleanOperationWillFollow(int mode) {
  Forward(&Ext::SetBooleanOperationWillFollow, mode);
}
int VyrHybIntersect::IsBooleanOperationWillFollow() {
  return Forward(&Ext::IsBooleanOperationWillFollow);
}
void VyrHybIntersect::SetWarningOnTangentDesign(int on) {
  Forward(&Ext::SetWarningOnTangentDesign, on);
}
int VyrHybIntersect::GetTangentDesignMode() {
  return Forward(&Ext::GetTangentDesignMode);
}
int VyrHybIntersect::IsResultTangentDesign() {
  return Forward(&Ext::IsResultTangentDesign);
}
int VyrHybIntersect::GetTangentDesignCells(VyrListPtrVyrCell& cells) {
  return Forward(&Ext::GetTangentDesignCells, cells);
}
