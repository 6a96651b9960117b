/*
 * Turns an edge into a polyline and answers distance queries on it. Create picks the settings,
 * fills points_ and params_, and returns null if that fails. The two arrays run in parallel: entry
 * i of one is the position and of the other the curve parameter of the same vertex, and segment i
 * joins vertices i and i + 1. Queries find a segment and a ratio along it, then interpolate the
 * parameter to get back from the polyline to the edge. CreateElements offers the same vertices and
 * segments as points and bars, which the converter later maps back to places on the edge.
 */
#include "VyrDistanceEdgeTess.h"

#include <algorithm>
#include <cmath>

#include "VyrCurveTessellatorInternal.h"
#include "VyrDistanceBarElements.h"
#include "VyrDistanceElementAccessor.h"
#include "VyrDistanceElementsInVoxelTree.h"
#include "VyrDistancePointConverter.h"
#include "VyrDistancePointElements.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrKroEdgeTess.h"
#include "VyrKroTessBody.h"
#include "VyrMathConstants.h"
#include "VyrStatus.h"
#include "VyrTolerance.h"

namespace {

// Walks the vertex indices from 0 to count - 1. The count is fixed when the iterator is made, and
// with a count of zero it is at its end at once.
class PolylineIterator : public VyrDistanceVertexIterator {
public:
  explicit PolylineIterator(int count) : count_(count) {}
  int GetIndex() const override { return index_; }
  void Begin() override { index_ = 0; }
  void Next() override { ++index_; }
  bool IsAtEnd() const override { return index_ >= count_; }

private:
  int index_ = 0;
  int count_;
};

// Maps an element back to a place on the edge by the vertex or segment index it carries. It keeps
// a reference to the tessellation, which must outlive it.
class EdgeConverter : public VyrDistancePointConverter {
public:
  explicit EdgeConverter(VyrDistanceEdgeTess& tessellation) : tessellation_(tessellation) {}
  int VisitEdgePoint(EdgePoint& element) override {
    return tessellation_.GetVertexPointOnCell(element.GetVertex(), place_);
  }
  int VisitEdgeBar(EdgeBar& element) override {
    VyrCrvParam param;
    bool isAtEnd;
    // The first element parameter serves as the ratio along the segment, 0 at its first vertex and
    // 1 at its second.
    if (tessellation_.GetSegmentParameter(element.GetSegment(), params_[0], param, isAtEnd) != S_OK) return E_FAIL;
    place_.SetOnEdge(static_cast<VyrEdge*>(tessellation_.GetCell()), param, point_, true, isAtEnd);
    return S_OK;
  }

private:
  VyrDistanceEdgeTess& tessellation_;
};

VyrMathPoint ToPoint(const double* coordinates) {
  return {coordinates[0], coordinates[1], coordinates[2]};
}

}  // namespace

VyrDistanceEdgeTess::VyrDistanceEdgeTess(VyrEdge* edge, VyrBody* body, bool allCells, VyrKroTessBody* tessBody,
                                         VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration)
    : VyrDistanceCellTess(body, allCells, configuration),
      edge_(edge),
      maxAngle_(VyrPI),
      tessBody_(tessBody),
      tolerance_(factory ? factory->GetTolerance() : VyrGetDefaultTolerance()) {}

VyrDistanceEdgeTess::~VyrDistanceEdgeTess() = default;

std::unique_ptr<VyrDistanceEdgeTess> VyrDistanceEdgeTess::Create(VyrEdge* edge, VyrBody* body, bool allCells,
                                                                 VyrKroTessBody* tessBody, VyrGeoFactory* factory,
                                                                 VyrSoftwareConfiguration* configuration) {
  VyrEdgeCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (!curve) return nullptr;
  std::unique_ptr<VyrDistanceEdgeTess> made(
      new VyrDistanceEdgeTess(edge, body, allCells, tessBody, factory, configuration));
  // The explicit move is needed because a conditional expression does not move a local variable by
  // itself, and a unique_ptr cannot be copied.
  return made->Tessellate(curve, edge->GetLimits()) ? std::move(made) : nullptr;
}

