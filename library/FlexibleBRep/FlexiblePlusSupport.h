#pragma once
#include "VyrMathTransformation.h"
#include "VyrTopHealErrors.h"
#include "VyrTopHealPerf.h"

// What the steps of the flexible-plus engine share.

// Adds up the time of a step when the run is timed.
class VyrFlexibleTimer {
public:
  VyrFlexibleTimer(VyrTopHealPerf& timer, bool on) : timer_(on ? &timer : nullptr) {
    if (timer_) timer_->Start();
  }
  ~VyrFlexibleTimer() {
    if (timer_) timer_->Stop();
  }
  VyrFlexibleTimer(const VyrFlexibleTimer&) = delete;
  VyrFlexibleTimer& operator=(const VyrFlexibleTimer&) = delete;

private:
  VyrTopHealPerf* timer_;
};
