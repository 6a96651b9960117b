#include "VyrTopHealRunTimes.h"

#include "VyrKroOutput.h"
#include "VyrTopHealPerf.h"

int VyrWriteShares(const std::vector<VyrTopHealPhase>& phases, unsigned int total) {
  int shares = 0;
  for (const VyrTopHealPhase& phase : phases) {
    VyrKroOutput::GetOut() << phase.label;
    shares += phase.timer.WriteResults(total);
  }
  return shares;
}

unsigned int VyrWriteRunTimes(VyrTopHealPerf& run, const std::vector<VyrTopHealPhase>& phases, VyrTopHealSum sumOf) {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  unsigned int total = 0, cpu = 0, elapsed = 0;
  int count = 0;
  out << " Perfs p_Run     : ";
  run.WriteResults();
  run.GetResults(total, elapsed, count);
  const int shares = VyrWriteShares(phases, total);
  double sum = 0;
  for (const VyrTopHealPhase& phase : phases) {
    phase.timer.GetResults(cpu, elapsed, count);
    sum += sumOf == VyrTopHealSum::kCpu ? cpu : elapsed;
  }
  out << "\nSomme des % = " << shares << "\n\n\nSomme precise des temps de Run= " << sum;
  return total;
}
