#pragma once
#include "VyrForward.h"

// Makes the operator that tells, in the journal of the data, how sharply the new edges of a wire body meet their
// neighbours: each creation without a number gets 3 when the edge goes on smoothly at both ends, 4 when at one only, 5
// when at none. A free end counts as smooth. The caller deletes it; null without journal or body.
VyrTopOperator* VyrCreateSharpnessJournalInfoBuilder(VyrTopData* data, VyrBody* result, int, int, int, double angle);
