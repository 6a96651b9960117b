#include <deque>
#include <unordered_map>

#include "VyrJournalChains.h"
#include "VyrJournalIndex.h"
#include "VyrKroJournalItem.h"
#include "VyrKroJournalList.h"

// Writes a journal anew in one flat level. What was there before gets one item to its last images; what was made inside
// and is still there gets one creation from the first origins of its parents.
class VyrJournalCompaction {
public:
  explicit VyrJournalCompaction(const VyrJournalIndex& index)
      : index_(index), origin_(index.GetNbObjects() + 1), named_(index.GetNbObjects() + 1) {
    SortObjects();
    for (VyrGeometry* object : madeInside_) TraceCreation(object);
    LetModificationsSpeak();
    CountParents();
    ReportCreations();
    ReportFates();
    KeepBodyCopies();
  }

  void WriteInto(VyrKroJournalList& journal) {
    Sort(lines_, &Line::position);
    VyrKroJournalList fresh;
    VyrListPtrVyrGeometry firsts, lasts;
    for (const Line& line : lines_) {
      firsts.RemoveAll();
      lasts.RemoveAll();
      for (VyrGeometry* object : line.firsts) firsts.Append(object);
      for (VyrGeometry* object : line.lasts) lasts.Append(object);
      fresh.Report(line.type, firsts, lasts, line.info ? new VyrKroJournalInfo(*line.info) : nullptr);
    }
    VyrKroJournalList old;
    old.TakeEntries(journal);
    journal.TakeEntries(fresh);
  }

private:
  using Objects = VyrJournalIndex::Objects;
  using Positions = VyrJournalIndex::Positions;
  struct Fate {
    VyrGeometry* object;
    Objects images;
    Positions steps;
    int rank = 0;
    bool IsItself() const { return images.size() == 1 && images[0] == object; }
  };
  struct Origin {
    VyrGeometry* object;
    int position = -1;  // of the creation; -1 when modifications alone made the object
    Objects parents{};
    const VyrKroJournalInfo* info = nullptr;
    bool isModified = false;  // something that was there before has become it
  };
  // What the items that lead to an object say of it. Positions are the first of their kind, -1 for none.
  struct Making {
    int creation = -1, creationWithInfo = -1, changeWithInfo = -1, parentWithInfo = -1;
    Objects parents;
  };
  struct Ancestry {
    Objects origins;
    int withInfo = -1;  // of the first item with info that leads to a parent without origins
  };
  struct Line {
    int position;
    VyrKroJournal::Type type;
    Objects firsts, lasts;
    const VyrKroJournalInfo* info;
  };

  // In blocks: a journal of a large model must not be moved each time it grows.
  template <class T>
  using Blocks = std::deque<T, VyrBlockAllocator<T>>;

  // Equal ones keep their order.
  template <class T>
  static void Sort(Blocks<T>& items, int T::*key) {
    std::vector<std::pair<int, int>> order;
    order.reserve(items.size());
    for (const T& item : items) order.emplace_back(item.*key, static_cast<int>(order.size()));
    std::sort(order.begin(), order.end());
    Blocks<T> sorted;
    for (const auto& [value, place] : order) sorted.push_back(std::move(items[place]));
    items = std::move(sorted);
  }

  // Of two positions, -1 for none.
  static int GetEarlier(int a, int b) { return a < 0 || (b >= 0 && b < a) ? b : a; }

  int GetFirstWithInfo(const Positions& steps) const {
    for (int position : steps) {
      if (index_.GetItem(position).GetAssociatedInfo()) return position;
    }
    return -1;
  }
  const VyrKroJournalInfo* GetInfo(int position) const {
    return position < 0 ? nullptr : index_.GetItem(position).GetAssociatedInfo();
  }
  const VyrKroJournalInfo* GetFirstInfo(const Positions& steps) const { return GetInfo(GetFirstWithInfo(steps)); }

