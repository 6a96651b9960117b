#include "VyrErrors.h"
#include "VyrGMPolyBasicGeoServices.h"
#include "VyrGMPolyDirectionalParallelTopOper.h"
#include "VyrGMPolyDistanceBodyBody.h"
#include "VyrPolyCutOper.h"
#include "VyrPolyDisconnectShellOper.h"
#include "VyrPolyDisconnectWireOper.h"
#include "VyrPolyJoinOper.h"
#include "VyrPolyLayDownOper.h"
#include "VyrPolyProjectOper.h"

// Operations whose turn has not come.

bool VyrGMPolyBasicGeoServices::LocateVertexOnPolyFaces(VyrSoftwareConfiguration*, VyrVertex*, const VyrListPtrVyrFace&,
                                                        double, VyrSurParam&, int&, VyrCrvParam&, VyrEdge*&) {
  VyrThrowNotImplemented();
}

VyrPolyTopOper* VyrCreatePolyBodyIntersectTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrPolyTopOper* VyrCreatePolyBodyIntersectWireTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrPolyTopOper* VyrCreatePolyBoundaryTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrDomain*, VyrCell*, int) {
  VyrThrowNotImplemented();
}
VyrPolyLayDownOper* VyrCreatePolyLayDownTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrPolyProjectOper* VyrCreatePolyDirectionalProjectionTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*,
                                                              const VyrMathDirection*) {
  VyrThrowNotImplemented();
}
VyrPolyProjectOper* VyrCreatePolyNormalProjectionTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrPolyCutOper* VyrCreatePolySplitShellTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*, int) {
  VyrThrowNotImplemented();
}
VyrPolyCutOper* VyrCreatePolySplitWireTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*, int) {
  VyrThrowNotImplemented();
}
VyrPolyCutOper* VyrCreatePolyTrimShellsTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*, int, int) {
  VyrThrowNotImplemented();
}
VyrPolyCutOper* VyrCreatePolyTrimWiresTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*, int, int) {
  VyrThrowNotImplemented();
}
VyrPolyDisconnectShellOper* VyrCreatePolyDisconnectShellTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrPolyDisconnectWireOper* VyrCreatePolyDisconnectWireByVtx(VyrGeoFactory*, VyrTopData*, VyrBody*, VyrBody*) {
  VyrThrowNotImplemented();
}
VyrGMPolyDirectionalParallelTopOper* VyrCreatePolyDirectionalParallelTopOper(VyrGeoFactory*, VyrTopData*, VyrBody*,
                                                                             VyrBody*, const VyrMathDirection*) {
  VyrThrowNotImplemented();
}
VyrGMPolyDistanceBodyBody* VyrCreateGMPolyDistanceBodyBodyOp(VyrGeoFactory*, VyrSoftwareConfiguration*, VyrBody*,
                                                             VyrBody*, const VyrListPtrVyrCell&,
                                                             const VyrListPtrVyrCell&) {
  VyrThrowNotImplemented();
}
