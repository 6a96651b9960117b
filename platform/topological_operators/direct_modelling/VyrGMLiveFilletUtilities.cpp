#include "VyrGMLiveFilletUtilities.h"

#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrStatus.h"
#include "VyrSurface.h"

// Along an arc the normal's tip moves as the point does, smaller by the radius.
int VyrGMLiveFilletUtilities::ComputeConvexityAndRadius(VyrMathPoint points[2], VyrMathDirection normals[2],
                                                        double tolerance, double, VyrFilletRadiusType, double& radius,
                                                        void*) {
  const double chord = points[0].DistanceTo(points[1]), turn = (normals[1] - normals[0]).Norm();
  if (chord <= tolerance || turn * VyrMathInfinite <= chord) return E_FAIL;
  radius = chord / turn;
  return 0;
}

int VyrGMLiveFilletUtilities::GetCircularIsopar(VyrFace* face, const VyrCrvParam& at, VyrEdgeCurve* curve,
                                                VyrIsoParameter& iso, void*) {
  VyrSurParam onFace;
  if (!face || !curve || face->GetSurface()->GetParam(curve->EvalPoint(at), onFace) == 0) return E_FAIL;
  for (const VyrIsoParameter kind : {VyrIsoU, VyrIsoV}) {
    const std::unique_ptr<VyrMathCurve> section(face->GetSurface()->CreateIsoCurve(onFace, kind));
    if (!section || !section->IsATypeOf(VyrMathCircle::kTypeId)) continue;
    iso = kind;
    return 0;
  }
  return E_FAIL;
}
