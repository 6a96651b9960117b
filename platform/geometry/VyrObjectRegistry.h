#pragma once
#include <array>
#include <deque>
#include <memory>
#include <unordered_set>
#include <vector>

#include "VyrBlockPool.h"
#include "VyrForward.h"

// The objects of one factory, live and removed. Creation, removal and search by tag take constant time. Removed objects
// wait in two lists: when an outermost run begins, the older list is freed and the newer one takes its place. What
// somebody references is freed after its last holder, with what it rests on.
class VyrObjectRegistry {
public:
  explicit VyrObjectRegistry(VyrGeoFactory* factory);
  // Removes everything. The registry deletes itself when the last of its objects is freed.
  void Close();

  // Who cleans up in the factory while it is deleted, as operators do, enters here. A factory that its host has closed
  // goes with the last of them.
  void AddWorker(const void* worker) { workers_.insert(worker); }
  static void RemoveWorker(const void* worker) noexcept;
  void CloseAfterWorkers();

  VyrGeoFactory* GetFactory() const { return factory_; }
  // Null for 0 and unknown tags.
  VyrGeometry* Find(unsigned int tag) const;
  // The live object with the next greater tag.
  VyrGeometry* FindAfter(unsigned int tag) const;
  unsigned int GetLastTag() const { return lastTag_; }
  // For objects that will be made when somebody asks for them (VyrLateMaking). Answers the first of the tags.
  unsigned int Reserve(unsigned int count);
  // First tag given since the innermost open run began.
  unsigned int GetFirstTagOfRun() const;

  // Removes an object without users and appends what went, unless `gone` is null; gives up a used one.
  void Remove(VyrGeometry* object, int mode, VyrListPtrVyrGeometry* gone);
  void GiveUp(VyrGeometry* object);

  static void BeginOutermostRun();
  static void EndOutermostRun();

private:
  friend class VyrGeometry;
  friend class VyrKroSpecialAccess;
  friend class VyrLateMaking;
  static constexpr unsigned int kPageSize = 256;
  struct Page {
    std::array<VyrGeometry*, kPageSize> objects{};
    unsigned int live = 0;
  };
  // First tag given in a run and in the runs inside it.
  struct RunStart {
    int run;
    unsigned int firstTag;
  };

  ~VyrObjectRegistry();
  void Enter(VyrGeometry* object);
  // For an object whose constructor has failed.
  void Forget(VyrGeometry* object);
  void NoteRun();
  Page& NeedPage(unsigned int tag);
  void ClearSlot(unsigned int tag);

  struct Leaving {
    VyrGeometry* object;
    int mode;
  };
  static void RemoveAll(VyrGeometry* first, int mode, VyrListPtrVyrGeometry* gone) noexcept;
  static void RemoveAll(std::vector<Leaving>& leaving, VyrListPtrVyrGeometry* gone);
  // Until memory suffices again.
  static void Postpone(const Leaving& left);
  void FindPostponed();
  static bool GoesWithItsLastUser(VyrGeometry* part, int mode);
  void Bury(VyrGeometry* object);
  void AwaitRunEnd(VyrGeometry* object) noexcept;
  // Of those that wait, from a place in their list on.
  void RemoveGivenUp(std::size_t first, bool withReferenced, VyrListPtrVyrGeometry* gone);

  // With what these parts keep in their turn.
  static void KeepPartsOf(VyrGeometry* removed);
  void FreeOlder();
  void FreeLater(VyrGeometry* object);
  static void Free(VyrGeometry* object);
  void DeleteWhenEmpty();

  VyrGeoFactory* factory_;
  std::unordered_set<const void*> workers_;
  bool isClosedByHost_ = false;
  std::vector<std::unique_ptr<Page>> pages_;
  unsigned int lastTag_ = 0;
  unsigned int lateTag_ = 0;  // the next reserved one while such objects are made, else 0
  std::vector<RunStart> runStarts_;
  // In blocks, since large models come and go by turns.
  using Graveyard = std::deque<VyrGeometry*, VyrBlockAllocator<VyrGeometry*>>;
  Graveyard newer_, older_;
  std::vector<VyrGeometry*> awaitRunEnd_;
  bool hasPostponed_ = false;
  long inMemory_ = 0;
};
