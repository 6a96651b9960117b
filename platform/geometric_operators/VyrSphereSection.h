#pragma once
#include <vector>

#include "VyrForward.h"
#include "VyrSurLimits.h"
#include "VyrTracer.h"

// The curves in which a surface meets a sphere, within the limits. They end exactly there: what is beyond a side
// belongs to the next face, also when it stays close beside. The first unknowns are u and v on the surface.
std::vector<std::vector<VyrTraceNode>> VyrFindSphereSection(VyrSurface* surface, const VyrSurLimits& limits,
                                                            VyrSphere* sphere);
