#include "VyrTopOpContainer.h"

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrInfoTopObject.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroContainer.h"
#include "VyrKroOutput.h"
#include "VyrTolerance.h"
#include "VyrTopData.h"
#include "VyrTopHealErrors.h"
#include "VyrTopOpEdge.h"
#include "VyrTopOpFace.h"
#include "VyrTopOpLoopCorner.h"
#include "VyrTopOpSmoothSector.h"
#include "VyrTopOpVertex.h"

namespace {
constexpr int kPointerSize = sizeof(void*);

// Type of the objects and records that a cell may carry.
VyrTopOpType GetTypeFor(const VyrCell& cell) {
  switch (cell.GetDimension()) {
    case 0:
      return VyrTopOpVertexType;
    case 1:
      return VyrTopOpEdgeType;
    case 2:
      return VyrTopOpFaceType;
    default:
      ThrowBadTopology();
  }
}

template <class T>
T* ReadPointer(const VyrCell& cell, int key) {
  T* pointer = nullptr;
  return cell.GetAttribute(key, kPointerSize, &pointer) ? pointer : nullptr;
}

// A cell that has left the factory has taken its link with it.
bool Unlink(VyrCell* cell, int key) {
  if (VyrIsMissing({cell})) return false;
  const bool isLinked = ReadPointer<void>(*cell, key) != nullptr;
  if (isLinked) cell->RemoveAttribute(key);
  return isLinked || !cell->GetFactory();
}
}  // namespace

VyrTopOpContainer::VyrTopOpContainer(VyrGeoFactory* factory, VyrTopData* topData, VyrBody* body)
    : body_(body),
      factory_(factory),
      topData_(topData),
      configuration_(topData ? topData->GetSoftwareConfiguration() : nullptr),
      vertexKey_(VyrGiveUniqueAttributeKey()),
      edgeKey_(VyrGiveUniqueAttributeKey()),
      faceKey_(VyrGiveUniqueAttributeKey()),
      infoKey_(VyrGiveUniqueAttributeKey()) {
  if (VyrIsMissing({factory, topData, body, configuration_})) return;
  const VyrTolerance& set = factory->GetTolerance();
  if (set.GetErrorCount() != 0) VyrToleranceError(set);
  resolution_ = factory->GetResolution();
  tolerance_ = VyrGetKroInternalTol(factory)->GetSharpnessAngle();
  defaultTolerance_ = set.GetScale();
}

VyrTopOpContainer::~VyrTopOpContainer() {
  VyrTopOpContainer::UnlinkObjects();
  VyrTopOpContainer::UnlinkInfos();
  DeleteObjects();
  VyrTopOpContainer::DeleteInfos();
  if (dumpLevel_ != 0) {
    VyrKroOutput::GetOut() << "\n_NbAttrT = " << nbObjectAttributes_ << "\n_NbAttrI = " << nbInfoAttributes_;
  }
}

void VyrTopOpContainer::UnlinkObjects() {
  if (!objectsAreLinked_) return;
  for (const auto& vertex : vertices_) nbObjectAttributes_ -= Unlink(vertex->GetVertex(), vertexKey_);
  for (const auto& edge : edges_) nbObjectAttributes_ -= Unlink(edge->GetEdge(), edgeKey_);
  for (const auto& face : faces_) nbObjectAttributes_ -= Unlink(face->GetFace(), faceKey_);
  objectsAreLinked_ = false;
}

void VyrTopOpContainer::UnlinkInfos() {
  if (!infosAreLinked_) return;
  for (const auto& info : infos_) nbInfoAttributes_ -= Unlink(info->GetCell(), infoKey_);
  infosAreLinked_ = false;
}

void VyrTopOpContainer::DeleteInfos() {
  infos_.clear();
}

void VyrTopOpContainer::DeleteObjects() {
  vertices_.clear();
  edges_.clear();
  faces_.clear();
  loopCorners_.clear();
  smoothSectors_.clear();
}

VyrBody* VyrTopOpContainer::GetBody() const {
  if (!body_) VyrKronull();
  return body_;
}

VyrGeoFactory* VyrTopOpContainer::GetFactory() const {
  if (!factory_) VyrKronull();
  return factory_;
}

VyrTopData* VyrTopOpContainer::GetTopData() const {
  if (!topData_) VyrKronull();
  return topData_;
}

VyrSoftwareConfiguration* VyrTopOpContainer::GetSoftwareConfiguration() const {
  if (!configuration_) VyrKronull();
  return configuration_;
}

int VyrTopOpContainer::GetKeyFor(const VyrCell& cell) const {
  const VyrTopOpType type = GetTypeFor(cell);
  return type == VyrTopOpVertexType ? vertexKey_ : type == VyrTopOpEdgeType ? edgeKey_ : faceKey_;
}

void VyrTopOpContainer::SetObjectOfCell(VyrCell* cell, VyrTopOpObject* object) {
  if (VyrIsMissing({cell, object})) return;
  const int key = GetKeyFor(*cell);
  if (ReadPointer<VyrTopOpObject>(*cell, key) || !object->IsOfType(GetTypeFor(*cell))) ThrowBadTopology();
  cell->PutAttribute(key, kPointerSize, &object);
  objectsAreLinked_ = true;
  ++nbObjectAttributes_;
}

VyrTopOpObject* VyrTopOpContainer::GetObjectOfCell(const VyrCell* cell) const {
  return VyrIsMissing({cell}) ? nullptr : ReadPointer<VyrTopOpObject>(*cell, GetKeyFor(*cell));
}

bool VyrTopOpContainer::HasObject(const VyrCell* cell) const {
  return GetObjectOfCell(cell) != nullptr;
}

void VyrTopOpContainer::SetInfoOfCell(VyrCell* cell, VyrInfoTopObject* info) {
  if (VyrIsMissing({cell, info})) return;
  if (GetInfoOfCell(cell) || !info->IsOfType(GetTypeFor(*cell))) ThrowBadTopology();
  cell->PutAttribute(infoKey_, kPointerSize, &info);
  infosAreLinked_ = true;
  ++nbInfoAttributes_;
}

VyrInfoTopObject* VyrTopOpContainer::GetInfoOfCell(const VyrCell* cell) const {
  if (VyrIsMissing({cell})) return nullptr;
  auto* const info = ReadPointer<VyrInfoTopObject>(*cell, infoKey_);
  if (info && !info->IsOfType(GetTypeFor(*cell))) ThrowBadTopology();
  return info;
}
