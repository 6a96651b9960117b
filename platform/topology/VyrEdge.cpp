#include "VyrEdge.h"

#include "VyrCrvLimits.h"
#include "VyrCurveLength.h"
#include "VyrCurveTools.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMathVector.h"
#include "VyrMergedCurve.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSimCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrVertex.h"

VyrEdge::VyrEdge(VyrGeoFactory* factory, VyrBody* maker) : VyrCell(factory, maker) {}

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

void VyrEdge::SetVertex(VyrVertex* vertex, short side, VyrPointOnEdgeCurve* point) {
  if (!IsUsable(vertex)) return;
  RequireOpen();
  if (side != 1 && side != -1) side = GetEnd(1) ? -1 : 1;
  if (const VyrUse* former = GetEnd(side)) {
    WithdrawEndPoint(*former);
    LetGo(const_cast<VyrUse*>(former));
  }
  Hold(vertex, side, side == 1 ? 1 : 0);
  if (point) SetEndPoint(side, point);
  vertex->JoinPoint(endPoints_[side == 1 ? 0 : 1]);
}

void VyrEdge::RemoveVertex(VyrVertex* vertex, short side) {
  for (VyrUse& use : GetUses()) {
    if (use.held != vertex || (std::abs(side) == 1 && use.sense != side)) continue;
    RequireOpen();
    WithdrawEndPoint(use);
    LetGo(&use);
  }
}

void VyrEdge::WithdrawEndPoint(const VyrUse& end) const {
  VyrPointOnEdgeCurve* const point = endPoints_[end.sense == 1 ? 0 : 1];
  if (point) static_cast<VyrVertex*>(end.held)->WithdrawPoint(point, this);
}

void VyrEdge::SetEndPoint(short side, VyrPointOnEdgeCurve* point) {
  VyrPointOnEdgeCurve*& own = endPoints_[side == -1 ? 1 : 0];
  if (own == point) return;
  RequireOpen();
  if (point) IsUsable(point);
  VyrPointOnEdgeCurve* const former = own;
  if (const VyrUse* end = GetEnd(side == -1 ? -1 : 1)) {
    auto* const vertex = static_cast<VyrVertex*>(end->held);
    vertex->JoinPoint(point);
    if (former) vertex->WithdrawPoint(former, this);
  }
  ReplaceUse(own, point);
  if (former && !former->IsUsed() && GetFactory()) GetFactory()->GiveUp(former);
}

void VyrEdge::GetEndPoints(VyrPointOnEdgeCurve*& start, VyrPointOnEdgeCurve*& end) const {
  start = endPoints_[0];
  end = endPoints_[1];
}

// Points keep their place when the edge has got a curve that contains theirs.
bool VyrEdge::ReadEndParam(short side, VyrCrvParam& param) const {
  const VyrEdgeCurve* const curve = GetCurve();
  const VyrPointOnEdgeCurve* const point = endPoints_[side == 1 ? 0 : 1];
  if (!point) return false;
  if (point->GetCrvParamOn(curve, param)) return true;
  const VyrCrvParam converted = curve->ConvertParam(point->GetParam(), curve);
  if (!converted.IsUnset()) param = converted;
  return !converted.IsUnset();
}

void VyrEdge::GetEndParams(VyrCrvParam& start, VyrCrvParam& end) const {
  short orientation = 1;
  const VyrEdgeCurve* const curve = GetCurve(&orientation);
  if (!curve) return VyrKronull();
  const VyrCrvLimits limits = curve->GetLimits();
  if (!ReadEndParam(1, start)) start = orientation == 1 ? limits.GetLow() : limits.GetHigh();
  if (!ReadEndParam(-1, end)) end = orientation == 1 ? limits.GetHigh() : limits.GetLow();
}

VyrCrvLimits VyrEdge::GetLimits() const {
  VyrCrvParam start, end;
  GetEndParams(start, end);
  return VyrCrvLimits(start, end);
}

double VyrEdge::GetLength() const {
  const VyrEdgeCurve* const curve = GetCurve();
  if (!curve) return 0;
  VyrCrvParam start, end;
  GetEndParams(start, end);
  return VyrGetCurveLength(*curve, start.GetParam(), end.GetParam());
}

bool VyrEdge::GetTangent(const VyrCrvParam& at, VyrMathVector& tangent) const {
  short orientation = 1;
  VyrEdgeCurve* const curve = GetCurve(&orientation);
  VyrMathVector along;
  if (!curve || !TangentToCurve(curve, at, along) || along.Normalize() == 0) return false;
  tangent = along * orientation;
  return true;
}

// ---- Curve

VyrEdgeCurve* VyrEdge::GetCurve(short* orientation) const {
  return static_cast<VyrEdgeCurve*>(GetGeometry(orientation));
}

void VyrEdge::SetCurve(VyrEdgeCurve* curve, short orientation, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end) {
  RequireOpen();
  SetGeometry(curve, orientation);
  if (start) SetEndPoint(1, start);
  if (end) SetEndPoint(-1, end);
}

