/*
 * Construction takes the whole argument list and keeps none of it; Compute ends in
 * VyrThrowNotImplemented and leaves the caller's list of solutions as it was.
 */
#include "VyrEuclidianParallelComputer.h"

#include "VyrErrors.h"

VyrEuclidianParallelComputer::VyrEuclidianParallelComputer(VyrSoftwareConfiguration*, VyrGeoFactory*, VyrCurve*,
                                                           VyrCrvLimits&, int, unsigned char, VyrSurface*,
                                                           VyrSurLimits&, int, unsigned char, VyrParallelConnectTool*,
                                                           VyrMathSetOfPointsND*, unsigned char) {}

void VyrEuclidianParallelComputer::Compute(VyrListPtr<VyrConnectSolution>&) {
  VyrThrowNotImplemented();
}
