/*
 * Each operation here goes straight to VyrThrowNotImplemented without reading its arguments, so a
 * caller gets an error and no result. Those that return a value have no return statement and rely
 * on that call never coming back.
 */
#include "VyrErrors.h"
#include "VyrTopologicalOperator.h"

int VyrTopologicalOperator::ShellDisconnectable(VyrShell*, VyrWire*, unsigned char&, unsigned char&) {
  VyrThrowNotImplemented();
}

VyrBody* VyrTopologicalOperator::Inter(VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

// The count, edge, index and vertex arrays taken by reference keep what the caller put in them.
VyrBody* VyrTopologicalOperator::IntersectShells(VyrShell*, VyrShell*, VyrBody*, VyrBody*, int, int, int&, VyrEdge**&,
                                                 int*&, int*&, VyrVertex**&, VyrVertex**&, VyrListPtrVyrFace*,
                                                 VyrListPtrVyrFace*, VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrTopologicalOperator::IntersectCuttingEdges(VyrFace*, VyrEdge*, VyrEdge*, int&, VyrVertex***, int, int, int*,
                                                   VyrEdge***) {
  VyrThrowNotImplemented();
}

void VyrTopologicalOperator::CreateWiresFromWiresProjection(VyrBody*, VyrShell*, VyrBody*, VyrListPtrVyrVertex*, bool,
                                                            bool, bool, int, VyrBody*) {
  VyrThrowNotImplemented();
}

short VyrTopologicalOperator::FindSideOfTrack(VyrFace*, VyrEdge*) const {
  VyrThrowNotImplemented();
}
