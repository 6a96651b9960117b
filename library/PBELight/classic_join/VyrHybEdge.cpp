/*
 * Represents an edge while faces are being joined: a curve, two end vertices, a point on the curve
 * for each end, and the faces it bounds with their parameter curves. Vertices and faces keep links
 * back to the edge, so changes to an end, a face or the edge itself are passed on through paired
 * calls such as AddEdge and RemoveEdge. Length tests mark tiny edges as degenerated, and the
 * number of faces marks an edge as merged. GetResultCell finally turns the working edge into a
 * real one and lets its vertices build theirs.
 */
#include "VyrHybEdge.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybFace.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrVertex.h"

unsigned int VyrHybEdge::currentEdgeMark = 0;

namespace {

// The attribute on the vertex leads back to its working copy, so edges that meet at a vertex share
// one copy. That sharing is what lets the joined edges be walked from one to the next.
VyrHybVertex* GetOrCreateVertex(VyrHybAssembleShell* owner, VyrVertex* vertex) {
  if (VyrIsMissing({vertex})) return nullptr;
  VyrHybVertex* const known = VyrHybVertex::GetHybVertex(vertex);
  return known ? known : new VyrHybVertex(owner, vertex);
}

}  // namespace

VyrHybEdge::VyrHybEdge(VyrHybAssembleShell* owner, VyrEdge* edge) : VyrHybCell(owner, edge) {
  AttachTo(edge);
  short orientation = 1;
  VyrEdgeCurve* const curve = edge->GetCurve(&orientation);
  VyrVertex* ends[2];
  edge->GetVertices(ends[0], ends[1]);
  VyrPointOnEdgeCurve* points[2];
  edge->GetEndPoints(points[0], points[1]);
  // The start is looked up in a statement of its own because C++ does not fix the order in which
  // arguments are evaluated; this way it always comes before the end.
  VyrHybVertex* const start = GetOrCreateVertex(owner, ends[0]);
  Init(curve, start, GetOrCreateVertex(owner, ends[1]), orientation, points[0], points[1]);
}

VyrHybEdge::VyrHybEdge(VyrHybAssembleShell* owner, VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2,
                       short orientation, VyrPoint* point1, VyrPoint* point2)
    : VyrHybCell(owner, nullptr) {
  Init(curve, vertex1, vertex2, orientation, point1, point2);
}

// Builds an edge that follows another one. Where an end vertex is shared with the old edge its
// point is reused, and the original cell is inherited, so tags still lead to the input. An edge
// whose ends nearly meet and which is short as well is collapsed at once, unless small edges are
// to be kept.
VyrHybEdge::VyrHybEdge(VyrHybAssembleShell* owner, VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2,
                       short orientation, VyrHybEdge* old)
    : VyrHybCell(owner, nullptr) {
  Init(curve, vertex1, vertex2, orientation, nullptr, nullptr);
  if (old) {
    for (VyrPoint*& point : points_) {
      // The loop variable is a reference into points_, so the pointer difference gives the index
      // of the end, 0 or 1.
      const VyrHybVertex* const vertex = vertices_[&point - points_];
      if (vertex == old->vertices_[0] || vertex == old->vertices_[1]) point = old->GetPointOnEdgeCurve(vertex);
    }
    SetOriginalCell(old->GetOriginalCell());
  }
  const double tolerance = owner->GetTolerance();
  // Near ends alone are not enough, as the edge may be an almost closed loop. With a tolerance of
  // 0.1 and ends that are close, a rough length of 0.8 degenerates, while 1.2 exceeds the limit of
  // 1.0 and stays.
  if (IsClosed() || !vertex1->IsCloseTo(vertex2, tolerance) || GetRoughLength() > 10 * tolerance) return;
  if (owner->GetKeepSmallEdgesMode()) {
    status_ = kDegeneratedEdgeButKeep;
    return;
  }
  status_ = kDegeneratedEdge;
  // The edge leaves both vertices before they merge, so that the merge does not find it among
  // their edges. Afterwards only vertices_[0] remains set.
  for (VyrHybVertex* vertex : {vertex1, vertex2}) vertex->RemoveEdge(this);
  vertex1->MergeVertices(vertex2, 1);
  vertices_[1] = nullptr;
}

VyrHybEdge::~VyrHybEdge() {
  // Zero means that no neighbour is told, so the destructor does not depend on vertices or faces
  // that may already be gone.
  Discard(0);
}

int VyrHybEdge::GetKey() {
  // The key is requested once, on first use, and then shared by all working edges.
  static const int key = VyrGiveUniqueAttributeKey();
  return key;
}

