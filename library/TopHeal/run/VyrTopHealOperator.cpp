#include "VyrTopHealOperator.h"

#include "VyrCreateTopHealOperator.h"
#include "VyrOperatorIds.h"
#include "VyrTopHealOpeImp.h"

VyrTopHealOperator::VyrTopHealOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrTopHealOpeImp* implementation)
    : VyrTopOperator(factory, topData, 1, implementation) {}

VyrTopHealOperator::~VyrTopHealOperator() = default;

VyrTopHealOpeImp* VyrTopHealOperator::GetImplementation() {
  return static_cast<VyrTopHealOpeImp*>(RequireExtensible());
}

const VyrString* VyrTopHealOperator::GetOperatorId() {
  return GetImplementation()->GetOperatorId();
}
const VyrString* VyrTopHealOperator::GetDefaultOperatorId() {
  return &VyrOperatorId_TopHeal;
}
void VyrTopHealOperator::Dump(VyrKroOutput& out) {
  GetImplementation()->Dump(out);
}
void VyrTopHealOperator::WriteInput(VyrKroStream& stream) {
  GetImplementation()->WriteInput(stream);
}
int VyrTopHealOperator::CheckOutput(VyrKroOutput& out) {
  const bool isAccepted = GetImplementation()->AdditionalCheckOutput(out);
  const int diagnostic = VyrTopOperator::CheckOutput(out);
  return isAccepted ? diagnostic : 2;
}
VyrExtKroReplay* VyrTopHealOperator::IsRecordable(short& major, short& minor) {
  return GetImplementation()->IsRecordable(major, minor);
}
int VyrTopHealOperator::RunOperator() {
  return GetImplementation()->RunOperator();
}
void VyrTopHealOperator::RequireDefinitionOfInputAndOutputObjects() {
  GetImplementation()->RequireDefinitionOfInputAndOutputObjects();
}

VyrTopHealOptions& VyrTopHealOperator::GetOptions() {
  return GetImplementation()->GetOptions();
}
void VyrTopHealOperator::AddScarEdge(VyrEdge* edge) {
  GetImplementation()->AddScarEdge(edge);
}
void VyrTopHealOperator::AddScarVertex(VyrVertex* vertex) {
  GetImplementation()->AddScarVertex(vertex);
}
void VyrTopHealOperator::AddFrozenEdge(VyrEdge* edge) {
  GetImplementation()->AddFrozenEdge(edge);
}
void VyrTopHealOperator::SetGlobalHealing(unsigned char fullJournal) {
  GetImplementation()->SetGlobalHealing(fullJournal);
}
void VyrTopHealOperator::SetFreezeOff() {
  GetImplementation()->SetFreezeOff();
}
void VyrTopHealOperator::SetEdgeGapTriggerValue(double gap) {
  GetImplementation()->SetEdgeGapTriggerValue(gap);
}
void VyrTopHealOperator::SetVertexGapTriggerValue(double gap) {
  GetImplementation()->SetVertexGapTriggerValue(gap);
}
void VyrTopHealOperator::SetSurfaceExtrapolationLevel(short level) {
  GetImplementation()->SetSurfaceExtrapolationLevel(level);
}
void VyrTopHealOperator::KeepForeignPCurvesOfBorderEdges() {
  GetImplementation()->KeepForeignPCurvesOfBorderEdges();
}
void VyrTopHealOperator::SetNoHealForFreeBorders() {
  GetImplementation()->SetNoHealForFreeBorders();
}
void VyrTopHealOperator::SetHealEdgesOnly() {
  GetImplementation()->SetHealEdgesOnly();
}
void VyrTopHealOperator::SetSharpAndSmoothMode() {
  GetImplementation()->SetSharpAndSmoothMode();
}
void VyrTopHealOperator::SetExternalDataMode() {
  GetImplementation()->SetExternalDataMode();
}
void VyrTopHealOperator::SetGenHealMode() {
  GetImplementation()->SetGenHealMode();
}
void VyrTopHealOperator::SetFrsLevel(short level) {
  GetImplementation()->SetFrsLevel(level);
}
void VyrTopHealOperator::GetRecomputedEdges(unsigned char& flag, VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images,
                                            VyrRawColldouble* oldGaps, VyrRawColldouble* newGaps) {
  GetImplementation()->GetRecomputedEdges(flag, edges, images, oldGaps, newGaps);
}
void VyrTopHealOperator::GetModifiedEdges(unsigned char& flag, VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images) {
  GetImplementation()->GetModifiedEdges(flag, edges, images);
}
void VyrTopHealOperator::GetModifiedFaces(unsigned char& flag, VyrListPtrVyrFace& faces, VyrListPtrVyrFace* images) {
  GetImplementation()->GetModifiedFaces(flag, faces, images);
}
int VyrTopHealOperator::GetNbResidualGapEdges() {
  return GetImplementation()->GetNbResidualGapEdges();
}
void VyrTopHealOperator::GetResidualGapEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images,
                                             VyrRawColldouble* gaps, VyrRawColldouble* normalGaps) {
  GetImplementation()->GetResidualGapEdges(edges, images, gaps, normalGaps);
}
int VyrTopHealOperator::GetNbResidualNormalGapEdges() {
  return GetImplementation()->GetNbResidualNormalGapEdges();
}
void VyrTopHealOperator::GetResidualNormalGapEdges(VyrListPtrVyrEdge& edges, VyrListPtrVyrEdge* images) {
  GetImplementation()->GetResidualNormalGapEdges(edges, images);
}

// ---- Makers

namespace {
VyrTopHealOperator* Create(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell, bool allShells,
                           bool externalData) {
  return new VyrTopHealOperator(factory, topData,
                                new VyrTopHealOpeImp(factory, topData, body, shell, allShells, externalData));
}
}  // namespace

VyrTopHealOperator* VyrCreateTopHealOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body) {
  return Create(factory, topData, body, nullptr, true, false);
}

VyrTopHealOperator* VyrCreateTopHealOperator(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                             VyrShell* shell) {
  return Create(factory, topData, body, shell, false, false);
}

VyrTopHealOperator* VyrCreateTopologicalHealing(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body,
                                                VyrShell* shell) {
  return Create(factory, topData, body, shell, false, true);
}
