/*
 * Passes the progress of nested bars up to the root, whose function may stop the run.
 */
#include "VyrKroProgressBar.h"

#include "VyrHostedRun.h"

VyrKroProgressBar* VyrKroProgressBar::OpenChild(VyrKroProgressBar* parent, double start, double end) {
  if (!parent) return nullptr;
  parent->children_.push_back(std::unique_ptr<VyrKroProgressBar>(new VyrKroProgressBar(parent, start, end)));
  return parent->children_.back().get();
}

void VyrKroProgressBar::SetProgress(VyrKroProgressBar* bar, double value, double total) {
  if (!bar || !(total > 0)) return;
  const double percent = std::min(100 * value / total, 100.0);
  // A smaller value leaves the bar where it is.
  if (percent > bar->value_) bar->value_ = percent;
  bar->Report();  // also without a step forward: the answer may be to stop
}

void VyrKroProgressBar::Advance(VyrKroProgressBar* bar, double step) {
  if (bar) SetProgress(bar, bar->value_ + step);
}

void VyrKroProgressBar::Report() {
  // A child that spans 20 to 60 of its parent and stands at 50 sets the parent to 40.
  if (parent_) return SetProgress(parent_, start_ + (end_ - start_) * value_ / 100);
  if (report_ && !report_(value_)) VyrHostedRun::Stop();
}
