#pragma once

// On when the environment variable VyrDevelopmentStage is "TRUE". Off in normal use: no debug switch is then read.
bool VyrDevelopmentStage(int unused = 0);
bool VyrKroDebugAvailable();
