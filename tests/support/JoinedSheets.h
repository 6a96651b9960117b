#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"

// The faces of a body, each moved by its shift as a sheet of its own, and joined again over the gaps that this leaves.
// The result belongs to the caller.
VyrBody* JoinShiftedFaces(VyrBody* body, const std::vector<VyrMathVector>& shifts, double tolerance);
