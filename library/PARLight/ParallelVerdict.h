#pragma once

struct VyrParallelRun;

// The fifth phase of a parallel: looks at what the cuts have left in `run.relimited`. Where it is doubtful the whole
// line takes its place, if there is one; else the caller is warned, or it throws. A new check stands here.
void JudgeParallels(VyrParallelRun& run);
