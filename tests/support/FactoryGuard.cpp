/*
 * Compares the tags of the objects in a factory at two moments and fails the test for each
 * difference. FactoryGuard takes the first set when made and the second when destroyed;
 * CloseFactoryOfBodies compares with an empty set instead. FactoryTest removes the kept objects,
 * lets its guard compare, and then closes the factory.
 */
#include "FactoryGuard.h"

#include "VyrBody.h"
#include "VyrGeometry.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"

namespace {
std::set<unsigned int> GetTags(const VyrGeoFactory& factory) {
  std::set<unsigned int> tags;
  for (const VyrGeometry* object = factory.Next(nullptr); object; object = factory.Next(object)) {
    tags.insert(object->GetTag());
  }
  return tags;
}

void ExpectTags(const VyrGeoFactory& factory, const std::set<unsigned int>& before) {
  { VyrKroRunScope run; }  // what was given up goes now
  const std::set<unsigned int> now = GetTags(factory);
  std::string changes;
  int count = 0;
  for (unsigned int tag : now) {
    // The count runs on where the text stops: 25 new objects are counted as 25, but the 20 lowest
    // tags are named.
    if (!before.contains(tag) && ++count <= 20) {
      changes += std::string(" ") + factory.FindObjectFromTag(tag)->GetTypeName() + "#" + std::to_string(tag);
    }
  }
  if (count > 0) ADD_FAILURE() << count << " objects are left in the factory:" << changes;
  for (unsigned int tag : before) {
    if (!now.contains(tag)) ADD_FAILURE() << "The object #" << tag << " has gone from the factory.";
  }
}
}  // namespace

FactoryGuard::FactoryGuard(VyrGeoFactory* factory) : factory_(factory), before_(GetTags(*factory)) {}

FactoryGuard::~FactoryGuard() {
  ExpectTags(*factory_, before_);
}

void CloseFactoryOfBodies(VyrGeoFactory* factory) {
  for (VyrGeometry* object = factory->Next(nullptr); object; object = factory->Next(object)) {
    if (object->IsATypeOf(VyrBody::kTypeId)) factory->Remove(object);
  }
  // Nothing is expected here, so whatever outlasts the removal of the bodies is reported.
  ExpectTags(*factory, {});
  VyrCloseKroContainer(factory);
}

FactoryTest::FactoryTest() : factory_(VyrCreateKroContainer()), guard_(std::make_unique<FactoryGuard>(factory_)) {}

FactoryTest::~FactoryTest() {
  // Some may have gone with what used them.
  std::set<const VyrGeometry*> present;
  // Kept pointers are looked up by address before use, because an object that went with another
  // one must not be followed.
  for (VyrGeometry* object = factory_->Next(nullptr); object; object = factory_->Next(object)) present.insert(object);
  for (VyrGeometry* object : kept_) {
    if (present.contains(object)) factory_->Remove(object);
  }
  // The guard's destructor walks the factory, so it has to run before the factory is closed; left
  // to itself, the member would be destroyed after this body.
  guard_.reset();
  VyrCloseKroContainer(factory_);
}