VyrHybEdge* VyrHybEdge::GetHybEdge(const VyrCell* cell) {
  return static_cast<VyrHybEdge*>(GetHybCell(cell, GetKey()));
}

void VyrHybEdge::Init(VyrEdgeCurve* curve, VyrHybVertex* vertex1, VyrHybVertex* vertex2, short orientation,
                      VyrPoint* point1, VyrPoint* point2) {
  curve_ = curve;
  orientation_ = orientation;
  vertices_[0] = vertex1, vertices_[1] = vertex2;
  points_[0] = point1, points_[1] = point2;
  for (VyrHybVertex* vertex : vertices_) {
    // A closed edge has the same vertex at both ends and registers with it twice.
    if (vertex) vertex->AddEdge(this);
  }
  GetOwner()->AddHEdge(this);
}

// Cuts the edge out of the working model. With notify set, its vertices and faces are told, and a
// vertex whose RemoveEdge answers nonzero is discarded too. The edge is already marked as
// discarded by then, so a call coming back from a neighbour returns at once.
void VyrHybEdge::Discard(short notify) {
  if (IsDiscarded()) return;
  // This has to come before the base class call, which clears the cell that carries the attribute.
  RemoveAttributeFrom(GetCell());
  VyrHybCell::Discard(notify);
  // Clearing the second end keeps a closed edge from being removed twice from its single vertex.
  if (IsClosed()) vertices_[1] = nullptr;
  if (notify) {
    for (VyrHybVertex* vertex : {vertices_[0], vertices_[1]}) {
      if (vertex && !vertex->IsDiscarded() && vertex->RemoveEdge(this)) vertex->Discard(1);
    }
    // The loop runs over a copy because a face may answer by calling RemoveFace, which changes
    // faces_.
    for (VyrHybFace* face : std::vector(faces_)) face->EdgeDeleted(this);
  }
  std::ranges::fill(vertices_, nullptr);
  std::ranges::fill(points_, nullptr);
  faces_.clear();
  pcurves_.clear();
  tried_.clear();
  curve_ = nullptr;
  box_.reset();
}

void VyrHybEdge::DetachAttribute() {
  VyrHybCell::DetachAttribute();
  // A face bounded by a changed edge can no longer stand for its input cell either, so it is
  // detached as well.
  for (VyrHybFace* face : faces_) face->DetachAttribute();
}

short VyrHybEdge::AddBody(VyrBody* body) {
  short several = 0;
  // The loop does not stop at the first 1, since both vertices have to record the body.
  for (VyrHybVertex* vertex : vertices_) {
    if (vertex && vertex->AddBody(body) == 1) several = 1;
  }
  return VyrHybCell::AddBody(body) == 1 ? 1 : several;
}

void VyrHybEdge::CountDescendant(int step) {
  ancestorCount_ += step;
  if (ancestorCount_ < 0) VyrKronull();
}

// ---- Length

double VyrHybEdge::GetRoughLength() const {
  constexpr int kPieces = 4;
  VyrCrvParam ends[2], at;
  if (!GetEndParam(1, ends[0]) || !GetEndParam(2, ends[1])) return 0;
  double length = 0;
  VyrMathPoint last = curve_->EvalPoint(ends[0]);
  for (int i = 1; i <= kPieces; ++i) {
    at.SetParam(static_cast<double>(i) / kPieces, ends[0], ends[1]);
    const VyrMathPoint place = curve_->EvalPoint(at);
    length += place.DistanceTo(last);
    last = place;
  }
  return length;
}

// Ends near each other do not make a ring short.
bool VyrHybEdge::IsLongerThanResolution() const {
  const double resolution = GetOwner()->GetResolution();
  return AreEndsApart(resolution) || GetRoughLength() >= 10 * resolution;
}

bool VyrHybEdge::IsLongerThanTolerance(double tolerance) const {
  if (tolerance <= GetOwner()->GetResolution() || AreEndsApart(10 * tolerance)) return true;
  const double length = GetRoughLength();
  return length >= 10 * tolerance || (length >= tolerance && AreEndsApart(tolerance));
}

bool VyrHybEdge::IsLongEnough() const {
  return IsLongerThanResolution() && IsLongerThanTolerance(GetOwner()->GetTolerance());
}

void VyrHybEdge::SetDegenerateStatus() {
  // An edge that is long enough keeps the status it had; it is not reset here.
  if (!IsLongEnough()) status_ = GetOwner()->GetKeepSmallEdgesMode() ? kDegeneratedEdgeButKeep : kDegeneratedEdge;
}

