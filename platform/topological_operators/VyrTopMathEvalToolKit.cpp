#include "VyrTopMathEvalToolKit.h"

#include "VyrErrors.h"

int VyrTopMathEvalToolKit::EvalTangent(VyrEdge*, const VyrCrvParam&, VyrMathVector&) {
  VyrThrowNotImplemented();
}

int VyrTopMathEvalToolKit::EvalNormal(VyrFace*, const VyrSurParam&, VyrMathVector&) {
  VyrThrowNotImplemented();
}

VyrTopMathEvalToolKit* VyrCreateTopMathEvalToolKit(VyrGeoFactory*, VyrTopData*) {
  VyrThrowNotImplemented();
}
