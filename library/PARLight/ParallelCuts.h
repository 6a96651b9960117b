#pragma once

struct VyrParallelRun;

// The fourth phase of a parallel: cuts the joined parallels against one another, drops what lies in matter and judges
// what is left. Afterwards `run.result` is the parallel, null where there is none. Throws when it would be wrong.
void RelimitParallels(VyrParallelRun& run);

// What is left becomes the result: its cells are frozen, or new ones for a caller who wants to change them.
void TakeResult(VyrParallelRun& run);