void VyrEdge::AddPCurve(VyrPCurve* pcurve, short orientation, VyrPointOnEdgeCurve* start, VyrPointOnEdgeCurve* end) {
  if (!IsUsable(pcurve)) return;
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
  const double along = std::max(low.DistanceTo(first), high.DistanceTo(last));
  const double against = std::max(low.DistanceTo(last), high.DistanceTo(first));
  const double near = std::max(GetTolerance().GetResolution(), own->GetGap());
  if (own->IsATypeOf(0x3430004) && !own->IsClosed() && std::min(along, against) <= near) {
    static_cast<VyrSimCurve*>(own)->AddCurve(curve, 0.0, along <= against ? 1 : -1);
    return;
  }
  RequireOpen();
  VyrMergedCurve* const merged = GetFactory()->CreateMergedCurve(own, GetLimits(), curve, limits);
  if (!merged) throw VyrTopOpIntError(15, "TopOpIntCurveOffEdge");
  PutGeometry(merged);
}

// ---- On its faces

VyrUse* VyrEdge::GetUseIn(const VyrFace* face, short side) const {
  VyrUse* found = nullptr;
  for (int i = 1; face && i <= face->GetNbDomains(); ++i) {
    for (VyrUse* use : face->GetDomain(i)->GetUsesOf(this)) {
      if (use->sense == side) return use;
      if (!found) found = use;
    }
  }
  return found;
}

short VyrEdge::GetSideInFace(const VyrFace* face) const {
  short side = 0;
  for (int i = 1; face && i <= face->GetNbDomains(); ++i) {
    for (const VyrUse* use : face->GetDomain(i)->GetUsesOf(this)) {
      const short own = face->GetDomain(i)->GetLocation() == 2 ? 2 : use->sense == -1 ? -1 : 1;
      side = side == 0 || side == own ? own : 2;
    }
  }
  return side;
}

VyrPCurve* VyrEdge::GetPCurve(const VyrFace* face, short side, short* sense, VyrCrvParam* start,
                              VyrCrvParam* end) const {
  const VyrUse* const use = GetUseIn(face, side);
  short orientation = 1;
  VyrEdgeCurve* const curve = GetCurve(&orientation);
  if (!use || !curve) return nullptr;
  auto* const pcurve = use->link ? static_cast<VyrPCurve*>(use->link) : FindPCurve(*face, use->sense);
  if (!pcurve) return nullptr;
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
  return second && !HasFaceBeside(*first, face, side) && HasFaceBeside(*second, face, side) ? second : first;
}

// A step to the left of the edge, as the loop runs, stays inside the limits of the surface.
bool VyrEdge::HasFaceBeside(const VyrPCurve& pcurve, const VyrFace& face, short side) const {
  short onSurface = 1, onCurve = 1;
  const VyrSurface* const surface = face.GetSurface(&onSurface);
  const VyrEdgeCurve* const curve = GetCurve(&onCurve);
  VyrCrvParam middle;
  middle.SetParam(0.5, GetLimits());
  VyrPCrvEvalLocal at;
  pcurve.EvalUVAt(curve->ConvertParam(middle, &pcurve).GetParam(), 1, at);
  const int sense = onSurface * onCurve * (curve->GetOrientation(&pcurve) == -1 ? -1 : 1) * (side == -1 ? -1 : 1);
  VyrMathVector2D left = VyrMathVector2D(-at.d1.GetY(), at.d1.GetX()) * sense;
  if (left.Normalize() == 0) return true;
  const VyrMathPoint2D beside = at.uv + left * GetTolerance().GetResolution();
  return surface->GetLimits().IsContaining(VyrSurParam(beside.GetX(), beside.GetY()));
}

void VyrEdge::SetPCurve(VyrFace* face, VyrPCurve* pcurve, short side, VyrPointOnEdgeCurve* first,
                        VyrPointOnEdgeCurve* second) {
  if (!face || !IsUsable(pcurve)) return VyrKronull();
  VyrUse* use = GetUseIn(face, side);
  if (!use || !GetCurve()) throw VyrTopOpIntError(15, "TopOpIntBadTopology");
  TakeMember(pcurve);
  const bool isSeam = std::abs(side) != 1 && GetSideInFace(face) == 2;
  if (isSeam && !HasFaceBeside(*pcurve, *face, use->sense)) {
    if (VyrUse* other = GetUseIn(face, -use->sense)) use = other;
  }
  static_cast<VyrDomain*>(use->holder)->SetLink(use, pcurve);
  const bool runsAlong = GetGeometryOrientation() == 1;
  if (first) SetEndPoint(runsAlong ? 1 : -1, first);
  if (second) SetEndPoint(runsAlong ? -1 : 1, second);
}

// ---- Sharpness

void VyrEdge::SetStoredSharpness(const VyrTopSharpness& sharpness) {
  stored_ = sharpness;
}

bool VyrEdge::IsSmooth() const {
  return stored_.sharpness == 2;
}
