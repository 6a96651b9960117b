#pragma once
#include "VyrForward.h"
#include "VyrKroUseCounted.h"

// Other values end the pipeline.
enum VyrFastRunStatus : int { VyrFastRunUndecided = -1, VyrFastRunImpossible = 0, VyrFastRunPossible = 1 };
// Bits: where a part of the new result comes from.
enum VyrPartitionForFastRun : int {
  VyrPartitionUnchanged = 1,
  VyrPartitionFromOldResult = 2,
  VyrPartitionFromNewInput = 4,
  VyrPartitionMixed = 8
};

// Front of a fast-run context, handed to callers: what an operator knows of an earlier run on nearly the same inputs.
class VyrContextForFastRun : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrContextForFastRun, VyrKroUseCounted)
  // What does the work; it goes with the front's last release.
  virtual VyrContextForFastRunExt* GetExtensible() { return nullptr; }
  void SetFastRunStatusImpossible(const char* text);
};

// Front of the join's context.
class VyrTopJoinContextForFastRun : public VyrContextForFastRun {
public:
  VYR_META_CLASS(VyrTopJoinContextForFastRun, VyrContextForFastRun)
};

// Front of the trim's context.
class VyrHybTrimContextForFastRun : public VyrContextForFastRun {
public:
  VYR_META_CLASS(VyrHybTrimContextForFastRun, VyrContextForFastRun)
};