// ---- Vertices

VyrHybVertex* VyrHybEdge::OtherVertex(const VyrHybVertex* vertex) const {
  // On a closed edge the answer is the given vertex itself. Null is refused as well, so a cleared
  // end cannot match it.
  if (vertex && vertex == vertices_[0]) return vertices_[1];
  if (vertex && vertex == vertices_[1]) return vertices_[0];
  VyrKroOutput::GetErr() << "VyrHybEdge::OtherVertex : pas de match\n";
  throw VyrUnexpectedHybInput("the vertex is no end of the edge");
}

VyrHybVertex* VyrHybEdge::HasCommonVertex(const VyrHybEdge* other) const {
  if (!other) {
    VyrKroOutput::GetErr() << "VyrHybEdge::HasCommonVertex : Edge invalide \n";
    throw VyrUnexpectedHybInput("an edge is missing");
  }
  for (VyrHybVertex* theirs : other->vertices_) {
    // Cleared ends are skipped, or two edges that each lost a vertex would seem to meet.
    if (theirs && (theirs == vertices_[0] || theirs == vertices_[1])) return theirs;
  }
  return nullptr;
}

// Replaces the old vertex at each end that holds it and keeps the edge lists of both vertices in
// step. If the new vertex is already at the other end, the edge becomes closed; this is logged and
// the replacement goes ahead.
void VyrHybEdge::VertexChanged(VyrHybVertex* old, VyrHybVertex* now) {
  VyrKroOutput& err = VyrKroOutput::GetErr();
  if (IsClosed()) {
    err << "VyrHybEdge::VertexChanged : Hedge He=";
    DumpNumber(err);
    err << " est mono vertex !\n";
  }
  if (!now) VyrKronull();
  old->RemoveEdge(this);
  for (int i = 0; i < 2; ++i) {
    if (vertices_[i] != old) continue;
    if (now && now == vertices_[1 - i]) {
      err << "VyrHybEdge::VertexChanged : on degenere l'Hedge He=";
      DumpNumber(err);
      err << "\n";
    }
    vertices_[i] = now;
    if (now) now->AddEdge(this);
  }
}

void VyrHybEdge::VertexDeleted(const VyrHybVertex* vertex) {
  if (vertex != vertices_[0] && vertex != vertices_[1]) {
    VyrKroOutput::GetErr() << "VyrHybEdge::VertexDeleted : pas de vertex correspondant\n";
  }
  // Only this side is cleared; the vertex is not called back, as it is the one going away. The
  // casts give both values the element type that std::replace needs.
  std::replace(std::begin(vertices_), std::end(vertices_), const_cast<VyrHybVertex*>(vertex),
               static_cast<VyrHybVertex*>(nullptr));
}

// ---- Curve

VyrEdgeCurve* VyrHybEdge::GetEdgeCurve(short* orientation) const {
  if (orientation) {
    *orientation = orientation_;
    if (orientation_ != 1 && orientation_ != -1) {
      VyrKroOutput::GetErr() << "VyrHybEdge::GetEdgeCurve : orientation bizarre pour edge " << GetNumber() << "\n";
    }
  }
  return curve_.get();
}

// Returns the stored point, which may be null; the coordinates are then left untouched.
// GetEndPoint is the one that goes on to search the vertex.
VyrPoint* VyrHybEdge::GetPointOnEdgeCurve(const VyrHybVertex* vertex, VyrMathPoint* coordinates) const {
  for (int i = 0; i < 2; ++i) {
    if (!vertex || vertex != vertices_[i]) continue;
    if (points_[i] && coordinates) *coordinates = points_[i]->GetMathPoint();
    return points_[i];
  }
  VyrKroOutput::GetErr() << "VyrHybEdge::GetPointOnEdgeCurve : pas de match\n";
  throw VyrUnexpectedHybInput("the vertex is no end of the edge");
}

VyrPoint* VyrHybEdge::GetEndPoint(int end) const {
  const int i = end - 1;
  // An end without a stored point falls back on a point its vertex has on this curve. Ends are
  // numbered 1 and 2.
  return points_[i] || !vertices_[i] || !curve_ ? points_[i] : vertices_[i]->FindPointOn(curve_.get());
}

