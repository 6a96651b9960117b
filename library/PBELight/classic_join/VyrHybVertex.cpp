/*
 * Represents a vertex while a shell is being assembled: a macro point gathers the points that
 * coincide there, and a list holds the edges that meet there. Vertices come from an input cell or
 * are created around a loose point. MergeVertices joins two of them by detaching both from their
 * inputs, moving points and edges to one and discarding the other. FollowBorder walks from edge to
 * edge through the shared vertices, and BuildResultCell finally creates the vertex in the working
 * body and ties the ends of detached edges to it.
 */
#include "VyrHybVertex.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrGeoFactory.h"
#include "VyrHybAssembleShell.h"
#include "VyrHybEdge.h"
#include "VyrHybFace.h"
#include "VyrIsMissing.h"
#include "VyrKroAttribute.h"
#include "VyrKroJournalList.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMacroPoint.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrUnexpectedHybInput.h"
#include "VyrVertex.h"

// With an input vertex, its own macro point is used and point is ignored; any other kind of point
// throws. Without one, a new macro point is created, empty if point is null.
VyrHybVertex::VyrHybVertex(VyrHybAssembleShell* owner, VyrVertex* vertex, VyrPoint* point) : VyrHybCell(owner, vertex) {
  if (vertex) {
    AttachTo(vertex);
    initialPoint_ = VyrAs<VyrMacroPoint>(vertex->GetPoint());
    if (!initialPoint_) throw VyrUnexpectedHybInput("the point of a vertex is no macro point");
    AttachTo(initialPoint_);
    macroPoint_ = initialPoint_;
  } else {
    macroPoint_ = owner->GetFactory()->CreateMacroPoint();
    if (point) macroPoint_->AddPoint(point);
  }
  owner->AddHVertex(this);
}

// Passes 0 so that no edge is called during destruction. After an earlier Discard this does
// nothing.
VyrHybVertex::~VyrHybVertex() {
  Discard(0);
}

int VyrHybVertex::GetKey() {
  static const int key = VyrGiveUniqueAttributeKey();
  return key;
}

// Accepts a vertex or its point: if the vertex itself carries no attribute, its point is tried.
VyrHybVertex* VyrHybVertex::GetHybVertex(const VyrGeometry* object) {
  if (VyrIsMissing({object})) return nullptr;
  VyrHybCell* found = GetHybCell(object, GetKey());
  const VyrVertex* const vertex = found ? nullptr : VyrAs<VyrVertex>(object);
  if (vertex) found = GetHybCell(vertex->GetPoint(), GetKey());
  return static_cast<VyrHybVertex*>(found);
}

// A macro point of an input stays.
void VyrHybVertex::RemoveMacroPoint() {
  if (!macroPoint_) return;
  RemoveAttributeFrom(macroPoint_.get());
  // A macro point that is still used elsewhere also stays in the factory.
  if (macroPoint_.get() != initialPoint_ && !macroPoint_->IsUsed()) GetOwner()->GetFactory()->Remove(macroPoint_.get());
  macroPoint_ = nullptr;
}

void VyrHybVertex::Discard(short notify) {
  if (IsDiscarded()) return;
  RemoveAttributeFrom(initialPoint_);
  RemoveAttributeFrom(GetCell());
  if (notify) {
    for (VyrHybEdge* edge : edges_) edge->VertexDeleted(this);
  }
  edges_.clear();
  RemoveMacroPoint();
  // Cleared only after RemoveMacroPoint, which compares with it to spare the macro point of the
  // input.
  initialPoint_ = nullptr;
  coordinates_.reset();
  VyrHybCell::Discard(notify);
}

// Frees the vertex from its input cell so that later changes do not touch the input. The points
// are copied to a fresh macro point, and the edges are detached in either case.
void VyrHybVertex::DetachAttribute() {
  if (GetCell()) {
    VyrHybCell::DetachAttribute();
    VyrMacroPoint* const fresh = GetOwner()->GetFactory()->CreateMacroPoint();
    for (int i = 1; i <= macroPoint_->GetNbPoints(); ++i) fresh->AddPoint(macroPoint_->GetPoint(i));
    // Must follow the copy, because it sets macroPoint_ to null.
    RemoveMacroPoint();
    macroPoint_ = fresh;
  }
  for (VyrHybEdge* edge : edges_) edge->DetachAttribute();
}

