#pragma once
#include "VyrSoftwareConfiguration.h"

// Level from which a feature works: its constant, unless the environment names another one. Callers ask once for the
// process.
inline int VyrGetFeatureLevel(const char* feature, short constant) {
  const int moved = Get_BOO_Versionning_KroLevel(feature);
  return moved == -2 ? constant : moved;
}
