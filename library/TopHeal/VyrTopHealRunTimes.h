#pragma once
#include <string>
#include <vector>

class VyrTopHealPerf;

// A stretch of a run with a stopwatch of its own.
struct VyrTopHealPhase {
  std::string label;
  VyrTopHealPerf& timer;
};

enum class VyrTopHealSum { kCpu, kElapsed };

// Writes a line for each phase with its share of a total CPU time. Answers the sum of the shares in percent.
int VyrWriteShares(const std::vector<VyrTopHealPhase>& phases, unsigned int total);
// Writes the times of a run and of its phases, and their sums, and sets all stopwatches back to 0. The last line is
// left open. Answers the CPU time of the run.
unsigned int VyrWriteRunTimes(VyrTopHealPerf& run, const std::vector<VyrTopHealPhase>& phases, VyrTopHealSum sumOf);
