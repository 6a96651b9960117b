#pragma once
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "VyrCellGroups.h"
#include "VyrKroAttribute.h"
#include "VyrSide.h"
#include "VyrTopology.h"

// What a disconnection leaves on a domain until it is cleaned: the cells that part it, and the packs found so far.
class VyrDomainCuts : public VyrKroAttribute {
public:
  VYR_META_CLASS(VyrDomainCuts, VyrKroAttribute)
  // Null when the domain was not cut, unless `create`.
  static VyrDomainCuts* Get(const VyrTopology* domain, bool create = false);
  static void Forget(VyrTopology* domain);
  // The edges of the cut that lie on a disconnected shell and part nothing there.
  static VyrListPtrVyrCell GetIdleEdges(const VyrShell& shell);
  // Whether an edge of the cut lies on a disconnected shell. Places where the cut only touches it do not count.
  static bool IsReached(const VyrShell& shell);
  const VyrKroAttrId& GetAttrId() const override;

  struct Pack {
    VyrListPtrVyrCell cells;
    VyrListPtrVyrCell barriers;  // on the border of its faces
    short position = VyrSideUnknown, confusedSense = 2;
    bool isDoubtful = false;  // the position, as its barriers tell several
    // Its position against a reference, where that follows from the position of the pack behind its barriers.
    struct Known {
      const VyrTopology* reference;
      short position;
    };
    std::optional<Known> fromBehind;
  };

  void AddBarrier(VyrCell* cell);
  // The packs, which it may have parted, are found anew.
  void RemoveBarrier(VyrCell* cell);
  bool IsBarrier(const VyrCell* cell) const { return known_.contains(cell); }
  const VyrListPtrVyrCell& GetBarriers() const { return barriers_; }
  // The pack that holds the cell; null when none was found yet.
  Pack* FindPack(const VyrCell* cell);
  // Finds all packs of a shell at once; they stand in shell order.
  void FindPacks(const VyrShell& shell);
  // Whether the cut runs all along the pack. Where it ends inside, both its sides are the pack.
  bool IsPartedOff(const Pack& pack);
  // Whether another shell, beside which packs lie, has no free border. All packs ask this of the same few shells, so it
  // is looked up once while nothing changes.
  bool IsClosed(const VyrShell& beside);
  // Barriers of a closed wire where something cuts it that cuts it nowhere else. They stand here for all pieces once
  // one has found them.
  std::optional<std::unordered_set<const VyrCell*>>& GetSingleCuts() { return singleCuts_; }
  const std::vector<Pack>& GetPacks() const { return packs_; }
  std::vector<Pack>& GetPacks() { return packs_; }

private:
  VyrListPtrVyrCell FindTouchesAtCut(const VyrShell& shell) const;
  void MakePacks(const VyrShell& shell, const VyrListPtrVyrCell& touches);

  VyrListPtrVyrCell barriers_;
  std::unordered_set<const VyrCell*> known_;
  std::unique_ptr<VyrCellGroups> groups_;
  std::vector<Pack> packs_;
  std::optional<std::unordered_set<const VyrCell*>> singleCuts_;
  std::unordered_map<const VyrShell*, bool> areClosed_;
  unsigned long lookedAt_ = 0;
};
