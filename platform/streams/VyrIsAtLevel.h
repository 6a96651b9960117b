#pragma once
#include "VyrKroVersionLevels.h"
#include "VyrSoftwareConfiguration.h"

// True when a change holds for the run: older models keep what was done before it.
//
//   if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_Join_UniqueCreationMethod)) …
inline bool VyrIsAtLevel(const VyrSoftwareConfiguration* configuration, int level) {
  return GetKroLevel(configuration, "") >= level;
}
