#pragma once

// On when the environment variable VyrDevelopmentStage is "TRUE". Off in normal use: no debug switch is then read.
bool VyrDevelopmentStage(int unused = 0);
bool VyrKroDebugAvailable();

// A run of an operator asks many hundred times: the environment is read when it is held, and not again until it is let
// go.
void VyrHoldDevelopmentStage();
void VyrLetDevelopmentStageGo();
