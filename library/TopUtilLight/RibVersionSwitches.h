#pragma once
#include "VyrForward.h"

// What VyrIsAtLevel answers, for hosts. The name that they give changes nothing.
bool VyrTopCheckRibVersion(int level, VyrSoftwareConfiguration* configuration, const char* name);
// The configuration itself when it is recent enough to be handed on to geometric operators, else null.
VyrSoftwareConfiguration* GetControlledConfiguration_R19SP4Deployment(VyrSoftwareConfiguration* configuration);
// True for any configuration; asked by hosts.
bool VyrVarRlm_MergeEdForDraft(VyrSoftwareConfiguration* configuration);
// Stops at a debugger's check point when the trace CheckPtDebug is active.
extern "C" void SetACheckPoint();
