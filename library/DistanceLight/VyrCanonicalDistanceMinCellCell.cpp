/*
 * Finds the minimum distance between two cells in closed form. Run asks the derived class, through
 * Compute, for candidate pairs of points and takes the first pair that both sides confirm as lying
 * on their cells. The side objects for edges, faces and vertices hold the cell with its current
 * point and parameters, and also supply middle points and quick tests that rule a pair out. Points
 * outside the model box can still be accepted, but the result is then marked as not valid.
 */
#include "VyrCanonicalDistanceMinCellCell.h"

#include <algorithm>
#include <cmath>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrDistanceComputationData.h"
#include "VyrDistanceUtilities.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFaceLocator.h"
#include "VyrGeoFactory.h"
#include "VyrKroOutput.h"
#include "VyrMathCircle.h"
#include "VyrMathLine.h"
#include "VyrPlane.h"
#include "VyrPoint.h"
#include "VyrSphere.h"
#include "VyrTorus.h"
#include "VyrVertex.h"

namespace {

// Shared by all pairs, so the trace numbers run on from pair to pair until ResetDumpCounter.
int dumpCounter = 0;

VyrMathBox GetModelBox(const VyrGeoFactory* factory) {
  // The model size is a half width: 1000 gives a box from -1000 to 1000 on each axis.
  const double size = factory->GetModelSize();
  return {{-size, -size, -size}, {size, size, size}};
}

bool IsInModel(const VyrMathPoint& point, const VyrGeoFactory* factory) {
  return GetModelBox(factory).IsContaining(point, factory->GetTolerance().GetLengthTolerance());
}

}  // namespace

// ---- One side

VyrCanonicalDistanceMinCellCell::PointOnCellData::PointOnCellData(VyrGeoFactory* factory, VyrCell* cell)
    : cell_(cell), factory_(factory) {}

bool VyrCanonicalDistanceMinCellCell::PointOnCellData::GetRefPoint(VyrMathPoint& point) {
  // An infinite cell has no useful middle, so the centre of the part of its box within the model
  // serves instead. If no part lies there, the answer is false and the point is left alone.
  if (!cell_->IsInfinite()) {
    GetMiddlePoint(point);
    return true;
  }
  VyrMathBox box, inModel;
  GetBox(box);
  inModel.SetToIntersection(box, GetModelBox(factory_));
  if (inModel.IsEmpty()) return false;
  point = inModel.GetCenter();
  return true;
}

void VyrCanonicalDistanceMinCellCell::PointOnCellData::GetBox(VyrMathBox& box) {
  cell_->GetBoundingBox(box);
}

void VyrCanonicalDistanceMinCellCell::PointOnCellData::PrintName(VyrKroOutput& out) {
  out << cell_->GetTypeName();
}

void VyrCanonicalDistanceMinCellCell::PointOnCellData::PrintTag(VyrKroOutput& out) {
  out << cell_->GetTag();
}

// ---- An edge

VyrCanonicalDistanceMinCellCell::PointOnEdgeData::PointOnEdgeData(VyrGeoFactory* factory, VyrEdge* edge)
    : PointOnCellData(factory, edge), shape_(edge->GetCurve() ? edge->GetCurve()->GetMathCurve() : nullptr) {}

VyrCanonicalDistanceMinCellCell::PointOnEdgeData::~PointOnEdgeData() = default;

const VyrMathLine* VyrCanonicalDistanceMinCellCell::PointOnEdgeData::GetLine() const {
  return VyrAs<VyrMathLine>(shape_.get());
}

const VyrMathCircle* VyrCanonicalDistanceMinCellCell::PointOnEdgeData::GetCircle() const {
  return VyrAs<VyrMathCircle>(shape_.get());
}

bool VyrCanonicalDistanceMinCellCell::PointOnEdgeData::IsFarLine() const {
  const VyrMathLine* const line = GetLine();
  // The distance is that of the whole line from the origin, whatever the limits of the edge: with
  // a model size of 1000, a line passing at 1200 is far.
  return line && line->DistanceTo(VyrMathO) > factory_->GetModelSize();
}

bool VyrCanonicalDistanceMinCellCell::PointOnEdgeData::MayFace(VyrCell* cell, double tolerance) const {
  // True means only that the pair cannot be ruled out. That is the answer for curves other than
  // lines and where the slab test gives none.
  if (!GetLine()) return true;
  const auto* const edge = static_cast<VyrEdge*>(cell_);
  const VyrCrvLimits limits = edge->GetLimits();
  return VyrDistanceUtilities::IsBoxInSegmentSlab(cell, edge->GetCurve()->EvalPoint(limits.GetLow()),
                                                  edge->GetCurve()->EvalPoint(limits.GetHigh()), tolerance)
      .value_or(true);
}

