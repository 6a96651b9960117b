/*
 * Holds the direct neighbours of one topology, taken from its domains or from its cells, in a
 * table that maps each neighbour to the location or orientation it was met with. The parity of the
 * kind picks domains or cells when the set is filled, and the stored kind later picks what
 * CreateDomainsInBody builds from the members. The two selections return a new set of the same
 * kind with the members whose partition fits, so a set can be narrowed before anything is built
 * from it.
 */
#include "VyrTopologiesSetForFastRun.h"

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrIsMissing.h"
#include "VyrKronull.h"
#include "VyrLump.h"
#include "VyrMatterLocator.h"
#include "VyrPartitionTableForFastRun.h"
#include "VyrScratch.h"
#include "VyrShell.h"
#include "VyrTopToolsCreateDomains.h"
#include "VyrVolume.h"

VyrTopologiesSetForFastRun::VyrTopologiesSetForFastRun(VyrTopology* topology, int kind) : kind_(kind) {
  AddSubTopologies(topology, kind);
}

void VyrTopologiesSetForFastRun::AddSubTopologies(VyrTopology* topology, int kind) {
  // A second call replaces the content, and a null topology leaves the set empty. The kind given
  // here picks the branch below only; kind_ keeps its value from construction.
  table_.RemoveAll();
  if (!topology) return VyrKronull();
  if (kind % 2 == 0) {
    for (int i = 1; i <= topology->GetNbDomains(); ++i) {
      short location = 0;
      VyrDomain* const domain = topology->GetDomain(i, &location);
      Insert(domain, location);
    }
    return;
  }
  // An odd kind requires the topology to be a domain, since the cast is not checked.
  const auto* const domain = static_cast<const VyrDomain*>(topology);
  for (int i = 1; i <= domain->GetNbCells(); ++i) {
    short orientation = 0;
    VyrCell* const cell = domain->GetCell(i, &orientation);
    Insert(cell, orientation);
  }
}

VyrTopology* VyrTopologiesSetForFastRun::GetTopology(int index) const {
  // Callers count from 0 and the table from 1: with three members, index 0 reads entry 1 and index
  // 2 reads entry 3.
  if (index < 0 || index >= Size()) VyrKronull();
  return table_.GetKey(index + 1);
}

int VyrTopologiesSetForFastRun::GetState(int index) const {
  if (index < 0 || index >= Size()) VyrKronull();
  return table_.Get(index + 1);
}

VyrTopologiesSetForFastRun VyrTopologiesSetForFastRun::SelectByPartitionMask(
    const VyrPartitionTableForFastRun& partitions, int mask) const {
  VyrTopologiesSetForFastRun selected(kind_);
  for (const auto [topology, state] : table_) {
    // One common bit is enough: mask 6 keeps partitions 2, 4 and 6 but drops 1. Partition 0 shares
    // no bit with a mask, so it is never selected here.
    if (partitions.GetPartition(topology) & mask) selected.Insert(topology, state);
  }
  return selected;
}

VyrTopologiesSetForFastRun VyrTopologiesSetForFastRun::SelectByPartitions(const VyrPartitionTableForFastRun& partitions,
                                                                          int value1, int value2) const {
  VyrTopologiesSetForFastRun selected(kind_);
  for (const auto [topology, state] : table_) {
    int partition = 0;
    // Members without a partition are skipped, so asking for value 0 does not pick them up by way
    // of the initial 0.
    if (!partitions.LocatePartition(topology, partition)) continue;
    if (partition == value1 || partition == value2) selected.Insert(topology, state);
  }
  return selected;
}

