#include "VyrHybProject.h"

#include "VyrExtHybProject.h"

using Ext = VyrExtHybProject;

VyrHybProject::VyrHybProject(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybProject* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybProject::SetContext(VyrHybProjectionContext context) {
  Forward(&Ext::SetContext, context);
}
VyrHybProjectionContext VyrHybProject::GetContext() {
  return Forward(&Ext::GetContext);
}
void VyrHybProject::SetDomainToProject(VyrDomain* domain) {
  Forward(&Ext::SetDomainToProject, domain);
}
void VyrHybProject::SetDomainSupport(VyrDomain* domain) {
  Forward(&Ext::SetDomainSupport, domain);
}
void VyrHybProject::SetMaxDistanceValue(double distance) {
  Forward(&Ext::SetMaxDistanceValue, distance);
}
double VyrHybProject::GetMaxDistanceValue() {
  return Forward(&Ext::GetMaxDistanceValue);
}
int VyrHybProject::IsMaxDistanceActive() {
  return Forward(&Ext::IsMaxDistanceActive);
}
void VyrHybProject::SetSimplificationMode(unsigned char on) {
  Forward(&Ext::SetSimplificationMode, on);
}
unsigned char VyrHybProject::GetSimplificationMode() {
  return Forward(&Ext::GetSimplificationMode);
}
void VyrHybProject::SetSuppressFlattenDomainMode(int on) {
  Forward(&Ext::SetSuppressFlattenDomainMode, on);
}
int VyrHybProject::GetSuppressFlattenDomainMode() {
  return Forward(&Ext::GetSuppressFlattenDomainMode);
}
void VyrHybProject::SetCoveredFaces(const VyrListPtrVyrFace& faces) {
  Forward(&Ext::SetCoveredFaces, faces);
}
int VyrHybProject::IsCoveredFacesActive() {
  return Forward(&Ext::IsCoveredFacesActive);
}
void VyrHybProject::SetExtrapolationMode(short mode) {
  Forward(&Ext::SetExtrapolationMode, mode);
}
void VyrHybProject::GetExtrapolationMode(short& mode) {
  Forward(&Ext::GetExtrapolationMode, mode);
}
void VyrHybProject::SetNewSmoothing(int mode) {
  Forward(&Ext::SetNewSmoothing, mode);
}
void VyrHybProject::GetNewSmoothing(int& mode) {
  Forward(&Ext::GetNewSmoothing, mode);
}
void VyrHybProject::SetOutputWireCleaning3DMode(int mode) {
  Forward(&Ext::SetOutputWireCleaning3DMode, mode);
}
void VyrHybProject::GetOutputWireCleaning3DMode(int& mode) {
  Forward(&Ext::GetOutputWireCleaning3DMode, mode);
}
unsigned char VyrHybProject::IsCompletelyLaidDown() {
  return Forward(&Ext::IsCompletelyLaidDown);
}