// Tells whether an infinite edge runs towards the point, for points too far out for a curve
// parameter. With both ends infinite any point will do; with one, the point must lie on the
// infinite side of the finite vertex.
bool VyrCanonicalDistanceMinCellCell::PointOnEdgeData::IsReaching(const VyrMathPoint& point) const {
  VyrVertex *start, *end;
  static_cast<VyrEdge*>(cell_)->GetVertices(start, end);
  if (!cell_->IsInfinite() || !start || !end) return false;
  if (start->IsInfinite() == end->IsInfinite()) return start->IsInfinite();
  if (start->IsInfinite()) std::swap(start, end);
  const VyrMathPoint from = start->GetMathPoint();
  // The infinite vertex serves only to give the direction. For an edge from 0 towards positive x,
  // a point at x = 5000 gives a positive product and one at x = -5000 a negative one.
  return (point - from) * (end->GetMathPoint() - from) > 0;
}

bool VyrCanonicalDistanceMinCellCell::PointOnEdgeData::UpdateParam() {
  auto* const edge = static_cast<VyrEdge*>(cell_);
  if (IsInModel(point_, factory_)) {
    const VyrEdgeCurve* const curve = edge->GetCurve();
    // Within the model the curve must answer with exactly 1 and the parameter must lie within the
    // edge's limits. Outside it only the direction is tested, and the parameter keeps its former
    // value.
    if (!curve || curve->GetParam(point_, param_) != 1 || !edge->GetLimits().IsContaining(param_)) return false;
  } else if (!IsReaching(point_)) {
    return false;
  }
  return true;
}

void VyrCanonicalDistanceMinCellCell::PointOnEdgeData::GetMiddlePoint(VyrMathPoint& point) {
  const auto* const edge = static_cast<VyrEdge*>(cell_);
  VyrCrvParam middle;
  middle.SetParam(0.5, edge->GetLimits());
  point = edge->GetCurve()->EvalPoint(middle);
}

void VyrCanonicalDistanceMinCellCell::PointOnEdgeData::PrintKind(VyrKroOutput& out) {
  const VyrEdgeCurve* const curve = static_cast<VyrEdge*>(cell_)->GetCurve();
  if (GetLine()) {
    out << "Line";
  } else if (GetCircle()) {
    out << "Circle";
  } else {
    out << "*[" << (curve ? curve->GetTypeName() : "Crv") << "]*";
  }
}

// ---- A face

VyrCanonicalDistanceMinCellCell::PointOnFaceData::PointOnFaceData(VyrGeoFactory* factory, VyrFace* face)
    : PointOnCellData(factory, face), surface_(face->GetBasicSurface()) {}

// The foot lies on the basic surface and may be outside the face, so the boundary has to be
// checked separately. On failure it is left unchanged.
bool VyrCanonicalDistanceMinCellCell::PointOnFaceData::FindFoot(const VyrMathPoint& point, VyrMathPoint& foot) const {
  VyrSurParam at;
  if (!surface_ || surface_->GetParam(point, at) == 0) return false;
  foot = surface_->EvalPoint(at);
  return true;
}

bool VyrCanonicalDistanceMinCellCell::PointOnFaceData::MayFace(VyrCell* cell, double tolerance) const {
  auto* const face = static_cast<VyrFace*>(cell_);
  // Each test may have no answer for this kind of face, which counts as a pass. A definite no from
  // either one rules the pair out.
  return VyrDistanceUtilities::IsBoxInPlanarFacePrism(cell, face, tolerance).value_or(true) &&
         VyrDistanceUtilities::IsBoxInCylinderSlab(cell, face, tolerance).value_or(true);
}

bool VyrCanonicalDistanceMinCellCell::PointOnFaceData::UpdateParam() {
  constexpr int kAtPole = 3;
  auto* const face = static_cast<VyrFace*>(cell_);
  const VyrSurface* const surface = face->GetSurface();
  const int answer = surface ? surface->GetParam(point_, param_) : 0;
  if (answer == 0) return false;
  if (answer == kAtPole) {
    // All parameters round the pole are this place: one within the face tells whether it belongs to it.
    VyrSurLimits limits;
    face->GetParamLimits(limits);
    double lowU, lowV, highU, highV;
    limits.GetExtremities(lowU, lowV, highU, highV);
    // Only U is free at the pole, so V is kept: with U limits of 0 and 1, a U of 2.5 becomes 1.
    param_.SetParams(std::clamp(param_.GetU(), lowU, highU), param_.GetV());
  }
  // An infinite face takes any point that has parameters, without locating it.
  return face->IsInfinite() || VyrLocateInFace(face, param_).position <= 0;
}

void VyrCanonicalDistanceMinCellCell::PointOnFaceData::GetMiddlePoint(VyrMathPoint& point) {
  const auto* const face = static_cast<VyrFace*>(cell_);
  VyrSurLimits limits;
  face->GetParamLimits(limits);
  // This is the middle of the parameter limits, which on a trimmed face need not lie within the
  // boundary.
  point = face->GetSurface()->EvalPoint(limits.GetParam(0.5, 0.5));
}

