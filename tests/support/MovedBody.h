#pragma once
#include "VyrForward.h"
#include "VyrMathTransformation.h"

// A copy of a body in another place. It belongs to the caller.
VyrBody* MakeMoved(VyrBody* body, const VyrMathTransformation& motion);
