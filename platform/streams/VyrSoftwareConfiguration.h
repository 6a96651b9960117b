#pragma once
#include "VyrKroUseCounted.h"

// Level of the build; every change holds at it.
inline constexpr short VyrNewestKroLevel = 32000;

// Carries the version level of a model. One is shared by the operators, journals and data of a run; nobody owns it,
// holders count. Null stands for the newest level nearly everywhere.
class VyrSoftwareConfiguration : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrSoftwareConfiguration, VyrKroUseCounted)
  explicit VyrSoftwareConfiguration(short level = VyrNewestKroLevel) : level_(level) {}
  short GetLevel() const { return level_; }
  void SetLevel(short level) { level_ = level; }

private:
  short level_;
};

// The level at which a run works, compared with the constants. The name says only who asks.
inline short GetKroLevel(const VyrSoftwareConfiguration* configuration, const char*) {
  return configuration ? configuration->GetLevel() : VyrNewestKroLevel;
}
inline short GetHqtKroLevel() {
  return VyrNewestKroLevel;
}

// Threshold that replaces a feature's constant, -2 for none. The environment variable of the feature's name wins.
// Callers read it once for the process.
int Get_BOO_Versionning_KroLevel(const char* feature);

// Released by the caller.
VyrSoftwareConfiguration* VyrCreateSoftwareConfiguration();
// The same counting for a pointer that may be null.
void VyrSoftwareConfigurationAddRef(VyrSoftwareConfiguration* configuration);
void VyrSoftwareConfigurationRelease(VyrSoftwareConfiguration* configuration);
// Tells that a feature is in use, before its level is asked. Nothing needs to know it yet.
inline void VyrKroUpdateConfiguration(VyrSoftwareConfiguration*, const char*) {}

// 1 from level 8000 on: an edge curve carries one curve for each distinct surface of its faces.
int VyrFatEdgeFixed(const VyrSoftwareConfiguration* configuration, int option = 1);
// Whether a change of that week is active: all are.
inline int GetWeekVersioning(const char*, int, const char*, int = 1) {
  return 1;
}
// Whether the configuration belongs to one line of fixes: none does.
inline bool RZBHFR22SP4(const VyrSoftwareConfiguration*) {
  return false;
}
inline bool RZBHFR25SP4(const VyrSoftwareConfiguration*) {
  return false;
}

// Text of a level in a generated scenario, null for none.
const char* GetLevelText(short level);
// Name of the running test scenario, from the environment variable VyrTestScenario. False when there is none or when it
// does not fit.
bool GetTestScenarioName(char* name, int size);
