#pragma once
#include <vector>

#include "VyrForward.h"

// An edge as a domain runs through it.
struct VyrTrailStep {
  const VyrVertex* from;
  const VyrVertex* to;
};

// True when each step begins where the one before has ended.
bool VyrIsTrail(const std::vector<VyrTrailStep>& steps);
// Order (indices from 0) in which the steps run head to tail, each once; empty when there is none. The first step stays
// first where that is possible, and of several ways on the next one in the given order is taken.
std::vector<int> VyrFindTrail(const std::vector<VyrTrailStep>& steps);