void VyrCanonicalDistanceMinCellCell::PointOnFaceData::PrintKind(VyrKroOutput& out) {
  if (GetSurfaceAs<VyrPlane>()) {
    out << "Plane";
  } else if (GetSurfaceAs<VyrCylinder>()) {
    out << "Cylinder";
  } else if (GetSurfaceAs<VyrCone>()) {
    out << "Cone";
  } else if (GetSurfaceAs<VyrTorus>()) {
    out << "Torus";
  } else if (GetSurfaceAs<VyrSphere>()) {
    out << "Sphere";
  } else if (surface_) {
    out << "*" << surface_->GetTypeName() << "*";
  } else {
    out << "*[Sur]*";
  }
}

// ---- A vertex

VyrCanonicalDistanceMinCellCell::PointOnVertexData::PointOnVertexData(VyrGeoFactory* factory, VyrVertex* vertex)
    : PointOnCellData(factory, vertex) {
  if (vertex->GetPoint()) point_ = vertex->GetMathPoint();
}

bool VyrCanonicalDistanceMinCellCell::PointOnVertexData::UpdateParam() {
  // A vertex has no parameter to find and nothing to refuse, so Compute must offer the vertex's
  // own point for this side.
  return true;
}

void VyrCanonicalDistanceMinCellCell::PointOnVertexData::GetMiddlePoint(VyrMathPoint& point) {
  point = point_;
}

void VyrCanonicalDistanceMinCellCell::PointOnVertexData::PrintKind(VyrKroOutput& out) {
  out << "Vertex";
}

// ---- The pair

VyrCanonicalDistanceMinCellCell::VyrCanonicalDistanceMinCellCell(VyrGeoFactory* factory,
                                                                 const VyrMathPoint* initialPoint,
                                                                 bool refusesContinuum)
    : refusesContinuum_(refusesContinuum), factory_(factory) {
  // The point is copied, so the caller's need not outlive the constructor.
  if (initialPoint) initialPoint_ = *initialPoint;
}

void VyrCanonicalDistanceMinCellCell::ResetDumpCounter() {
  dumpCounter = 0;
}

VyrCanonicalDistanceMinCellCell::Status VyrCanonicalDistanceMinCellCell::Run() {
  if (VyrDistanceComputationData::IsOutputEnabled(3, "CellPairs")) {
    PointOnCellData &first = *GetPointData(VyrDistanceSide1), &second = *GetPointData(VyrDistanceSide2);
    VyrKroOutput& out = VyrKroOutput::GetOut();
    out << ++dumpCounter << ".CellPair: [";
    first.PrintName(out), out << "-", second.PrintName(out), out << "][";
    first.PrintTag(out), out << "-", second.PrintTag(out), out << "][";
    first.PrintKind(out), out << "-", second.PrintKind(out), out << "]\n";
  }
  std::vector<Candidate> candidates;
  const Status status = Compute(candidates);
  // Any other status goes back unchanged, so the caller can tell a pair that was ruled out from
  // one that is not handled here.
  if (status != Solved) return status;
  // The first accepted candidate ends the search without comparing distances, so Compute must list
  // the preferred pair first.
  for (const Candidate& candidate : candidates) {
    if (Accept(candidate)) return Solved;
  }
  return Rejected;
}

// Tries one candidate on both sides. If either refuses, the distance and validity stay as they
// were, but the sides already visited keep the refused point.
bool VyrCanonicalDistanceMinCellCell::Accept(const Candidate& candidate) {
  PointOnCellData* const sides[2] = {GetPointData(VyrDistanceSide1), GetPointData(VyrDistanceSide2)};
  for (int side : {0, 1}) {
    sides[side]->SetPoint(candidate.points[side]);
    if (!sides[side]->UpdateParam()) return false;
  }
  // An infinite edge may accept a point beyond the model box. The pair still counts as solved, and
  // this flag tells the difference.
  isValid_ = IsInModel(candidate.points[0], factory_) && IsInModel(candidate.points[1], factory_);
  distance_ = candidate.points[0].DistanceTo(candidate.points[1]);
  return true;
}

// The initial point comes first, then a point of side 1, then one of side 2. The origin is left
// for two infinite cells that both miss the model.
VyrMathPoint VyrCanonicalDistanceMinCellCell::GetReferencePoint() {
  if (initialPoint_) return *initialPoint_;
  VyrMathPoint point;
  if (GetPointData(VyrDistanceSide1)->GetRefPoint(point) || GetPointData(VyrDistanceSide2)->GetRefPoint(point)) {
    return point;
  }
  return VyrMathO;
}

double VyrCanonicalDistanceMinCellCell::GetLengthTolerance() const {
  return factory_->GetTolerance().GetLengthTolerance();
}

double VyrCanonicalDistanceMinCellCell::GetAngularTolerance() const {
  // The divisor is the diagonal of the model box, so two directions within this angle drift apart
  // by no more than about the resolution across it. A resolution of 0.001 and a size of 1000 give
  // 0.001 / 3464, about 2.9e-7.
  return factory_->GetResolution() / (2 * std::sqrt(3.0) * factory_->GetModelSize());
}
