#include "VyrKroJournalList.h"

#include <functional>
#include <unordered_set>

#include "VyrJournalIndex.h"
#include "VyrKroJournalItem.h"

VyrKroJournalList::VyrKroJournalList(VyrSoftwareConfiguration* configuration, VyrKroJournalList* parent)
    : configuration_(configuration) {
  if (!parent) return;
  parent->InsertJournal(this);
  Release();  // the parent holds it alone
}

VyrKroJournalList::~VyrKroJournalList() {
  if (!places_.empty()) LeaveHeir();
  Clear();
}

// Only a journal on the stack can die while others hold it. One of their own keeps its entries for them.
void VyrKroJournalList::LeaveHeir() {
  const auto heir = VyrRef<VyrKroJournalList>::Adopt(new VyrKroJournalList(configuration_.get()));
  heir->SetActiveMode(IsActive());
  for (const VyrRef<VyrKroJournal>& entry : entries_) {
    if (entry) heir->Append(entry);
  }
  for (const Place& place : std::exchange(places_, {})) {
    place.list->entries_[place.position] = VyrRef<VyrKroJournal>(heir.get());
    heir->places_.push_back(place);
    place.list->DropIndexes();
  }
}

// ---- Entries

void VyrKroJournalList::Append(VyrRef<VyrKroJournal> entry) {
  VyrKroJournal* const appended = entry.get();
  const int position = static_cast<int>(entries_.size());
  entries_.push_back(nullptr);  // an empty place does no harm should memory end here
  appended->places_.push_back({this, position});
  entries_.back() = std::move(entry);
  struct Indexes {
    VyrKroJournalList& around;
    bool areComplete = false;
    ~Indexes() {
      if (!areComplete) around.DropIndexes();
    }
  } indexes{*this};
  ForAllAround([&](VyrKroJournalList& journal) {
    journal.isCompact_ = false;
    if (!journal.index_) return;
    if (journal.EndsWith(this)) {
      journal.index_->Append(this, appended);
    } else {
      journal.index_.reset();
    }
  });
  indexes.areComplete = true;
}

void VyrKroJournalList::TakeOut(VyrKroJournal& entry) {
  const auto place =
      std::find_if(entry.places_.begin(), entry.places_.end(), [&](const Place& it) { return it.list == this; });
  if (place == entry.places_.end()) return;
  const VyrRef<VyrKroJournal> held = std::exchange(entries_[place->position], nullptr);
  entry.places_.erase(place, place + 1);
  const bool staysCompact = isCompact_;
  DropIndexes();
  isCompact_ = staysCompact;
  if (++gaps_ > static_cast<int>(entries_.size()) / 2) CloseGaps();
}

void VyrKroJournalList::CloseGaps() {
  int position = 0;
  for (VyrRef<VyrKroJournal>& entry : entries_) {
    if (!entry) continue;
    for (Place& place : entry->places_) {
      if (place.list == this) place.position = position;
    }
    std::swap(entries_[position++], entry);
  }
  entries_.resize(position);
  gaps_ = 0;
}

void VyrKroJournalList::Clear() {
  DropIndexes();
  gaps_ = 0;
  for (const VyrRef<VyrKroJournal>& entry : std::exchange(entries_, {})) {
    if (entry) entry->places_.EraseIf([&](const Place& place) { return place.list == this; });
  }
}

bool VyrKroJournalList::Contains(const VyrKroJournalList* journal) const {
  return std::any_of(journal->places_.begin(), journal->places_.end(),
                     [&](const Place& place) { return place.list == this || Contains(place.list); });
}

template <class Visit>
void VyrKroJournalList::ForAllAround(Visit visit) {
  visit(*this);
  for (const Place& place : places_) place.list->ForAllAround(visit);
}

// The journal is this one, or the last thing in it at any depth; and it stands nowhere else, where it would count
// first.
bool VyrKroJournalList::EndsWith(const VyrKroJournalList* journal) const {
  const VyrKroJournalList* end = this;
  while (end != journal) {
    VyrKroJournal* const last = end->entries_.empty() ? nullptr : end->entries_.back().get();
    end = last ? last->GetJournalList() : nullptr;
    if (!end || end->places_.size() > 1) return false;
  }
  return true;
}

const VyrJournalIndex& VyrKroJournalList::GetIndex() const {
  if (!index_) index_ = std::make_unique<VyrJournalIndex>(*this);
  return *index_;
}

