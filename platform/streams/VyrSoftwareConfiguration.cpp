/*
 * Puts null checks around the counting of configurations and answers questions about levels and
 * the test scenario, partly from environment variables.
 */
#include "VyrSoftwareConfiguration.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <set>
#include <string>

#include "VyrEnvironment.h"
#include "VyrIsAtLevel.h"

int Get_BOO_Versionning_KroLevel(const char* feature) {
  // 32767 lies above the newest level, 32000, so a held back feature stays out of reach there
  // unless its environment variable sets a lower threshold.
  constexpr int kNone = -2, kNever = 32767;
  // These would change what trims, disconnections and projections do without being asked.
  static const std::set<std::string> heldBack = {"DisconnectShell_Journal_Imprint", "Projection_MostContinuous",
                                                 "Trim_UnknownPositionning"};
  if (!feature) return kNone;
  return VyrMathDebug::_integerGetEnv(feature, heldBack.count(feature) ? kNever : kNone);
}

VyrSoftwareConfiguration* VyrCreateSoftwareConfiguration() {
  return new VyrSoftwareConfiguration;
}

void VyrSoftwareConfigurationAddRef(VyrSoftwareConfiguration* configuration) {
  if (configuration) configuration->AddRef();
}

void VyrSoftwareConfigurationRelease(VyrSoftwareConfiguration* configuration) {
  if (configuration) configuration->Release();
}

int VyrFatEdgeFixed(const VyrSoftwareConfiguration* configuration, int) {
  return VyrIsAtLevel(configuration, 8000);
}

const char* GetLevelText(short level) {
  if (level <= 0) return nullptr;
  static std::mutex mutex;
  static std::map<short, std::string> texts;
  const std::lock_guard lock(mutex);
  // Map nodes do not move when others are added, so the returned text stays valid after the lock
  // is released.
  return texts.try_emplace(level, std::to_string(level)).first->second.c_str();
}

bool GetTestScenarioName(char* name, int size) {
  const char* scenario = VyrGetEnv("VyrTestScenario");
  // The length must stay below the size to leave room for the final zero: size 8 takes seven
  // characters. A negative size counts as 0, which fits nothing.
  if (!scenario || !*scenario || !name || std::strlen(scenario) >= static_cast<size_t>(std::clamp(size, 0, 256))) {
    return false;
  }
  std::strcpy(name, scenario);
  return true;
}
