#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "VyrKroVirtual.h"

// A share of a caller's progress, from 0 to 100. All operations do nothing for a null bar, which is the normal case.
class VyrKroProgressBar : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrKroProgressBar, VyrKroVirtual)
  // The root; its function gets the percentage and answers false to interrupt the run.
  explicit VyrKroProgressBar(std::function<bool(double)> report) : report_(std::move(report)) {}
  VyrKroProgressBar(const VyrKroProgressBar&) = delete;
  VyrKroProgressBar& operator=(const VyrKroProgressBar&) = delete;

  // A bar whose 0 to 100 is this part of its parent's, which owns it.
  static VyrKroProgressBar* OpenChild(VyrKroProgressBar* parent, double start, double end);
  // Progress never goes back, nor beyond the end. An interruption is thrown as a VyrKroInputError with the key
  // "MathInteruptedOperator_ERR_110" of the catalogue "VyrMathematics".
  static void SetProgress(VyrKroProgressBar* bar, double value, double total = 100.0);
  static void Advance(VyrKroProgressBar* bar, double step);
  // The share is complete.
  static void Close(VyrKroProgressBar* bar) { SetProgress(bar, 100.0); }

private:
  VyrKroProgressBar(VyrKroProgressBar* parent, double start, double end) : parent_(parent), start_(start), end_(end) {}
  void Report();

  std::function<bool(double)> report_;
  VyrKroProgressBar* parent_ = nullptr;
  double start_ = 0, end_ = 100, value_ = 0;
  std::vector<std::unique_ptr<VyrKroProgressBar>> children_;
};
