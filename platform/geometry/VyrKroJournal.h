#pragma once
#include <concepts>

#include "VyrBlockPool.h"
#include "VyrFewList.h"
#include "VyrForward.h"
#include "VyrKroUseCounted.h"

// Entry of a journal: an item or a nested journal.
class VyrKroJournal : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrKroJournal, VyrKroUseCounted)
  VYR_IN_BLOCK_POOL()
  // Passed, compared and recorded as numbers. 22 may occur in old records and says nothing.
  using Type = int;
  static constexpr Type Nested = 10;
  static constexpr Type Creation = 21;
  static constexpr Type Modification = 23;
  static constexpr Type Subdivision = 24;  // one into several
  static constexpr Type Absorption = 25;   // several into one
  static constexpr Type Deletion = 26;
  static constexpr Type Keeping = 27;
  static constexpr Type CopyOfCutBody = 40;
  static constexpr Type CopyOfOtherBody = 41;

  virtual Type GetType() const = 0;
  // One of the two is null.
  virtual VyrKroJournalItem* GetItem() { return nullptr; }
  virtual VyrKroJournalList* GetJournalList() { return nullptr; }

  // 0 silences the entry: it stays in its place, but searches and copies leave it out.
  void SetActiveMode(int mode) { active_ = mode != 0; }
  bool IsActive() const { return active_; }

  virtual void Dump(VyrKroOutput& out, int indentation = 0) = 0;

private:
  friend class VyrKroJournalList;
  friend class VyrKroJournalItem;
  struct Place {
    VyrKroJournalList* list;
    int position;
  };

  bool active_ = true;
  VyrFewList<Place> places_;  // the journals that hold this entry
};

template <std::derived_from<VyrKroJournal> T>
VyrKroOutput& operator<<(VyrKroOutput& out, T& journal) {
  journal.Dump(out);
  return out;
}
