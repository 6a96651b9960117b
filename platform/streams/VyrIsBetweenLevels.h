#pragma once
#include "VyrIsAtLevel.h"

// Some changes also hold in one line of fixes before their level, from its first level to its last.
inline bool VyrIsBetweenLevels(const VyrSoftwareConfiguration* configuration, int first, int last) {
  return VyrIsAtLevel(configuration, first) && !VyrIsAtLevel(configuration, last + 1);
}
