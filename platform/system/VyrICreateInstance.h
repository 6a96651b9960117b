#pragma once
#include "VyrBaseUnknown.h"

// Interface of creator classes.
class VyrICreateInstance : public VyrBaseUnknown {
public:
  VYR_META_CLASS(VyrICreateInstance, VyrBaseUnknown)
  // Stores a new object and answers 0.
  virtual int CreateInstance(void** out) = 0;
};

inline constexpr GUID IID_VyrICreateInstance("VyrICreateInstance");
