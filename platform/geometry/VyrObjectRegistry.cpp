#include "VyrObjectRegistry.h"

#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeometry.h"
#include "VyrInputKeeper.h"
#include "VyrIsATypeOf.h"
#include "VyrKroRunScope.h"
#include "VyrSpareMemory.h"

namespace {
constexpr int kKindOfTopology = 0x8000002;

// An object has gone that was there before the run, or was removed outside any: an operator may be waiting for it.
bool hasLostInput = false;

// Fetches each object while earlier ones are looked at: they were not read for long.
template <class Objects, class Visit>
void VisitInTime(const Objects& objects, Visit visit) {
  constexpr std::size_t kAhead = 8, kLine = 64;  // cells take two lines of the processor's cache
  auto later = objects.begin() + std::min(kAhead, objects.size());
  for (VyrGeometry* const object : objects) {
    if (later != objects.end()) {
      const char* const next = reinterpret_cast<const char*>(*later++);
      __builtin_prefetch(next);
      __builtin_prefetch(next + kLine);
    }
    visit(object);
  }
}

// Never destroyed: objects may be released by other global objects at the end of the process.
std::vector<VyrObjectRegistry*>& GetRegistries() {
  static auto* const registries = new std::vector<VyrObjectRegistry*>;
  return *registries;
}
}  // namespace

VyrObjectRegistry::VyrObjectRegistry(VyrGeoFactory* factory) : factory_(factory) {
  GetRegistries().push_back(this);
}

VyrObjectRegistry::~VyrObjectRegistry() {
  std::erase(GetRegistries(), this);
}

// ---- Workers

void VyrObjectRegistry::RemoveWorker(const void* worker) noexcept {
  const std::vector<VyrObjectRegistry*>& registries = GetRegistries();
  for (std::size_t i = registries.size(); i-- > 0;) {
    VyrObjectRegistry& registry = *registries[i];
    if (registry.workers_.erase(worker) == 0 || !registry.workers_.empty() || !registry.isClosedByHost_) continue;
    delete registry.factory_;
    i = std::min(i, registries.size());
  }
}

void VyrObjectRegistry::CloseAfterWorkers() {
  isClosedByHost_ = true;
  if (workers_.empty()) delete factory_;
}

// ---- Objects by tag

void VyrObjectRegistry::Enter(VyrGeometry* object) {
  const bool isLate = lateTag_ != 0;
  const unsigned int tag = isLate ? lateTag_ : lastTag_ + 1;
  if (tag == 0) throw VyrKroInternalError("TopOpIntTagsExhausted");
  Page& page = NeedPage(tag);
  if (!isLate && (runStarts_.empty() ? 0 : runStarts_.back().run) != VyrKroRunScope::GetCurrent()) NoteRun();
  // From here on nothing needs memory: an object that fails to begin does not leave again.
  page.objects[tag % kPageSize] = object;
  ++page.live;
  ++(isLate ? lateTag_ : lastTag_);
  object->tag_ = tag;
  object->registry_ = this;
  object->life_ = VyrGeometry::Life::kAlive;
  ++inMemory_;
}

unsigned int VyrObjectRegistry::Reserve(unsigned int count) {
  if (count >= ~lastTag_) throw VyrKroInternalError("TopOpIntTagsExhausted");
  const unsigned int first = lastTag_ + 1;
  NeedPage(lastTag_ + count);
  lastTag_ += count;
  return first;
}

VyrObjectRegistry::Page& VyrObjectRegistry::NeedPage(unsigned int tag) {
  const std::size_t number = tag / kPageSize, count = pages_.size();
  if (number >= count) {
    pages_.resize(number + 1);
    // The last page was kept while it filled, also when it was empty by turns.
    if (count > 0 && pages_[count - 1]->live == 0) pages_[count - 1].reset();
  }
  if (!pages_[number]) pages_[number] = std::make_unique<Page>();
  return *pages_[number];
}

void VyrObjectRegistry::Forget(VyrGeometry* object) {
  ClearSlot(object->tag_);
  --inMemory_;
}

void VyrObjectRegistry::ClearSlot(unsigned int tag) {
  std::unique_ptr<Page>& page = pages_[tag / kPageSize];
  page->objects[tag % kPageSize] = nullptr;
  if (--page->live == 0 && tag / kPageSize != lastTag_ / kPageSize) page.reset();
}

VyrGeometry* VyrObjectRegistry::Find(unsigned int tag) const {
  if (tag > lastTag_ || pages_.empty()) return nullptr;
  const Page* page = pages_[tag / kPageSize].get();
  return page ? page->objects[tag % kPageSize] : nullptr;
}

VyrGeometry* VyrObjectRegistry::FindAfter(unsigned int tag) const {
  for (unsigned int next = tag + 1; next != 0 && next <= lastTag_;) {
    const Page* page = pages_[next / kPageSize].get();
    if (!page) {
      next = (next / kPageSize + 1) * kPageSize;
      continue;
    }
    if (VyrGeometry* object = page->objects[next % kPageSize]) return object;
    ++next;
  }
  return nullptr;
}

