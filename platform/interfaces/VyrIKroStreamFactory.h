#pragma once
#include "VyrBaseUnknown.h"

// Under this interface the class dictionary finds a library's replay factory. It has no operation of its own.
class VyrIKroStreamFactory : public VyrBaseUnknown {
public:
  VYR_META_CLASS(VyrIKroStreamFactory, VyrBaseUnknown)
};

inline constexpr GUID IID_VyrIKroStreamFactory("VyrIKroStreamFactory");