void VyrHybVertex::AddEdge(VyrHybEdge* edge) {
  if (std::ranges::find(edges_, edge) == edges_.end()) edges_.push_back(edge);
}

// Returns whether no edges are left, even if this one was not in the list.
bool VyrHybVertex::RemoveEdge(VyrHybEdge* edge) {
  std::erase(edges_, edge);
  return edges_.empty();
}

// With the check active, a point further away than tolerance plus resolution is reported but added
// all the same. The first point has nothing to be compared with.
void VyrHybVertex::AddPoint(VyrPoint* point) {
  if (VyrIsMissing({macroPoint_.get(), point})) return;
  if (GetOwner()->IsHybCheckActive() && macroPoint_->GetNbPoints()) {
    const double distance = point->GetMathPoint().DistanceTo(GetCoordinates());
    if (distance > GetOwner()->GetTolerance() + GetOwner()->GetResolution()) {
      VyrKroOutput::GetOut() << " ** KO KO KO : on ajoute au H_Vertex#" << GetNumber() << " un point ("
                             << point->GetTypeName() << "#" << point->GetTag() << ") a une distance de " << distance
                             << "\n";
    }
  }
  macroPoint_->AddPoint(point);
}

// ---- Places

const VyrMathPoint& VyrHybVertex::GetCoordinates() {
  // Computed at the first call and then kept; AddPoint does not refresh it, Discard clears it.
  // Without a macro point the result is the origin, if VyrKronull returns.
  if (!coordinates_) {
    if (!macroPoint_) VyrKronull();
    coordinates_ = macroPoint_ ? macroPoint_->GetMathPoint() : VyrMathO;
  }
  return *coordinates_;
}

// Tries the curve itself first, then its component curves in order, and stops at the first hit.
VyrPoint* VyrHybVertex::FindPointOn(const VyrEdgeCurve* curve) const {
  if (!macroPoint_) return nullptr;
  VyrPoint* point = macroPoint_->GetPointOn(curve);
  for (int i = 1; !point && i <= curve->GetNbCurves(); ++i) point = macroPoint_->GetPointOn(curve->GetCurve(i));
  return point;
}

// The point the edge knows for this vertex comes first, the macro point is the fallback. On null,
// coordinates is left unchanged.
VyrPoint* VyrHybVertex::GetPointOnEdgeCurve(const VyrHybEdge* edge, VyrMathPoint* coordinates) const {
  if (!edge || !edge->GetEdgeCurve()) {
    VyrKronull();
    return nullptr;
  }
  VyrPoint* point = edge->GetPointOnEdgeCurve(this);
  if (!point) point = FindPointOn(edge->GetEdgeCurve());
  if (point && coordinates) *coordinates = point->GetMathPoint();
  return point;
}

bool VyrHybVertex::GetParamOnPCurve(const VyrHybEdge* edge, const VyrPCurve* pcurve, VyrCrvParam& param) const {
  VyrCrvParam at;
  // The vertex must be an end of the edge, since whatever is not vertex 1 counts as end 2. A
  // closed edge gives end 1.
  if (!GetPointOnEdgeCurve(edge) || !edge->GetEndParam(edge->GetVertex1() == this ? 1 : 2, at)) return false;
  param = edge->GetEdgeCurve()->ConvertParam(at, pcurve);
  return !param.IsUnset();
}

// True if no pair of points is closer than distance, so also when either macro point is empty. A
// missing macro point gives false.
bool VyrHybVertex::IsApartFrom(const VyrHybVertex& other, double distance) const {
  if (!macroPoint_ || !other.macroPoint_) return VyrKronull(), false;
  for (int i = 1; i <= macroPoint_->GetNbPoints(); ++i) {
    const VyrMathPoint own = macroPoint_->GetPoint(i)->GetMathPoint();
    for (int j = 1; j <= other.macroPoint_->GetNbPoints(); ++j) {
      if (own.SquareDistanceTo(other.macroPoint_->GetPoint(j)->GetMathPoint()) < distance * distance) return false;
    }
  }
  return true;
}

