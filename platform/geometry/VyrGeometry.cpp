/*
 * Implements what all geometry shares: entry in the factory's registry, the counts that decide how
 * long an object lives, and attributes. Uses tie live objects to the model, while references and
 * pins hold a removed object in memory; it may be freed once it has expired and neither is left.
 * Attributes and pinned parts sit in one side block, made at the first need. Changes of links
 * raise a process-wide number, by which callers can tell that earlier results may be outdated.
 */
#include "VyrGeometry.h"

#include <algorithm>
#include <cstring>

#include "VyrErrors.h"
#include "VyrFewList.h"
#include "VyrGeoFactory.h"
#include "VyrIsATypeOf.h"
#include "VyrKroAttribute.h"
#include "VyrKroSpecialAccess.h"
#include "VyrObjectRegistry.h"

struct VyrGeometryAttributes {
  VYR_IN_BLOCK_POOL()
  struct Value {
    int key, bytes;
    std::array<unsigned char, 8> content;
  };
  VyrFewList<Value, 2> byKey;  // an object has one or two, while an operator works on it
  std::vector<VyrKroAttribute*> objects;
  std::vector<VyrGeometry*> keptParts;

  // Kept parts count too: freeing the block with them inside would lose the pins that LetPartsGo
  // has to give back.
  bool IsEmpty() const { return byKey.empty() && objects.empty() && keptParts.empty(); }
  Value* Find(int key) {
    return std::find_if(byKey.begin(), byKey.end(), [key](const Value& value) { return value.key == key; });
  }

  ~VyrGeometryAttributes() {
    for (VyrKroAttribute* attribute : objects) Drop(attribute);
  }
  static void Drop(VyrKroAttribute* attribute) {
    if (--attribute->carriers_ == 0) delete attribute;
  }
};

VyrGeometry::VyrGeometry(VyrGeoFactory* factory) {
  if (factory) factory->GetRegistry().Enter(this);
}

VyrGeometry::~VyrGeometry() {
  // An object outside every factory has no registry, and a removed one is no longer alive, so only
  // live ones are forgotten here.
  if (life_ == Life::kAlive) registry_->Forget(this);
}

bool VyrGeometry::IsATypeOf(int typeId) const {
  return VyrIsATypeOf(GetTypeId(), typeId);
}

const VyrTolerance& VyrGeometry::GetTolerance() const {
  const VyrGeoFactory* const factory = GetFactory();
  return factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
}

int VyrGeometry::Release() noexcept {
  const int left = --references_;
  FreeWhenUnheld();
  return left;
}

void VyrGeometry::FreeWhenUnheld() noexcept {
  // A removed object that has not expired yet stays, even when its last reference goes.
  if (life_ == Life::kExpired && !IsHeld()) registry_->FreeLater(this);
}

void VyrGeometry::KeepParts(std::vector<VyrGeometry*>& removed) {
  // A list that is already filled has its pins; going on would count them twice.
  if (attributes_ && !attributes_->keptParts.empty()) return;
  VyrListPtrVyrGeometry parts;
  GetChildren(parts);
  if (parts.Size() == 0) return;
  NeedAttributes().keptParts.assign(parts.begin(), parts.end());
  for (VyrGeometry* const part : parts) {
    // GetChildren gives one entry for each use, so a part linked twice gets two pins, and
    // LetPartsGo takes both back.
    ++part->pins_;
    if (part->IsDeleted()) removed.push_back(part);
  }
}

// Answers those that had only waited for this.
std::vector<VyrGeometry*> VyrGeometry::LetPartsGo() {
  std::vector<VyrGeometry*> free;
  if (!attributes_) return free;
  for (VyrGeometry* const part : std::exchange(attributes_->keptParts, {})) {
    --part->pins_;
    // A part with two pins from this object is still held after the first pass, so it is listed
    // once, at the second.
    if (part->life_ == Life::kExpired && !part->IsHeld()) free.push_back(part);
  }
  return free;
}

VyrGeometryAttributes& VyrGeometry::NeedAttributes() {
  if (!attributes_) attributes_ = std::make_unique<VyrGeometryAttributes>();
  return *attributes_;
}

