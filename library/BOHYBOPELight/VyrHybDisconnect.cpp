#include "VyrHybDisconnect.h"

#include "VyrExtHybDisconnect.h"

using Ext = VyrExtHybDisconnect;

VyrHybDisconnect::VyrHybDisconnect(VyrGeoFactory* factory, VyrTopData* topData, VyrExtHybDisconnect* extension)
    : VyrHybBoolean(factory, topData, extension) {}

void VyrHybDisconnect::SetImprintFollowUpMode(unsigned char on) {
  Forward(&Ext::SetImprintFollowUpMode, on);
}
unsigned char VyrHybDisconnect::GetImprintFollowUpMode() {
  return Forward(&Ext::GetImprintFollowUpMode);
}
void VyrHybDisconnect::SetQueryMode(int mode) {
  Forward(&Ext::SetQueryMode, mode);
}
int VyrHybDisconnect::GetQueryMode() {
  return Forward(&Ext::GetQueryMode);
}
void VyrHybDisconnect::ReportInternalEdges() {
  Forward(&Ext::ReportInternalEdges);
}
void VyrHybDisconnect::SetTrackDisconnectingCells(unsigned char on) {
  Forward(&Ext::SetTrackDisconnectingCells, on);
}
void VyrHybDisconnect::SetResultCleaning(unsigned char on, double tolerance) {
  Forward(&Ext::SetResultCleaning, on, tolerance);
}
VyrCell* VyrHybDisconnect::GetCorrespondingCell(VyrCell* cell) {
  return Forward(&Ext::GetCorrespondingCell, cell);
}
int VyrHybDisconnect::GetCorrespondingPackNumber(VyrCell* cell) {
  return Forward(&Ext::GetCorrespondingPackNumber, cell);
}
int VyrHybDisconnect::GetCorrespondingSide(VyrCell* cell) {
  return Forward(&Ext::GetCorrespondingSide, cell);
}
void VyrHybDisconnect::GetDisconnectingCells(VyrCell* cell, VyrListPtrVyrCell& cells) {
  Forward(&Ext::GetDisconnectingCells, cell, cells);
}
