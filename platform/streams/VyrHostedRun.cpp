#include "VyrHostedRun.h"

#include <utility>

#include "VyrErrors.h"

VyrHostedRun* VyrHostedRun::current_ = nullptr;

VyrHostedRun::VyrHostedRun(Question mustStop) : outer_(std::exchange(current_, this)), mustStop_(mustStop) {
  if (!outer_) return;
  if (!mustStop_) mustStop_ = outer_->mustStop_;
  if (mustStop_ == outer_->mustStop_) step_ = outer_->step_, total_ = outer_->total_;
}

VyrHostedRun::~VyrHostedRun() {
  current_ = outer_;
  // A run that had the same host has told it how far both have come.
  if (outer_ && outer_->mustStop_ == mustStop_) outer_->step_ = step_, outer_->total_ = total_;
}

void VyrHostedRun::Ask() {
  if (!current_) return;
  current_->ThrowIfStopped();
  if (current_->mustStop_) Ask(current_->mustStop_, current_->step_, current_->total_);
}

void VyrHostedRun::Ask(Question mustStop, int step, int total) {
  if (!mustStop) return Ask();
  if (current_) {
    // A second trial within a run is told once it comes further than the first one, unless that came to its end.
    const bool isBehind = double(step) * current_->total_ < double(current_->step_) * total;
    if (isBehind && current_->mustStop_ == mustStop && current_->step_ < current_->total_) return Ask();
    current_->step_ = step, current_->total_ = total;
  }
  if (IsWanted(mustStop, step, total)) Stop();
}

bool VyrHostedRun::IsWanted(Question mustStop, int step, int total) {
  struct Pause {
    VyrHostedRun* const run = std::exchange(current_, nullptr);
    ~Pause() { current_ = run; }
  } const pause;
  return mustStop(step, total);
}

void VyrHostedRun::Stop() {
  for (VyrHostedRun* run = current_; run; run = run->outer_) run->isStopped_ = true;
  throw VyrKroInputError("MathInteruptedOperator_ERR_110", "VyrMathematics");
}

void VyrHostedRun::ThrowIfStopped() const {
  if (isStopped_) Stop();
}
