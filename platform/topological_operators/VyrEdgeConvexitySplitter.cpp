#include "VyrEdgeConvexitySplitter.h"

#include "VyrErrors.h"

VyrEdgeConvexitySplitter::VyrEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody*, double)
    : VyrTopOperator(factory, data) {}

void VyrEdgeConvexitySplitter::SetEdges(const VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

int VyrEdgeConvexitySplitter::RunOperator() {
  VyrThrowNotImplemented();
}

void VyrEdgeConvexitySplitter::GetSplitEdges(VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

void VyrEdgeConvexitySplitter::GetPieces(VyrEdge*, VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

VyrEdgeConvexitySplitter* VyrCreateEdgeConvexitySplitter(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body,
                                                         double angle) {
  return new VyrEdgeConvexitySplitter(factory, data, body, angle);
}
