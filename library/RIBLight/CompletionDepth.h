#pragma once
#include "VyrErrors.h"

// Ribs complete ribs, which may be completed in turn: how deep that goes, and whether it may.
class CompletionDepth {
public:
  void Enter() { ++depth_; }
  void Leave() {
    if (depth_ <= 0) throw QuillonInternalError(QuillonFault::Inconsistent);
    --depth_;
  }
  int Get() const { return depth_; }
  void ThrowIfTooDeep() const {
    if (depth_ >= kMost) throw QuillonInternalError(QuillonFault::Inconsistent);
  }

  // -1, 0 or 1; -1 is final.
  void SetRecursive(int mode) {
    if (mode < -1 || mode > 1) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
    if (recursive_ != -1) recursive_ = mode;
  }
  bool IsRecursive() const { return recursive_ == 1; }

private:
  static constexpr int kMost = 4;

  int depth_ = 0;
  int recursive_ = 0;
};
