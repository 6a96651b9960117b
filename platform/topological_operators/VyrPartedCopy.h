#pragma once
#include "VyrForward.h"

// A copy of the body whose shells are parted along the cells of the other body that lie on them. The cutting edges
// bound the pieces; both bodies stay as they are. Barriers and packs of the shells last until VyrForgetParting. Reports
// into the data's journal.
VyrBody* VyrMakePartedCopy(VyrBody* body, VyrBody* cutting, VyrTopData* data);
void VyrForgetParting(VyrBody* parted);