bool VyrHybEdge::GetEndParam(int end, VyrCrvParam& param) const {
  const VyrPoint* const point = GetEndPoint(end);
  if (!point) return false;
  if (point->GetCrvParamOn(curve_.get(), param)) return true;
  // The point may lie on just one of the curves that make up the edge curve. Its parameter there
  // is then converted to the edge curve, and the first conversion that succeeds is used.
  for (int i = 1; i <= curve_->GetNbCurves(); ++i) {
    VyrCrvParam own;
    if (!point->GetCrvParamOn(curve_->GetCurve(i), own)) continue;
    param = curve_->ConvertParam(own, curve_.get());
    if (!param.IsUnset()) return true;
  }
  return false;
}

VyrCrvLimits VyrHybEdge::GetLimits() const {
  VyrCrvParam ends[2];
  if (GetEndParam(1, ends[0]) && GetEndParam(2, ends[1])) return VyrCrvLimits(ends[0], ends[1]);
  VyrKronull();
  return VyrCrvLimits();
}

// The box is computed once and kept until Discard. It covers just the part of the curve between
// the ends.
const VyrMathBox* VyrHybEdge::GetBox() {
  if (!box_) {
    box_.emplace();
    const VyrCrvLimits limits = GetLimits();
    if (!limits.IsEmpty()) curve_->GetBoundingBox(*box_, &limits);
  }
  return &*box_;
}

// ---- Faces

VyrHybFace* VyrHybEdge::GetFace(int i, VyrPCurve** pcurve) const {
  if (i < 1 || i > GetNbFaces()) {
    VyrKronull();
    return nullptr;
  }
  // faces_ and pcurves_ are parallel lists: the same index holds a face and the curve of this edge
  // on it. Callers count from 1.
  if (pcurve) *pcurve = pcurves_[i - 1];
  return faces_[i - 1];
}

// Null starts the walk with the first face; null comes back after the last one or for a face the
// edge does not bound.
VyrHybFace* VyrHybEdge::NextFace(const VyrHybFace* face) const {
  if (!face) return faces_.empty() ? nullptr : faces_.front();
  const auto at = std::ranges::find(faces_, face);
  return at == faces_.end() || at + 1 == faces_.end() ? nullptr : at[1];
}

bool VyrHybEdge::BoundsFace(const VyrHybFace* face) const {
  return std::ranges::find(faces_, face) != faces_.end();
}

// The answer is 1, 0 or -1 for a missing edge, so it must not be tested as a plain boolean.
int VyrHybEdge::HasCommonFace(const VyrHybEdge* other) const {
  if (VyrIsMissing({other})) return -1;
  return std::ranges::any_of(faces_, [other](const VyrHybFace* face) { return other->BoundsFace(face); });
}

VyrPCurve* VyrHybEdge::GetPCurve(const VyrHybFace* face) const {
  const auto at = std::ranges::find(faces_, face);
  if (at != faces_.end()) return pcurves_[at - faces_.begin()];
  VyrKronull();
  return nullptr;
}

void VyrHybEdge::AddFace(VyrHybFace* face, VyrPCurve* pcurve) {
  if (GetOwner()->IsHybCheckActive() && BoundsFace(face)) VyrKronull();
  faces_.push_back(face);
  pcurves_.push_back(pcurve);
  // The cached angle depends on the first two faces, so each change of the list drops it.
  angle_.reset();
  if (faces_.size() >= 2 && !IsDegenerated()) status_ = kMerged;
}

int VyrHybEdge::RemoveFace(VyrHybFace* face) {
  const auto at = std::ranges::find(faces_, face);
  if (at == faces_.end()) {
    VyrKronull();
    return -1;
  }
  // The index is worked out from the iterator, which the erase on faces_ would invalidate; hence
  // pcurves_ goes first.
  pcurves_.erase(pcurves_.begin() + (at - faces_.begin()));
  faces_.erase(at);
  angle_.reset();
  if (faces_.size() == 1 && status_ != kInactiveByLocalJoin) status_ = kUnknownEdge;
  // Nonzero tells the caller that the edge bounds no face any more.
  return faces_.empty();
}

