/*
 * Flattens a journal and those nested in it into one numbered row of items, and records for each
 * object which items name it as first and as last. Questions about an object are answered from
 * these records: its fate is judged from the heard items that name it, and walks lead from object
 * to object to the last images or first origins. Silence is looked up when a question is asked,
 * not when an entry is added. Entries must come in writing order, because a larger position is
 * taken to mean later.
 */
#include "VyrJournalIndex.h"

#include <unordered_set>

#include "VyrKroJournalItem.h"

namespace {
using Type = VyrKroJournal::Type;

template <class Objects>
bool Holds(const Objects& objects, const VyrGeometry* object) {
  return std::any_of(objects.begin(), objects.end(), [&](const auto& it) { return it.get() == object; });
}

// A creation does not use up its source, so it is not a change here; GetFate weighs it and
// deletions separately.
bool IsChange(Type type) {
  return type == VyrKroJournal::Modification || type == VyrKroJournal::Subdivision ||
         type == VyrKroJournal::Absorption || type == VyrKroJournal::Keeping;
}
}  // namespace

VyrJournalIndex::VyrJournalIndex(const VyrKroJournalList& journal) {
  // Nest 0 is the outermost journal, with nothing around it.
  nests_.push_back({&journal, -1});
  nestOf_.emplace(&journal, 0);
  for (const VyrRef<VyrKroJournal>& entry : journal.entries_) {
    if (entry) Add(0, entry.get());
  }
}

void VyrJournalIndex::Append(const VyrKroJournalList* holder, VyrKroJournal* entry) {
  // A holder that has not been indexed makes at() throw.
  Add(nestOf_.at(holder), entry);
}

// Goes down into a nested journal depth first, so that its items take their positions where the
// journal stands among its neighbours.
void VyrJournalIndex::Add(int nest, VyrKroJournal* entry) {
  if (const VyrKroJournalList* const journal = entry->GetJournalList()) {
    const int inside = static_cast<int>(nests_.size());
    // The journal is registered before its entries are visited, so one that contains itself ends
    // the recursion here.
    if (!nestOf_.emplace(journal, inside).second) return;  // counts in its first place
    nests_.push_back({journal, nest});
    for (const VyrRef<VyrKroJournal>& next : journal->entries_) {
      if (next) Add(inside, next.get());
    }
    return;
  }
  VyrKroJournalItem* const item = entry->GetItem();
  const int position = Size();
  items_.push_back({item, nest});
  const auto note = [&](const auto& objects, Positions Mentions::*side) {
    for (const auto& object : objects) {
      if (!object) continue;
      int place = GetNumber(object.get());
      if (place == 0) {
        // Objects that share a tag are chained, newest at the head. If A and B both have tag 7, A
        // gets place 1 with next 0, then B gets place 2 with next 1, and the tag leads to B first.
        First& first = firstNamed_[object->GetTag()];
        named_.push_back({object.get(), first.place, {}});
        place = static_cast<int>(named_.size());
        first = {object.get(), place};
      }
      Positions& positions = named_[place - 1].mentions.*side;
      // An object listed twice on one side of an item is noted once. Positions grow with each
      // item, so comparing with the last one is enough and the list stays ascending.
      if (positions.empty() || positions.back() != position) positions.push_back(position);
    }
  };
  note(item->firsts_, &Mentions::asFirst);
  note(item->lasts_, &Mentions::asLast);
}

// A single entry that is itself null also gives null.
VyrGeometry* VyrJournalIndex::GetOnlyFirst(int position) const {
  const auto& firsts = GetItem(position).firsts_;
  return firsts.size() == 1 ? firsts[0].get() : nullptr;
}

VyrGeometry* VyrJournalIndex::GetOnlyLast(int position) const {
  const auto& lasts = GetItem(position).lasts_;
  return lasts.size() == 1 ? lasts[0].get() : nullptr;
}

bool VyrJournalIndex::IsHeard(int position) const {
  const Place& place = items_[position];
  if (!place.item->IsActive()) return false;
  // Climbs from the innermost journal outwards and stops at nest 0, whose own silence is not asked
  // for.
  for (int nest = place.nest; nest > 0; nest = nests_[nest].around) {
    if (!nests_[nest].journal->IsActive()) return false;
  }
  return true;
}

int VyrJournalIndex::GetNumber(const VyrGeometry* object) const {
  if (!object) return 0;
  const First first = firstNamed_.Get(object->GetTag());
  if (first.object == object) return first.place;
  // The head of the chain is another object with the same tag, or there is none; the chain is
  // followed until the object or 0 turns up.
  int place = first.place;
  while (place > 0 && named_[place - 1].object != object) place = named_[place - 1].next;
  return place;
}

