/*
 * Takes over the function to be sampled and releases it on destruction; Compute goes straight to
 * VyrThrowNotImplemented and leaves the list of solutions untouched.
 */
#include "VyrGeodesicParallelComputer.h"

#include "VyrErrors.h"
#include "VyrMathQuickDiscretizeFunctionX.h"

VyrGeodesicParallelComputer::VyrGeodesicParallelComputer(VyrSoftwareConfiguration*, VyrGeoFactory*, VyrCurve*,
                                                         VyrCrvLimits&, int, unsigned char, VyrSurface*, VyrSurLimits&,
                                                         int, unsigned char, VyrMathSetOfPointsND*,
                                                         VyrMathQuickDiscretizeFunctionX* function, unsigned char)
    : function_(function) {}

// Defined here because deleting through the unique_ptr needs the complete function type, which
// this file includes.
VyrGeodesicParallelComputer::~VyrGeodesicParallelComputer() = default;

void VyrGeodesicParallelComputer::Compute(VyrListPtr<VyrConnectSolution>&) {
  VyrThrowNotImplemented();
}
