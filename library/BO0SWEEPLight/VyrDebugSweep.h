#pragma once
#include <vector>

#include "VyrKroVirtual.h"
#include "VyrTrace.h"

// Debug switches of the sweeps, each a trace on the standard output, off unless debugging is available. The variable of
// a switch's own name turns it on, and so does the list in "SweepTrace": names with commas between them, each perhaps
// with "=" and a value, which means nothing.
class VyrDebugSweep : public VyrKroVirtual {
public:
  VYR_META_CLASS(VyrDebugSweep, VyrKroVirtual)
  VyrDebugSweep();

  int GetNumber() const { return static_cast<int>(traces_.size()); }
  // Counted from 0; empty outside.
  const char* GetName(int i) const;
  const char* GetComment(int i) const;

  short SweepActive() const { return traces_[0].IsActive(); }
  short RelimitActive() const { return traces_[1].IsActive(); }
  short GraphActive() const { return traces_[2].IsActive(); }
  short TspcActive() const { return traces_[3].IsActive(); }
  short TspcswActive() const { return traces_[4].IsActive(); }
  short UseOtherRelimit() const { return traces_[5].IsActive(); }
  short NamingActive() const { return traces_[6].IsActive(); }

private:
  std::vector<VyrTrace> traces_;
};

// The one of the process, made when first asked for.
VyrDebugSweep* GetVyrDebugSweep();
