/*
 * Represents a solution point on an edge by its curve parameter, from which coordinates and
 * factory points are derived on demand. It can also tell whether the place coincides with one of
 * the edge's end vertices, and then offers a place on that vertex. All of this needs a cell of
 * dimension 1 with a curve; otherwise the answers are empty or null.
 */
#include "SolutionPointOnEdge.h"

#include "SolutionPointOnVertex.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrMassProperties1D.h"
#include "VyrPointOnCurve.h"
#include "VyrVertex.h"

namespace {

// The dimension is checked before the cast, so a null cell or one of another kind gives null.
VyrEdgeCurve* GetCurve(const VyrCell* cell) {
  return cell && cell->GetDimension() == 1 ? static_cast<const VyrEdge*>(cell)->GetCurve() : nullptr;
}

}  // namespace

SolutionPointOnEdge::SolutionPointOnEdge(VyrGeoFactory* factory, VyrEdge* edge, const VyrCrvParam& param,
                                         VyrSoftwareConfiguration* configuration)
    : SolutionPointOnCell(factory, edge, configuration), param_(param) {}

VyrRef<SolutionPointOnEdge> SolutionPointOnEdge::Create(VyrGeoFactory* factory, VyrEdge* edge, const VyrCrvParam& param,
                                                        VyrSoftwareConfiguration* configuration) {
  if (!VyrDistanceUtilities::IsCompositeSolutionActivated(configuration)) return nullptr;
  return VyrRef<SolutionPointOnEdge>::Adopt(new SolutionPointOnEdge(factory, edge, param, configuration));
}

VyrPoint* SolutionPointOnEdge::CreatePoint() {
  VyrEdgeCurve* const curve = GetCurve(cell_);
  return curve && factory_ ? factory_->CreatePointOnCurve(curve, param_) : nullptr;
}

std::optional<VyrMathPoint> SolutionPointOnEdge::ComputeMathPoint() {
  const VyrEdgeCurve* const curve = GetCurve(cell_);
  if (!curve) return std::nullopt;
  return curve->EvalPoint(param_);
}

VyrRef<SolutionPointOnVertex> SolutionPointOnEdge::GetCoincidentVertexPoint() {
  VyrEdgeCurve* const curve = GetCurve(cell_);
  const VyrMathPoint* const place = GetMathPoint();
  if (!curve || !place || !factory_) return nullptr;
  const auto* const edge = static_cast<const VyrEdge*>(cell_);
  VyrVertex* vertices[2] = {};
  VyrCrvParam ends[2];
  edge->GetVertices(vertices[0], vertices[1]);
  edge->GetEndParams(ends[0], ends[1]);

  const double resolution = factory_->GetResolution();
  VyrMassProperties1D lengths(configuration_, curve);
  // The start is tried before the end, and the first vertex that passes both tests is taken.
  for (int end : {0, 1}) {
    VyrPoint* const point = vertices[end] ? vertices[end]->GetPoint() : nullptr;
    // The square is compared with a length on purpose: vertices may lie off their curve by a gap.
    if (!point || point->GetMathPoint().SquareDistanceTo(*place) > resolution) continue;
    // Nearness in space is not enough: where a curve comes back close to its own end, the place
    // may be near the vertex yet far from it along the curve. With a resolution of 0.001, a gap of
    // 0.03 passes the test above (0.0009), but a length of 0.03 fails here.
    if (std::abs(lengths.GetLengthFromParams(ends[end], param_)) > resolution) continue;
    return SolutionPointOnVertex::Create(factory_, vertices[end], point, configuration_);
  }
  return nullptr;
}
