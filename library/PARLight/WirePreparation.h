#pragma once
#include <vector>

#include "VyrForward.h"

struct ParallelTask;
struct VyrParallelRun;

// The first phase of a parallel. Afterwards `run.working` is the wire to offset, on the shell and without a break of
// the law inside an edge, and `run.parallels` has an entry for each of its tangent pieces. Where there is no distance
// the result is there instead.
void PrepareWire(VyrParallelRun& run);

// ---- Its steps

// True without a distance: the result is the working wire then, or a copy for a caller who wants to change it. Writes
// the distance where it is constant.
bool CheckIfIdentity(VyrParallelRun& run, double& distance);
// Simplifies the working wire as the distance tool asks, which then knows what each part of it was made from.
void CleanInputWire(VyrParallelRun& run);
// The given wire is closed, and its only tangent piece goes on smoothly where it closes. Mappings are those of the
// piece, none where the distance is constant.
bool CheckIfOnlyOneClosedG1Wire(const ParallelTask& task, VyrBody* pieces, const std::vector<VyrLaw*>& mappings,
                                double distance, bool isG1);
