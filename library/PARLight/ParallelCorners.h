#pragma once

struct VyrParallelRun;

// The third phase of a parallel: closes the gaps between the parallels of neighbouring tangent pieces with arcs, or
// with tangents up to where they meet. Afterwards each of `run.parallels` is whole, with what fills the corners at its
// ends, and knows the one that it leads to. Where the border lies between two pieces they go on to it.
void JoinParallels(VyrParallelRun& run);
