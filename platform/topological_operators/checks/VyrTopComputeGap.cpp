/*
 * Measures how far apart the curves gathered in an edge, or the points gathered in a vertex, lie
 * from each other. RunOperator settles which cells to measure and stores one gap for each edge and
 * vertex among them. The getters compute nothing new and read what the last run left, so the
 * operator has to run before they are asked.
 */
#include "VyrTopComputeGap.h"

#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveQuality.h"
#include "VyrGeoFactory.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrVertex.h"

namespace {

double MeasureEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, const VyrEdge& edge) {
  VyrEdgeCurve* const curve = edge.GetCurve();
  // A gap needs two curves to lie between, so an edge with one curve or none counts as 0.
  if (!curve || curve->GetNbCurves() < 2) return 0;
  VyrEdgeCurveQuality quality(factory, configuration, curve, nullptr, nullptr);
  quality.SetLimits(edge.GetLimits());
  return quality.ComputeGlobalMaxGap();
}

// The places of a point on all curves that its edge curve gathers.
void AddPlaces(const VyrPointOnEdgeCurve& point, std::vector<VyrMathPoint>& places) {
  const VyrEdgeCurve* const curves = point.GetEdgeCurve();
  for (int i = 1; curves && i <= curves->GetNbCurves(); ++i) {
    VyrCrvParam at;
    // Curves on which the point has no parameter add no place, and so cannot widen the gap.
    if (point.GetCrvParamOn(curves->GetCurve(i), at)) places.push_back(curves->GetCurve(i)->EvalPoint(at));
  }
}

// The gap is the greatest distance between any two places. Places at 0, 0.01 and 0.03 on a line
// give 0.03. With fewer than two places it is 0. Squares are compared, so that one root at the end
// is enough.
double MeasureVertex(const VyrVertex& vertex) {
  std::vector<VyrMathPoint> places;
  const VyrPoint* const points = vertex.GetPoint();
  for (int i = 1; points && i <= points->GetNbPoints(); ++i) {
    const VyrPoint* const point = points->GetPoint(i);
    if (!point) continue;
    if (point->IsATypeOf(VyrPointOnEdgeCurve::kTypeId)) {
      AddPlaces(*static_cast<const VyrPointOnEdgeCurve*>(point), places);
    } else {
      places.push_back(point->GetMathPoint());
    }
  }
  double square = 0;
  for (const VyrMathPoint& a : places) {
    for (const VyrMathPoint& b : places) square = std::max(square, a.SquareDistanceTo(b));
  }
  return std::sqrt(square);
}

}  // namespace

// The factory is read at once for its resolution, which is the first value of the tolerance, so it
// must not be null.
VyrTopComputeGap::VyrTopComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body)
    : VyrTopOperator(factory, data), body_(body), tolerance_(factory->GetResolution()) {}

int VyrTopComputeGap::RunOperator() {
  measured_ = chosen_;
  // Unless only the chosen cells are wanted, they are dropped in favour of all edges and vertices
  // of the body.
  if (!onlyChosen_) {
    measured_.RemoveAll();
    body_->GetAllCells(measured_, 1);
    body_->GetAllCells(measured_, 0);
  }
  gaps_.clear();
  for (const VyrCell* cell : measured_) {
    if (!cell) continue;
    const int dimension = cell->GetDimension();
    if (dimension == 1) {
      gaps_[cell] = MeasureEdge(GetFactory(), GetSoftwareConfiguration(), *static_cast<const VyrEdge*>(cell));
    }
    if (dimension == 0) gaps_[cell] = MeasureVertex(*static_cast<const VyrVertex*>(cell));
  }
  return 0;
}

// A cell that was not measured gives 0, just like one without a gap, so 0 alone does not prove
// that a cell was looked at.
double VyrTopComputeGap::GetGap(VyrCell* cell) const {
  const auto found = gaps_.find(cell);
  return found == gaps_.end() ? 0 : found->second;
}

double VyrTopComputeGap::GetMaxGap(int dimension) const {
  double greatest = 0;
  for (const auto& [cell, gap] : gaps_) {
    if (cell->GetDimension() == dimension) greatest = std::max(greatest, gap);
  }
  return greatest;
}

// Follows measured_ and not the map, so the edges come in the order in which they were gathered. A
// gap equal to the tolerance still passes. Edges are appended to what the list already holds.
void VyrTopComputeGap::GetFaultyEdges(VyrListPtrVyrEdge& edges) const {
  for (VyrCell* cell : measured_) {
    if (cell && cell->GetDimension() == 1 && GetGap(cell) > tolerance_) edges.Append(static_cast<VyrEdge*>(cell));
  }
}

void VyrTopComputeGap::GetFaultyVertices(VyrListPtrVyrVertex& vertices) const {
  for (VyrCell* cell : measured_) {
    if (cell && cell->GetDimension() == 0 && GetGap(cell) > tolerance_) vertices.Append(static_cast<VyrVertex*>(cell));
  }
}

VyrTopComputeGap* VyrCreateComputeGap(VyrGeoFactory* factory, VyrTopData* data, VyrBody* body) {
  return new VyrTopComputeGap(factory, data, body);
}
