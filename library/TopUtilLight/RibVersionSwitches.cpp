/*
 * Answers version questions through VyrIsAtLevel or a plain null test, and offers a stop for
 * debugging.
 */
#include "RibVersionSwitches.h"

#include "VyrIsAtLevel.h"
#include "VyrKroActivateDebug.h"
#include "VyrKronull.h"
#include "VyrTrace.h"

bool VyrTopCheckRibVersion(int level, VyrSoftwareConfiguration* configuration, const char*) {
  return VyrIsAtLevel(configuration, level);
}

VyrSoftwareConfiguration* GetControlledConfiguration_R19SP4Deployment(VyrSoftwareConfiguration* configuration) {
  const bool isRecent = configuration && VyrIsAtLevel(configuration, VyrKroVersionLevel_VariousWBZ_DeployConfigR19SP4);
  return isRecent ? configuration : nullptr;
}

bool VyrVarRlm_MergeEdForDraft(VyrSoftwareConfiguration* configuration) {
  if (!configuration) VyrKronull();
  return configuration != nullptr;
}

void SetACheckPoint() {
  if (!VyrTrace("CheckPtDebug", "Arret pour debug", 0, "STDERR").IsActive()) return;
  const int mode = VyrKroActivateDebug::GetDebugMode();
  // Mode 1 is set just for the check point. The old mode is read beforehand and put back, so later
  // code runs as before.
  VyrKroActivateDebug::SetDebugMode(1);
  VyrKroActivateDebug::CheckPoint("CheckPoint");
  VyrKroActivateDebug::SetDebugMode(mode);
}
