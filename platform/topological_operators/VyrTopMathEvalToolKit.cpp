/*
 * Turns the yes or no of an edge or face evaluation into a status: 0 on success, E_FAIL if the
 * pointer is null or the evaluation fails.
 */
#include "VyrTopMathEvalToolKit.h"

#include "VyrEdge.h"
#include "VyrFace.h"
#include "VyrStatus.h"

int VyrTopMathEvalToolKit::EvalTangent(VyrEdge* edge, const VyrCrvParam& at, VyrMathVector& tangent) {
  return edge && edge->GetTangent(at, tangent) ? 0 : E_FAIL;
}

int VyrTopMathEvalToolKit::EvalNormal(VyrFace* face, const VyrSurParam& at, VyrMathVector& normal) {
  return face && face->EvalNormal(at, normal) ? 0 : E_FAIL;
}

VyrTopMathEvalToolKit* VyrCreateTopMathEvalToolKit(VyrGeoFactory*, VyrTopData*) {
  return new VyrTopMathEvalToolKit;
}
