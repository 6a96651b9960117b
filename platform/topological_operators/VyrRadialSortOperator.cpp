/*
 * Sorting edges around a place is set up by edges, a turning sense and a tangency check, then run
 * and read as a list; these steps end in VyrThrowNotImplemented.
 */
#include "VyrRadialSortOperator.h"

#include "VyrErrors.h"

// The base gets a null factory, and the surface is not used here.
VyrRadialSortOperator::VyrRadialSortOperator(VyrSoftwareConfiguration* configuration, VyrSurface*)
    : VyrGeoOperator(nullptr, configuration) {}

VyrRadialSortOperator::~VyrRadialSortOperator() = default;

void VyrRadialSortOperator::AppendEdge(VyrEdge*, int, int&) {
  VyrThrowNotImplemented();
}

void VyrRadialSortOperator::SetCCW(short) {
  VyrThrowNotImplemented();
}

void VyrRadialSortOperator::SetCheckTangency() {
  VyrThrowNotImplemented();
}

int VyrRadialSortOperator::Run() {
  VyrThrowNotImplemented();
}

int VyrRadialSortOperator::GetNbEdges() const {
  VyrThrowNotImplemented();
}

void VyrRadialSortOperator::GetList(VyrRawCollint&) const {
  VyrThrowNotImplemented();
}

void VyrRadialSortOperator::DumpObj(VyrKroOutput&) const {
  VyrThrowNotImplemented();
}