const VyrJournalIndex::Mentions& VyrJournalIndex::GetMentions(const VyrGeometry* object) const {
  static const Mentions none;
  const int place = GetNumber(object);
  return place == 0 ? none : named_[place - 1].mentions;
}

// ---- Fate of one object

struct VyrJournalIndex::Fate {
  Positions changes;   // items that turn it into something, perhaps itself
  bool stays = false;  // it is one of its own images
};

// Collects the changes in writing order and decides whether the object survives them. An ordinary
// creation is no change, but one that names its source among its results is.
VyrJournalIndex::Fate VyrJournalIndex::GetFate(const VyrGeometry* object) const {
  Fate fate;
  bool isDeleted = false, isModified = false, lastNamesItself = false;
  for (int position : GetMentions(object).asFirst) {
    if (!IsHeard(position)) continue;
    const VyrKroJournalItem& item = GetItem(position);
    const bool namesItself = Holds(item.lasts_, object);
    if (item.type_ == VyrKroJournal::Deletion) {
      isDeleted = true;
    } else if (IsChange(item.type_) || (item.type_ == VyrKroJournal::Creation && namesItself)) {
      fate.changes.push_back(position);
      lastNamesItself = namesItself;
      // Set by a change that does more than name the object alone, and kept for the rest of the
      // loop.
      isModified |= !namesItself || item.lasts_.size() > 1;
    }
  }
  // The last change must name the object. A deletion then outweighs mere keeping, but not a real
  // modification, wherever it stands: A -> A with a deletion of A gives false, A -> A, B with the
  // same deletion gives true.
  fate.stays = fate.changes.empty() ? !isDeleted : lastNamesItself && (isModified || !isDeleted);
  return fate;
}

int VyrJournalIndex::GetSingleCreation(const VyrGeometry* object) const {
  int creation = -1;
  for (int position : GetMentions(object).asFirst) {
    if (!IsHeard(position)) continue;
    const VyrKroJournalItem& item = GetItem(position);
    const bool isSingle = item.type_ == VyrKroJournal::Creation && item.firsts_.size() == 1 && item.lasts_.size() == 1;
    // A second heard item that names the object as first, of whatever type, rules the answer out.
    if (creation >= 0 || !isSingle) return -1;
    creation = position;
  }
  if (creation < 0) return -1;
  const VyrGeometry* const created = GetItem(creation).lasts_[0].get();
  return created && created != object && created->GetDimension() == object->GetDimension() ? creation : -1;
}

// Settles the plain cases from the fate alone and walks only if the items may lead back to the
// object. A single creation counts as a way onward here, so after a lone A -> B of equal dimension
// A is not its own image.
bool VyrJournalIndex::IsOwnImage(VyrGeometry* object) const {
  const Fate fate = GetFate(object);
  if (fate.stays && !fate.changes.empty()) return true;
  const int onward = fate.changes.empty() ? GetSingleCreation(object) : fate.changes.back();
  if (onward < 0) return fate.stays;
  // Only an object that is made again afterwards can come back.
  const Positions& asLast = GetMentions(object).asLast;
  if ((asLast.empty() || asLast.back() < onward) && GetItem(onward).GetConstructedObject()) return false;
  // The start has no end in itself at this point, so it can be in the answer only as the last word
  // of a cycle. The first end or loss rules that out, hence kFirstEnd.
  const Objects images = FollowImages(object, true, kFirstEnd).objects;
  return std::find(images.begin(), images.end(), object) != images.end();
}

VyrJournalIndex::Positions VyrJournalIndex::GetChanges(const VyrGeometry* object) const {
  return GetFate(object).changes;
}

// The result is ascending, so its front is the earliest maker, on which WasThereBefore and
// FindOrigins rely.
VyrJournalIndex::Positions VyrJournalIndex::GetMakers(const VyrGeometry* object) const {
  Positions makers;
  for (int position : GetMentions(object).asLast) {
    const Type type = GetItem(position).type_;
    if (IsHeard(position) && (IsChange(type) || type == VyrKroJournal::Creation)) makers.push_back(position);
  }
  return makers;
}

bool VyrJournalIndex::WasThereBefore(const VyrGeometry* object) const {
  const Positions makers = GetMakers(object);
  if (makers.empty()) return true;
  if (!Holds(GetItem(makers.front()).firsts_, object)) return false;
  // Any later creation must name the object as its source as well. If A -> A is followed by a
  // creation B -> A, A counts as new.
  return std::all_of(makers.begin(), makers.end(), [&](int position) {
    const VyrKroJournalItem& item = GetItem(position);
    return item.type_ != VyrKroJournal::Creation || Holds(item.firsts_, object);
  });
}

