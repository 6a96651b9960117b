/*
 * Looks up, walks and removes the objects of one model, and compares the scales of two models. The
 * registry holds the objects and does the work; the factory checks ownership first and turns the
 * result into a journal entry. Objects are found by tag, and the walk goes from tag to tag.
 */
#include "VyrGeoFactory.h"

#include "VyrGeometry.h"
#include "VyrKroJournalList.h"
#include "VyrKronull.h"
#include "VyrMathPoint.h"
#include "VyrObjectRegistry.h"

namespace {
// An object of another factory is reported and stays. No error: removals are asked by destructors and error handlers.
bool CanRemove(const VyrGeoFactory* factory, const VyrGeometry* object) {
  const VyrGeoFactory* const owner = object ? object->GetFactory() : nullptr;
  if (owner && owner != factory) VyrKronull();
  // Null, and an object that tells no factory, fail here without a report.
  return owner == factory;
}
}  // namespace

VyrGeoFactoryProtected* VyrGeoFactoryProtected::GetFactoryProtectedInterface(VyrGeoFactory* factory) {
  return factory;
}

int VyrGeoFactoryProtected::Compare(const VyrGeoFactory* other) const {
  constexpr int kSameScale = 6;
  if (!other) return 0;
  const VyrTolerance& own = static_cast<const VyrGeoFactory*>(this)->GetTolerance();
  const VyrTolerance& its = other->GetTolerance();
  // The numbers are compared exactly, so a resolution that differs in the last bit already gives
  // 0.
  const bool same = own.GetScaleCategory() == its.GetScaleCategory() && own.GetScale() == its.GetScale() &&
                    own.GetResolution() == its.GetResolution();
  return same ? kSameScale : 0;
}

VyrGeoFactory::VyrGeoFactory(int scaleCategory, double resolution)
    : tolerance_(resolution, 1.0, scaleCategory), registry_(new VyrObjectRegistry(this)) {}

VyrGeoFactory::~VyrGeoFactory() {
  registry_->Close();
}

double VyrGeoFactory::GetResolution(int kind) const {
  return kind == 1 ? tolerance_.GetAngularTolerance() : tolerance_.GetResolution();
}

bool VyrGeoFactory::AreDistinct(const VyrMathPoint& a, const VyrMathPoint& b) const {
  return a.DistanceTo(b) > GetResolution();
}

VyrGeometry* VyrGeoFactory::FindObjectFromTag(unsigned int tag, int) const {
  return registry_->Find(tag);
}

VyrGeometry* VyrGeoFactory::Next(const VyrGeometry* previous) const {
  // The walk goes on from the tag, not from a place in a list. The previous object's tag is still
  // read, so its memory must be held even if it was removed.
  VyrGeometry* next = registry_->FindAfter(previous ? previous->GetTag() : 0);
  while (next && next->GetTypeId() == 0) next = registry_->FindAfter(next->GetTag());  // no part of the model
  if (next) next->MakeWhole();
  return next;
}

void VyrGeoFactory::Remove(VyrGeometry* object, int mode, VyrKroJournalList* journal) {
  constexpr int kCell = 0x8010004;
  if (!CanRemove(this, object)) return;
  VyrListPtrVyrGeometry gone;
  registry_->Remove(object, mode, journal ? &gone : nullptr);
  if (!journal) return;
  VyrListPtrVyrGeometry cells;
  for (VyrGeometry* it : gone) {
    // Other geometry that went along is left out, and the report is made even when no cell went.
    if (it->IsATypeOf(kCell)) cells.Append(it);
  }
  journal->ReportDeletion(cells);
}

void VyrGeoFactory::GiveUp(VyrGeometry* object) {
  if (CanRemove(this, object)) registry_->GiveUp(object);
}