  // What was there before, with its fate, in the order in which items tell it; and what was made inside and is still
  // there.
  void SortObjects() {
    std::vector<bool> seen(index_.GetNbObjects() + 1);
    std::vector<int> rank(index_.GetNbObjects() + 1);  // 0 for none
    int ranks = 0;
    VyrListPtrVyrGeometry named;
    for (int position = 0; position < index_.Size(); ++position) {
      if (!index_.IsHeard(position)) continue;
      const VyrKroJournalItem& item = index_.GetItem(position);
      named.RemoveAll();
      item.GetFirstObjs(named);
      if (item.GetType() != VyrKroJournal::Creation) {
        for (const VyrGeometry* object : named) {
          if (int& own = rank[index_.GetNumber(object)]; own == 0) own = ++ranks;
        }
      }
      item.GetLastObjs(named);
      for (VyrGeometry* object : named) {
        const int number = index_.GetNumber(object);
        if (number == 0 || seen[number]) continue;
        seen[number] = true;
        SortObject(object);
      }
    }
    for (Fate& fate : fates_) {
      const int own = rank[index_.GetNumber(fate.object)];
      fate.rank = own == 0 ? ranks + 1 : own;
    }
    Sort(fates_, &Fate::rank);
  }

  void SortObject(VyrGeometry* object) {
    if (index_.WasThereBefore(object)) {
      fates_.push_back(FindFate(object));
    } else if (index_.IsOwnImage(object)) {
      madeInside_.push_back(object);
      stillThere_.Insert(index_.GetNumber(object));
    }
  }

  // Of the items of a chain only those count among the steps that give the report its place and its info.
  Fate FindFate(VyrGeometry* object) {
    const VyrJournalChains::Chain chain = forwards_.Follow(object);
    auto [images, steps] = index_.FindImages(chain.last);
    if (chain.last != object) {
      steps.push_back(chain.start);
      if (chain.withInfo >= 0) steps.push_back(chain.withInfo);
      std::sort(steps.begin(), steps.end());
    }
    return {object, std::move(images), std::move(steps)};
  }

  void TraceCreation(VyrGeometry* object) {
    const VyrJournalChains::Chain chain = backwards_.Follow(object);
    Making making = GetMaking(chain.end);
    making.parents.EraseIf([&](const VyrGeometry* parent) { return parent == object; });
    int withInfo = making.creationWithInfo;
    if (withInfo < 0) withInfo = GetEarlier(making.changeWithInfo, chain.withInfo);
    if (withInfo < 0) withInfo = making.parentWithInfo;
    origins_.push_back({object, making.creation, std::move(making.parents), GetInfo(withInfo)});
    origin_[index_.GetNumber(object)] = static_cast<int>(origins_.size());
  }

  const Making& GetMaking(VyrGeometry* object) {
    if (const Making* const known = makings_.Find(object)) return *known;
    return makings_[object] = FindMaking(object);
  }

  // Goes back through modifications to the creations. A parent made inside gives way to its own origins. Without any it
  // stays if it is still there. One that is gone would look as if it had been there before: it leaves only its info,
  // which may be all that tells its children from others.
  Making FindMaking(VyrGeometry* object) {
    Making making;
    Objects shapes{object};
    VyrListPtrVyrGeometry firsts;
    VyrTagSet seen, parents;  // of numbers in the index
    seen.Insert(index_.GetNumber(object));
    for (std::size_t i = 0; i < shapes.size(); ++i) {
      for (int position : index_.GetMakers(shapes[i])) {
        const VyrKroJournalItem& item = index_.GetItem(position);
        const bool isCreation = item.GetType() == VyrKroJournal::Creation;
        int& withInfo = isCreation ? making.creationWithInfo : making.changeWithInfo;
        if (item.GetAssociatedInfo()) withInfo = GetEarlier(withInfo, position);
        firsts.RemoveAll();
        item.GetFirstObjs(firsts);
        firsts.RemoveNulls();
        if (!isCreation) {
          for (VyrGeometry* first : firsts) {
            if (seen.Insert(index_.GetNumber(first))) shapes.push_back(first);
          }
          continue;
        }
        making.creation = GetEarlier(making.creation, position);
        for (VyrGeometry* parent : firsts) {
          const Ancestry& ancestry = GetAncestry(parent);
          const bool stays = ancestry.origins.empty() && stillThere_.Contains(index_.GetNumber(parent));
          if (!stays) making.parentWithInfo = GetEarlier(making.parentWithInfo, ancestry.withInfo);
          for (VyrGeometry* first : stays ? Objects{parent} : ancestry.origins) {
            const int number = index_.GetNumber(first);
            if (!seen.Contains(number) && parents.Insert(number)) making.parents.push_back(first);
          }
        }
      }
    }
    return making;
  }

