#include "RibVersionSwitches.h"

#include "VyrKroActivateDebug.h"
#include "VyrKroVersionLevels.h"
#include "VyrKronull.h"
#include "VyrSoftwareConfiguration.h"
#include "VyrTrace.h"

bool VyrTopCheckRibVersion(int level, VyrSoftwareConfiguration* configuration, const char* tag) {
  return GetKroLevel(configuration, tag) >= level;
}

VyrSoftwareConfiguration* GetControlledConfiguration_R19SP4Deployment(VyrSoftwareConfiguration* configuration) {
  const bool isRecent =
      configuration && GetKroLevel(configuration, "Dummy") >= VyrKroVersionLevel_VariousWBZ_DeployConfigR19SP4;
  return isRecent ? configuration : nullptr;
}

bool VyrVarRlm_MergeEdForDraft(VyrSoftwareConfiguration* configuration) {
  if (!configuration) VyrKronull();
  return configuration != nullptr;
}

void SetACheckPoint() {
  if (!VyrTrace("CheckPtDebug", "Arret pour debug", 0, "STDERR").IsActive()) return;
  const int mode = VyrKroActivateDebug::GetDebugMode();
  VyrKroActivateDebug::SetDebugMode(1);
  VyrKroActivateDebug::CheckPoint("CheckPoint");
  VyrKroActivateDebug::SetDebugMode(mode);
}
