#pragma once
#include "VyrForward.h"

// The cells of a shell on which an edge of a wire runs: the edge itself when it is one of the shell's, else what it
// lies on.
VyrListPtrVyrCell FindCarriers(VyrEdge* edge, VyrBody* shell);
