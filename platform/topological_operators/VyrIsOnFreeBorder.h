#pragma once
#include "VyrForward.h"

// The vertex lies on a free border of the shell or the body, without being a vertex of it.
bool VyrIsOnFreeBorder(VyrVertex* vertex, const VyrTopology* within);
