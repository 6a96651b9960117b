#include "VyrHybSplit.h"

#include "VyrExtHybSplit.h"

using Ext = VyrExtHybSplit;

VyrHybSplit::VyrHybSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybSplit* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybSplit::SetThrowErrorForClosedWireWithSingleVertex(int on) {
  Forward(&Ext::SetThrowErrorForClosedWireWithSingleVertex, on);
}
int VyrHybSplit::GetErrorForClosedWireWithSingleVertexMode() {
  return Forward(&Ext::GetErrorForClosedWireWithSingleVertexMode);
}
void VyrHybSplit::SetSimplifyMode(int on) {
  Forward(&Ext::SetSimplifyMode, on);
}
int VyrHybSplit::GetSimplifyMode() {
  return Forward(&Ext::GetSimplifyMode);
}
void VyrHybSplit::SetKeepHalfSpaceMode(unsigned char on) {
  Forward(&Ext::SetKeepHalfSpaceMode, on);
}
void VyrHybSplit::GetKeepHalfSpaceMode(unsigned char& on) {
  Forward(&Ext::GetKeepHalfSpaceMode, on);
}
void VyrHybSplit::SetSingleExtrapolMode(unsigned char on) {
  Forward(&Ext::SetSingleExtrapolMode, on);
}
void VyrHybSplit::GetSingleExtrapolMode(unsigned char& on) {
  Forward(&Ext::GetSingleExtrapolMode, on);
}
void VyrHybSplit::SetLyingOnLinksKept(int on) {
  Forward(&Ext::SetLyingOnLinksKept, on);
}
