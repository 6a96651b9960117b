/*
 * Presents the flexible operator to callers and leaves the work to a VyrTopFlexibleBRepImp. The
 * creation function builds both objects and ties them together through the VyrTopOperator base;
 * from then on nearly every call fetches the implementation and passes its arguments on unchanged.
 * No state is kept or checked at this level, so rules about valid input and the order of calls
 * have to be looked up in the implementation.
 */
#include "VyrTopFlexibleBRep.h"

#include "VyrCreateFlexibleOperators.h"
#include "VyrOperatorIds.h"
#include "VyrTopFlexibleBRepImp.h"

// The body goes to the implementation only; the operator itself does not see it. The caller
// receives a newly allocated object.
VyrTopFlexibleBRep* VyrCreateFlexibleBRepOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body) {
  return new VyrTopFlexibleBRep(factory, topData, new VyrTopFlexibleBRepImp(factory, topData, body));
}

// The base class takes the implementation, and GetImplementation gets it back from there.
VyrTopFlexibleBRep::VyrTopFlexibleBRep(VyrGeoFactory* factory, VyrTopData* topData,
                                       VyrTopFlexibleBRepImp* implementation)
    : VyrTopOperator(factory, topData, 1, implementation) {}

// Has no cleanup of its own, since this class does not delete the implementation here.
VyrTopFlexibleBRep::~VyrTopFlexibleBRep() = default;

VyrTopFlexibleBRepImp* VyrTopFlexibleBRep::GetImplementation() {
  // The unchecked cast relies on the constructor, which accepts no other type of implementation. A
  // different object installed in the base would make it undefined behaviour.
  return static_cast<VyrTopFlexibleBRepImp*>(RequireExtensible());
}

const VyrString* VyrTopFlexibleBRep::GetOperatorId() {
  return GetImplementation()->GetOperatorId();
}
// Answers with the address of a shared constant without asking the implementation, unlike
// GetOperatorId.
const VyrString* VyrTopFlexibleBRep::GetDefaultOperatorId() {
  return &VyrOperatorId_FlexibleBRep;
}
void VyrTopFlexibleBRep::Dump(VyrKroOutput& out) {
  GetImplementation()->Dump(out);
}
void VyrTopFlexibleBRep::WriteInput(VyrKroStream& stream) {
  GetImplementation()->WriteInput(stream);
}
VyrExtKroReplay* VyrTopFlexibleBRep::IsRecordable(short& major, short& minor) {
  return GetImplementation()->IsRecordable(major, minor);
}
// The return value is that of the implementation, and an exception from it passes through
// uncaught.
int VyrTopFlexibleBRep::RunOperator() {
  return GetImplementation()->RunOperator();
}
void VyrTopFlexibleBRep::RequireDefinitionOfInputAndOutputObjects() {
  GetImplementation()->RequireDefinitionOfInputAndOutputObjects();
}

// Limits and orientation are pointers and are handed on even when null, so the implementation has
// to deal with values left out.
void VyrTopFlexibleBRep::SetNewSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* limits,
                                       const short* orientation) {
  GetImplementation()->SetNewSurface(face, surface, limits, orientation);
}
void VyrTopFlexibleBRep::ReplaceSurface(VyrSurface* oldSurface, VyrSurface* newSurface) {
  GetImplementation()->ReplaceSurface(oldSurface, newSurface);
}
void VyrTopFlexibleBRep::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, const VyrCrvLimits* limits,
                                     short orientation) {
  GetImplementation()->SetResCurve(edge, curve, limits, orientation);
}
// This form bounds the curve by two points on it, where the other takes limits and an orientation.
void VyrTopFlexibleBRep::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                     VyrPointOnEdgeCurve* end) {
  GetImplementation()->SetResCurve(edge, curve, start, end);
}
void VyrTopFlexibleBRep::SetCanonicalTangentEdge(VyrEdge* edge) {
  GetImplementation()->SetCanonicalTangentEdge(edge);
}
void VyrTopFlexibleBRep::SetIsoParametricCurve(VyrEdge* edge) {
  GetImplementation()->SetIsoParametricCurve(edge);
}
void VyrTopFlexibleBRep::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  GetImplementation()->SetLaydownEdge(edge, curve, limits);
}
void VyrTopFlexibleBRep::SetTargetPoint(VyrVertex* vertex, const VyrMathPoint& point) {
  GetImplementation()->SetTargetPoint(vertex, point);
}
void VyrTopFlexibleBRep::SetFreezeOff() {
  GetImplementation()->SetFreezeOff();
}
void VyrTopFlexibleBRep::Set3DSketcherMode() {
  GetImplementation()->Set3DSketcherMode();
}
void VyrTopFlexibleBRep::SetCheckResultMode(unsigned short mode) {
  GetImplementation()->SetCheckResultMode(mode);
}
void VyrTopFlexibleBRep::SetAccessCheckedResult() {
  GetImplementation()->SetAccessCheckedResult();
}
void VyrTopFlexibleBRep::SetSimplifEdgeMode(bool on) {
  GetImplementation()->SetSimplifEdgeMode(on);
}
void VyrTopFlexibleBRep::SetSimplifFaceMode(bool on) {
  GetImplementation()->SetSimplifFaceMode(on);
}
void VyrTopFlexibleBRep::SetGapCreationTolerance(double tolerance) {
  GetImplementation()->SetGapCreationTolerance(tolerance);
}
void VyrTopFlexibleBRep::SetErrorDiagnosisLevel(short level) {
  GetImplementation()->SetErrorDiagnosisLevel(level);
}
void VyrTopFlexibleBRep::SetEdgeMoveOnly(VyrEdge* edge) {
  GetImplementation()->SetEdgeMoveOnly(edge);
}
void VyrTopFlexibleBRep::LaydownAllSmoothBorderEdges(bool confusionCase) {
  GetImplementation()->LaydownAllSmoothBorderEdges(confusionCase);
}
// Both lists are filled through references, so what happens to entries already in them is decided
// by the implementation.
void VyrTopFlexibleBRep::GetFlexibleFaces(VyrListPtrVyrFace& newFaces, VyrListPtrVyrFace& inputFaces) {
  GetImplementation()->GetFlexibleFaces(newFaces, inputFaces);
}
void VyrTopFlexibleBRep::GetModifiedEdge(VyrEdge* edge, VyrEdge*& result) {
  GetImplementation()->GetModifiedEdge(edge, result);
}
// The journal pointer is passed by reference and can therefore be replaced by the call.
VyrBody* VyrTopFlexibleBRep::GetCheckedResult(VyrKroJournalList*& journal) {
  return GetImplementation()->GetCheckedResult(journal);
}
void VyrTopFlexibleBRep::GetUncomputedCells(VyrListPtrVyrCell& cells) {
  GetImplementation()->GetUncomputedCells(cells);
}
