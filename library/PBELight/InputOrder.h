#pragma once
#include "VyrForward.h"

// The inputs of a join in an order of their own: the largest first, of one size the innermost. Where edges run
// side by side one of them gives its curve to both, and must be the same one in whatever order a host lists the inputs.
// Null bodies are left out.
VyrListPtrVyrBody VyrOrderInputs(const VyrListPtrVyrBody& bodies);
