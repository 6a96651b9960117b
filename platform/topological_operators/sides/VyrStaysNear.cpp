/*
 * Samples each edge of a face at five evenly spaced parameters and checks that the surface has a
 * foot for every sample within reach; one failure makes the answer no, and a face without edges
 * gives yes.
 */
#include "VyrStaysNear.h"

#include <algorithm>
#include <array>

#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrSurface.h"

bool VyrStaysNear(const VyrFace& face, const VyrSurface& surface, double reach) {
  VyrListPtrVyrCell edges;
  face.GetAllCells(edges, 1);
  return std::ranges::all_of(edges, [&](const VyrCell* cell) {
    const auto* const edge = static_cast<const VyrEdge*>(cell);
    return std::ranges::all_of(std::array{0.0, 0.25, 0.5, 0.75, 1.0}, [&](double ratio) {
      VyrCrvParam at;
      at.SetParam(ratio, edge->GetLimits());
      const VyrMathPoint point = edge->GetCurve()->EvalPoint(at);
      VyrSurParam foot;
      return surface.GetParam(point, foot) && surface.EvalPoint(foot).DistanceTo(point) <= reach;
    });
  });
}
