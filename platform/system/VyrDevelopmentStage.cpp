#include "VyrDevelopmentStage.h"

#include <cstdlib>
#include <cstring>

bool VyrDevelopmentStage(int) {
  const char* value = std::getenv("VyrDevelopmentStage");
  return value && std::strcmp(value, "TRUE") == 0;
}

bool VyrKroDebugAvailable() {
  return VyrDevelopmentStage();
}
