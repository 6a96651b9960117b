#pragma once
#include "VyrBaseUnknown.h"

// Ties an attribute class to the key of its streamed form; found by that key. It has no operation of its own.
class VyrIKroDomainBinder : public VyrBaseUnknown {
public:
  VYR_META_CLASS(VyrIKroDomainBinder, VyrBaseUnknown)
};

inline constexpr GUID IID_VyrIKroDomainBinder("VyrIKroDomainBinder");