  const Ancestry& GetAncestry(VyrGeometry* parent) {
    VyrGeometry* const end = backwards_.Follow(parent).end;
    if (const Ancestry* const known = ancestries_.Find(end)) return *known;
    const VyrJournalIndex::Answer answer = index_.FindOrigins(end);
    return ancestries_[end] = {answer.objects, answer.objects.empty() ? GetFirstWithInfo(answer.steps) : -1};
  }

  Origin* FindOrigin(const VyrGeometry* object) {
    const int place = origin_[index_.GetNumber(object)];
    return place == 0 ? nullptr : &origins_[place - 1];
  }

  // A creation from one object to one of the same dimension reads like a modification. It stays as it is while it is
  // all that is said of the object.
  bool IsToldByCreation(const Fate& fate) {
    if (index_.GetSingleCreation(forwards_.Follow(fate.object).end) < 0 || fate.images.size() != 1) return false;
    if (fate.images[0]->GetDimension() != fate.object->GetDimension()) return false;
    const Origin* const origin = FindOrigin(fate.images[0]);
    return origin && origin->position >= 0 && origin->parents == Objects{fate.object} &&
           named_[index_.GetNumber(fate.object)] == 1;
  }

  // What an object has become need not be created from it as well.
  void LetModificationsSpeak() {
    CountParents();
    for (Fate& fate : fates_) {
      if (fate.IsItself() || IsToldByCreation(fate)) continue;
      for (VyrGeometry* image : fate.images) {
        if (Origin* const origin = FindOrigin(image)) {
          origin->isModified = true;
          origin->parents.EraseIf([&](const VyrGeometry* parent) { return parent == fate.object; });
        }
      }
    }
  }

  static bool IsTold(const Origin& origin) {
    return origin.position >= 0 && !(origin.isModified && origin.parents.empty());
  }

  void CountParents() {
    std::fill(named_.begin(), named_.end(), 0);
    for (const Origin& origin : origins_) {
      if (!IsTold(origin)) continue;
      for (VyrGeometry* parent : origin.parents) ++named_[index_.GetNumber(parent)];
    }
  }

  void ReportCreations() {
    for (const Origin& origin : origins_) {
      if (!IsTold(origin)) continue;
      lines_.push_back({origin.position, VyrKroJournal::Creation, origin.parents, {origin.object}, origin.info});
      if (origin.parents.size() != 1) continue;
      VyrGeometry* const parent = origin.parents[0];
      onlyChild_[parent] = origin.object;
      if (stillThere_.Contains(index_.GetNumber(parent)) && IsInDoubt(parent)) {
        lines_.push_back({origin.position, VyrKroJournal::Keeping, {parent}, {parent}, nullptr});
      }
    }
  }

