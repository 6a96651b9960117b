#pragma once

struct VyrParallelRun;

// The fourth phase of a parallel: cuts the joined parallels against one another and drops what lies in matter.
// Afterwards `run.relimited` holds what is left, and is null where that is nothing.
void RelimitParallels(VyrParallelRun& run);

// For callers who want warnings.
void WarnThatNothingIsLeft(const VyrParallelRun& run);