// With a tessellated body, the sag comes from that body and the angle is fixed; otherwise both are
// derived from the size of the edge's box and the configuration. Straight curves use the
// resolution and the sharpness angle in either case. Sets sagFactor_ as a side effect.
void VyrDistanceEdgeTess::ComputeTessSettings(VyrCurve* curve, double& sag, double& step, double& angle) {
  const double least = 10 * tolerance_.GetResolution();
  // Stays infinite, which means no limit on the step, unless the older algorithm sets one below.
  step = VyrMathInfinite;
  if (tessBody_) {
    sag = curve->IsStraight() ? tolerance_.GetResolution() : tessBody_->GetSag();
    angle = curve->IsStraight() ? tolerance_.GetSharpnessAngle() : VyrPIBY4;
    sagFactor_ = kTessBodySagFactor;
  } else {
    const bool isNew = VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_);
    VyrMathBox box;
    edge_->GetBoundingBox(box);
    const double size = box.GetSize().Norm();
    // A curved edge whose box has a diagonal of 400 gets a sag of 2 with the divisor 200, and a
    // step of 100 below.
    sag = curve->IsStraight() ? tolerance_.GetResolution()
                              : size / (isNew ? VyrDistanceUtilities::GetEdgeSagBoxFactor() : 200.0);
    if (!isNew) step = size / 4;
    angle =
        curve->IsStraight() ? tolerance_.GetSharpnessAngle() : VyrDistanceUtilities::GetTessMaxAngle(configuration_);
    sagFactor_ = 1.0;
  }
  angle = std::clamp(angle, VyrTessSettings::GetDefaultMaxAngleMin(), VyrTessSettings::GetDefaultMaxAngleMax());
  // The lower limits keep tiny edges from being cut into pieces near the resolution. With a
  // resolution of 0.001, a sag of 0.0004 becomes 0.01.
  sag = std::max(least, sag);
  step = std::max(least, step);
}

bool VyrDistanceEdgeTess::Tessellate(VyrCurve* curve, const VyrCrvLimits& limits) {
  double sag, step, angle;
  ComputeTessSettings(curve, sag, step, angle);
  if (tessBody_) {
    const VyrKroEdgeTess* polyline;
    // A stored polyline needs two points to form a segment; with fewer the edge is given up and
    // Create returns null.
    if (tessBody_->GetEdgeTess(edge_, polyline) != S_OK || polyline->GetNbPoints() < 2) return false;
    for (int i = 0; i < polyline->GetNbPoints(); ++i) {
      double coordinates[3];
      polyline->GetPoint(i).GetCoord(coordinates);
      points_.AddPoint(coordinates);
      const double param = polyline->GetParam(i).GetParam();
      // Parameters are stored as points with a single coordinate, added in step with points_ so
      // that the indices stay equal.
      params_.AddPoint(&param);
    }
  } else {
    VyrCurveTessellatorInternal tessellator(configuration_, sag, angle);
    if (!VyrDistanceUtilities::DoUseNewInitsAlgo(configuration_)) tessellator.SetStep(step);
    tessellator.AddCurve(curve, limits);
    tessellator.Run();
    if (!tessellator.GetPoints() || !tessellator.GetParameters()) return false;
    points_ = *tessellator.GetPoints();
    params_ = *tessellator.GetParameters();
  }
  // The sag used for tessellating was raised to at least ten resolutions, and the angle was
  // clamped. A straight curve does not depart from its chord, so the tighter values are recorded
  // for it instead.
  sag_ = curve->IsStraight() ? tolerance_.GetResolution() : sag;
  maxAngle_ = curve->IsStraight() ? tolerance_.GetSharpnessAngle() : angle;
  step_ = step;
  return points_.GetNumberOfPoints() > 0;
}