// Runs are numbered as they begin, so what was made since a run began are the entries from its number on.
void VyrObjectRegistry::NoteRun() {
  const int run = VyrKroRunScope::GetCurrent();
  unsigned int firstTag = lastTag_ + 1;
  while (!runStarts_.empty() && runStarts_.back().run > run) {
    firstTag = runStarts_.back().firstTag;
    runStarts_.pop_back();
  }
  if (run != 0 && (runStarts_.empty() || runStarts_.back().run != run)) runStarts_.push_back({run, firstTag});
}

unsigned int VyrObjectRegistry::GetFirstTagOfRun() const {
  const int run = VyrKroRunScope::GetCurrent();
  const auto first = std::lower_bound(runStarts_.begin(), runStarts_.end(), run,
                                      [](const RunStart& start, int number) { return start.run < number; });
  return run == 0 || first == runStarts_.end() ? lastTag_ + 1 : first->firstTag;
}

// ---- Removal

void VyrObjectRegistry::Remove(VyrGeometry* object, int mode, VyrListPtrVyrGeometry* gone) {
  if (object->uses_ > 0) {
    object->givenUp_ = true;
    object->keepsParts_ = mode == 0;
    return;
  }
  const std::size_t nbWaiting = awaitRunEnd_.size();
  RemoveAll(object, mode, gone);
  // Outside a run, no end comes for what was given up before and has now lost its last user.
  if (VyrKroRunScope::GetCurrent() == 0) RemoveGivenUp(nbWaiting, false, gone);
}

void VyrObjectRegistry::GiveUp(VyrGeometry* object) {
  object->givenUp_ = true;
  object->keepsParts_ = false;
  if (object->uses_ == 0) AwaitRunEnd(object);
}

// Takes an object out of the model, and with it what has lost its last user: each part as soon as its owner is gone, so
// that large models are read once. Destructors remove, so this never throws: what no memory is left for goes later.
void VyrObjectRegistry::RemoveAll(VyrGeometry* first, int mode, VyrListPtrVyrGeometry* gone) noexcept {
  std::vector<Leaving> leaving;
  try {
    leaving.push_back({first, mode});
    RemoveAll(leaving, gone);
  } catch (const std::bad_alloc&) {
    if (leaving.empty()) Postpone({first, mode});
    for (const Leaving& left : leaving) Postpone(left);
  }
}

void VyrObjectRegistry::RemoveAll(std::vector<Leaving>& leaving, VyrListPtrVyrGeometry* gone) {
  VyrListPtrVyrGeometry parts;
  while (!leaving.empty()) {
    const Leaving now = leaving.back();
    now.object->LeaveModel();
    parts.RemoveAll();
    now.object->GetChildren(parts);
    if (const std::size_t needed = leaving.size() + parts.Size(); leaving.capacity() < needed) {
      leaving.reserve(2 * needed);
    }
    if (gone) gone->Append(now.object);
    now.object->registry_->Bury(now.object);  // from here on nothing needs memory
    leaving.pop_back();
    for (const VyrGeometry* const part : parts) __builtin_prefetch(&part->uses_);  // the parts lie far apart
    const std::size_t next = leaving.size();
    for (VyrGeometry* part : parts) {
      if (--part->uses_ > 0 || part->life_ != VyrGeometry::Life::kAlive || !GoesWithItsLastUser(part, now.mode))
        continue;
      // What was given up takes its own parts along if that was wanted.
      leaving.push_back({part, now.mode == 0 && part->keepsParts_ ? 0 : 1});
    }
    std::reverse(leaving.begin() + next, leaving.end());
  }
}

void VyrObjectRegistry::Postpone(const Leaving& left) {
  left.object->givenUp_ = true;
  left.object->keepsParts_ = left.mode == 0;
  left.object->registry_->hasPostponed_ = true;
}

// The edges of a running join hold merged curves by a reference alone, while curves made from these are tried and
// removed: so referenced geometry outlives its users until the run ends.
bool VyrObjectRegistry::GoesWithItsLastUser(VyrGeometry* part, int mode) {
  if (mode == 0 && !part->givenUp_) return false;
  if (part->references_ == 0 || VyrIsATypeOf(part->GetTypeId(), kKindOfTopology)) return true;
  part->registry_->GiveUp(part);
  return false;
}

void VyrObjectRegistry::Bury(VyrGeometry* object) {
  newer_.push_back(object);
  hasLostInput |= runStarts_.empty() || object->tag_ < runStarts_.front().firstTag;
  ClearSlot(object->tag_);
  object->life_ = VyrGeometry::Life::kRemoved;
}

void VyrObjectRegistry::AwaitRunEnd(VyrGeometry* object) noexcept {
  if (object->awaitsRunEnd_) return;
  try {
    awaitRunEnd_.push_back(object);
    object->awaitsRunEnd_ = true;
  } catch (const std::bad_alloc&) {
    hasPostponed_ = true;
  }
}

