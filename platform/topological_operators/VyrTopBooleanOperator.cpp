#include "VyrTopBooleanOperator.h"

#include "VyrErrors.h"

VyrTopBooleanOperator::VyrTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody*)
    : VyrTopologicalOperator(factory, data) {}

VyrTopBooleanOperator::~VyrTopBooleanOperator() = default;

VyrBody* VyrTopBooleanOperator::IntersectShells(VyrBody*, VyrBody*, VyrShell*, VyrShell*, int, VyrListPtrKroVoidP*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrTopBooleanOperator::IntersectWiresShells(VyrBody*, VyrBody*, VyrWire*, VyrShell*) {
  VyrThrowNotImplemented();
}

VyrBody* VyrTopBooleanOperator::IntersectWiresOnShell(VyrShell*, VyrWire*, VyrWire*, VyrBody*, VyrBody*,
                                                      unsigned char) {
  VyrThrowNotImplemented();
}

int VyrTopBooleanOperator::BodyDisconnectable(VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::FlattenVertexInFace(VyrVertex*, VyrFace*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::TransferConfusedIEFromFace(VyrEdge*, VyrFace*, VyrFace*) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::RetrieveLyingOnOrCuttingPoint(VyrVertex*, VyrListPtrVyrPoint&) {
  VyrThrowNotImplemented();
}

VyrTopLyingOnDiagnostic VyrTopBooleanOperator::DuplicateLyingEdges(VyrWire*, VyrShell*, int, VyrListPtrVyrFace&,
                                                                   VyrListPtrVyrEdge&, VyrListPtrVyrCell&,
                                                                   VyrListPtrVyrCell&, VyrListPtrVyrCell&,
                                                                   VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::RelimitWireProjection(VyrEdge*, VyrWire*, VyrFace*, VyrPCurve*, VyrEdgeCurve*,
                                                  const VyrCrvParam&, const VyrCrvParam&, VyrMathDirection*, short,
                                                  VyrMathSetOfPointsND**, VyrListPtrVyrEdge&, VyrListPtrVyrVertex&,
                                                  VyrRawColldouble&) {
  VyrThrowNotImplemented();
}

void VyrTopBooleanOperator::InsertDegenerateWireProjection(VyrEdge*, VyrWire*, VyrFace*, VyrVertex*,
                                                           VyrMathDirection*) {
  VyrThrowNotImplemented();
}

VyrTopBooleanOperator* VyrCreateTopBooleanOperator(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopBooleanOperator(factory, data, body);
}