// ---- Walks

// Goes from object to object through items, each object once, and gives the ends in writing order.
class VyrJournalIndex::Walk {
public:
  explicit Walk(VyrGeometry* start) { Reach(start, -1, 0); }

  VyrGeometry* Next() { return next_ < reached_.size() ? reached_[next_++].object : nullptr; }
  // The list of reached objects is both the queue and the record of visits, so cycles end. An
  // object reached again keeps the smaller place, by position and then rank: (2, 1) comes before
  // (3, 0).
  void Reach(VyrGeometry* object, int position, int rank) {
    if (!object) return;
    const Where where{position, rank};
    if (Reached* const known = Find(object)) {
      known->where = std::min(known->where, where);
    } else {
      if (places_) (*places_)[object] = reached_.size();
      reached_.push_back({object, where});
    }
  }
  void Step(int position) { steps_.push_back(position); }
  void End(VyrGeometry* object) { ends_.push_back(object); }
  // The start has no place of its own until it ends in itself.
  void End(VyrGeometry* object, int position, int rank) {
    End(object);
    Where& where = Find(object)->where;
    if (where.first < 0) where = {position, rank};
  }
  bool HasEnds() const { return !ends_.empty(); }

  // Call it once, at the end: it moves the results out of the walk.
  Answer Finish() {
    if (ends_.size() > 1) {
      std::stable_sort(ends_.begin(), ends_.end(),
                       [&](VyrGeometry* a, VyrGeometry* b) { return Find(a)->where < Find(b)->where; });
    }
    std::sort(steps_.begin(), steps_.end());
    steps_.erase(std::unique(steps_.begin(), steps_.end()), steps_.end());
    return {std::move(ends_), std::move(steps_)};
  }

private:
  using Where = std::pair<int, int>;  // position of the item and rank in it
  struct Reached {
    VyrGeometry* object;
    Where where;
  };

  // Nearly all walks are short: only a long one gets a table.
  Reached* Find(const VyrGeometry* object) {
    constexpr std::size_t kShort = 16;
    if (reached_.size() <= kShort) {
      const auto found =
          std::find_if(reached_.begin(), reached_.end(), [&](const Reached& it) { return it.object == object; });
      return found == reached_.end() ? nullptr : &*found;
    }
    // The table is built at the first search among more than 16 objects; from then on Reach enters
    // each new object, so the two stay in step.
    if (!places_) {
      places_ = std::make_unique<VyrObjectTable<unsigned>>();
      for (unsigned i = 0; i < reached_.size(); ++i) (*places_)[reached_[i].object] = i;
    }
    const unsigned* const place = places_->Find(object);
    return place ? &reached_[*place] : nullptr;
  }

  VyrFewList<Reached, 4> reached_;
  std::unique_ptr<VyrObjectTable<unsigned>> places_;
  Objects ends_;
  Positions steps_;
  std::size_t next_ = 0;
};

namespace {
// Gives the size of the list if the object is not in it. Null entries count towards the rank.
template <class Objects>
int GetRank(const Objects& objects, const VyrGeometry* object) {
  int rank = 0;
  while (rank < static_cast<int>(objects.size()) && objects[rank].get() != object) ++rank;
  return rank;
}
}  // namespace

VyrJournalIndex::Answer VyrJournalIndex::FindImages(VyrGeometry* object, bool throughCreations) const {
  return FollowImages(object, throughCreations, kAllEnds);
}