void VyrObjectRegistry::FindPostponed() {
  if (!std::exchange(hasPostponed_, false)) return;
  for (VyrGeometry* object = FindAfter(0); object; object = FindAfter(object->tag_)) {
    if (object->givenUp_ && object->uses_ == 0) AwaitRunEnd(object);
  }
}

void VyrObjectRegistry::RemoveGivenUp(std::size_t first, bool withReferenced, VyrListPtrVyrGeometry* gone) {
  FindPostponed();
  std::size_t end = first;
  for (std::size_t i = first; i < awaitRunEnd_.size(); ++i) {
    VyrGeometry* const object = awaitRunEnd_[i];
    if (object->references_ > 0 && !withReferenced) {
      awaitRunEnd_[end++] = object;
      continue;
    }
    object->awaitsRunEnd_ = false;
    if (object->life_ == VyrGeometry::Life::kAlive && object->uses_ == 0) {
      RemoveAll(object, object->keepsParts_ ? 0 : 1, gone);
    }
  }
  awaitRunEnd_.resize(end);
}

// ---- Memory

void VyrObjectRegistry::KeepPartsOf(VyrGeometry* removed) {
  std::vector<VyrGeometry*> keeping{removed};
  while (!keeping.empty()) {
    VyrGeometry* const next = keeping.back();
    keeping.pop_back();
    next->MakeWhole();
    next->KeepParts(keeping);
  }
}

// Nothing is removed before what rests on it, so that a list can go as it stands: but for what is held longer.
void VyrObjectRegistry::FreeOlder() {
  const Graveyard expired = std::exchange(older_, std::exchange(newer_, {}));
  VisitInTime(expired, [](VyrGeometry* object) {
    if (object->IsHeld()) KeepPartsOf(object);
  });
  VisitInTime(expired, [](VyrGeometry* object) {
    object->life_ = VyrGeometry::Life::kExpired;
    if (!object->IsHeld()) Free(object);
  });
}

// Frees an object and then what it alone has kept.
void VyrObjectRegistry::Free(VyrGeometry* object) {
  std::vector<VyrGeometry*> free = object->LetPartsGo();
  VyrObjectRegistry* const registry = object->registry_;
  delete object;
  --registry->inMemory_;
  while (!free.empty()) {
    VyrGeometry* const part = free.back();
    free.pop_back();
    const std::vector<VyrGeometry*> parts = part->LetPartsGo();
    free.insert(free.end(), parts.begin(), parts.end());
    delete part;
    --registry->inMemory_;
  }
}

// Not at once while operators run: bare pointers to the object may still stand in their tables.
void VyrObjectRegistry::FreeLater(VyrGeometry* object) {
  if (factory_ || VyrKroRunScope::GetCurrent() != 0) {
    object->life_ = VyrGeometry::Life::kRemoved;
    older_.push_back(object);
  } else {
    Free(object);
    DeleteWhenEmpty();
  }
}

void VyrObjectRegistry::DeleteWhenEmpty() {
  if (!factory_ && inMemory_ == 0) delete this;
}

void VyrObjectRegistry::Close() {
  VyrInputKeeper::AskAll();
  std::vector<VyrGeometry*> objects;
  objects.reserve(inMemory_);
  for (VyrGeometry* object = FindAfter(0); object; object = FindAfter(object->tag_)) objects.push_back(object);
  for (VyrGeometry* object : objects) object->LeaveModel();
  objects.insert(objects.end(), newer_.begin(), newer_.end());
  objects.insert(objects.end(), older_.begin(), older_.end());
  for (VyrGeometry* object : objects) {
    if (!object->IsDeleted()) Bury(object);
    object->uses_ = 0;
  }
  // What somebody will read later can only be made now.
  for (VyrGeometry* object : objects) {
    if (object->IsHeld()) KeepPartsOf(object);
  }
  factory_ = nullptr;
  awaitRunEnd_.clear();
  if (VyrKroRunScope::GetCurrent() == 0) {
    FreeOlder();
    FreeOlder();
    VyrReturnSpareMemory();
  }
  DeleteWhenEmpty();
}

// ---- Runs

void VyrObjectRegistry::BeginOutermostRun() {
  const std::vector<VyrObjectRegistry*> registries = GetRegistries();
  if (hasLostInput) {
    // Thousands of operators are not asked for the sake of a few objects: these wait for more.
    std::size_t nbRemoved = 0;
    for (const VyrObjectRegistry* registry : registries) nbRemoved += registry->newer_.size() + registry->older_.size();
    if (nbRemoved < VyrInputKeeper::CountOperators()) return;
    VyrInputKeeper::AskAll();
    hasLostInput = false;
  }
  for (VyrObjectRegistry* registry : registries) {
    registry->FreeOlder();
    registry->DeleteWhenEmpty();
  }
}

void VyrObjectRegistry::EndOutermostRun() {
  for (VyrObjectRegistry* registry : GetRegistries()) {
    registry->RemoveGivenUp(0, true, nullptr);
    registry->runStarts_.clear();
  }
}
