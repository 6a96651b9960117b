#pragma once
#include <vector>

#include "VyrForward.h"

// For GetBreaks of a surface in a closed direction: the places inside one turn, and the seam, come back with every
// turn. Appends those strictly inside the range.
void VyrAddBreaksOfTurns(const VyrSurface& surface, int direction, const std::vector<double>& inside, double low,
                         double high, std::vector<double>& breaks);
