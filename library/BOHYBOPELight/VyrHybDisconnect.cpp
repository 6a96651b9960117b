/*
 * Adds the options and cell queries of a disconnect to those of VyrHybBoolean, handing each to a
 * VyrExtHybDisconnect through Forward. The constructor gives that one extension to the base, so
 * inherited boolean options and the ones here act on the same object.
 */
#include "VyrHybDisconnect.h"

#include "VyrExtHybDisconnect.h"

VyrHybDisconnect::VyrHybDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybDisconnect* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybDisconnect::SetImprintFollowUpMode(unsigned char on) {
  Forward(&VyrExtHybDisconnect::SetImprintFollowUpMode, on);
}
unsigned char VyrHybDisconnect::GetImprintFollowUpMode() {
  return Forward(&VyrExtHybDisconnect::GetImprintFollowUpMode);
}
void VyrHybDisconnect::SetQueryMode(int mode) {
  Forward(&VyrExtHybDisconnect::SetQueryMode, mode);
}
int VyrHybDisconnect::GetQueryMode() {
  return Forward(&VyrExtHybDisconnect::GetQueryMode);
}
void VyrHybDisconnect::ReportInternalEdges() {
  Forward(&VyrExtHybDisconnect::ReportInternalEdges);
}
void VyrHybDisconnect::SetTrackDisconnectingCells(unsigned char on) {
  Forward(&VyrExtHybDisconnect::SetTrackDisconnectingCells, on);
}
// Switch and tolerance travel in one call, so changing either means giving both again.
void VyrHybDisconnect::SetResultCleaning(unsigned char on, double tolerance) {
  Forward(&VyrExtHybDisconnect::SetResultCleaning, on, tolerance);
}
VyrCell* VyrHybDisconnect::GetCorrespondingCell(VyrCell* cell) {
  return Forward(&VyrExtHybDisconnect::GetCorrespondingCell, cell);
}
int VyrHybDisconnect::GetCorrespondingPackNumber(VyrCell* cell) {
  return Forward(&VyrExtHybDisconnect::GetCorrespondingPackNumber, cell);
}
int VyrHybDisconnect::GetCorrespondingSide(VyrCell* cell) {
  return Forward(&VyrExtHybDisconnect::GetCorrespondingSide, cell);
}
// The cell is the question and the list receives the answer; nothing is returned, so the list is
// all a caller can examine.
void VyrHybDisconnect::GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) {
  Forward(&VyrExtHybDisconnect::GetDisconnectingCells, cell, cells);
}
