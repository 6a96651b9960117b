/*
 * Keeps a record for each thread of how surfaces and curves were before they changed, and restores
 * them when the outermost scope ends. An owner asks IsWanted, then hands Note a function that puts
 * its members back; the reference stored beside it holds the owner in memory until that has run.
 * Accept drops the functions gathered so far, so only later changes are still undone.
 */
#include "VyrGrownShapes.h"

#include <unordered_map>
#include <vector>

#include "VyrCurve.h"
#include "VyrGeoFactory.h"
#include "VyrObjectRegistry.h"
#include "VyrRef.h"
#include "VyrSurface.h"

struct VyrGrownShapes::Notes {
  struct Kept {
    VyrRef<VyrGeometry> owner;
    std::function<void()> putBack;
  };

  VyrGeoFactory* factory;
  unsigned int lastTag;
  std::unordered_map<const void*, Kept> kept;
  std::unordered_map<const VyrGeometry*, VyrSurLimits> surfaces;
  std::unordered_map<const VyrGeometry*, VyrCrvLimits> curves;
  std::vector<std::pair<VyrRef<VyrCurve>, VyrCrvLimits>> reaches;
};

thread_local VyrGrownShapes::Notes* VyrGrownShapes::current_ = nullptr;

VyrGrownShapes::VyrGrownShapes(VyrGeoFactory* factory) : notes_(current_) {
  // Joining leaves own_ empty, so Accept and the destructor of an inner scope do nothing.
  if (notes_ || !factory) return;
  own_.reset(new Notes{factory, factory->GetRegistry().GetLastTag(), {}, {}, {}, {}});
  current_ = notes_ = own_.get();
}

VyrGrownShapes::~VyrGrownShapes() {
  if (!own_) return;
  // Cleared first, so that putBack and Extend find no record to write to while this one is walked.
  current_ = nullptr;
  if (own_->kept.empty()) return;
  for (auto& [key, kept] : own_->kept) kept.putBack();
  // Follows the restoring, which would otherwise undo these extensions.
  for (const auto& [curve, limits] : own_->reaches) {
    if (!curve->IsDeleted() && !curve->GetLimits().IsContaining(limits)) curve->Extend(limits);
  }
  struct Change : VyrGeometry {
    static void Note() { NoteChange(); }
  };
  Change::Note();
}

void VyrGrownShapes::Accept() {
  if (own_) own_->kept.clear();
}

bool VyrGrownShapes::IsNew(const VyrGeometry* object) const {
  // Tags grow with creation: with a last tag of 40, object 41 is new and object 40 is not.
  return notes_ && object->GetTag() > notes_->lastTag;
}

const VyrSurLimits* VyrGrownShapes::GetFormerLimits(const VyrSurface* surface) const {
  if (!notes_) return nullptr;
  const auto found = notes_->surfaces.find(surface);
  return found == notes_->surfaces.end() ? nullptr : &found->second;
}

const VyrCrvLimits* VyrGrownShapes::GetFormerLimits(const VyrCurve* curve) const {
  if (!notes_) return nullptr;
  const auto found = notes_->curves.find(curve);
  return found == notes_->curves.end() ? nullptr : &found->second;
}

void VyrGrownShapes::KeepReach(VyrCurve* curve, const VyrCrvLimits& limits) {
  if (notes_ && curve && limits.GetState() == 0 && !IsNew(curve)) notes_->reaches.emplace_back(curve, limits);
}

bool VyrGrownShapes::IsWanted(const VyrGeometry& owner, const void* key) {
  return current_ && owner.GetFactory() == current_->factory && owner.GetTag() <= current_->lastTag &&
         !current_->kept.contains(key);
}

void VyrGrownShapes::Note(VyrSurface& owner, const void* key, std::function<void()> putBack) {
  // An owner may note several keys; try_emplace keeps the limits of its first note, taken before
  // any of the changes.
  current_->surfaces.try_emplace(&owner, owner.GetLimits());  // where lines on it end
  current_->kept.emplace(key, Notes::Kept{VyrRef<VyrGeometry>(&owner), std::move(putBack)});
}

void VyrGrownShapes::Note(VyrCurve& owner, const void* key, std::function<void()> putBack) {
  current_->curves.try_emplace(&owner, owner.GetMaxLimits());
  current_->kept.emplace(key, Notes::Kept{VyrRef<VyrGeometry>(&owner), std::move(putBack)});
}
