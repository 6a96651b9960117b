#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"

// One body of sheets that may lie apart by the tolerance. The result belongs to the caller.
VyrBody* JoinSheets(VyrListPtrVyrBody sheets, double tolerance);

// The faces of a body, up to six, each moved its own way by one or two resolutions as a sheet of its own, and joined
// again over the gaps that this leaves. The result belongs to the caller.
VyrBody* JoinShiftedFaces(VyrBody* body);
// Each face by its own way.
VyrBody* JoinShiftedFaces(VyrBody* body, const std::vector<VyrMathVector>& shifts, double tolerance = 0.0075);