  void ReportFates() {
    std::vector<int> absorbers(index_.GetNbObjects() + 1);  // how many objects have this one as their single image
    for (const Fate& fate : fates_) {
      if (fate.images.size() == 1) ++absorbers[index_.GetNumber(fate.images[0])];
    }
    std::unordered_map<const VyrGeometry*, std::size_t> absorptions;
    std::unordered_map<int, std::size_t> deletions;
    for (const Fate& fate : fates_) {
      if (fate.images.empty()) {
        ReportDeletion(fate, deletions);
      } else if (IsToldByCreation(fate)) {
        continue;
      } else if (fate.images.size() == 1 && absorbers[index_.GetNumber(fate.images[0])] > 1) {
        const int position = fate.steps.empty() ? index_.Size() : fate.steps.front();
        const auto [found, isNew] = absorptions.try_emplace(fate.images[0], lines_.size());
        if (isNew) lines_.push_back({position, VyrKroJournal::Absorption, {}, fate.images, nullptr});
        Line& line = lines_[found->second];
        line.position = std::min(line.position, position);
        line.firsts.push_back(fate.object);
        if (!line.info) line.info = GetFirstInfo(fate.steps);
      } else if (fate.IsItself()) {
        ReportKeeping(fate);
      } else {
        const auto type = fate.images.size() == 1 ? VyrKroJournal::Modification : VyrKroJournal::Subdivision;
        lines_.push_back({fate.steps.front(), type, {fate.object}, fate.images, GetFirstInfo(fate.steps)});
      }
    }
  }

  // Unless the object is reported kept, a single creation would be read as what it has become.
  bool IsInDoubt(const VyrGeometry* object) const {
    const auto child = onlyChild_.find(object);
    return child != onlyChild_.end() && named_[index_.GetNumber(object)] == 1 &&
           child->second->GetDimension() == object->GetDimension();
  }

  void ReportKeeping(const Fate& fate) {
    if (fate.steps.empty() && !IsInDoubt(fate.object)) return;
    const int position = fate.steps.empty() ? index_.GetMentions(fate.object).asFirst.front() : fate.steps.front();
    lines_.push_back({position, VyrKroJournal::Keeping, {fate.object}, {fate.object}, GetFirstInfo(fate.steps)});
  }

  void ReportDeletion(const Fate& fate, std::unordered_map<int, std::size_t>& deletions) {
    Positions steps = fate.steps;
    for (int position : index_.GetMentions(fate.object).asFirst) {
      if (index_.IsHeard(position) && index_.GetItem(position).GetType() == VyrKroJournal::Deletion) {
        steps.push_back(position);
      }
    }
    const auto [found, isNew] = deletions.try_emplace(steps.back(), lines_.size());
    if (isNew) lines_.push_back({steps.back(), VyrKroJournal::Deletion, {}, {}, GetFirstInfo(steps)});
    lines_[found->second].firsts.push_back(fate.object);
  }

  void KeepBodyCopies() {
    for (int position = 0; position < index_.Size(); ++position) {
      const VyrKroJournalItem& item = index_.GetItem(position);
      const auto type = item.GetType();
      if (!index_.IsHeard(position) ||
          (type != VyrKroJournal::CopyOfCutBody && type != VyrKroJournal::CopyOfOtherBody)) {
        continue;
      }
      VyrListPtrVyrGeometry firsts, lasts;
      item.GetFirstObjs(firsts);
      item.GetLastObjs(lasts);
      lines_.push_back({position, type, Objects(firsts.begin(), firsts.end()), Objects(lasts.begin(), lasts.end()),
                        item.GetAssociatedInfo()});
    }
  }

  const VyrJournalIndex& index_;
  VyrJournalChains forwards_{index_, VyrJournalChains::kForwards}, backwards_{index_, VyrJournalChains::kBackwards};
  // Of the ends of chains, which many objects share.
  VyrObjectTable<Making> makings_;
  VyrObjectTable<Ancestry> ancestries_;
  Blocks<Fate> fates_;
  Objects madeInside_;
  Blocks<Origin> origins_;
  // By the number of the object in the index.
  VyrTagSet stillThere_;     // of those made inside
  std::vector<int> origin_;  // place in origins_ from 1
  std::vector<int> named_;   // by how many creations as parent
  std::unordered_map<const VyrGeometry*, VyrGeometry*> onlyChild_;
  Blocks<Line> lines_;
};

void VyrKroJournalList::Tass() {
  if (IsCompact()) return;
  VyrJournalCompaction(GetIndex()).WriteInto(*this);
  isCompact_ = true;
}
