#pragma once

struct VyrParallelRun;

// The second phase of a parallel: offsets each tangent piece of the working wire by itself along ribs. Afterwards
// `run.parallels` holds those that have a raw parallel, without twisted edges between its ends, and tells which of its
// wires lead to the images of the piece's ends.
void ComputeG1Parallels(VyrParallelRun& run);
