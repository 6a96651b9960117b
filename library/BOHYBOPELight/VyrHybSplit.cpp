/*
 * Passes the settings of a split operator on to its extension, on top of what the common boolean
 * base offers. Each method names the extension's member to Forward and keeps nothing itself, so a
 * value read back is the one the extension holds.
 */
#include "VyrHybSplit.h"

#include "VyrExtHybSplit.h"

VyrHybSplit::VyrHybSplit(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybSplit* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybSplit::SetThrowErrorForClosedWireWithSingleVertex(int on) {
  Forward(&VyrExtHybSplit::SetThrowErrorForClosedWireWithSingleVertex, on);
}
int VyrHybSplit::GetErrorForClosedWireWithSingleVertexMode() {
  return Forward(&VyrExtHybSplit::GetErrorForClosedWireWithSingleVertexMode);
}
void VyrHybSplit::SetSimplifyMode(int on) {
  Forward(&VyrExtHybSplit::SetSimplifyMode, on);
}
int VyrHybSplit::GetSimplifyMode() {
  return Forward(&VyrExtHybSplit::GetSimplifyMode);
}
void VyrHybSplit::SetKeepHalfSpaceMode(unsigned char on) {
  Forward(&VyrExtHybSplit::SetKeepHalfSpaceMode, on);
}
// This mode and the single extrapolation mode are read through a reference argument, while the int
// modes above are returned.
void VyrHybSplit::GetKeepHalfSpaceMode(unsigned char& on) {
  Forward(&VyrExtHybSplit::GetKeepHalfSpaceMode, on);
}
void VyrHybSplit::SetSingleExtrapolMode(unsigned char on) {
  Forward(&VyrExtHybSplit::SetSingleExtrapolMode, on);
}
void VyrHybSplit::GetSingleExtrapolMode(unsigned char& on) {
  Forward(&VyrExtHybSplit::GetSingleExtrapolMode, on);
}
void VyrHybSplit::SetLyingOnLinksKept(int on) {
  Forward(&VyrExtHybSplit::SetLyingOnLinksKept, on);
}
