#pragma once
#include "VyrSurParam.h"

// A start on each of three surfaces.
class VyrInitialPoint3Sur {
public:
  VyrInitialPoint3Sur(const VyrSurParam& on1, const VyrSurParam& on2, const VyrSurParam& on3) : params{on1, on2, on3} {}
  VyrSurParam params[3];
};
