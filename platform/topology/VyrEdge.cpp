/*
 * Keeps the vertices, curve and p-curves of an edge in step and derives length, box, tangent and
 * sharpness from them. The uses hold the vertices with sense 1 at the start and -1 at the end, and
 * endPoints_ has the matching points on the curve at 0 and 1, which the vertices join as well.
 * When SetCurve or TakeMember gives the edge another curve, BringEndPoints moves the points onto
 * it. An edge may still await its shape; it is a straight segment then, and changes of its ends
 * call MakeWhole first. Questions about a face go from its uses of the edge to a p-curve, on which
 * the sharpness rests.
 */
#include "VyrEdge.h"

#include <algorithm>

#include "VyrAs.h"
#include "VyrCrvLimits.h"
#include "VyrCurveLength.h"
#include "VyrCurveTools.h"
#include "VyrDomainsOf.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrFlatShapes.h"
#include "VyrGeoFactory.h"
#include "VyrIsMissing.h"
#include "VyrLoop.h"
#include "VyrMathBox.h"
#include "VyrMathVector.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

VyrEdge::VyrEdge(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

// The end points come after the children of the base class whatever the mask says, since the mask
// is handed to the base class alone.
void VyrEdge::GetChildren(VyrListPtrVyrGeometry& children, int mask) const {
  VyrCell::GetChildren(children, mask);
  for (VyrPointOnEdgeCurve* point : endPoints_) {
    if (point) children.Append(point);
  }
}

// Vertices that stay behind keep no point on a curve that nothing else needs.
void VyrEdge::LeaveModel() {
  for (const VyrUse& use : GetUses()) WithdrawEndPoint(use);
  VyrCell::LeaveModel();
}

// ---- Ends

const VyrUse* VyrEdge::GetEnd(short side) const {
  // Ends are told apart by sense and not by vertex, because an edge closed on one vertex holds it
  // twice.
  for (const VyrUse& use : GetUses()) {
    if (use.sense == side) return &use;
  }
  return nullptr;
}

VyrVertex* VyrEdge::GetStartVertex() const {
  const VyrUse* const end = GetEnd(1);
  return end ? static_cast<VyrVertex*>(end->held) : nullptr;
}

VyrVertex* VyrEdge::GetEndVertex() const {
  const VyrUse* const end = GetEnd(-1);
  return end ? static_cast<VyrVertex*>(end->held) : nullptr;
}

void VyrEdge::GetVertices(VyrVertex*& start, VyrVertex*& end) const {
  start = GetStartVertex();
  end = GetEndVertex();
}

// A side other than 1 or -1 means the start while that is free, else the end. With side 0 and a
// start present, side becomes -1 and a former end vertex is replaced.
void VyrEdge::SetVertex(VyrVertex* vertex, short side, VyrPointOnEdgeCurve* point) {
  if (!IsUsable(vertex)) return;
  if (point) IsUsable(point);
  RequireOpen();
  MakeWhole();
  if (side != 1 && side != -1) side = GetEnd(1) ? -1 : 1;
  if (const VyrUse* former = GetEnd(side)) {
    // The point is withdrawn before the use is let go, as the vertex is found through the use.
    WithdrawEndPoint(*former);
    LetGo(const_cast<VyrUse*>(former));
  }
  Hold(vertex, side, side == 1 ? 1 : 0);
  VyrPointOnEdgeCurve* const own = endPoints_[side == 1 ? 0 : 1];
  // SetEndPoint returns at once for the point that the edge already has, so in that case the new
  // vertex must be joined to it here.
  if (point && point != own) {
    SetEndPoint(side, point);  // joins it to the vertex
  } else {
    vertex->JoinEndPoint(own);
  }
}

// Side 1 or -1 frees that end only; other values free both ends if the vertex stands at both.
// RequireOpen is reached only for a matching use, so asking for a vertex that the edge lacks
// changes nothing and needs no open edge.
void VyrEdge::RemoveVertex(VyrVertex* vertex, short side) {
  for (VyrUse& use : GetUses()) {
    if (use.held != vertex || (std::abs(side) == 1 && use.sense != side)) continue;
    RequireOpen();
    MakeWhole();
    WithdrawEndPoint(use);
    LetGo(&use);
  }
}

// Only the vertex gives the point up; endPoints_ keeps it. Call this while the use still holds its
// vertex.
void VyrEdge::WithdrawEndPoint(const VyrUse& end) const {
  VyrPointOnEdgeCurve* const point = endPoints_[end.sense == 1 ? 0 : 1];
  if (point) static_cast<VyrVertex*>(end.held)->WithdrawPoint(point, this);
}

// Every side but -1 means the start. Both the vertex and the edge change over to the new point,
// the vertex joining it before it withdraws the former one.
void VyrEdge::SetEndPoint(short side, VyrPointOnEdgeCurve* point) {
  MakeWhole();
  VyrPointOnEdgeCurve*& own = endPoints_[side == -1 ? 1 : 0];
  if (own == point) return;
  RequireOpen();
  if (point) IsUsable(point);
  VyrPointOnEdgeCurve* const former = own;
  if (const VyrUse* end = GetEnd(side == -1 ? -1 : 1)) {
    auto* const vertex = static_cast<VyrVertex*>(end->held);
    vertex->JoinEndPoint(point);
    if (former) vertex->WithdrawPoint(former, this);
  }
  ReplaceUse(own, point);
  // Asked only after ReplaceUse, since until then the edge's own use would count. A former point
  // that something else still uses stays in the factory.
  if (former && !former->IsUsed() && GetFactory()) GetFactory()->GiveUp(former);
}

// Hands the edge's points to its vertices. MakeWhole is called only when a vertex takes one, so an
// edge whose vertices all await their shape is left as it is.
void VyrEdge::GiveEndPoints() const {
  for (const VyrUse& end : GetUses()) {
    auto* const vertex = static_cast<VyrVertex*>(end.held);
    if (vertex->AwaitsShape()) continue;  // it will ask the edges that it has then
    MakeWhole();
    vertex->JoinPoint(endPoints_[end.sense == 1 ? 0 : 1]);
  }
}

void VyrEdge::GetEndPoints(VyrPointOnEdgeCurve*& start, VyrPointOnEdgeCurve*& end) const {
  MakeWhole();
  start = endPoints_[0];
  end = endPoints_[1];
}

// Points keep their place when the edge has got a curve that contains theirs.
bool VyrEdge::ReadEndParam(short side, VyrCrvParam& param) const {
  // The curve must exist, which the callers check first. The point is asked for its parameter on
  // this curve directly, and only if it has none there is its own parameter converted. False means
  // that there is no point or that the conversion gave an unset parameter.
  const VyrEdgeCurve* const curve = GetCurve();
  const VyrPointOnEdgeCurve* const point = endPoints_[side == 1 ? 0 : 1];
  if (!point) return false;
  if (point->GetCrvParamOn(curve, param)) return true;
  const VyrCrvParam converted = curve->ConvertParam(point->GetParam(), curve);
  if (!converted.IsUnset()) param = converted;
  return !converted.IsUnset();
}

// Parameters in the direction of the edge, so the start is the greater one when the edge runs
// against its curve. Without a curve both arguments stay as they came.
void VyrEdge::GetEndParams(VyrCrvParam& start, VyrCrvParam& end) const {
  short orientation = 1;
  const VyrEdgeCurve* const curve = GetCurve(&orientation);
  if (VyrIsMissing({curve})) return;
  const auto getEndOfCurve = [&](short sense) {
    return sense == 1 ? curve->GetLimits().GetHigh() : curve->GetLimits().GetLow();
  };
  // An end without a readable point falls back on the end of the curve. For limits 0 to 5 and
  // orientation 1 this gives start 0 and end 5, for orientation -1 start 5 and end 0.
  if (!ReadEndParam(1, start)) start = getEndOfCurve(-orientation);
  if (!ReadEndParam(-1, end)) end = getEndOfCurve(orientation);
}

VyrCrvLimits VyrEdge::GetLimits() const {
  VyrCrvParam start, end;
  GetEndParams(start, end);
  return VyrCrvLimits(start, end);
}

bool VyrEdge::GetBoundingBox(VyrMathBox& box) const {
  VyrMathBox all;
  // A segment lies within the box of its vertices, so no curve is needed here.
  if (AwaitsShape()) {
    for (const VyrUse& end : GetUses()) all.AddInside(static_cast<const VyrVertex*>(end.held)->GetMathPoint());
    box = ClipToModel(all);
    return !box.IsEmpty();
  }
  const VyrEdgeCurve* const curve = GetCurve();
  const VyrCrvLimits limits = curve ? GetLimits() : VyrCrvLimits();
  const bool hasCurve = curve && curve->GetBoundingBox(all, &limits);
  if (hasCurve) all.Inflate(curve->GetGap());
  for (const VyrUse& end : GetUses()) {
    const VyrPoint* const place = static_cast<const VyrVertex*>(end.held)->GetPoint();
    // The edge's own point is covered by the box of the curve and is left out. The vertex may have
    // further points from other edges that lie beside this curve, and these must widen the box.
    // Without a curve box every point of the vertex counts.
    const VyrPoint* const own = hasCurve ? endPoints_[end.sense == 1 ? 0 : 1] : nullptr;  // ends the curve
    for (int i = 1; place && i <= place->GetNbPoints(); ++i) {
      if (place->GetPoint(i) != own) all.AddInside(place->GetPoint(i)->GetMathPoint());
    }
  }
  box = ClipToModel(all);
  return !box.IsEmpty();
}

double VyrEdge::GetLength() const {
  const VyrEdgeCurve* const curve = GetCurve();
  if (!curve) return 0;
  VyrCrvParam start, end;
  GetEndParams(start, end);
  return VyrGetCurveLength(*curve, start.GetParam(), end.GetParam());
}

// The tangent is a unit vector along the edge, turned round where the edge runs against its curve.
// It is written only on success; a derivative of length 0 gives false.
bool VyrEdge::GetTangent(const VyrCrvParam& at, VyrMathVector& tangent) const {
  short orientation = 1;
  VyrEdgeCurve* const curve = GetCurve(&orientation);
  VyrMathVector along;
  if (!curve || !TangentToCurve(curve, at, along) || along.Normalize() == 0) return false;
  tangent = along * orientation;
  return true;
}

// Each vertex present needs a readable parameter on the curve and must know the edge's own point.
// After that the order has to fit the orientation: start 5 and stop 0 pass with -1 and fail with
// 1, while equal parameters pass with both. An edge without a curve passes.
bool VyrEdge::HasSoundEnds() const {
  const VyrEdgeCurve* const curve = GetCurve();
  if (!curve) return true;
  VyrCrvParam start, stop;
  bool hasBoth = true;
  for (short side : {1, -1}) {
    const VyrUse* const end = GetEnd(side);
    hasBoth &= end != nullptr;
    if (end && !ReadEndParam(side, side == 1 ? start : stop)) return false;
    if (end && !static_cast<const VyrVertex*>(end->held)->HasPoint(endPoints_[side == 1 ? 0 : 1])) return false;
  }
  // With a vertex missing, the open end takes its parameter from the curve's limits, so that the
  // order can still be compared.
  if (!hasBoth) GetEndParams(start, stop);
  return GetGeometryOrientation() == 1 ? start <= stop : stop <= start;
}

// Makes missing end points from the places of the vertices and then sets the orientation by the
// parameters. Frozen edges and those awaiting their shape are left alone.
void VyrEdge::Completed(int, const char*, VyrTopData*) {
  VyrEdgeCurve* const curve = IsFrozen() || AwaitsShape() ? nullptr : GetCurve();
  if (!curve) return;
  VyrCrvParam start, stop;
  bool hasBoth = true;
  for (short side : {1, -1}) {
    VyrCrvParam& at = side == 1 ? start : stop;
    if (ReadEndParam(side, at)) continue;
    const VyrUse* const end = GetEnd(side);
    const auto* const vertex = end ? static_cast<const VyrVertex*>(end->held) : nullptr;
    // The vertex's place is looked up on the curve; if that gives no parameter, no point is made
    // and the orientation stays as it is.
    if (vertex && vertex->GetPoint() && curve->GetParam(vertex->GetMathPoint(), at)) {
      SetEndPoint(side, GetFactory()->CreatePointOnEdgeCurve(curve, curve, at));
    }
    hasBoth &= ReadEndParam(side, at);
  }
  const short orientation = start < stop ? 1 : -1;
  // Start 3 and stop 1 give -1. Equal parameters tell no direction, so the orientation that was
  // set is kept for them.
  if (hasBoth && start != stop && orientation != GetGeometryOrientation()) SetGeometryOrientation(orientation);
}

// ---- Curve

VyrEdgeCurve* VyrEdge::GetCurve(short* orientation) const {
  return static_cast<VyrEdgeCurve*>(GetGeometry(orientation));
}

bool VyrEdge::IsStraight() const {
  return AwaitsShape() || (GetCurve() && GetCurve()->IsStraight());
}

double VyrEdge::GetGap() const {
  return AwaitsShape() || !GetCurve() ? 0 : GetCurve()->GetGap();
}

// Curve and both ends come from one segment and are put in directly, because SetEndPoint would
// itself call MakeWhole. The vertices are not told here; GiveEndPoints passes the points on.
void VyrEdge::TakeShape(VyrGeoFactory& factory, VyrFlatShapes& shapes) {
  const VyrFlatShapes::Segment made = shapes.NeedSegment(factory, *this);
  VyrCell::PutGeometry(made.curve);
  for (const int end : {0, 1}) ReplaceUse(endPoints_[end], made.ends[end]);
}

namespace {
// Onto the edge's new curve: points on the former one know nothing of what this one has besides.
void BringEndPoints(VyrEdge& edge) {
  VyrEdgeCurve* const curve = edge.GetCurve();
  VyrPointOnEdgeCurve* points[2];
  edge.GetEndPoints(points[0], points[1]);
  for (const int i : {0, 1}) {
    if (!curve || !points[i] || points[i]->GetEdgeCurve() == curve) continue;
    const VyrCrvParam at = curve->ConvertParam(points[i]->GetParam(), curve);
    // The new curve cannot place the former point, so the edge keeps that one.
    if (at.IsUnset()) continue;
    edge.SetEndPoint(i == 0 ? 1 : -1, edge.GetFactory()->CreatePointOnEdgeCurve(curve, curve, at));
  }
}
}  // namespace

// The given points go in after the curve and before BringEndPoints, which then moves whatever
// still lies on another curve. An end for which nothing is given thus keeps its former place if
// the new curve can convert it.
void VyrEdge::SetCurve(VyrEdgeCurve* curve, short orientation, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end) {
  RequireOpen();
  if (start) IsUsable(start);
  if (end) IsUsable(end);
  SetGeometry(curve, orientation);
  if (start) SetEndPoint(1, start);
  if (end) SetEndPoint(-1, end);
  BringEndPoints(*this);
}

// The original must be an edge. Its end points are shared and not copied, and an edge that awaits
// its shape takes none, since TakeShape brings them.
void VyrEdge::LieAs(const VyrCell& original) {
  VyrCell::LieAs(original);
  const auto& edge = static_cast<const VyrEdge&>(original);
  if (!AwaitsShape()) {
    for (int end : {0, 1}) ReplaceUse(endPoints_[end], edge.endPoints_[end]);
  }
  SetStoredSharpness(edge.GetStoredSharpness());
  SetClosingMark(nullptr, edge.GetClosingMark());
}

// The orientation counts only for an edge without a curve, which gets a new one made of this
// p-curve alone. Otherwise TakeMember fits the p-curve in, and the orientation of the edge is not
// touched here.
void VyrEdge::AddPCurve(VyrPCurve* pcurve, short orientation, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end) {
  if (!IsUsable(pcurve)) return;
  if (start) IsUsable(start);
  if (end) IsUsable(end);
  if (GetCurve()) {
    TakeMember(pcurve);
  } else {
    SetCurve(GetFactory()->CreateEdgeCurve({pcurve}), orientation);
  }
  if (start) SetEndPoint(1, start);
  if (end) SetEndPoint(-1, end);
}

// Puts a curve along the edge into the edge's curve. One that runs from end to end of it becomes a member in place, so
// all edges on the curve have it; else the edge gets a merged curve.
void VyrEdge::TakeMember(VyrCurve* curve) {
  VyrEdgeCurve* const own = GetCurve();
  if (!own || own->IsContaining(curve)) return;
  const VyrMathPoint low = own->EvalPoint(own->GetLimits().GetLow()), high = own->EvalPoint(own->GetLimits().GetHigh());
  const VyrCrvLimits limits = curve->GetLimits();
  const VyrMathPoint first = curve->EvalPoint(limits.GetLow()), last = curve->EvalPoint(limits.GetHigh());
  // The greater distance of the paired ends, once for equal and once for opposite direction. For
  // an own curve from 0 to 10 on a line and a new one from 10 to 0, along is 10 and against is 0,
  // so it joins with sense -1.
  const double along = std::max(low.DistanceTo(first), high.DistanceTo(last));
  const double against = std::max(low.DistanceTo(last), high.DistanceTo(first));
  const double near = std::max(GetTolerance().GetResolution(), own->GetGap());
  auto* const group = VyrAs<VyrSimCurve>(own);
  // On a closed curve low and high are one place, so along and against come out equal and tell no
  // direction. Such a curve takes the merging way below.
  if (group && !own->IsClosed() && std::min(along, against) <= near) {
    group->AddCurve(curve, 0.0, along <= against ? 1 : -1);
    return;
  }
  // From here the edge gets another curve, so it must be open. If no merged curve can be made, the
  // throw comes before the edge has changed.
  RequireOpen();
  VyrMergedCurve* const merged = GetFactory()->CreateMergedCurve(own, GetLimits(), curve, limits);
  if (!merged) throw VyrTopOpIntError(15, "TopOpIntCurveOffEdge");
  PutGeometry(merged);
  BringEndPoints(*this);
}

// ---- On its faces

namespace {

// The uses of an edge in the borders of a face, in the order of these. Found from the edge, since a face may have
// thousands of holes, unless the edge has a long history; what has been removed must be asked for its borders, too.
VyrUseList::Few GetUsesIn(const VyrEdge& edge, const VyrFace* face) {
  VyrUseList::Few uses;
  if (!face) return uses;
  // Walking the face pays when the edge has a long list of holders and the face has fewer domains
  // than that.
  const bool isOldEdge = edge.GetHolders().IsLong() && face->GetNbDomains() < edge.GetHolders().Size();
  if (face->IsDeleted() || isOldEdge) {
    for (VyrDomain* const domain : VyrDomainsOf(face)) {
      for (VyrUse* const use : domain->GetUsesOf(&edge)) uses.push_back(use);
    }
    return uses;
  }
  VyrFewList<const VyrUse*, 2> borders;
  for (VyrUse& use : edge.GetHolders()) {
    for (const VyrUse& border : use.holder->GetHolders()) {
      if (border.holder != face) continue;
      // Sorts by the place of the border in the face: if border 4 was found before border 1, the
      // latter moves to the front. Both lists take the same index to stay paired, and two uses in
      // one loop, as on a seam, keep the order in which they were found.
      unsigned at = uses.size();
      while (at > 0 && face->GetUses().GetPosition(borders[at - 1]) > face->GetUses().GetPosition(&border)) --at;
      borders.insert(at, &border);
      uses.insert(at, &use);
    }
  }
  return uses;
}

}  // namespace

// Prefers the use with the wanted sense and falls back on the first one in border order, so a side
// such as 2 gives the first use. Null means that the face does not have the edge.
VyrUse* VyrEdge::GetUseIn(const VyrFace* face, short side) const {
  const VyrUseList::Few uses = GetUsesIn(*this, face);
  const auto found = std::ranges::find_if(uses, [&](const VyrUse* use) { return use->sense == side; });
  return found != uses.end() ? *found : uses.empty() ? nullptr : uses.front();
}

// Gives 0 when the face does not have the edge and 2 when the edge lies inside it or is used from
// both sides. On a seam the senses 1 and -1 make side 1 and then 2, and once it is 2 it stays so.
short VyrEdge::GetSideInFace(const VyrFace* face) const {
  short side = 0;
  for (const VyrUse* const use : GetUsesIn(*this, face)) {
    const bool isInside = static_cast<const VyrDomain*>(use->holder)->GetLocation() == 2;
    const short own = isInside ? 2 : use->sense == -1 ? -1 : 1;
    side = side == 0 || side == own ? own : 2;
  }
  return side;
}

VyrPCurve* VyrEdge::GetPCurve(const VyrFace* face, short side, short* sense, VyrCrvParam* start,
                              VyrCrvParam* end) const {
  const VyrUse* const use = GetUseIn(face, side);
  return use ? GetPCurve(*face, *use, sense, start, end) : nullptr;
}

VyrPCurve* VyrEdge::GetPCurve(const VyrFace& face, const VyrUse& use, short* sense, VyrCrvParam* start,
                              VyrCrvParam* end) const {
  short orientation = 1;
  VyrEdgeCurve* const curve = GetCurve(&orientation);
  if (!curve) return nullptr;
  // A p-curve linked to the use wins over a search by surface, as two uses of a seam need
  // different ones.
  auto* const pcurve = use.GetLink() ? static_cast<VyrPCurve*>(use.GetLink()) : FindPCurve(face, use.sense);
  if (!pcurve) return nullptr;
  // The sense of the p-curve against the edge: an edge that runs against its curve and a p-curve
  // that does so, too, give 1. The limits below are converted to the p-curve's own parameters.
  if (sense) *sense = orientation * (curve->GetOrientation(pcurve) == -1 ? -1 : 1);
  VyrCrvParam ends[2];
  if (start || end) GetEndParams(ends[0], ends[1]);
  if (start) *start = curve->ConvertParam(ends[0], pcurve);
  if (end) *end = curve->ConvertParam(ends[1], pcurve);
  return pcurve;
}

// Without a link the p-curve on the face's surface is meant; of the two sides of a seam the one that has the face
// beside it.
VyrPCurve* VyrEdge::FindPCurve(const VyrFace& face, short side) const {
  const VyrSurface* const surface = face.GetSurface();
  if (!surface) return nullptr;
  VyrPCurve* const first = GetCurve()->GetPCurve(surface);
  VyrPCurve* const second = first ? GetCurve()->GetPCurve(surface, first) : nullptr;
  // The second p-curve is taken only if the face lies beside it and not beside the first; in doubt
  // the first one stays. GetCurve must not be null, which the caller has checked.
  return second && !HasFaceBeside(*first, face, side) && HasFaceBeside(*second, face, side) ? second : first;
}

// A step to the left of the edge, as the loop runs, stays inside the limits of the surface.
bool VyrEdge::HasFaceBeside(const VyrPCurve& pcurve, const VyrFace& face, short side) const {
  short onSurface = 1, onCurve = 1;
  const VyrSurface* const surface = face.GetSurface(&onSurface);
  const VyrEdgeCurve* const curve = GetCurve(&onCurve);
  VyrCrvParam middle;
  // Tested halfway along the edge, away from its ends.
  middle.SetParam(0.5, GetLimits());
  VyrPCrvEvalLocal at;
  pcurve.EvalUVAt(curve->ConvertParam(middle, &pcurve).GetParam(), 1, at);
  const int sense = onSurface * onCurve * (curve->GetOrientation(&pcurve) == -1 ? -1 : 1) * (side == -1 ? -1 : 1);
  // A quarter turn of the derivative: (1, 0) becomes (0, 1), and each sign of -1 turns it to the
  // other side. On a surface with u from 0 to 6, a p-curve at u = 0 with derivative (0, 1) steps
  // to a negative u and has no face beside it, while one at u = 6 steps inside.
  VyrMathVector2D left = VyrMathVector2D(-at.d1.GetY(), at.d1.GetX()) * sense;
  // Without a direction the p-curve is not ruled out.
  if (left.Normalize() == 0) return true;
  const VyrMathPoint2D beside = at.uv + left * GetTolerance().GetResolution();
  return surface->GetLimits().IsContaining(VyrSurParam(beside.GetX(), beside.GetY()));
}

void VyrEdge::SetPCurve(VyrFace* face, VyrPCurve* pcurve, short side, VyrPointOnEdgeCurve* first,
                        VyrPointOnEdgeCurve* second) {
  if (!IsUsable(face) || !IsUsable(pcurve)) return;
  if (first) IsUsable(first);
  if (second) IsUsable(second);
  VyrUse* use = GetUseIn(face, side);
  if (!use || !GetCurve()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  if (use->holder->IsFrozen()) RequireOpen();
  // The p-curve must belong to the edge's curve before a use links to it, because GetPCurve
  // converts parameters between the two.
  TakeMember(pcurve);
  // The caller left the side open on an edge used from both sides. If the face does not lie beside
  // this p-curve for the use found, the opposite use gets it.
  const bool isSeam = std::abs(side) != 1 && GetSideInFace(face) == 2;
  if (isSeam && !HasFaceBeside(*pcurve, *face, use->sense)) {
    if (VyrUse* other = GetUseIn(face, -use->sense)) use = other;
  }
  static_cast<VyrDomain*>(use->holder)->SetLink(use, pcurve);
  // The two points count along the curve and not along the edge: with orientation -1 the first one
  // becomes the end.
  const bool runsAlong = GetGeometryOrientation() == 1;
  if (first) SetEndPoint(runsAlong ? 1 : -1, first);
  if (second) SetEndPoint(runsAlong ? -1 : 1, second);
}

// ---- Sharpness

void VyrEdge::SetStoredSharpness(const VyrTopSharpness& sharpness) {
  storedSharpness_ = static_cast<signed char>(sharpness.sharpness);
  storedConvexity_ = static_cast<signed char>(sharpness.convexity);
  storedOrientation_ = static_cast<signed char>(sharpness.orientation);
}

// Reads the stored value only and measures nothing, so an edge without a stored sharpness is not
// smooth here. The 2 is what EvalSharpness gives for angles within the tolerance.
bool VyrEdge::IsSmooth() const {
  return storedSharpness_ == 2;
}

// Unit direction from the edge into the face, and the face's oriented normal.
bool VyrEdge::FindWayInto(const VyrFace& face, const VyrCrvParam& at, short side, VyrMathVector& into,
                          VyrMathVector& normal) const {
  const VyrPCurve* const pcurve = GetPCurve(&face, side);
  VyrMathVector tangent;
  if (!pcurve || !GetTangent(at, tangent)) return false;
  if (!face.EvalNormal(pcurve->EvalSurParam(GetCurve()->ConvertParam(at, pcurve)), normal)) return false;
  // With normal (0, 0, 1) and tangent (1, 0, 0) the way is (0, 1, 0) for side 1 and (0, -1, 0) for
  // side -1.
  into = (normal ^ tangent) * side;
  return into.Normalize() > 0;
}

// The ways into the two faces tell the angle, whatever the faces' orientations. The matter lies where the first face's
// oriented normal looks.
double VyrEdge::EvalSharpness(VyrTopData*, const VyrCrvParam& at, VyrFace* first, VyrFace* second,
                              VyrTopSharpness* sharpness, double tolerance) const {
  if (!first || !second) throw VyrTopOpIntError(51, "TopOpIntInvalidInput");
  const bool isSeam = first == second;
  // A seam has the same face on both sides, so it is entered once with 1 and once with -1.
  const short side1 = isSeam || GetSideInFace(first) != -1 ? 1 : -1;
  const short side2 = isSeam || GetSideInFace(second) == -1 ? -1 : 1;
  VyrMathVector into1, into2, normal1, normal2;
  const auto findWays = [&](const VyrCrvParam& place) {
    return FindWayInto(*first, place, side1, into1, normal1) && FindWayInto(*second, place, side2, into2, normal2);
  };
  if (!findWays(at)) {
    // Where the edge ends in an apex, the faces have normals just beside it.
    VyrCrvParam middle, beside;
    middle.SetParam(0.5, GetLimits());
    beside.SetParam(0.001, at, middle);
    if (!findWays(beside)) throw VyrTopOpIntError(15, "TopOpIntNoNormalAtEdge");
  }
  // Faces that go on flat have opposite ways and give 0. With into1 = (-1, 0, 0) and into2 = (0,
  // 0, 1) the angle is a right one; if normal1 is (0, 0, 1), the second face rises to the side of
  // the matter and convexity is 1.
  const double angle = (-into1).GetAngleTo(into2);
  if (sharpness) {
    sharpness->sharpness = angle > tolerance ? 1 : 2;
    sharpness->convexity = angle > tolerance ? (into2 * normal1 > 0 ? 1 : -1) : 0;
    // Faces that use the edge in the same sense are oriented against each other, which gives -1.
    sharpness->orientation = side1 == side2 ? -1 : 1;
  }
  return angle;
}

// The normals are compared at the ends, at breaks and between them, closer where the angle comes near the tolerance.
VyrTopSharpness VyrEdge::GetSharpness(VyrTopData* data, VyrFace* first, VyrFace* second, VyrShell* shell,
                                      double tolerance) const {
  // A stored value wins before faces, shell or tolerance are looked at.
  if (storedSharpness_ != 0) return GetStoredSharpness();
  VyrTopSharpness result;
  const VyrEdgeCurve* const curve = GetCurve();
  if (!first || !second || !curve) return result;
  short senseInShell = 1;
  if (shell) shell->GetPosition(first, &senseInShell);
  // Below every real angle, so the first place measured is taken even when its angle is 0. If no
  // place has normals, the result stays as it was made.
  double greatest = -1;
  const auto measure = [&](double t) {
    VyrTopSharpness here;
    double angle = -1;
    try {
      angle = EvalSharpness(data, VyrCrvParam(t, curve), first, second, &here, tolerance);
    } catch (const VyrError&) {
      return angle;  // no normal at a pole or apex
    }
    if (angle > greatest) {
      greatest = angle;
      result = here;
    }
    return angle;
  };
  const VyrCrvLimits limits = GetLimits();
  std::vector<double> places{limits.GetLow().GetParam()};
  curve->GetBreaks(places.front(), limits.GetHigh().GetParam(), places);
  places.push_back(limits.GetHigh().GetParam());
  const std::function<void(double, double, double, double, int)> refine = [&](double low, double high, double atLow,
                                                                              double atHigh, int depth) {
    const double middle = (low + high) / 2, atMiddle = measure(middle);
    const double most = std::max({atLow, atHigh, atMiddle}), least = std::min({atLow, atHigh, atMiddle});
    // Between these the angle may pass the tolerance unseen.
    const bool isNear = most <= tolerance && 2 * most - least > tolerance;
    // One angle above the tolerance settles the matter and ends the search. Otherwise each stretch
    // is halved at least to depth 2, which makes 7 middles, and to depth 6 at most while the
    // angles come near. For tolerance 0.1 and angles 0.04, 0.08 and 0.05, 2 * 0.08 - 0.04 = 0.12
    // passes it and the halving goes on.
    if (greatest > tolerance || depth >= 6 || (depth >= 2 && !isNear)) return;
    refine(low, middle, atLow, atMiddle, depth + 1);
    refine(middle, high, atMiddle, atHigh, depth + 1);
  };
  for (std::size_t i = 1; i < places.size(); ++i) {
    refine(places[i - 1], places[i], measure(places[i - 1]), measure(places[i]), 0);
  }
  // EvalSharpness judges by the first face's own normal; a face that stands reversed in the shell
  // turns convex and concave round.
  result.convexity *= senseInShell;
  return result;
}
