#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrMathLine.h"

// Normals of the surfaces on both sides of an edge there, none where a surface has none. As lines they start where the
// edge lies on each surface: over a gap these places are apart.
std::vector<VyrMathLine> VyrGetNormalLines(const VyrEdge& edge, const VyrCrvParam& at);
std::vector<VyrMathVector> VyrGetNormals(const VyrEdge& edge, const VyrCrvParam& at);
