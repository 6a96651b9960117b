/*
 * Offers the minimum distance between two bodies, cells or domains as an operator, and the
 * functions that make one. The operator does no geometry itself: its constructor gives an engine
 * to the base class, and the methods pass their calls on to it. The makers check the inputs,
 * choose the operator class and, for VyrSkillBasic, run it at once. The caller owns the result and
 * gives it back through Remove.
 */
#include "VyrDistanceMinBodyBody.h"

#include "VyrBody.h"
#include "VyrDistanceMinCellCell.h"
#include "VyrDomain.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrOperatorIds.h"
#include "VyrTopResultNotes.h"

// The mode reaches only CreateDistanceMinImpl, which creates the engine accordingly; the operator
// does not store it.
VyrDistanceMinBodyBody::VyrDistanceMinBodyBody(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                               VyrBody* body2, VyrDistanceMinMode mode)
    : VyrTopOperator(factory, topData, 1, CreateDistanceMinImpl(factory, topData, body1, body2, mode)) {
  SetOperatorId(VyrOperatorId_DistanceMinBodyBody);
}

const VyrString* VyrDistanceMinBodyBody::GetOperatorId() {
  return GetDefaultOperatorId();
}
const VyrString* VyrDistanceMinBodyBody::GetDefaultOperatorId() {
  return &VyrOperatorId_DistanceMinBodyBody;
}

// The cast is unchecked, so the extensible held by the base class must be a VyrDistanceMinImpl,
// such as the one the constructor passes.
VyrDistanceMinImpl* VyrDistanceMinBodyBody::GetEngine() const {
  return static_cast<VyrDistanceMinImpl*>(GetExtensible());
}

// The engine's return value becomes that of the operator.
int VyrDistanceMinBodyBody::RunOperator() {
  return GetEngine()->Run();
}

// Names both bodies and registers them as journal inputs before the base class does its own part.
// A body the engine does not have is passed over, and the other keeps its own name.
void VyrDistanceMinBodyBody::RequireDefinitionOfInputAndOutputObjects() {
  const std::pair<VyrBody*, const char*> inputs[] = {{GetEngine()->GetBody1(), "_Body1"},
                                                     {GetEngine()->GetBody2(), "_Body2"}};
  for (const auto& [body, name] : inputs) {
    if (!body) continue;
    VyrBodyPutName(body, name);
    AddInputBody(body, VyrTopCheckJournalInputObject);
  }
  VyrTopOperator::RequireDefinitionOfInputAndOutputObjects();
}

double VyrDistanceMinBodyBody::GetDistance() {
  return GetEngine()->GetDistance();
}
void VyrDistanceMinBodyBody::GetPoints(VyrPoint*& first, VyrPoint*& second) {
  GetEngine()->GetPoints(first, second);
}
void VyrDistanceMinBodyBody::GetPoints_forDebug(VyrPoint*& first, VyrPoint*& second) {
  GetEngine()->GetPoints_forDebug(first, second);
}
void VyrDistanceMinBodyBody::GetSupportCells(VyrCell*& first, VyrCell*& second) {
  GetEngine()->GetSupportCells(first, second);
}
void VyrDistanceMinBodyBody::ReplaceBody(VyrBody* old, VyrBody* now) {
  GetEngine()->ReplaceBody(old, now);
}
void VyrDistanceMinBodyBody::SetDistanceMax(double distance) {
  GetEngine()->SetDistanceMax(distance);
}
void VyrDistanceMinBodyBody::SetPointComputationMode(unsigned char on) {
  GetEngine()->SetPointComputationMode(on);
}
unsigned char VyrDistanceMinBodyBody::GetPointComputationMode() {
  return GetEngine()->GetPointComputationMode();
}

// ---- Makers

