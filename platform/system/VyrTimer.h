#pragma once
#include <chrono>
#include <ctime>

// CPU and elapsed time in milliseconds, for trace lines only. Made running.
class VyrTimer {
public:
  VyrTimer() { Start(); }

  void Start();
  void Stop();
  void Reset();
  double GetCPUTime() const;
  double GetElapsedTime() const;

private:
  using Clock = std::chrono::steady_clock;
  bool isRunning_ = false;
  Clock::time_point start_;
  std::clock_t cpuStart_ = 0;
  double elapsed_ = 0, cpu_ = 0;  // of the finished runs
};

// Timers behind numbers. -1 takes and starts a new one, a handle starts it again; the times are those since then.
int VyrResetTimes(int handle);
void VyrGetTimes(int handle, unsigned& cpu, unsigned& elapsed);
void VyrReleaseTimes(int handle);
