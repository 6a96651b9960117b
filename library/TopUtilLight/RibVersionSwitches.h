#pragma once
#include "VyrForward.h"

// True when the configuration's level is at or above the given one; the tag says who asks.
bool VyrTopCheckRibVersion(int level, VyrSoftwareConfiguration* configuration, const char* tag);
// The configuration itself when it is recent enough to be handed on to geometric operators, else null.
VyrSoftwareConfiguration* GetControlledConfiguration_R19SP4Deployment(VyrSoftwareConfiguration* configuration);
// True for any configuration; asked by hosts.
bool VyrVarRlm_MergeEdForDraft(VyrSoftwareConfiguration* configuration);
// Stops at a debugger's check point when the trace CheckPtDebug is active.
extern "C" void SetACheckPoint();
