/*
 * Adds up CPU and elapsed time over several runs: a running timer answers its stored sum plus the
 * time since its start marks, a stopped one the sum alone. Numbered timers stand in one map for
 * the whole process, and its mutex is held during each access.
 */
#include "VyrTimer.h"

#include <map>
#include <mutex>

void VyrTimer::Start() {
  if (isRunning_) return;
  isRunning_ = true;
  start_ = Clock::now();
  cpuStart_ = std::clock();
}

// Both sums are taken while isRunning_ is still set, else the current run would be lost. A second
// Stop changes nothing.
void VyrTimer::Stop() {
  elapsed_ = GetElapsedTime();
  cpu_ = GetCPUTime();
  isRunning_ = false;
}

void VyrTimer::Reset() {
  elapsed_ = cpu_ = 0;
  start_ = Clock::now();
  cpuStart_ = std::clock();
}

double VyrTimer::GetCPUTime() const {
  return cpu_ + (isRunning_ ? 1000.0 * static_cast<double>(std::clock() - cpuStart_) / CLOCKS_PER_SEC : 0);
}

double VyrTimer::GetElapsedTime() const {
  return elapsed_ + (isRunning_ ? std::chrono::duration<double, std::milli>(Clock::now() - start_).count() : 0);
}

namespace {
struct NumberedTimers {
  std::mutex mutex;
  std::map<int, VyrTimer> timers;
};
NumberedTimers& GetTimers() {
  static NumberedTimers timers;
  return timers;
}
}  // namespace

int VyrResetTimes(int handle) {
  NumberedTimers& all = GetTimers();
  const std::lock_guard lock(all.mutex);
  // One above the highest number held: with 0 and 4 it gives 5.
  if (handle < 0) handle = all.timers.empty() ? 0 : all.timers.rbegin()->first + 1;
  all.timers[handle] = VyrTimer();
  return handle;
}

void VyrGetTimes(int handle, unsigned& cpu, unsigned& elapsed) {
  NumberedTimers& all = GetTimers();
  const std::lock_guard lock(all.mutex);
  const auto timer = all.timers.find(handle);
  cpu = timer == all.timers.end() ? 0 : static_cast<unsigned>(timer->second.GetCPUTime());
  elapsed = timer == all.timers.end() ? 0 : static_cast<unsigned>(timer->second.GetElapsedTime());
}

void VyrReleaseTimes(int handle) {
  NumberedTimers& all = GetTimers();
  const std::lock_guard lock(all.mutex);
  all.timers.erase(handle);
}