// Measures the angle in degrees between the first two faces at the middle of the edge. With unit
// normals turned to the same side, a smooth passage has a product of 1 and gives 180, a right
// angle gives 90, and a face folded back on the other gives 0. The failure paths return 0 too, but
// do not cache it.
double VyrHybEdge::GetAngleBetweenFaces() {
  if (angle_) return *angle_;
  if (GetNbFaces() < 2) {
    VyrKronull();
    return 0;
  }
  VyrCrvParam middle;
  middle.SetParam(0.5, GetLimits());
  VyrMathVector normals[2];
  for (int k = 0; k < 2; ++k) {
    short orientation = 1, side = 1, loopOrientation = 1;
    const VyrSurface* const surface = faces_[k]->GetSurface(&orientation);
    faces_[k]->GetSideAndLoopOrientation(this, side, loopOrientation);
    const VyrSurParam at = pcurves_[k]->EvalSurParam(curve_->ConvertParam(middle, pcurves_[k]));
    if (!surface->EvalNormal(at, normals[k])) {
      VyrKronull();
      return 0;
    }
    // The normal is flipped when exactly one of surface orientation and side is reversed: -1 with
    // side 1 flips it, -1 with side -1 leaves it.
    if (orientation * (side == 1 ? 1 : -1) < 0) normals[k] = -normals[k];
  }
  // Rounding can push the product slightly past 1, where acos would give no number.
  angle_ = std::acos(std::clamp(-(normals[0] * normals[1]), -1.0, 1.0)) * VyrRadianToDegree;
  return *angle_;
}

// ---- Result

VyrPointOnEdgeCurve* VyrHybEdge::GetResultPoint(int end) {
  VyrPoint* const point = GetEndPoint(end);
  auto* const own = VyrAs<VyrPointOnEdgeCurve>(point);
  if (own && own->GetEdgeCurve() == curve_.get()) return own;
  VyrCrvParam param;
  if (!GetEndParam(end, param)) {
    VyrKronull();
    return nullptr;
  }
  VyrPointOnEdgeCurve* const made = GetOwner()->GetFactory()->CreatePointOnEdgeCurve(curve_.get(), curve_.get(), param);
  GetOwner()->KeepMade(made);
  points_[end - 1] = made;
  return made;
}

VyrEdge* VyrHybEdge::GetResultCell() {
  // An edge that still has its cell, be it the input or one built earlier, is returned as it is,
  // so repeated calls do not create a second one.
  if (GetCell()) return static_cast<VyrEdge*>(GetCell());
  VyrBody* const body = GetOwner()->GetWorkingBodyOp();
  if (VyrIsMissing({body, vertices_[0], vertices_[1]})) return nullptr;
  const VyrPointOnEdgeCurve *const start = GetResultPoint(1), *const end = GetResultPoint(2);
  if (!start || !end) return nullptr;
  // The direction follows the end parameters: 0.2 to 0.8 gives 1, 0.8 to 0.2 gives -1. The cell is
  // set before the vertices are built because they are given this edge to work from.
  SetCell(body->CreateEdge(curve_.get(), start->GetParam() < end->GetParam() ? 1 : -1));
  vertices_[0]->BuildResultCell(this);
  if (!IsClosed()) vertices_[1]->BuildResultCell(this);
  return static_cast<VyrEdge*>(GetCell());
}

void VyrHybEdge::Dump() {
  // The texts are indexed by the status, so their order must match the values of the enumeration.
  static constexpr const char* kStatus[] = {" UnknownEdge ",
                                            " Merged ",
                                            " BorderEdge ",
                                            " DegeneratedEdge ",
                                            " DegeneratedEdgeButKeep ",
                                            " InactiveEdgeByLocalJoin "};
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\tVyrHybEdge : " << GetNumber();
  if (GetCell()) {
    out << ";  VyrEdge : " << GetTag() << "  " << GetCell();
  } else {
    out << ";  Pas de VyrEdge";
  }
  if (const VyrCell* cell = GetOriginalCell()) {
    out << "   OriginalCell : " << cell->GetTypeName() << "#" << cell->GetTag();
  }
  out << "\n\t GetEdgeStatus() :" << kStatus[status_] << "\n\t EdgeCurve : " << (curve_ ? curve_->GetTag() : 0) << " ("
      << orientation_ << ") entre les poecs p1(";
  const auto writePoint = [&out](const VyrPoint* point) {
    if (point) {
      out << point->GetTag();
    } else {
      out << "n/a";
    }
  };
  writePoint(points_[0]);
  out << ") et p2(";
  writePoint(points_[1]);
  out << ")\n\t Faces bordees : ";
  for (const VyrHybFace* face : faces_) {
    out << face->GetNumber();
    const VyrHybEdge* const ancestor = face->GetAncestor(this);
    if (const VyrCell* cell = ancestor ? ancestor->GetOriginalCell() : nullptr) {
      out << " (AncestorEdge=" << cell->GetTypeName() << "#" << cell->GetTag() << ")";
    }
    out << "   ";
  }
  out << "\n\n";
  for (int i = 0; i < 2; ++i) {
    if (vertices_[i]) {
      vertices_[i]->Dump();
    } else {
      out << "\t\t ------- Vertex " << i + 1 << " = NULL\n";
    }
  }
}
