#include "VyrTopHealPerf.h"

#include <cstdint>
#include <string>

#include "VyrKroOutput.h"
#include "VyrTimer.h"

VyrTopHealPerf::~VyrTopHealPerf() {
  Reset();
}

void VyrTopHealPerf::Start() {
  if (isRunning_) return;
  handle_ = VyrResetTimes(handle_);
  isRunning_ = true;
}

void VyrTopHealPerf::Stop() {
  if (!isRunning_) return;
  if (handle_ != -1) {
    unsigned int cpu = 0, elapsed = 0;
    VyrGetTimes(handle_, cpu, elapsed);
    cpu_ += cpu;
    elapsed_ += elapsed;
    ++count_;
  }
  isRunning_ = false;
}

void VyrTopHealPerf::GetResults(unsigned int& cpu, unsigned int& elapsed, int& count) {
  Stop();
  cpu = cpu_;
  elapsed = elapsed_;
  count = static_cast<int>(count_);
  Reset();
}

void VyrTopHealPerf::Reset() {
  if (handle_ != -1) VyrReleaseTimes(handle_);
  handle_ = -1;
  cpu_ = elapsed_ = count_ = 0;
}

void VyrTopHealPerf::WriteResults() {
  Stop();
  VyrKroOutput::GetOut() << "Tps Cpu [ms] = " << cpu_ << " Tps Ela [ms] = " << elapsed_ << " Nb appel = " << count_
                         << "\n";
}

int VyrTopHealPerf::WriteResults(unsigned int total) {
  Stop();
  VyrKroOutput& out = VyrKroOutput::GetOut();
  if (total == 0 || cpu_ > total) {
    out << (total == 0 ? "\n HealPerf_Error : Tps total nul, appel a WriteResults \n"
                       : "\n HealPerf_Error : Tps total < Tps courant,  appel a WriteResults\n");
    WriteResults();
    return -1;
  }
  const int share = static_cast<int>(std::uint64_t{100} * cpu_ / total);
  const std::string cpu = std::to_string(cpu_);
  out << "Tps Cpu = " << std::string(cpu.size() < 7 ? 8 - cpu.size() : 1, ' ') << cpu
      << (share < 10 ? " soit    " : " soit   ") << share << " %\n";
  return share;
}