void VyrKroJournalList::DropIndexes() {
  ForAllAround([](VyrKroJournalList& journal) {
    journal.isCompact_ = false;
    journal.index_.reset();
  });
}

bool VyrKroJournalList::IsCompact() const {
  return isCompact_ && std::all_of(entries_.begin(), entries_.end(),
                                   [](const VyrRef<VyrKroJournal>& entry) { return !entry || entry->IsActive(); });
}

// ---- Reporting

void VyrKroJournalList::Report(Type type, const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
                               VyrKroJournalInfo* info) {
  Append(VyrRef<VyrKroJournal>::Adopt(new VyrKroJournalItem(type, firsts, lasts, info)));
}

void VyrKroJournalList::ReportCreation(const VyrListPtrVyrGeometry& parents, VyrGeometry* created,
                                       VyrKroJournalInfo* info) {
  Report(Creation, parents, {created}, info);
}

void VyrKroJournalList::ReportDeletion(const VyrListPtrVyrGeometry& objects, VyrKroJournalInfo* info) {
  if (objects.Size() == 0) {
    delete info;
    return;
  }
  VyrListPtrVyrGeometry once = objects;
  once.RemoveDuplicates();
  Report(Deletion, once, {}, info);
}

void VyrKroJournalList::ReportModification(const VyrListPtrVyrGeometry& firsts, const VyrListPtrVyrGeometry& lasts,
                                           VyrKroJournalInfo* info) {
  Report(lasts.Size() > 1 ? Subdivision : firsts.Size() > 1 ? Absorption : Modification, firsts, lasts, info);
}

void VyrKroJournalList::ReportKeeping(VyrGeometry* object) {
  Report(Keeping, {object}, {object});
}

void VyrKroJournalList::ReportCopy(Type type, VyrGeometry* from, VyrGeometry* to) {
  Report(type, {from}, {to});
}

// ---- Joining journals

void VyrKroJournalList::InsertJournal(VyrKroJournalList* journal) {
  if (!journal || journal == this || Contains(journal) || journal->Contains(this)) return;
  Append(VyrRef<VyrKroJournal>(journal));
}

void VyrKroJournalList::TakeEntries(VyrKroJournalList& from) {
  if (&from == this || from.Contains(this)) return;
  const bool staysCompact = from.isCompact_ && !HasItems();
  const std::vector<VyrRef<VyrKroJournal>> entries = from.entries_;
  from.Clear();
  for (const VyrRef<VyrKroJournal>& entry : entries) {
    if (!entry) continue;
    VyrKroJournalList* const journal = entry->GetJournalList();
    journal ? InsertJournal(journal) : Append(entry);
  }
  isCompact_ = staysCompact;
}

VyrKroJournalList* VyrKroJournalList::Duplicate(VyrKroJournalList* into, int) const {
  if (!into) into = new VyrKroJournalList(configuration_.get());
  std::vector<const VyrKroJournalItem*> items;  // the receiver may be around this journal
  const bool staysCompact = CollectItems(items) && !into->HasItems();
  for (const VyrKroJournalItem* item : items) item->DuplicateItem(into);
  into->isCompact_ = staysCompact;
  return into;
}

bool VyrKroJournalList::CollectItems(std::vector<const VyrKroJournalItem*>& items) const {
  std::unordered_set<const VyrKroJournalList*> met{this};
  std::vector<const VyrKroJournalList*> speaking;
  const std::function<void(const VyrKroJournalList&, bool)> collect = [&](const VyrKroJournalList& journal,
                                                                          bool isHeard) {
    bool speaks = false;
    for (const VyrRef<VyrKroJournal>& entry : journal.entries_) {
      if (!entry) continue;
      if (const VyrKroJournalList* const inner = entry->GetJournalList()) {
        if (met.insert(inner).second) collect(*inner, isHeard && inner->IsActive());
      } else if (isHeard && entry->IsActive()) {
        items.push_back(entry->GetItem());
        const Type type = entry->GetType();
        speaks |= type != CopyOfCutBody && type != CopyOfOtherBody;  // which no other item touches
      }
    }
    if (speaks) speaking.push_back(&journal);
  };
  collect(*this, true);
  return speaking.empty() || (speaking.size() == 1 && speaking[0]->isCompact_);
}

// ---- Reading

