#include "VyrGeoFactory.h"

#include "VyrErrors.h"
#include "VyrGeometry.h"
#include "VyrObjectRegistry.h"

VyrGeoFactoryProtected* VyrGeoFactoryProtected::GetFactoryProtectedInterface(VyrGeoFactory* factory) {
  return factory;
}

int VyrGeoFactoryProtected::Compare(const VyrGeoFactory*) const {
  VyrThrowNotImplemented();
}

VyrGeoFactory::VyrGeoFactory(int scaleCategory, double resolution)
    : scaleCategory_(scaleCategory), resolution_(resolution), registry_(new VyrObjectRegistry(this)) {}

VyrGeoFactory::~VyrGeoFactory() {
  registry_->Close();
}

double VyrGeoFactory::GetResolution(int) const {
  return resolution_;
}
const VyrTolerance& VyrGeoFactory::GetTolerance() const {
  VyrThrowNotImplemented();
}
double VyrGeoFactory::GetModelSize() const {
  return 1e6;
}
double VyrGeoFactory::GetInfinite() const {
  return 1e7;
}
bool VyrGeoFactory::AreDistinct(const VyrMathPoint&, const VyrMathPoint&) const {
  VyrThrowNotImplemented();
}

VyrGeometry* VyrGeoFactory::FindObjectFromTag(unsigned int tag, int) const {
  return registry_->Find(tag);
}

VyrGeometry* VyrGeoFactory::Next(const VyrGeometry* previous) const {
  return registry_->FindAfter(previous ? previous->GetTag() : 0);
}

void VyrGeoFactory::Remove(VyrGeometry* object, int mode, VyrKroJournalList*) {
  if (!object || object->IsDeleted()) return;
  VyrListPtrVyrGeometry gone;
  registry_->Remove(object, mode, gone);
}

void VyrGeoFactory::GiveUp(VyrGeometry* object) {
  if (object && !object->IsDeleted()) registry_->GiveUp(object);
}
