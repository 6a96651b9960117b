/*
 * Gives callers a thin operator whose work is done by a VyrTopFlexiblePlusImp. The creating
 * function builds both objects and ties them together through the base class; from then on calls
 * go through GetImplementation and on to the method of the same name. Arguments, return values and
 * exceptions pass unchanged, and nothing is checked or stored at this level. A rule on inputs or
 * on the order of calls therefore belongs in the implementation.
 */
#include "VyrTopFlexiblePlus.h"

#include "VyrCreateFlexibleOperators.h"
#include "VyrOperatorIds.h"
#include "VyrTopFlexiblePlusImp.h"

// Both objects get the same factory and data, while the body goes to the implementation alone. The
// caller receives a plain pointer from new.
VyrTopFlexiblePlus* VyrCreateFlexiblePlusOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body) {
  return new VyrTopFlexiblePlus(factory, topData, new VyrTopFlexiblePlusImp(factory, topData, body));
}

// Takes the exact implementation type, although the base class stores it in a more general form;
// the cast in GetImplementation depends on that.
VyrTopFlexiblePlus::VyrTopFlexiblePlus(VyrGeoFactory* factory, VyrTopData* topData,
                                       VyrTopFlexiblePlusImp* implementation)
    : VyrTopOperator(factory, topData, 1, implementation) {}

VyrTopFlexiblePlus::~VyrTopFlexiblePlus() = default;

// The cast is not checked at run time. It holds because the constructor accepts no other type, so
// a change that lets another implementation in must change this too.
VyrTopFlexiblePlusImp* VyrTopFlexiblePlus::GetImplementation() {
  return static_cast<VyrTopFlexiblePlusImp*>(RequireExtensible());
}