bool VyrGeometry::PutAttribute(int key, int bytes, const void* value) {
  if (!value || (bytes != 4 && bytes != 8)) return false;
  VyrGeometryAttributes& attributes = NeedAttributes();
  VyrGeometryAttributes::Value* stored = attributes.Find(key);
  if (stored == attributes.byKey.end()) {
    attributes.byKey.push_back({key, 0, {}});
    stored = attributes.byKey.end() - 1;
  }
  // A key put again may change its size: after 8 bytes and then 4, only a read of 4 succeeds.
  stored->bytes = bytes;
  std::memcpy(stored->content.data(), value, bytes);
  return true;
}

bool VyrGeometry::GetAttribute(int key, int bytes, void* value) const {
  if (!attributes_ || !value) return false;
  const VyrGeometryAttributes::Value* const found = attributes_->Find(key);
  if (found == attributes_->byKey.end() || found->bytes != bytes) return false;
  std::memcpy(value, found->content.data(), bytes);
  return true;
}

void VyrGeometry::RemoveAttribute(int key) {
  if (!attributes_) return;
  attributes_->byKey.EraseIf([key](const auto& value) { return value.key == key; });
  if (attributes_->IsEmpty()) attributes_.reset();
}

void VyrGeometry::PutAttribute(VyrKroAttribute* attribute) {
  if (!attribute) return;
  std::vector<VyrKroAttribute*>& objects = NeedAttributes().objects;
  // One entry for each object keeps carriers_ equal to the number of carriers, on which Drop
  // relies.
  if (std::find(objects.begin(), objects.end(), attribute) != objects.end()) return;
  objects.push_back(attribute);
  ++attribute->carriers_;
}

VyrKroAttribute* VyrGeometry::GetAttribute(const VyrKroAttrId& id, VyrKroAttribute* previous) const {
  if (!attributes_) return nullptr;
  const std::vector<VyrKroAttribute*>& objects = attributes_->objects;
  auto next = objects.begin();
  if (previous) {
    next = std::find(objects.begin(), objects.end(), previous);
    // The search goes on behind the previous one; a previous that is not carried here leads to
    // null.
    if (next != objects.end()) ++next;
  }
  next = std::find_if(next, objects.end(), [&](const VyrKroAttribute* it) { return &it->GetAttrId() == &id; });
  return next == objects.end() ? nullptr : *next;
}

void VyrGeometry::RemoveAttribute(VyrKroAttribute* attribute) {
  if (!attributes_) return;
  std::vector<VyrKroAttribute*>& objects = attributes_->objects;
  const auto found = std::find(objects.begin(), objects.end(), attribute);
  if (found == objects.end()) return;
  objects.erase(found);
  VyrGeometryAttributes::Drop(attribute);
}

bool VyrGeometry::GetBoundingBox(VyrMathBox&) const {
  return false;
}
bool VyrGeometry::ComputeOBB(VyrMathOBB&) const {
  return false;
}
void VyrGeometry::GetChildren(VyrListPtrVyrGeometry&, int) const {}
VyrGeometry* VyrGeometry::CreateImage(VyrCloneManager&) const {
  VyrThrowNotImplemented();
}

unsigned long VyrGeometry::lastChange_ = 0;

void VyrGeometry::KeepPart(VyrGeometry* part) {
  // This comes before the new entry: KeepParts leaves a filled list alone, so the parts that the
  // object already has must be pinned first.
  VyrObjectRegistry::KeepPartsOf(this);
  NeedAttributes().keptParts.push_back(part);
  ++part->pins_;
}

void VyrGeometry::EndUse(VyrGeometry* part) {
  NoteChange();
  // A removed object holds its parts by pins, not by uses, so there is no use to take back.
  if (!IsDeleted()) VyrKroSpecialAccess::DecUseCount(part);
}

void VyrKroSpecialAccess::IncUseCount(VyrGeometry* object) {
  if (object) ++object->uses_;
}

void VyrKroSpecialAccess::DecUseCount(VyrGeometry* object) {
  if (!object || object->uses_ == 0) return;
  const bool waits = object->givenUp_ && object->life_ == VyrGeometry::Life::kAlive;
  // With two uses on an object that was given up, the first call leaves one and the second hands
  // it to the registry, which removes it no earlier than the run's end.
  if (--object->uses_ == 0 && waits) object->registry_->AwaitRunEnd(object);
}
