#pragma once
#include "VyrForward.h"

// Tangents of edges and normals of faces, for the printed checks of a replay. 0 is success.
class VyrTopMathEvalToolKit {
public:
  int EvalTangent(VyrEdge* edge, const VyrCrvParam& at, VyrMathVector& tangent);
  int EvalNormal(VyrFace* face, const VyrSurParam& at, VyrMathVector& normal);
};

VyrTopMathEvalToolKit* VyrCreateTopMathEvalToolKit(VyrGeoFactory* factory, VyrTopData* data);
