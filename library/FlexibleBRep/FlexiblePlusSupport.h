#pragma once
#include <source_location>

#include "VyrErrors.h"
#include "VyrMathTransformation.h"
#include "VyrTopHealPerf.h"

// What the steps of the flexible-plus engine share.

[[noreturn]] inline void VyrThrowFlexibleInput(std::source_location place = std::source_location::current()) {
  throw VyrTopOpIntError("TopOpIntInvalidInput", "VyrQuillon", place);
}
// what() shows the reason.
[[noreturn]] inline void VyrThrowFlexibleTopology(const char* reason = nullptr,
                                                  std::source_location place = std::source_location::current()) {
  VyrTopOpIntError error("TopOpIntBadTopology", "VyrQuillon", place);
  if (reason) error.SetNLSParameters(1, reason);
  throw error;
}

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
