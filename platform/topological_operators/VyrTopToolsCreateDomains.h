#pragma once
#include "VyrTopOperator.h"

class VyrCellGroups;

// Builds one domain for each connected set of cells of one dimension, from the very cells: faces joined by shared
// edges, edges chained head to tail, each lone vertex by itself. Given orientations 1 and -1 are obeyed, the others are
// chosen to fit. A set that cannot be joined or oriented throws an input error and leaves no half-built domain.
class VyrTopToolsCreateDomains : public VyrTopOperator {
public:
  VYR_META_CLASS(VyrTopToolsCreateDomains, VyrTopOperator)
  VyrTopToolsCreateDomains(VyrBody* into, const VyrListPtrVyrCell& cells, const VyrRawCollint& orientations,
                           VyrListPtrVyrDomain& made, VyrTopData* data);
  int RunOperator() override;
  // The connected sets of these cells, from one who knows them already and keeps them during the run.
  void UseGroups(const VyrCellGroups* groups) { groups_ = groups; }
  // How the faces looked before, as `VyrCellGroups::Orient` takes it.
  void SetFormerLooks(const VyrRawCollint& looks) { looks_ = looks; }
  // Edges that branch, so that no wire runs along all of them, become several wires, which end at the branches. Where
  // the given orientations run against each other along one wire, the first of them counts.
  void PartAtBranches() { partsAtBranches_ = true; }

private:
  VyrListPtrVyrCell FindBranches(const VyrCellGroups& groups) const;
  VyrDomain* BuildDomain(const VyrCellGroups& groups, int group);

  VyrBody* into_;
  VyrListPtrVyrCell cells_;
  VyrRawCollint senses_, looks_;
  VyrListPtrVyrDomain& made_;
  const VyrCellGroups* groups_ = nullptr;
  bool partsAtBranches_ = false;
};

VyrTopToolsCreateDomains* VyrCreateTopCreateDomains(VyrBody* into, const VyrListPtrVyrCell& cells,
                                                    const VyrRawCollint& orientations, VyrListPtrVyrDomain& made,
                                                    VyrTopData* data, int = 0, void* = nullptr);
// The domain builder with a new body; null on failure.
VyrBody* CallTopToolsCreateDomains(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   const VyrListPtrVyrCell& cells, const VyrRawCollint& orientations, int,
                                   VyrListPtrVyrDomain* made, bool partsAtBranches = false);
