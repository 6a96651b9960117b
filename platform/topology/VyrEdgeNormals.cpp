#include "VyrEdgeNormals.h"

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

std::vector<VyrMathVector> VyrGetNormals(const VyrEdge& edge, const VyrCrvParam& at) {
  std::vector<VyrMathVector> normals;
  const VyrEdgeCurve* const curve = edge.GetCurve();
  for (int i = 1; const VyrCurve* const side = curve->GetCurve(i); ++i) {
    const auto* const pcurve = VyrAs<const VyrPCurve>(side);
    if (!pcurve) continue;
    VyrMathVector du, dv;
    pcurve->GetSurface()->EvalFirstDerivatives(pcurve->EvalSurParam(curve->ConvertParam(at, pcurve)), du, dv);
    VyrMathVector normal = du ^ dv;
    if (normal.Normalize() > 0) normals.push_back(normal);
  }
  return normals;
}
