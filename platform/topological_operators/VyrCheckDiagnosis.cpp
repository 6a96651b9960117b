/*
 * Both queries throw before they assign the caller's pointers.
 */
#include "VyrCheckDiagnosis.h"

#include "VyrErrors.h"

void VyrCheckDiagnosis::GetCells(VyrCell*&, VyrCell*&) const {
  VyrThrowNotImplemented();
}

void VyrCheckDiagnosis::GetEdges(VyrEdge*&, VyrEdge*&) const {
  VyrThrowNotImplemented();
}
