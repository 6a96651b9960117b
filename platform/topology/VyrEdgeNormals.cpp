/*
 * Collects surface normals at a place of an edge by going through the p-curves among its curve's
 * members and evaluating the surface under each. The directions alone come from the same walk, in
 * the same order.
 */
#include "VyrEdgeNormals.h"

#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrPCurve.h"
#include "VyrSurface.h"

std::vector<VyrMathLine> VyrGetNormalLines(const VyrEdge& edge, const VyrCrvParam& at) {
  std::vector<VyrMathLine> normals;
  const VyrEdgeCurve* const curve = edge.GetCurve();
  // Members count from 1, and the first null ends the walk.
  for (int i = 1; const VyrCurve* const side = curve->GetCurve(i); ++i) {
    const auto* const pcurve = VyrAs<const VyrPCurve>(side);
    if (!pcurve) continue;
    const VyrSurParam there = pcurve->EvalSurParam(curve->ConvertParam(at, pcurve));
    VyrMathVector du, dv;
    pcurve->GetSurface()->EvalFirstDerivatives(there, du, dv);
    // Parallel or zero derivatives give no length here, so the list can be shorter than the number
    // of p-curves.
    VyrMathVector normal = du ^ dv;
    if (normal.Normalize() > 0) normals.emplace_back(pcurve->GetSurface()->EvalPoint(there), normal);
  }
  return normals;
}

std::vector<VyrMathVector> VyrGetNormals(const VyrEdge& edge, const VyrCrvParam& at) {
  std::vector<VyrMathVector> normals;
  for (const VyrMathLine& line : VyrGetNormalLines(edge, at)) normals.push_back(line.GetDirection());
  return normals;
}