VyrListPtrVyrTopology VyrTopologiesSetForFastRun::CreateDomainsInBody(VyrBody* body, short location,
                                                                      VyrTopData* topData) const {
  if (VyrIsMissing({body})) return {};
  VyrListPtrVyrTopology made;
  switch (kind_) {
    case VyrKindLoop:
    case VyrKindShell:
      return CreateDomainsByTool(body, location, topData);
    case VyrKindFace:
      made.Append(body->CreateFace());
      // All loops go into one face, each with its stored place; lists count from 1, so made[1] is
      // that face. An empty set still gives a face, without loops.
      for (const auto [loop, place] : table_) made[1]->AddDomain(static_cast<VyrDomain*>(loop), place);
      break;
    case VyrKindVolume:
      return CreateVolumes(body);
    case VyrKindLump:
      for (const auto [volume, orientation] : table_) {
        // Each volume gets a lump of its own.
        VyrLump* const lump = body->CreateLump();
        lump->AddCell(static_cast<VyrCell*>(volume), orientation);
        made.Append(lump);
      }
      break;
    default:
      break;
  }
  return made;
}

VyrListPtrVyrTopology VyrTopologiesSetForFastRun::CreateDomainsByTool(VyrBody* body, short location,
                                                                      VyrTopData* topData) const {
  // Orientations that are not known are found by the tool: those cells come last.
  VyrListPtrVyrCell cells, open;
  VyrRawCollint orientations;
  // Known orientations pair with the leading cells by position. Cells a, b, c with orientations 1,
  // 0, -1 give the cells a, c, b and the orientations 1, -1.
  for (const auto [cell, orientation] : table_) {
    const bool isKnown = orientation == 1 || orientation == -1;
    (isKnown ? cells : open).Append(static_cast<VyrCell*>(cell));
    if (isKnown) orientations.Append(orientation);
  }
  cells.Append(open);

  // The given body serves only for its factory here: the tool builds in a scratch body.
  const VyrScratch<VyrBody> scratch(body->GetFactory(), body->GetFactory()->CreateBody());
  VyrListPtrVyrDomain domains;
  std::unique_ptr<VyrTopToolsCreateDomains>(
      VyrCreateTopCreateDomains(scratch.Get(), cells, orientations, domains, topData))
      ->Run();
  VyrListPtrVyrTopology made;
  for (VyrDomain* domain : domains) {
    // Each domain is detached from the scratch body before that goes out of scope, and is returned
    // without being added to the given body.
    scratch.Get()->RemoveDomain(domain);
    domain->SetLocation(location);
    made.Append(domain);
  }
  return made;
}

VyrListPtrVyrTopology VyrTopologiesSetForFastRun::CreateVolumes(VyrBody* body) const {
  VyrListPtrVyrTopology volumes;
  VyrListPtrVyrShell outer, inner;
  // Location 1 means an outer shell and -1 a hole; a shell with another location is left out.
  for (const auto [shell, location] : table_) {
    if (location == 1) outer.Append(static_cast<VyrShell*>(shell));
    if (location == -1) inner.Append(static_cast<VyrShell*>(shell));
  }
  // Holes need a volume to lie in, so without an outer shell nothing is made.
  if (inner.Size() > 0 && outer.Size() == 0) {
    VyrKronull();
    return {};
  }
  for (VyrShell* shell : outer) {
    volumes.Append(body->CreateVolume());
    volumes[volumes.Size()]->AddDomain(shell, 1);
  }
  for (VyrShell* hole : inner) {
    // A hole is tested by one point of its first cell; a negative answer of the locator counts as
    // enclosed.
    const auto encloses = [&](VyrShell* shell) {
      return VyrMatterLocator({shell}).Locate(hole->GetCell(1)->GetRepresentativePoint()) < 0;
    };
    const int i =
        outer.Size() == 1 ? 0 : static_cast<int>(std::find_if(outer.begin(), outer.end(), encloses) - outer.begin());
    // i counts from 0 and volumes from 1, in the order of the outer shells. With three outer
    // shells, a match on the second gives i = 1 and volume 2; no match gives i = 3, which is cut
    // from 4 to volume 3, the last.
    volumes[std::min(i + 1, outer.Size())]->AddDomain(hole, -1);
  }
  return volumes;
}
