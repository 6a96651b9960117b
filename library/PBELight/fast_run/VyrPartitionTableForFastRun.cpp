/*
 * Finds out whether a topology stems from the old result, the new input or both, and keeps the
 * answer in a table. ComputePartition asks the context first; where that leaves it open, it goes
 * down kind by kind as far as edges and lets Combine merge the parts.
 */
#include "VyrPartitionTableForFastRun.h"

#include "VyrContextForFastRunBoxSolutionExt.h"
#include "VyrIsMissing.h"
#include "VyrPAD.h"
#include "VyrTopologiesSetForFastRun.h"

int VyrPartitionTableForFastRun::ComputePartition(VyrTopology* topology, int kind,
                                                  VyrContextForFastRunBoxSolutionExt* context) {
  if (VyrIsMissing({topology, context})) return 0;
  int partition = context->FindPartition(topology, kind);
  if (kind != VyrKindEdge && (partition == 0 || partition == VyrPartitionMixed)) {
    const VyrTopologiesSetForFastRun parts(topology, kind);
    // The parts have to be in the table before Combine looks them up.
    for (int i = 0; i < parts.Size(); ++i) ComputePartition(parts.GetTopology(i), kind - 1, context);
    partition = Combine(topology, parts, partition);
  }
  table_.Insert(topology, partition);
  return 0;
}

int VyrPartitionTableForFastRun::Combine(const VyrTopology* topology, const VyrTopologiesSetForFastRun& parts,
                                         int own) const {
  if (VyrIsMissing({comparison_})) return own;
  int found = 0;
  // Partitions are bits: one part from the old result and one from the new input set both, which
  // makes the whole mixed.
  for (int i = 0; i < parts.Size(); ++i) found |= GetPartition(parts.GetTopology(i));
  const bool hasOld = found & VyrPartitionFromOldResult, hasNew = found & VyrPartitionFromNewInput;
  if (own == VyrPartitionMixed || (found & VyrPartitionMixed)) return VyrPartitionMixed;
  // A topology that appeared is new even if no part says so, but mixed with any part from the old
  // result.
  if (comparison_->Is(topology, VyrPAD::kAppeared)) return hasOld ? VyrPartitionMixed : VyrPartitionFromNewInput;
  if (hasOld && hasNew) return VyrPartitionMixed;
  if (hasNew) return VyrPartitionFromNewInput;
  return hasOld ? VyrPartitionFromOldResult : VyrPartitionUnchanged;
}

int VyrPartitionTableForFastRun::GetPartition(const VyrTopology* topology) const {
  const int* const partition = table_.Find(topology);
  // 0 also stands for a topology that is not in the table; LocatePartition tells the two apart.
  return partition ? *partition : 0;
}

bool VyrPartitionTableForFastRun::LocatePartition(const VyrTopology* topology, int& partition) const {
  const int* const found = table_.Find(topology);
  if (found) partition = *found;
  return found;
}
