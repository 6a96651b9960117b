#include "FactoryGuard.h"

#include "VyrGeometry.h"
#include "VyrKroContainer.h"
#include "VyrKroRunScope.h"

FactoryGuard::FactoryGuard(VyrGeoFactory* factory) : factory_(factory), before_(GetTags()) {}

std::set<unsigned int> FactoryGuard::GetTags() const {
  std::set<unsigned int> tags;
  for (const VyrGeometry* object = factory_->Next(nullptr); object; object = factory_->Next(object)) {
    tags.insert(object->GetTag());
  }
  return tags;
}

FactoryGuard::~FactoryGuard() {
  { VyrKroRunScope run; }  // what was given up goes now
  const std::set<unsigned int> now = GetTags();
  std::string changes;
  int count = 0;
  for (unsigned int tag : now) {
    if (!before_.contains(tag) && ++count <= 20) {
      changes += std::string(" ") + factory_->FindObjectFromTag(tag)->GetTypeName() + "#" + std::to_string(tag);
    }
  }
  if (count > 0) ADD_FAILURE() << count << " objects are left in the factory:" << changes;
  for (unsigned int tag : before_) {
    if (!now.contains(tag)) ADD_FAILURE() << "The object #" << tag << " has gone from the factory.";
  }
}

FactoryTest::FactoryTest() : factory_(VyrCreateKroContainer()), guard_(std::make_unique<FactoryGuard>(factory_)) {}

FactoryTest::~FactoryTest() {
  for (VyrGeometry* object : kept_) factory_->Remove(object);
  guard_.reset();
  VyrCloseKroContainer(factory_);
}