// Compares the places of the vertices first, then the points on their edge curves, where one pair
// within tolerance is enough.
bool VyrHybVertex::IsCloseTo(VyrHybVertex* other, double tolerance) {
  const double distance = GetCoordinates().SquareDistanceTo(other->GetCoordinates()), limit = tolerance * tolerance;
  if (limit > distance) return true;
  // Ten times the tolerance, as squares, is the cutoff for the costly comparison. With tolerance
  // 0.01, a gap of 0.05 goes on to the edges and a gap of 0.2 is refused here.
  if (distance >= 100 * limit) return false;
  for (const VyrHybEdge* edge : edges_) {
    VyrMathPoint own;
    if (!GetPointOnEdgeCurve(edge, &own)) continue;
    for (const VyrHybEdge* facing : other->edges_) {
      VyrMathPoint place;
      if (other->GetPointOnEdgeCurve(facing, &place) && own.SquareDistanceTo(place) < limit) return true;
    }
  }
  return false;
}

// ---- Merging

bool VyrHybVertex::IsKept(VyrHybEdge* edge, short force) const {
  const bool keepsSmall = GetOwner()->GetKeepSmallEdgesMode();
  // When forced, only the mode decides and the length does not matter. In that mode every edge is
  // kept, forced or not.
  if (force || keepsSmall) return keepsSmall;
  return edge->IsLongerThanResolution() && edge->IsLongerThanTolerance(GetOwner()->GetTolerance());
}

// Without an original cell, the edge is reported through its faces, for each one that has a unique
// ancestor cell for it.
void VyrHybVertex::ReportDeletion(const VyrHybEdge* edge) const {
  VyrKroJournalList* const journal = GetOwner()->GetReport();
  if (!journal) return;
  if (VyrCell* cell = edge->GetOriginalCell()) {
    journal->ReportDeletion({cell});
    return;
  }
  for (VyrHybFace* face : edge->GetFaces()) {
    if (VyrCell* cell = face->GetAncestorCellIfUnique(edge)) journal->ReportDeletion({cell});
  }
}

// Takes other into this vertex. Returns 0 if not merged, 1 if merged, and 2 if edges between the
// two were removed as well. A nonzero force skips the distance test.
int VyrHybVertex::MergeVertices(VyrHybVertex* other, short force) {
  if (!other || other == this) return 0;
  if (!force && !IsCloseTo(other, GetOwner()->GetTolerance())) return 0;
  const bool dumps = GetOwner()->IsDumpActive();
  const auto dumpPair = [&](VyrKroOutput& out) -> VyrKroOutput& {
    out << " v1=";
    DumpNumber(out);
    out << " , v2=";
    other->DumpNumber(out);
    return out;
  };
  std::vector<VyrHybEdge*> between;
  for (VyrHybEdge* edge : edges_) {
    // Closed edges do not link the two vertices and must survive the merge.
    if (edge->GetVertex1() == edge->GetVertex2() || edge->OtherVertex(this) != other) continue;
    if (IsKept(edge, force)) {
      // Nothing has happened yet: the short edges beside it stay too.
      if (dumps) {
        VyrKroOutput& out = VyrKroOutput::GetErr();
        out << "VyrHybVertex::MergeVertices KeepSmallEdge on garde Hedge = ";
        edge->DumpNumber(out);
        dumpPair(out << " malgre le merge des deux vertices ") << "\n";
      }
      return 0;
    }
    between.push_back(edge);
  }
  // Reported while the edges are still attached and still join the two vertices.
  for (const VyrHybEdge* edge : between) {
    ReportDeletion(edge);
    if (!dumps) continue;
    VyrKroOutput& out = VyrKroOutput::GetErr();
    dumpPair(out << "VyrHybVertex::Merge : les deux vertices ") << " appartiennent a la meme Hedge = ";
    edge->DumpNumber(out);
    out << "\n";
  }
  if (dumps) VyrKroOutput::GetOut() << "  HV#" << GetNumber() << " <- HV#" << other->GetNumber() << "\n";
  DetachAttribute();
  other->DetachAttribute();
  // Read only now, because detaching other may have given it a new macro point.
  VyrMacroPoint* const absorbed = other->macroPoint_.get();
  if (VyrIsMissing({absorbed})) return 0;
  RemoveAttributeFrom(absorbed);
  AttachTo(absorbed);
  for (int i = 1; i <= absorbed->GetNbPoints(); ++i) AddPoint(absorbed->GetPoint(i));
  while (!other->edges_.empty()) other->edges_.front()->VertexChanged(other, this);
  // VertexChanged has to take each edge off the list of other, or the loop above would not end. By
  // now the list is empty, so this notifies no edge. The edges in between have both ends here and
  // go last.
  other->Discard(1);
  for (VyrHybEdge* edge : between) edge->Discard(1);
  return between.empty() ? 1 : 2;
}