// Follows changes, and single creations if asked, until objects remain that nothing leads on from.
// An object can be an end and still lead to others, as A does in A -> A, B.
VyrJournalIndex::Answer VyrJournalIndex::FollowImages(VyrGeometry* object, bool throughCreations, Extent extent) const {
  if (GetMentions(object).asFirst.empty()) return {{object}, {}};
  Walk walk(object);
  bool isLost = false;
  int latestPosition = -1;
  VyrGeometry* latest = nullptr;
  // Remembers the first object reached through the item with the highest position, for the case
  // that the walk finds no end.
  const auto reach = [&](VyrGeometry* image, int position, int rank) {
    walk.Reach(image, position, rank);
    if (position > latestPosition) {
      latestPosition = position;
      latest = image;
    }
  };
  while (VyrGeometry* const next = walk.Next()) {
    if (extent == kFirstEnd && (isLost || walk.HasEnds())) break;
    const Fate fate = GetFate(next);
    const int creation = throughCreations && fate.changes.empty() ? GetSingleCreation(next) : -1;
    if (creation >= 0) {
      walk.Step(creation);
      reach(GetItem(creation).lasts_[0].get(), creation, 0);
      continue;
    }
    if (fate.changes.empty()) {
      // An object without changes either survives as an end or was deleted, which marks the walk
      // as lost.
      fate.stays ? walk.End(next) : void(isLost = true);
      continue;
    }
    bool leadsOn = false;
    for (int position : fate.changes) {
      walk.Step(position);
      int rank = 0;
      for (const auto& last : GetItem(position).lasts_) {
        if (last && last.get() != next) {
          reach(last.get(), position, rank);
          leadsOn = true;
        }
        ++rank;
      }
    }
    const int own = fate.changes.back();
    // An object that stays is named by its last change, so its rank there exists.
    if (fate.stays) walk.End(next, own, GetRank(GetItem(own).lasts_, next));
    // Changes that name no other object and do not keep this one lose it.
    isLost |= !leadsOn && !fate.stays;
  }
  // Objects made from each other: the last word counts.
  if (!walk.HasEnds() && !isLost && latest) walk.End(latest);
  return walk.Finish();
}

// Mirror of FollowImages: goes from last to first objects through the makers. An object that was
// there before is an origin, yet its other parents are still followed.
VyrJournalIndex::Answer VyrJournalIndex::FindOrigins(VyrGeometry* object) const {
  if (GetMentions(object).asLast.empty()) return {{object}, {}};
  Walk walk(object);
  bool isFromNothing = false;
  int earliestPosition = Size();
  VyrGeometry* earliest = nullptr;
  while (VyrGeometry* const next = walk.Next()) {
    const Positions makers = GetMakers(next);
    if (WasThereBefore(next)) {
      // WasThereBefore has made sure that the first maker names the object among its firsts, so
      // the rank is valid.
      makers.empty() ? walk.End(next) : walk.End(next, makers.front(), GetRank(GetItem(makers.front()).firsts_, next));
    }
    for (int position : makers) {
      walk.Step(position);
      int rank = 0;
      bool hasParent = false;
      for (const auto& first : GetItem(position).firsts_) {
        if (first && first.get() != next) {
          walk.Reach(first.get(), position, rank);
          if (position < earliestPosition) {
            earliestPosition = position;
            earliest = first.get();
          }
        }
        hasParent |= static_cast<bool>(first);
        ++rank;
      }
      // A maker without any first object made this one from nothing, so a walk without ends then
      // has no origin to fall back on.
      isFromNothing |= !hasParent;
    }
  }
  // In a closed cycle the parent named by the earliest item counts: A -> B at 0 and B -> A at 1
  // give A.
  if (!walk.HasEnds() && !isFromNothing && earliest) walk.End(earliest);
  return walk.Finish();
}

VyrJournalIndex::Answer VyrJournalIndex::FindCreated(VyrGeometry* object) const {
  // All that the object has been on its way, and what was created from that.
  std::vector<VyrGeometry*> shapes{object};
  std::unordered_set<const VyrGeometry*> seen{object};
  std::vector<std::pair<int, VyrGeometry*>> created;
  // The list grows while it is read, so it is indexed rather than iterated.
  for (std::size_t i = 0; i < shapes.size(); ++i) {
    for (int position : GetMentions(shapes[i]).asFirst) {
      if (!IsHeard(position)) continue;
      const VyrKroJournalItem& item = GetItem(position);
      for (const auto& last : item.lasts_) {
        if (!last || last.get() == shapes[i]) continue;
        const bool isCreated = item.type_ == VyrKroJournal::Creation;
        if (isCreated) created.emplace_back(position, last.get());
        // Creations and changes both lead on, so results of later creations are found too; the set
        // keeps a cycle from running for ever.
        if ((isCreated || IsChange(item.type_)) && seen.insert(last.get()).second) shapes.push_back(last.get());
      }
    }
  }
  // Shapes are visited in the order of discovery, so the creations have to be put back into
  // writing order.
  std::stable_sort(created.begin(), created.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  Answer answer;
  std::unordered_set<const VyrGeometry*> answered;
  for (const auto& [position, made] : created) {
    for (VyrGeometry* image : FindImages(made).objects) {
      // Several creations can end in the same image, which is listed once at its first place. The
      // steps of the answer stay empty.
      if (answered.insert(image).second) answer.objects.push_back(image);
    }
  }
  return answer;
}
