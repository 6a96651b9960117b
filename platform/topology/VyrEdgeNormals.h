#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathVector.h"

// Normals of the surfaces on both sides of an edge there, none where a surface has none.
std::vector<VyrMathVector> VyrGetNormals(const VyrEdge& edge, const VyrCrvParam& at);
