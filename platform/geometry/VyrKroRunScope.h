#pragma once

// Stands on the stack for the time of an operator's run. The outermost scope frees the objects that were removed before
// the last outermost run; at its end it removes what was given up and is unused, also after an error. No address is
// given again during a run.
class VyrKroRunScope {
public:
  VyrKroRunScope();
  ~VyrKroRunScope();
  VyrKroRunScope(const VyrKroRunScope&) = delete;
  VyrKroRunScope& operator=(const VyrKroRunScope&) = delete;

  // Number of the innermost open run, 0 outside any. Numbers grow and are never given again.
  static int GetCurrent();
  // 0 always counts as open.
  static bool IsOpen(int run);
};
