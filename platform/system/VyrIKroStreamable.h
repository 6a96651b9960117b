#pragma once
#include "VyrBaseUnknown.h"

class VyrExtKroReplay;

// Gives the replay factory of a library.
class VyrIKroStreamable : public VyrBaseUnknown {
public:
  VYR_META_CLASS(VyrIKroStreamable, VyrBaseUnknown)
  // The caller takes a reference on the answer, which outlives this component.
  virtual VyrExtKroReplay* GetReplayFactory(int kind) = 0;
};

inline constexpr GUID IID_VyrIKroStreamable("VyrIKroStreamable");
