#pragma once
#include "VyrForward.h"
#include "VyrKroProgressBar.h"

// Shares an operator's bar between the steps of an engine. The bar stays the operator's and may be null.
class VyrqmoProgressBarManager : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrqmoProgressBarManager, VyrKroVirtual)
  explicit VyrqmoProgressBarManager(VyrSoftwareConfiguration*) {}
  void SetProgressBar(VyrKroProgressBar* bar, const char*) { bar_ = bar; }
  VyrKroProgressBar* GetProgressBar() const { return bar_; }
  void SetProgress(double value) { VyrKroProgressBar::SetProgress(bar_, value); }

private:
  VyrKroProgressBar* bar_ = nullptr;
};
