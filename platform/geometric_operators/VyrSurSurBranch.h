#pragma once
#include <vector>

#include "VyrTracer.h"

// One continuous branch of an intersection. It ends at the limits, at its own start, or where branches cross. The
// unknowns of its nodes are u and v on the first surface, then on the second one; closed directions are not wrapped.
struct VyrSurSurBranch {
  std::vector<VyrTraceNode> nodes;
  bool closed = false;
  // The surfaces touch along it instead of crossing.
  bool touches = false;
};
