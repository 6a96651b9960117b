/*
 * Defines two factory functions that read none of their arguments and go straight to
 * VyrThrowNotImplemented. They have no return statement, so they rely on that call not coming
 * back.
 */
#include "VyrErrors.h"
#include "VyrGMPolyDirectionalParallelTopOper.h"
#include "VyrGMPolyDistanceBodyBody.h"

// Operations whose turn has not come.

VyrGMPolyDirectionalParallelTopOper* VyrCreatePolyDirectionalParallelTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*,
                                                                             VyrBody*, const VyrMathDirection*) {
  VyrThrowNotImplemented();
}
VyrGMPolyDistanceBodyBody* VyrCreateGMPolyDistanceBodyBodyOp(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrBody*,
                                                             VyrBody*, const VyrListPtrVyrCell&,
                                                             const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}