// Leaves start through this vertex and marks each edge it passes. Returns the edge that ends the
// walk, with from as the vertex where it was met, or null at a dead end. It moves on only to
// unmarked edges, so it must end. On a border of four edges it marks all four and returns start.
VyrHybEdge* VyrHybVertex::FollowBorder(VyrHybEdge* start, VyrHybVertex*& from) {
  from = this;
  for (VyrHybEdge* edge = start;;) {
    edge->MarkEdge();
    VyrHybEdge *next = nullptr, *unmarked = nullptr, *marked = nullptr;
    for (VyrHybEdge* around : from->edges_) {
      if (around == edge || !around->IsActive() || around->IsDegenerated()) continue;
      if (around->IsEdgeMarked()) {
        marked = around;
        continue;
      }
      if (!unmarked) unmarked = around;
      if (!next && edge->HasCommonFace(around) == 1) next = around;
    }
    // An unmarked edge with exactly one common face is preferred, then the first unmarked one. A
    // marked edge is the last resort, and this is how a closed border gets back to start.
    if (!next) next = unmarked ? unmarked : marked;
    if (!next) return nullptr;
    if (next == start || next->GetEdgeStatus() != VyrHybEdge::kBorderEdge || next->IsEdgeMarked()) return next;
    from = next->OtherVertex(from);
    if (!from) return nullptr;
    edge = next;
  }
}

// ---- Result

void VyrHybVertex::BuildResultCell(VyrHybEdge* edge) {
  // Created at the first call and reused for the other edges that meet here.
  if (!GetCell()) {
    VyrBody* const body = GetOwner()->GetWorkingBodyOp();
    if (VyrIsMissing({body})) return;
    SetCell(body->CreateVertex(macroPoint_.get()));
  }
  if (!edge || !edge->IsDetached()) return;
  auto* const vertex = static_cast<VyrVertex*>(GetCell());
  auto* const cell = static_cast<VyrEdge*>(edge->GetCell());
  // The cell of a detached edge must exist before this call, or its ends are not joined.
  if (VyrIsMissing({cell})) return;
  for (const int end : {1, 2}) {
    // Both ends are checked, so a closed edge is joined twice: with 1 at its start and -1 at its
    // end.
    if ((end == 1 ? edge->GetVertex1() : edge->GetVertex2()) != this) continue;
    VyrPointOnEdgeCurve* const point = edge->GetResultPoint(end);
    vertex->JoinPoint(point);
    cell->SetVertex(vertex, end == 1 ? 1 : -1, point);
  }
}

// Not const, since GetCoordinates may fill its cache here. Only points on edge curves are listed.
void VyrHybVertex::Dump() {
  VyrKroOutput& out = VyrKroOutput::GetOut();
  out << "\t\t\t-------- VyrHybVertex " << GetNumber();
  if (GetCell()) {
    out << " VyrVertex :" << GetTag() << ", " << GetCell();
  } else {
    out << " Pas de VyrVertex.";
  }
  if (macroPoint_) {
    const VyrMathPoint& at = GetCoordinates();
    out << "\n\t\t\t\t   X=" << at.GetX() << ";\tY=" << at.GetY() << ";\tZ=" << at.GetZ()
        << "\n\t\t\t\t   VyrMacroPoint " << macroPoint_->GetTag() << "\n";
    for (int i = 1; i <= macroPoint_->GetNbPoints(); ++i) {
      const auto* const point = VyrAs<VyrPointOnEdgeCurve>(macroPoint_->GetPoint(i));
      if (!point) continue;
      out << "\t\t\t\t         - Poec " << point->GetTag() << "\t\t\t\t ---> ECrv " << point->GetEdgeCurve()->GetTag()
          << "\n";
    }
  }
  out << "\t\t\t\t   Edges bordees : ";
  for (const VyrHybEdge* edge : edges_) out << edge->GetNumber() << "  ";
  out << "\n";
}
