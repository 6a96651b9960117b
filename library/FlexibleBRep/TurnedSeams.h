#pragma once
#include <vector>

#include "VyrFlexiblePlusInputs.h"

// The line between the halves of a round wall may lie anywhere on it. Where another hole ends on that line, its rim
// says where the line lies once the wall has moved. Answers the lines that then have to turn round the wall, each with
// its whole motion; none when all may go with the wall, or when one would have to lie in two places.
std::vector<VyrFlexibleSet<VyrEdge>> FindTurnedSeams(VyrBody& body, VyrSoftwareConfiguration* configuration,
                                                     const VyrFlexibleSet<VyrFace>& moved);
