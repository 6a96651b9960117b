#pragma once
#include <cstring>

#include "VyrEnvironment.h"

// A debug switch of the healing counts when its value is exactly the given word.
inline bool VyrTopHealIsSwitched(const char* name, const char* word = "Yes") {
  const char* const text = VyrKroDebugAvailable() ? VyrMathDebug::_stringGetEnv(name) : nullptr;
  return text && std::strcmp(text, word) == 0;
}
