#pragma once
#include <deque>
#include <unordered_map>
#include <vector>

#include "VyrFewList.h"
#include "VyrKroJournalList.h"
#include "VyrTagTable.h"

// Answers the searches of one journal: all items in writing order, those of nested journals in their place, and for
// each object the items that name it on either side. Silent entries stay in it and are passed over.
class VyrJournalIndex {
public:
  using Positions = VyrFewList<int>;
  using Objects = VyrFewList<VyrGeometry*>;
  // Items that name one object, by position in writing order, from 0.
  struct Mentions {
    Positions asFirst, asLast;
  };
  // What a walk through the items has found, with the items that it went through.
  struct Answer {
    Objects objects;
    Positions steps;
  };

  explicit VyrJournalIndex(const VyrKroJournalList& journal);
  // Adds an entry that stands behind all others and has just been put into `holder`.
  void Append(const VyrKroJournalList* holder, VyrKroJournal* entry);

  int Size() const { return static_cast<int>(items_.size()); }
  VyrKroJournalItem& GetItem(int position) const { return *items_[position].item; }
  // Null unless the item names a single object on that side.
  VyrGeometry* GetOnlyFirst(int position) const;
  VyrGeometry* GetOnlyLast(int position) const;
  // Neither the item nor a journal around it is silenced.
  bool IsHeard(int position) const;
  const Mentions& GetMentions(const VyrGeometry* object) const;
  // Number of the objects that items name, and the number of one of them, from 1; 0 for an object that no item names.
  int GetNbObjects() const { return static_cast<int>(named_.size()); }
  int GetNumber(const VyrGeometry* object) const;

  // Last images, and first origins. An object that no item made is its own origin.
  Answer FindImages(VyrGeometry* object, bool throughCreations = true) const;
  Answer FindOrigins(VyrGeometry* object) const;
  // Last images of all that goes back to the object by a creation, on however many steps: what has it among its
  // origins, but for its own images.
  Answer FindCreated(VyrGeometry* object) const;

  // No item has made it, or the first one names it as its own origin.
  bool WasThereBefore(const VyrGeometry* object) const;
  bool IsOwnImage(VyrGeometry* object) const;
  // Items heard that turn the object into something, perhaps itself.
  Positions GetChanges(const VyrGeometry* object) const;
  // Items heard that made the object.
  Positions GetMakers(const VyrGeometry* object) const;
  // The creation from this object alone to one of the same dimension, when that is all that is said of it; else -1.
  int GetSingleCreation(const VyrGeometry* object) const;

private:
  struct Nest {
    const VyrKroJournalList* journal;
    int around;
  };
  struct Place {
    VyrKroJournalItem* item;
    int nest;
  };
  struct First {
    const VyrGeometry* object = nullptr;
    int place = 0;
  };
  struct Named {
    const VyrGeometry* object;
    int next;
    Mentions mentions;
  };
  struct Fate;
  class Walk;

  void Add(int nest, VyrKroJournal* entry);
  Fate GetFate(const VyrGeometry* object) const;
  // The first end tells whether the object is its own image: only where nothing ends do the items lead back.
  enum Extent { kAllEnds, kFirstEnd };
  Answer FollowImages(VyrGeometry* object, bool throughCreations, Extent extent) const;

  std::vector<Nest> nests_;
  std::unordered_map<const VyrKroJournalList*, int> nestOf_;
  std::vector<Place> items_;
  // By tag; objects of different factories that share one stand in a chain, 0 ends it.
  std::deque<Named> named_;
  VyrTagMap<First> firstNamed_;
};
