#pragma once
#include "VyrTopHealState.h"

// As dumps of healed cells show it.
const char* VyrTopHealGetStateText(VyrTopHealState state);