// Needs no implementation, unlike GetOperatorId, which asks the implementation and may thus give
// another answer. The pointer leads to a shared constant and is not the caller's to delete.
const VyrString* VyrTopFlexiblePlus::GetDefaultOperatorId() {
  return &VyrOperatorId_FlexiblePlus;
}
const VyrString* VyrTopFlexiblePlus::GetOperatorId() {
  return GetImplementation()->GetOperatorId();
}
void VyrTopFlexiblePlus::Dump(VyrKroOutput& out) {
  GetImplementation()->Dump(out);
}
void VyrTopFlexiblePlus::WriteInput(VyrKroStream& stream) {
  GetImplementation()->WriteInput(stream);
}
// Both numbers are references, so the implementation can fill them in for the caller.
VyrExtKroReplay* VyrTopFlexiblePlus::IsRecordable(short& major, short& minor) {
  return GetImplementation()->IsRecordable(major, minor);
}
// The code that the implementation returns goes back as it is, and an exception is not caught
// here.
int VyrTopFlexiblePlus::RunOperator() {
  return GetImplementation()->RunOperator();
}
void VyrTopFlexiblePlus::RequireDefinitionOfInputAndOutputObjects() {
  GetImplementation()->RequireDefinitionOfInputAndOutputObjects();
}
void VyrTopFlexiblePlus::SetVertexPoint(VyrVertex* vertex, const VyrMathPoint& point, int mode) {
  return GetImplementation()->SetVertexPoint(vertex, point, mode);
}
// The modes come as a pointer, so null can be passed; it is forwarded without a test, and the
// implementation has to cope with it. The same goes for the lists of edges and faces.
void VyrTopFlexiblePlus::SetVerticesTransfo(VyrListPtrVyrVertex& vertices, const VyrMathTransformation& transfo,
                                            const VyrRawCollint* modes) {
  return GetImplementation()->SetVerticesTransfo(vertices, transfo, modes);
}
void VyrTopFlexiblePlus::SetEdgesTransfo(VyrListPtrVyrEdge& edges, const VyrMathTransformation& transfo,
                                         const VyrRawCollint* modes) {
  return GetImplementation()->SetEdgesTransfo(edges, transfo, modes);
}
void VyrTopFlexiblePlus::SetEdgeTransfo(VyrEdge* edge, const VyrMathTransformation& transfo, int mode) {
  return GetImplementation()->SetEdgeTransfo(edge, transfo, mode);
}
// The domain is a pointer and may be null as far as this level is concerned, whereas
// SetLaydownEdge takes its limits by reference and so cannot go without them.
void VyrTopFlexiblePlus::SetFaceSurface(VyrFace* face, VyrSurface* surface, const VyrSurLimits* domain,
                                        short orientation) {
  return GetImplementation()->SetFaceSurface(face, surface, domain, orientation);
}
void VyrTopFlexiblePlus::SetFacesTransfo(VyrListPtrVyrFace& faces, const VyrMathTransformation& transfo,
                                         const VyrRawCollint* modes) {
  return GetImplementation()->SetFacesTransfo(faces, transfo, modes);
}
void VyrTopFlexiblePlus::SetCanoTgtEdge(VyrEdge* edge) {
  return GetImplementation()->SetCanoTgtEdge(edge);
}
void VyrTopFlexiblePlus::SetCRTLevel(int level) {
  return GetImplementation()->SetCRTLevel(level);
}
void VyrTopFlexiblePlus::SetResCurve(VyrEdge* edge, VyrEdgeCurve* curve, VyrPointOnEdgeCurve* start,
                                     VyrPointOnEdgeCurve* end) {
  return GetImplementation()->SetResCurve(edge, curve, start, end);
}
void VyrTopFlexiblePlus::SetLayTrBrdrEdge(VyrEdge* edge) {
  return GetImplementation()->SetLayTrBrdrEdge(edge);
}
void VyrTopFlexiblePlus::SetLaydownEdge(VyrEdge* edge, VyrCurve* curve, const VyrCrvLimits& limits) {
  return GetImplementation()->SetLaydownEdge(edge, curve, limits);
}
void VyrTopFlexiblePlus::VanishEdge(VyrEdge* edge) {
  return GetImplementation()->VanishEdge(edge);
}
void VyrTopFlexiblePlus::VanishFace(VyrFace* face) {
  return GetImplementation()->VanishFace(face);
}
void VyrTopFlexiblePlus::ChangeAdjFace(VyrEdge* edge, VyrFace* currentFace, VyrFace* newFace) {
  return GetImplementation()->ChangeAdjFace(edge, currentFace, newFace);
}
// This form has an orientation as its third argument and takes seven arguments; the other takes
// six, so a call cannot mix them up.
void VyrTopFlexiblePlus::InflateEdge(VyrEdge* edge, VyrFace* face, short orientation, VyrEdge* edge1, VyrFace* face1,
                                     VyrEdge* edge2, VyrFace* face2) {
  return GetImplementation()->InflateEdge(edge, face, orientation, edge1, face1, edge2, face2);
}
// Forwards to the overload without orientation rather than filling in a value for it, so what a
// missing orientation means is decided in the implementation.
void VyrTopFlexiblePlus::InflateEdge(VyrEdge* edge, VyrFace* face, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                     VyrFace* face2) {
  return GetImplementation()->InflateEdge(edge, face, edge1, face1, edge2, face2);
}
void VyrTopFlexiblePlus::InflateVertex(VyrVertex* vertex, VyrEdge* edge1, VyrFace* face1, VyrEdge* edge2,
                                       VyrFace* face2) {
  return GetImplementation()->InflateVertex(vertex, edge1, face1, edge2, face2);
}
void VyrTopFlexiblePlus::SetCreateErrorBody() {
  return GetImplementation()->SetCreateErrorBody();
}
void VyrTopFlexiblePlus::SetFreezeOff() {
  return GetImplementation()->SetFreezeOff();
}
void VyrTopFlexiblePlus::SetGapCreationTol(double tolerance) {
  return GetImplementation()->SetGapCreationTol(tolerance);
}
bool VyrTopFlexiblePlus::GetFullMoveDone() {
  return GetImplementation()->GetFullMoveDone();
}
bool VyrTopFlexiblePlus::GetFlexDone() {
  return GetImplementation()->GetFlexDone();
}
void VyrTopFlexiblePlus::ReservedQuery(int a, int b) {
  return GetImplementation()->ReservedQuery(a, b);
}
// The journal is a reference to the caller's pointer, so the call can change where it points
// besides returning a body.
VyrBody* VyrTopFlexiblePlus::GetInterruptedResult(VyrKroJournalList*& journal) {
  return GetImplementation()->GetInterruptedResult(journal);
}
// Hands the journal back in the same way as GetInterruptedResult, but asks the implementation for
// the rejected body instead.
VyrBody* VyrTopFlexiblePlus::GetRejectedResult(VyrKroJournalList*& journal) {
  return GetImplementation()->GetRejectedResult(journal);
}
void VyrTopFlexiblePlus::SetCheckResultMode(short mode) {
  return GetImplementation()->SetCheckResultMode(mode);
}
void VyrTopFlexiblePlus::SetAATICR() {
  return GetImplementation()->SetAATICR();
}
void VyrTopFlexiblePlus::SetMeanDimension() {
  return GetImplementation()->SetMeanDimension();
}