// The end vertices have one neighbour each. The first and last vertex are not linked to each
// other, even if the edge is closed.
void VyrDistanceEdgeTess::GetNeighbourVertices(int vertex, VyrRawCollint& neighbours) {
  if (vertex > 0) neighbours.Append(vertex - 1);
  if (vertex + 1 < GetVertexCount()) neighbours.Append(vertex + 1);
}

std::unique_ptr<VyrDistanceVertexIterator> VyrDistanceEdgeTess::CreateVertexIterator(bool) {
  return std::make_unique<PolylineIterator>(GetVertexCount());
}

VyrCell* VyrDistanceEdgeTess::GetCell() const {
  return edge_;
}

int VyrDistanceEdgeTess::GetVertexCount() const {
  return points_.GetNumberOfPoints();
}

int VyrDistanceEdgeTess::GetVertexPoint(int vertex, VyrMathPoint& point) {
  const double* const coordinates = points_.GetPoint(vertex);
  if (!coordinates) return E_FAIL;
  point = ToPoint(coordinates);
  return S_OK;
}

int VyrDistanceEdgeTess::GetVertexPointOnCell(int vertex, PointOnCellTess& place) {
  const double *const coordinates = points_.GetPoint(vertex), *const param = params_.GetPoint(vertex);
  if (!coordinates || !param) return E_FAIL;
  // Of five vertices, 0 and 4 count as ends of the edge; the parameter itself is not looked at.
  const bool isAtEnd = vertex == 0 || vertex == GetVertexCount() - 1;
  place.SetOnEdge(edge_, VyrCrvParam(*param, edge_->GetCurve()), ToPoint(coordinates), true, isAtEnd);
  return S_OK;
}

bool VyrDistanceEdgeTess::GetVertexTangent(int vertex, VyrMathDirection& tangent) {
  PointOnCellTess place;
  return GetVertexPointOnCell(vertex, place) == S_OK && place.EvalDirection(tangent);
}

// Returns true and fills the place only if some segment lies nearer than the root of squaredBound
// plus the sag. The distance is the smallest over all segments even when the result is false.
bool VyrDistanceEdgeTess::DistanceFrom(const VyrMathPoint& point, double squaredBound, double sag, bool,
                                       double& distance, PointOnCellTess& place) {
  double bound = std::sqrt(squaredBound) + sag, ratio = 0.0;
  int nearest = -1;
  VyrMathPoint foot;
  distance = VyrdoubleMax;
  for (int i = 0; i + 1 < GetVertexCount(); ++i) {
    double here, ratioHere;
    VyrMathPoint footHere;
    // The bound shrinks with each hit, so the last hit is the nearest. With squaredBound 4 and sag
    // 0.5 the bound starts at 2.5; segments at 3, 2.2 and 2.4 leave the second as nearest. On a
    // tie the earlier segment stays.
    if (GetSegmentDistance(i, point, bound, here, footHere, ratioHere)) {
      nearest = i;
      bound = here, ratio = ratioHere, foot = footHere;
    }
    distance = std::min(distance, here);
  }
  VyrCrvParam param;
  bool isAtEnd;
  if (nearest < 0 || GetSegmentParameter(nearest, ratio, param, isAtEnd) != S_OK) return false;
  place.SetOnEdge(edge_, param, foot, true, isAtEnd);
  if (VyrIsAtLevel(configuration_, VyrKroVersionLevel_DistBB_SkipOrthoCheckForInterior)) {
    const VyrMathVector along = ToPoint(points_.GetPoint(nearest)) - ToPoint(points_.GetPoint(nearest + 1));
    // A chord no longer than the resolution has no reliable direction, so none is set for it.
    if (along.SquareNorm() > tolerance_.GetSquareResolution()) place.SetOrthogonalityDirection(&along);
  }
  return true;
}

