/*
 * Public shell of an operator that simplifies vertices of a body's shell. It holds no logic of its
 * own: inputs, run and dump are passed on to an implementation object. The create function builds
 * the two together and gives the implementation to the base class as its extensible part, from
 * which GetImplementation fetches it for each forwarded call.
 */
#include "VyrTopXSimplif.h"

#include "VyrCreateFlexibleOperators.h"
#include "VyrOperatorIds.h"
#include "VyrQuillonLightFactory.h"
#include "VyrTopXSimplifImp.h"

VyrTopXSimplif* VyrCreateTopXSimplif(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body, VyrShell* shell) {
  return new VyrTopXSimplif(factory, topData, new VyrTopXSimplifImp(factory, topData, body, shell));
}

VyrTopXSimplif::VyrTopXSimplif(VyrGeoFactory* factory, VyrTopData* topData, VyrTopXSimplifImp* implementation)
    : VyrTopOperator(factory, topData, 0, implementation) {}

VyrTopXSimplif::~VyrTopXSimplif() = default;

VyrTopXSimplifImp* VyrTopXSimplif::GetImplementation() {
  // The cast is unchecked. It holds because the constructor accepts nothing but a
  // VyrTopXSimplifImp to hand to the base class.
  return static_cast<VyrTopXSimplifImp*>(RequireExtensible());
}

const VyrString* VyrTopXSimplif::GetOperatorId() {
  return GetImplementation()->GetOperatorId();
}
const VyrString* VyrTopXSimplif::GetDefaultOperatorId() {
  return &VyrOperatorId_TopXSimplif;
}
void VyrTopXSimplif::Dump(VyrKroOutput& out) {
  GetImplementation()->Dump(out);
}
void VyrTopXSimplif::WriteInput(VyrKroStream& stream) {
  GetImplementation()->WriteInput(stream);
}
VyrExtKroReplay* VyrTopXSimplif::IsRecordable(short& major, short& minor) {
  // Both version numbers are 1, and each call makes a new replay object.
  major = minor = 1;
  return new VyrQuillonLightFactory;
}
int VyrTopXSimplif::RunOperator() {
  return GetImplementation()->RunOperator();
}
void VyrTopXSimplif::RequireDefinitionOfInputAndOutputObjects() {
  GetImplementation()->RequireDefinitionOfInputAndOutputObjects();
}

void VyrTopXSimplif::AddVertex(VyrVertex* vertex) {
  GetImplementation()->AddVertex(vertex);
}
void VyrTopXSimplif::SetGlobalMode(XSGlobalMode mode) {
  GetImplementation()->SetGlobalMode(mode);
}
void VyrTopXSimplif::SetLocalMode(XSLocalMode mode) {
  GetImplementation()->SetLocalMode(mode);
}
void VyrTopXSimplif::SetDoNotAllowGapReport() {
  GetImplementation()->SetDoNotAllowGapReport();
}
int VyrTopXSimplif::GetNbSimplifiedVertex() {
  return GetImplementation()->GetNbSimplifiedVertex();
}
