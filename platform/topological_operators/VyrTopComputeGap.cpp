/*
 * Builds an operator on the given factory and data through the base class; the body is accepted
 * but not stored. The setters, the run and the queries each end in VyrThrowNotImplemented, so
 * construction is the one step that completes.
 */
#include "VyrTopComputeGap.h"

#include "VyrErrors.h"

VyrTopComputeGap::VyrTopComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopOperator(factory, data) {}

void VyrTopComputeGap::SetTolerance(double) {
  VyrThrowNotImplemented();
}

void VyrTopComputeGap::SetMode(int) {
  VyrThrowNotImplemented();
}

void VyrTopComputeGap::SetCells(const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}

int VyrTopComputeGap::RunOperator() {
  VyrThrowNotImplemented();
}

double VyrTopComputeGap::GetGap(VyrCell*) {
  VyrThrowNotImplemented();
}

double VyrTopComputeGap::GetMaxEdgeGap() {
  VyrThrowNotImplemented();
}

double VyrTopComputeGap::GetMaxVertexGap() {
  VyrThrowNotImplemented();
}

void VyrTopComputeGap::GetFaultyEdges(VyrListPtrVyrEdge&) {
  VyrThrowNotImplemented();
}

void VyrTopComputeGap::GetFaultyVertices(VyrListPtrVyrVertex&) {
  VyrThrowNotImplemented();
}

// Made with new and handed over as a raw pointer; nothing here keeps or deletes it.
VyrTopComputeGap* VyrCreateComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopComputeGap(factory, data, body);
}