// Fills the distance, foot and ratio even when the bound is not met; the return value alone tells
// whether the segment is nearer than the bound. If a vertex is not available, the distance is
// VyrdoubleMax, which leaves the caller's minimum unchanged.
bool VyrDistanceEdgeTess::GetSegmentDistance(int segment, const VyrMathPoint& point, double bound, double& distance,
                                             VyrMathPoint& foot, double& ratio) const {
  distance = VyrdoubleMax;
  const double *const first = points_.GetPoint(segment), *const second = points_.GetPoint(segment + 1);
  if (!first || !second) return false;
  const VyrMathPoint start = ToPoint(first), end = ToPoint(second);
  const VyrMathVector way = end - start;
  ratio = 0.0;
  // A segment shorter than the length tolerance is treated as its start point, which also avoids
  // dividing by zero.
  if (way.SquareNorm() >= tolerance_.GetSquareLengthTolerance()) {
    // Projects the point on the segment's line and keeps the foot between the ends. From (0,0,0)
    // to (10,0,0), the point (12,3,0) gives 120 / 100 = 1.2, clamped to 1, so the foot is the end.
    ratio = std::clamp((point - start) * way / way.SquareNorm(), 0.0, 1.0);
  }
  // From the nearer end, so that both ends are met exactly.
  foot = ratio < 0.5 ? start + way * ratio : end - way * (1 - ratio);
  distance = foot.DistanceTo(point);
  return distance < bound;
}

int VyrDistanceEdgeTess::GetSegmentParameter(int segment, double ratio, VyrCrvParam& param, bool& isAtEnd) const {
  const double *const first = params_.GetPoint(segment), *const second = params_.GetPoint(segment + 1);
  // Written as a negated range test so that a ratio that is not a number is refused too.
  if (!first || !second || !(ratio >= 0 && ratio <= 1)) return E_FAIL;
  // Parameters 2 and 6 with a ratio of 0.25 give 3. This is linear along the chord, so on a curved
  // edge the parameter only approximates the foot.
  const double value = (1 - ratio) * *first + ratio * *second;
  param = VyrCrvParam(value, edge_->GetCurve());
  const double resolution = tolerance_.GetResolution();
  // Only the outer ends of the first and last segment count; inner vertices do not. With five
  // vertices the last segment is 3.
  isAtEnd = (segment == 0 && std::abs(value - *first) < resolution) ||
            (segment == GetVertexCount() - 2 && std::abs(value - *second) < resolution);
  return S_OK;
}

std::unique_ptr<VyrDistancePointConverter> VyrDistanceEdgeTess::CreatePointConverter() {
  return std::make_unique<EdgeConverter>(*this);
}

void VyrDistanceEdgeTess::ComputeBox(VyrMathBox& box) {
  const int count = GetVertexCount();
  // With fewer than two vertices there is no segment to bound the edge, so the box becomes the
  // whole model range.
  if (count < 2) {
    const double size = tolerance_.GetModelSize();
    box.SetExtremities(-size, size, -size, size, -size, size);
  }
  for (int i = 0; i < count; ++i) box.AddInside(ToPoint(points_.GetPoint(i)));
}

std::unique_ptr<VyrDistanceElementList> VyrDistanceEdgeTess::CreateElements(bool) {
  // Made once and shared by the elements of every call. They hold a plain pointer to it, so the
  // tessellation must outlive them.
  if (!accessor_) accessor_ = std::make_unique<VyrDistanceElementAccessor>(this, configuration_);
  auto elements = std::make_unique<VyrDistanceElementList>();
  double largestSag = 0.0;
  for (int i = 0; i < GetVertexCount(); ++i) {
    const VyrMathPoint point = ToPoint(points_.GetPoint(i));
    if (i > 0) {
      // The bar carries the index of its first vertex, which is the segment index
      // GetSegmentParameter expects. Three vertices yield point 0, bar 0, point 1, bar 1, point 2.
      auto bar = std::make_unique<EdgeBar>(ToPoint(points_.GetPoint(i - 1)), point, i - 1, accessor_.get());
      largestSag = std::max(largestSag, bar->GetSag(tolerance_));
      elements->Add(std::move(bar));
    }
    elements->Add(std::make_unique<EdgePoint>(point, i, accessor_.get()));
  }
  // Records the largest bar sag, or zero if there are no bars.
  SetMaxElementSag(largestSag);
  return elements;
}