namespace {

// Operator must derive from VyrDistanceMinBodyBody. The unique_ptr deletes the operator if Run
// throws, and release hands it to the caller. With a skill other than VyrSkillBasic it comes back
// without having run, so that the caller can first set, say, the maximum distance.
template <class Operator, class... Inputs>
VyrDistanceMinBodyBody* Make(VyrSkillValue skill, Inputs... inputs) {
  std::unique_ptr<VyrDistanceMinBodyBody> op = std::make_unique<Operator>(inputs...);
  if (skill == VyrSkillBasic) op->Run();
  return op.release();
}

// Reads through the pointer, so callers test for null first; the order of the || operands in the
// makers sees to that.
bool IsEmpty(const VyrBody* body) {
  return body->GetNbDomains() == 0;
}
bool IsEmpty(const VyrDomain* domain) {
  return domain->GetNbCells() == 0;
}

// The type of Input selects the overload of VyrCreateDistanceMinTopo, so bodies, cells and domains
// pass the same checks here as when the caller brings its own topData.
template <class Input>
VyrDistanceMinBodyBody* MakeWithOwnConfiguration(VyrGeoFactory* factory, Input* input1, Input* input2,
                                                 VyrSkillValue skill) {
  const auto configuration = VyrRef<VyrSoftwareConfiguration>::Adopt(VyrCreateSoftwareConfiguration());
  VyrTopData topData(configuration.get());
  return VyrCreateDistanceMinTopo(factory, &topData, input1, input2, skill);
}

}  // namespace

// Returns null if the factory or a body is missing or a body has no domains, so the caller must
// test the result even before reading the distance.
VyrDistanceMinBodyBody* VyrCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                 VyrBody* body2, VyrSkillValue skill) {
  if (VyrIsMissing({factory, body1, body2}) || IsEmpty(body1) || IsEmpty(body2)) return nullptr;
  return Make<VyrDistanceMinBodyBodyImpl>(skill, factory, topData, body1, body2, VyrDistanceMinNormal);
}

// A single cell has no content to count, so unlike bodies and domains it is tested only for being
// missing.
VyrDistanceMinBodyBody* VyrCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrCell* cell1,
                                                 VyrCell* cell2, VyrSkillValue skill) {
  if (VyrIsMissing({factory, cell1, cell2})) return nullptr;
  return Make<VyrDistanceMinCellCell>(skill, factory, topData, cell1, cell2);
}

// A domain without cells is refused, just as a body without domains is.
VyrDistanceMinBodyBody* VyrCreateDistanceMinTopo(VyrGeoFactory* factory, VyrTopData* topData, VyrDomain* domain1,
                                                 VyrDomain* domain2, VyrSkillValue skill) {
  if (VyrIsMissing({factory, domain1, domain2}) || IsEmpty(domain1) || IsEmpty(domain2)) return nullptr;
  return Make<VyrDistanceMinDomDom>(skill, factory, topData, domain1, domain2);
}

VyrDistanceMinBodyBody* CreateDistanceMinTopo(VyrGeoFactory* factory, VyrBody* body1, VyrBody* body2,
                                              VyrSkillValue skill) {
  return MakeWithOwnConfiguration(factory, body1, body2, skill);
}
VyrDistanceMinBodyBody* CreateDistanceMinTopo(VyrGeoFactory* factory, VyrCell* cell1, VyrCell* cell2,
                                              VyrSkillValue skill) {
  return MakeWithOwnConfiguration(factory, cell1, cell2, skill);
}
VyrDistanceMinBodyBody* CreateDistanceMinTopo(VyrGeoFactory* factory, VyrDomain* domain1, VyrDomain* domain2,
                                              VyrSkillValue skill) {
  return MakeWithOwnConfiguration(factory, domain1, domain2, skill);
}

// Makes the same operator class as the maker for bodies above, with the same checks, but asks for
// the engine of VyrDistanceMinOldEngine.
VyrDistanceMinBodyBody* VyrCreateDistanceMinBodyBodyImpl(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body1,
                                                         VyrBody* body2, VyrSkillValue skill) {
  if (VyrIsMissing({factory, body1, body2}) || IsEmpty(body1) || IsEmpty(body2)) return nullptr;
  return Make<VyrDistanceMinBodyBodyImpl>(skill, factory, topData, body1, body2, VyrDistanceMinOldEngine);
}

// Counterpart of the makers, which release their operator to the caller. Null is accepted, since
// delete ignores it.
void Remove(VyrDistanceMinBodyBody* op) {
  delete op;
}
