/*
 * Answers each query on cells by raising the not-implemented error, so a caller gets no borders,
 * neighbours or persistent cells from here. Control leaves through the error before a table or
 * list is touched: output containers stay as they were passed in. The parameters are unnamed since
 * nothing reads them.
 */
#include "VyrGMTopoUtilities.h"

#include "VyrErrors.h"

void VyrGMTopoUtilities::GetBorders(VyrCellHashTable&, VyrCellHashTable&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetBoundaryCells(VyrCell*, VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetBoundaryCells(VyrFace*, VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetEdges(VyrCellHashTable&, VyrCellHashTable&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetBoundedCells(VyrEdge*, VyrBody*, VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetBoundedCells(VyrVertex*, VyrBody*, VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetAdjacentFaces(VyrSoftwareConfiguration*, VyrVertex*, VyrBody*, VyrListPtrVyrFace&) {
  VyrThrowNotImplemented();
}

// No return statement is needed, as the call doesn't come back; neither an order nor a negative
// code reaches the caller.
int VyrGMTopoUtilities::FastEdgeOrdering(VyrEdgeHashTable&, VyrEdge*) {
  VyrThrowNotImplemented();
}

void VyrGMTopoUtilities::GetPersistentCells(VyrCellHashTable&, VyrCellHashTable&, VyrPersistentBody*,
                                            VyrPersistentCellInfra*, VyrListPtr<VyrPersistentCell>&) {
  VyrThrowNotImplemented();
}
