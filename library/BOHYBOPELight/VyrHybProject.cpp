/*
 * Passes the settings of a projection operator, and the questions about it, on to the extension
 * object given at construction. Each method hands Forward a pointer to the extension's member of
 * the same name, along with its argument if it has one. No value is stored, checked or converted
 * in these bodies, so the accepted range of a setting and what an unset one reads as are decided
 * by the extension. A new setting needs a member on both classes.
 */
#include "VyrHybProject.h"

#include "VyrExtHybProject.h"

VyrHybProject::VyrHybProject(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybProject* extension)
    : VyrHybOperatorImp(factory, topData, extension) {}

void VyrHybProject::SetContext(VyrHybProjectionContext context) {
  Forward(&VyrExtHybProject::SetContext, context);
}
VyrHybProjectionContext VyrHybProject::GetContext() {
  return Forward(&VyrExtHybProject::GetContext);
}
void VyrHybProject::SetDomainToProject(VyrDomain* domain) {
  Forward(&VyrExtHybProject::SetDomainToProject, domain);
}
void VyrHybProject::SetDomainSupport(VyrDomain* domain) {
  Forward(&VyrExtHybProject::SetDomainSupport, domain);
}
void VyrHybProject::SetMaxDistanceValue(double distance) {
  Forward(&VyrExtHybProject::SetMaxDistanceValue, distance);
}
double VyrHybProject::GetMaxDistanceValue() {
  return Forward(&VyrExtHybProject::GetMaxDistanceValue);
}
// The answer is the extension's own and is not derived here from GetMaxDistanceValue, so a caller
// should ask this rather than judge by the number.
int VyrHybProject::IsMaxDistanceActive() {
  return Forward(&VyrExtHybProject::IsMaxDistanceActive);
}
void VyrHybProject::SetSimplificationMode(unsigned char on) {
  Forward(&VyrExtHybProject::SetSimplificationMode, on);
}
unsigned char VyrHybProject::GetSimplificationMode() {
  return Forward(&VyrExtHybProject::GetSimplificationMode);
}
void VyrHybProject::SetSuppressFlattenDomainMode(int on) {
  Forward(&VyrExtHybProject::SetSuppressFlattenDomainMode, on);
}
int VyrHybProject::GetSuppressFlattenDomainMode() {
  return Forward(&VyrExtHybProject::GetSuppressFlattenDomainMode);
}
void VyrHybProject::SetCoveredFaces(const VyrListPtrVyrFace& faces) {
  Forward(&VyrExtHybProject::SetCoveredFaces, faces);
}
int VyrHybProject::IsCoveredFacesActive() {
  return Forward(&VyrExtHybProject::IsCoveredFacesActive);
}
void VyrHybProject::SetExtrapolationMode(short mode) {
  Forward(&VyrExtHybProject::SetExtrapolationMode, mode);
}
// The mode comes back through the reference argument, unlike the getters above, which return their
// value; the two getters that follow work the same way.
void VyrHybProject::GetExtrapolationMode(short& mode) {
  Forward(&VyrExtHybProject::GetExtrapolationMode, mode);
}
void VyrHybProject::SetNewSmoothing(int mode) {
  Forward(&VyrExtHybProject::SetNewSmoothing, mode);
}
void VyrHybProject::GetNewSmoothing(int& mode) {
  Forward(&VyrExtHybProject::GetNewSmoothing, mode);
}
void VyrHybProject::SetOutputWireCleaning3DMode(int mode) {
  Forward(&VyrExtHybProject::SetOutputWireCleaning3DMode, mode);
}
void VyrHybProject::GetOutputWireCleaning3DMode(int& mode) {
  Forward(&VyrExtHybProject::GetOutputWireCleaning3DMode, mode);
}
unsigned char VyrHybProject::IsCompletelyLaidDown() {
  return Forward(&VyrExtHybProject::IsCompletelyLaidDown);
}
