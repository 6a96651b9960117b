#pragma once
#include "VyrForward.h"

class JoinCells;

// Tells the journal of a join what became of the cells of the inputs.
void MakeJoinReport(const JoinCells& cells);