VyrKroJournal* VyrKroJournalList::Next(const VyrKroJournal* previous) const {
  std::size_t position = 0;
  if (previous) {
    const auto place = std::find_if(previous->places_.begin(), previous->places_.end(),
                                    [&](const Place& it) { return it.list == this; });
    if (place == previous->places_.end()) return nullptr;
    position = place->position + 1;
  }
  while (position < entries_.size() && !entries_[position]) ++position;
  return position < entries_.size() ? entries_[position].get() : nullptr;
}

bool VyrKroJournalList::HasItems() const {
  return std::any_of(entries_.begin(), entries_.end(), [](const VyrRef<VyrKroJournal>& entry) {
    if (!entry) return false;
    const VyrKroJournalList* const journal = entry->GetJournalList();
    return !journal || journal->HasItems();
  });
}

int VyrKroJournalList::SearchReportsAbout(const VyrGeometry* object, VyrListPtrVyrKroJournal& reports) const {
  const VyrJournalIndex& index = GetIndex();
  const VyrJournalIndex::Mentions& mentions = index.GetMentions(object);
  std::vector<int> positions;
  std::set_union(mentions.asFirst.begin(), mentions.asFirst.end(), mentions.asLast.begin(), mentions.asLast.end(),
                 std::back_inserter(positions));
  int found = 0;
  for (int position : positions) {
    if (!index.IsHeard(position)) continue;
    reports.Append(&index.GetItem(position));
    ++found;
  }
  return found;
}

int VyrKroJournalList::SearchReportsAbout(int typeId, VyrListPtrVyrKroJournal& reports) const {
  const VyrJournalIndex& index = GetIndex();
  const auto isOfType = [&](const VyrRef<VyrGeometry>& object) { return object && object->IsATypeOf(typeId); };
  int found = 0;
  for (int position = 0; position < index.Size(); ++position) {
    VyrKroJournalItem& item = index.GetItem(position);
    if (!index.IsHeard(position) || (std::none_of(item.firsts_.begin(), item.firsts_.end(), isOfType) &&
                                     std::none_of(item.lasts_.begin(), item.lasts_.end(), isOfType))) {
      continue;
    }
    reports.Append(&item);
    ++found;
  }
  return found;
}

void VyrKroJournalList::FindLasts(VyrGeometry* object, VyrListPtrVyrGeometry& lasts, int request) const {
  constexpr int kCreated = 4;
  if (!object) return;
  const VyrJournalIndex& index = GetIndex();
  const auto found = request == kCreated ? index.FindCreated(object) : index.FindImages(object);
  for (VyrGeometry* image : found.objects) lasts.Append(image);
}

void VyrKroJournalList::FindFirsts(VyrGeometry* object, VyrListPtrVyrGeometry& firsts, int request) const {
  constexpr int kOnlyMade = 1;
  if (!object) return;
  const VyrJournalIndex& index = GetIndex();
  if (request == kOnlyMade && index.GetMakers(object).empty()) return;
  for (VyrGeometry* origin : index.FindOrigins(object).objects) firsts.Append(origin);
}

// ---- Editing

void VyrKroJournalList::RemoveReport(VyrKroJournalItem* item) {
  if (!item || item->places_.empty()) return;
  VyrKroJournalList* const holder = item->places_[0].list;
  if (holder != this && !Contains(holder)) return;
  item->AddRef();  // for the caller, in place of the journal's
  holder->TakeOut(*item);
}

void VyrKroJournalList::ForgetObjects(const VyrListPtrVyrGeometry& objects) {
  const std::unordered_set<const VyrGeometry*> forgotten(objects.begin(), objects.end());
  const auto isForgotten = [&](const VyrRef<VyrGeometry>& object) {
    return object && forgotten.contains(object.get());
  };
  for (VyrKroJournal* entry = Next(nullptr); entry;) {
    VyrKroJournal* const next = Next(entry);
    if (VyrKroJournalList* const journal = entry->GetJournalList()) {
      journal->ForgetObjects(objects);
    } else {
      VyrKroJournalItem& item = *entry->GetItem();
      const auto firsts = item.firsts_.EraseIf(isForgotten), lasts = item.lasts_.EraseIf(isForgotten);
      // What has lost a whole side would say something else now. Only a creation can do without its parents.
      const bool isWorthless =
          (lasts > 0 && item.lasts_.empty()) || (firsts > 0 && item.firsts_.empty() && item.type_ != Creation);
      if (isWorthless) TakeOut(item);
    }
    entry = next;
  }
  DropIndexes();
}
