/*
 * Stands in for tools that compute no explicit function, and owns one that is set.
 */
#include "VyrDistanceToolProtected.h"

#include "VyrMathQuickDiscretizeFunctionX.h"

void VyrDistanceToolProtected::ComputeExplicitFunction(VyrSoftwareConfiguration*, VyrGeoFactory*,
                                                       VyrParallelConnectTool*, VyrRawColldouble&) {}

void VyrDistanceToolProtected::SetExplicitFunction(VyrMathQuickDiscretizeFunctionX* function) {
  // Resetting to the pointer already held would delete the function in use.
  if (function != function_.get()) function_.reset(function);
}
