#include "VyrTopOpEdge.h"

#include "CommonEdges.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrInfoTopObject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrMassProperties1D.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrShell.h"
#include "VyrTopData.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpContainer.h"
#include "VyrTopOpDump.h"
#include "VyrTopOpFace.h"
#include "VyrTopOpLoopCorner.h"
#include "VyrTopTools.h"

namespace {
// Two planes may have normals to opposite sides of one shell.
double GetAngleBetween(const VyrPlane& first, const VyrPlane& second) {
  const VyrMathVector a(first.GetNormal()), b(second.GetNormal());
  return std::atan2((a ^ b).Norm(), std::abs(a * b));
}

template <class T>
unsigned int GetTagOf(const T* object) {
  return object ? object->GetTag() : 0;
}

template <class T>
void DumpPart(VyrTopOpDump& out, const char* name, T* part) {
  if (part) {
    part->DumpShort();
  } else {
    out << "\n  " << name << " = NULL";
  }
}
}  // namespace

VyrTopOpEdge::VyrTopOpEdge(VyrEdge* edge, VyrTopOpContainer* container)
    : VyrTopOpObject(container), edge_(edge), edgeCurve_(edge ? edge->GetCurve(&edgeCurveOrientation_) : nullptr) {
  SetType(VyrTopOpEdgeType);
  if (!edge) VyrKronull();
}

VyrTopOpEdge::~VyrTopOpEdge() = default;

// ---- Vertices and faces

void VyrTopOpEdge::Prepare() {
  ThrowBadTopology();
}

VyrTopOpFace* VyrTopOpEdge::GetFace1() {
  if (!sides_[0].face) VyrKronull();
  return sides_[0].face;
}

VyrTopOpFace* VyrTopOpEdge::GetFace2() {
  if (!sides_[1].face) VyrKronull();
  return sides_[1].face;
}

int VyrTopOpEdge::GetNbFaces() {
  VyrKronull();
  return 0;
}

VyrTopOpFace* VyrTopOpEdge::GetFace(int) {
  VyrKronull();
  return nullptr;
}

VyrSurface* VyrTopOpEdge::GetSurface1() {
  if (!sides_[0].surface) VyrKronull();
  return sides_[0].surface;
}

VyrSurface* VyrTopOpEdge::GetSurface2() {
  if (!sides_[1].surface) VyrKronull();
  return sides_[1].surface;
}

void VyrTopOpEdge::SetStartVertex(VyrTopOpVertex* vertex, bool takePoint) {
  ends_[0].vertex = vertex;
  UpdateInitialized();
  if (!takePoint) ends_[0].poecDropped = ends_[0].poecDropped || ends_[0].poec;
  ends_[0].poec = takePoint && !VyrIsMissing({vertex}) ? vertex->GetVertex()->GetPointOnEdge(edge_.get(), 1) : nullptr;
  if (takePoint && !ends_[0].poec) VyrKronull();
}

void VyrTopOpEdge::SetEndVertex(VyrTopOpVertex* vertex, bool takePoint) {
  ends_[1].vertex = vertex;
  UpdateInitialized();
  if (!takePoint) ends_[1].poecDropped = ends_[1].poecDropped || ends_[1].poec;
  ends_[1].poec = takePoint && !VyrIsMissing({vertex}) ? vertex->GetVertex()->GetPointOnEdge(edge_.get(), -1) : nullptr;
  if (takePoint && !ends_[1].poec) VyrKronull();
}

void VyrTopOpEdge::SetFaces(VyrTopOpFace* first, VyrTopOpFace* second) {
  if (HasFaces()) return;
  sides_[0].face = first;
  sides_[1].face = second;
  sides_[0].surface = first ? first->GetSurface() : nullptr;
  sides_[1].surface = second ? second->GetSurface() : nullptr;
  UpdateInitialized();
  if (!computesSides_) return;
  if (first) sides_[0].sideInFace = edge_->GetSideInFace(first->GetFace());
  if (second) sides_[1].sideInFace = edge_->GetSideInFace(second->GetFace());
}

short VyrTopOpEdge::GetSideInFace(VyrTopOpFace* face) {
  const short side = sides_[GetSideOf(face) != 1].sideInFace;
  if (side == -10) ThrowBadTopology();
  return side;
}

bool VyrTopOpEdge::HasFaces() {
  return sides_[0].face && (sides_[1].face || IsFreeBorder());
}

void VyrTopOpEdge::UpdateInitialized() {
  isInitialized_ = ends_[0].vertex && ends_[1].vertex && HasFaces();
}

int VyrTopOpEdge::GetSideOf(const VyrTopOpFace* face) {
  if (!face || (face != sides_[0].face && face != sides_[1].face)) ThrowBadTopology();
  return face == sides_[0].face ? 1 : 2;
}

bool VyrTopOpEdge::IsAtEnd(const VyrTopOpVertex* vertex) {
  if (IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowBadTopology();
  return IsEndVertex(vertex);
}

VyrTopOpFace* VyrTopOpEdge::GetOtherFace(VyrTopOpFace* face) {
  if (!HasFaces()) ThrowBadTopology();
  const int side = GetSideOf(face);
  if (IsFreeBorder()) return nullptr;
  return sides_[2 - side].face;
}

bool VyrTopOpEdge::IsFaceOf(VyrTopOpFace* face) {
  return face && (face == sides_[0].face || face == sides_[1].face);
}

void VyrTopOpEdge::RequireFacesOf(VyrTopOpEdge* edge) {
  if (!edge) ThrowBadTopology();
  if (!(isInitialized_ && edge->isInitialized_) && !(HasFaces() && edge->HasFaces())) ThrowBadTopology();
}

int VyrTopOpEdge::GetNbCommonFaces(VyrTopOpEdge* edge) {
  RequireFacesOf(edge);
  return IsFaceOf(edge->sides_[0].face) + (!edge->IsFreeBorder() && IsFaceOf(edge->sides_[1].face));
}

VyrTopOpFace* VyrTopOpEdge::GetCommonFace(VyrTopOpEdge* edge) {
  if (edge && edge->IsNonManifold()) return edge->GetCommonFace(this);
  if (GetNbCommonFaces(edge) != 1) ThrowBadTopology();
  return edge->sides_[!IsFaceOf(edge->sides_[0].face)].face;
}

int VyrTopOpEdge::GetCommonFaces(VyrTopOpEdge* edge, VyrListPtrVyrTopOpFace& faces) {
  faces.RemoveAll();
  if (GetNbCommonFaces(edge) != 2) return 0;
  faces.Append(edge->sides_[0].face);
  faces.Append(edge->sides_[1].face);
  return 1;
}

VyrTopOpVertex* VyrTopOpEdge::GetStartVertex() const {
  if (!ends_[0].vertex) VyrKronull();
  return ends_[0].vertex;
}

VyrTopOpVertex* VyrTopOpEdge::GetEndVertex() const {
  if (!ends_[1].vertex) VyrKronull();
  return ends_[1].vertex;
}

VyrTopOpVertex* VyrTopOpEdge::GetOtherVertex(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  return ends_[IsStartVertex(vertex)].vertex;
}

int VyrTopOpEdge::GetNbCommonVertices(VyrTopOpEdge* edge) {
  if (!edge || !isInitialized_ || !edge->isInitialized_) ThrowBadTopology();
  return IsBoundedBy(edge->ends_[0].vertex) + IsBoundedBy(edge->ends_[1].vertex);
}

VyrTopOpVertex* VyrTopOpEdge::GetSharedVertexWith(VyrTopOpEdge* edge) {
  const int count = GetNbCommonVertices(edge);
  if (count == 2) ThrowBadTopology();
  if (count == 0) return nullptr;
  return edge->ends_[!IsBoundedBy(edge->ends_[0].vertex)].vertex;
}

void VyrTopOpEdge::GetLoopCorners(VyrListPtrVyrTopOpLoopCorner& corners) {
  corners.RemoveAll();
  if (VyrIsMissing({ends_[0].vertex, ends_[1].vertex})) return;
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    VyrListPtrVyrTopOpLoopCorner atVertex;
    vertex->GetLoopCornersOfEdge(this, atVertex);
    corners.Append(atVertex);
  }
}

// ---- Curves on the faces

VyrPCurve* VyrTopOpEdge::NextPCurve() {
  ++pcurvePosition_;
  if (pcurvePosition_ != 1 && pcurvePosition_ != 2) return nullptr;
  VyrPCurve*& pcurve = sides_[pcurvePosition_ != 1].pcurve;
  if (!pcurve && sides_[pcurvePosition_ != 1].face) pcurve = GetPCurveAtSide(pcurvePosition_);
  return pcurve;
}

VyrPCurve* VyrTopOpEdge::GetPCurveOfFace(VyrTopOpFace* face) {
  if (IsFaceOf(face)) return GetPCurveAtSide(GetSideOf(face));
  VyrKronull();
  return nullptr;
}

VyrPCurve* VyrTopOpEdge::GetPCurveOfFaceWith(VyrTopOpFace* face, short* sense, VyrCrvParam* start, VyrCrvParam* end) {
  return GetPCurveAtSide(GetSideOf(face), sense, start, end);
}

VyrPCurve* VyrTopOpEdge::GetPCurveAndLimits(int side, short* sense, VyrCrvLimits* limits) {
  VyrCrvParam start, end;
  VyrPCurve* const pcurve = GetPCurveAtSide(side, sense, &start, &end);
  if (pcurve && limits) limits->SetExtremities(start, end);
  return pcurve;
}

VyrPCurve* VyrTopOpEdge::GetPCurveAtSide(int side, short* sense, VyrCrvParam* start, VyrCrvParam* end) {
  if (side != 1 && side != 2) ThrowBadTopology();
  VyrTopOpFace* const face = sides_[side - 1].face;
  if (VyrIsMissing({face})) return nullptr;
  short sideInFace = edge_->GetSideInFace(face->GetFace());
  // Each side of a seam has a p-curve of its own.
  if (sideInFace == 2 && sides_[0].face == sides_[1].face) sideInFace = side == 1 ? 1 : -1;
  VyrPCurve* const pcurve = edge_->GetPCurve(face->GetFace(), sideInFace, sense, start, end);
  if (!pcurve) VyrKronull();
  return pcurve;
}

VyrPCurve* VyrTopOpEdge::GetPCurveAndParamAt(int side, VyrTopOpVertex* vertex, VyrCrvParam& param) {
  if ((side != 1 && side != 2) || !vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  VyrCrvParam start, end;
  VyrPCurve* const pcurve = GetPCurveAtSide(side, nullptr, &start, &end);
  param = IsStartVertex(vertex) ? start : end;
  return pcurve;
}

void VyrTopOpEdge::GetParamOnFaceAt(VyrTopOpVertex* vertex, VyrTopOpFace* face, VyrSurParam& param) {
  if (!isInitialized_ || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  VyrCrvParam at;
  const VyrPCurve* const pcurve = GetPCurveAndParamAt(GetSideOf(face), vertex, at);
  if (pcurve) param = pcurve->EvalSurParam(at);
}

void VyrTopOpEdge::GetMidParamOnFace(VyrTopOpFace* face, VyrSurParam& param) {
  if (!isInitialized_) ThrowInvalidInput();
  const VyrPCurve* const pcurve = GetPCurveOfFace(face);
  if (VyrIsMissing({pcurve, edgeCurve_})) return;
  VyrCrvParam middle;
  middle.SetParam(0.5, edge_->GetLimits());
  param = pcurve->EvalSurParam(edgeCurve_->ConvertParam(middle, pcurve));
}

// ---- End points

void VyrTopOpEdge::GetEndPointsAt(VyrTopOpVertex* vertex, int& count, VyrMathPoint& first, VyrMathPoint& second) {
  count = 0;
  if (VyrIsMissing({vertex})) return;
  if (!IsBoundedBy(vertex)) ThrowBadTopology();
  if (!HasFaces()) Prepare();
  if (!isInitialized_) ThrowBadTopology();
  if (ends_[0].nbPoints < 0 && ends_[1].nbPoints < 0) ReadEndPointsFromInfo();
  const bool isStart = IsStartVertex(vertex);
  int& known = ends_[!isStart].nbPoints;
  auto& points = ends_[!isStart].points;
  if (known > 2) ThrowBadTopology();
  if (known <= 0) {
    known = 0;
    for (int side = 1; side <= (sides_[1].face ? 2 : 1); ++side) {
      VyrCrvParam at;
      const VyrPCurve* const pcurve = GetPCurveAndParamAt(side, vertex, at);
      if (pcurve) points[known++] = std::make_unique<VyrMathPoint>(pcurve->EvalPoint(at));
    }
  }
  count = known;
  if (count > 0) first = *points[0];
  if (count > 1) second = *points[1];
}

void VyrTopOpEdge::GetEndPointAt(VyrTopOpVertex* vertex, VyrMathPoint& point) {
  if (!isInitialized_ || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  int count = 0;
  VyrMathPoint first, second;
  GetEndPointsAt(vertex, count, first, second);
  if (count < 1 || (count == 1 && (sides_[1].face || !IsFreeBorder()))) ThrowBadTopology();
  point = count == 2 ? first + (second - first) * 0.5 : first;
}

void VyrTopOpEdge::ReadEndPointsFromInfo() {
  if (ends_[0].nbPoints >= 0 || ends_[1].nbPoints >= 0 || ends_[0].points[0] || ends_[1].points[0]) ThrowBadTopology();
  VyrInfoTopObject* const info = GetContainer()->GetInfoOfCell(edge_.get());
  if (!info) return;
  auto* const record = static_cast<VyrInfoTopEdge*>(info);
  ends_[0].points[0] = record->TakePrimaryObject1();
  ends_[0].points[1] = record->TakePrimaryObject2();
  ends_[1].points[0] = record->TakeSecondaryObject1();
  ends_[1].points[1] = record->TakeSecondaryObject2();
  // A count whose points another edge object has taken before is worth nothing.
  ends_[0].nbPoints = ends_[0].points[0] ? record->GetStartCount() : -1;
  ends_[1].nbPoints = ends_[1].points[0] ? record->GetEndCount() : -1;
}

// ---- Smoothness

bool VyrTopOpEdge::IsFreeBorder() {
  if (isFreeBorder_ < 0) {
    VyrShell* const shell = GetShell();
    if (VyrIsMissing({shell})) return false;
    VyrFace* faces[2] = {};
    const int count = VyrTopTools::GetBnddFacesOnShell(edge_.get(), shell, GetBody(), faces, 2);
    if (count == 0) {
      VyrKronull();
      return false;
    }
    isFreeBorder_ = count == 1;
    if (count == 1) OnFreeBorder();
  }
  return isFreeBorder_ == 1;
}

bool VyrTopOpEdge::IsLocallySmoothAt(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  if (!isInitialized_) {
    VyrKronull();
    return false;
  }
  const bool isEnd = IsAtEnd(vertex);
  int& isSmooth = ends_[isEnd].isLocallySmooth;
  if (isSmooth < 0) {
    if (IsFreeBorder()) {
      ends_[0].isLocallySmooth = ends_[1].isLocallySmooth = 1;
      if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_TopHeal_R27SP3_LocSmoo))
        ends_[0].angle = ends_[1].angle = 0.0;
    } else {
      if (VyrIsMissing({sides_[0].face, sides_[1].face})) ThrowBadTopology();
      const double angle = MeasureAngleAt(vertex);
      ends_[isEnd].angle = angle;
      isSmooth = std::abs(GetTolerance()) > std::abs(angle);
    }
  }
  return isSmooth == 1;
}

double VyrTopOpEdge::MeasureAngleAt(VyrTopOpVertex* vertex) {
  if (sides_[0].face->HasReplacedSurface() || sides_[1].face->HasReplacedSurface()) {
    if (sides_[0].face->IsPlane() && sides_[1].face->IsPlane())
      return GetAngleBetween(*sides_[0].face->GetPlane(), *sides_[1].face->GetPlane());
  }
  VyrCrvParam start, end;
  edge_->GetEndParams(start, end);
  return edge_->EvalSharpness(GetTopData(), IsStartVertex(vertex) ? start : end, sides_[0].face->GetFace(),
                              sides_[1].face->GetFace());
}

double VyrTopOpEdge::GetAngleAt(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return 0.0;
  if (!isInitialized_) {
    VyrKronull();
    return 0.0;
  }
  const bool isEnd = IsAtEnd(vertex);
  if (ends_[isEnd].isLocallySmooth < 0) IsLocallySmoothAt(vertex);
  const double angle = ends_[isEnd].angle;
  if (angle < -9) ThrowBadTopology();
  return angle;
}

bool VyrTopOpEdge::IsSmooth() {
  if (isSmooth_ < 0) {
    if (IsFreeBorder()) {
      isSmooth_ = 1;
    } else {
      VyrFace* face = sides_[0].face ? sides_[0].face->GetFace() : nullptr;
      if (!face && GetShell()) VyrTopTools::GetBnddFacesOnShell(edge_.get(), GetShell(), GetBody(), &face, 1);
      if (VyrIsMissing({face})) return false;
      isSmooth_ = IsSmoothEdge(GetSoftwareConfiguration(), edge_.get(), face, GetBody(), nullptr) != 0;
    }
  }
  return isSmooth_ == 1;
}

// ---- Measures along the edge

VyrEdgeCurve* VyrTopOpEdge::GetEdgeCurve(short* orientation) const {
  if (!edgeCurve_) VyrKronull();
  if (orientation) *orientation = edgeCurveOrientation_;
  return edgeCurve_;
}

VyrPointOnEdgeCurve* VyrTopOpEdge::GetPoecAtVertex(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  VyrPointOnEdgeCurve *start = nullptr, *end = nullptr;
  edge_->GetEndPoints(start, end);
  if (ends_[0].poec) start = ends_[0].poec;
  if (ends_[1].poec) end = ends_[1].poec;
  return IsStartVertex(vertex) ? start : end;
}

const VyrMathVector& VyrTopOpEdge::GetStartTangent() {
  return NeedTangent(ends_[0].tangent, 0.0, -1);
}

const VyrMathVector& VyrTopOpEdge::GetEndTangent() {
  return NeedTangent(ends_[1].tangent, 1.0, 1);
}

const VyrMathVector& VyrTopOpEdge::GetMiddleTangent() {
  return NeedTangent(middleTangent_, 0.5, 1);
}

const VyrMathVector& VyrTopOpEdge::NeedTangent(std::unique_ptr<VyrMathVector>& kept, double ratio, int sign) {
  if (!isInitialized_) ThrowBadTopology();
  if (!kept) {
    VyrCrvParam start, end, at;
    edge_->GetEndParams(start, end);
    at.SetParam(ratio, start, end);
    VyrMathVector tangent;
    if (!edge_->GetTangent(at, tangent)) ThrowBadTopology();
    kept = std::make_unique<VyrMathVector>(tangent * sign);
  }
  return *kept;
}

const VyrMathVector& VyrTopOpEdge::GetTangentAtVertex(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  return IsStartVertex(vertex) ? GetStartTangent() : GetEndTangent();
}

double VyrTopOpEdge::GetVertexDistance() {
  if (vertexDistance_ < -1) {
    VyrMathPoint start, end;
    GetEndPointAt(ends_[0].vertex, start);
    GetEndPointAt(ends_[1].vertex, end);
    vertexDistance_ = start.DistanceTo(end);
  }
  return vertexDistance_;
}

double VyrTopOpEdge::GetLength() {
  if (VyrIsMissing({edgeCurve_, edge_.get()})) return 0.0;
  const std::unique_ptr<VyrMassProperties1D> massProperties(
      VyrDynCreateMassProperties1D(edgeCurve_, GetSoftwareConfiguration()));
  const VyrCrvLimits limits = edge_->GetLimits();
  return std::abs(massProperties->GetLengthFromParams(limits.GetLow(), limits.GetHigh()));
}

void VyrTopOpEdge::GetMidPoint(VyrMathPoint& point, VyrCrvLimits& limits) {
  if (!isInitialized_) ThrowInvalidInput();
  if (VyrIsMissing({edgeCurve_})) return;
  limits = edge_->GetLimits();
  VyrCrvParam middle;
  middle.SetParam(0.5, limits);
  point = edgeCurve_->EvalPoint(middle);
}

// ---- Output

void VyrTopOpEdge::Dump() {
  dumpLevel_ = GetDumpLevel();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n\n---------------------- Dump VyrTopOpEdge ----------------------"
      << "\n  tag objet   : " << GetTag() << "\n  tag VyrEdge : " << edge_->GetTag();
  DumpPart(out, "_StVertex", ends_[0].vertex);
  DumpPart(out, "_EnVertex", ends_[1].vertex);
  DumpPart(out, "_Face1", sides_[0].face);
  DumpPart(out, "_Face2", sides_[1].face);
  if (out.IsFile()) {
    out << "\n  _Surf1      : " << GetTagOf(sides_[0].surface) << "\n  _Surf2      : " << GetTagOf(sides_[1].surface)
        << "\n  _PCrv1      : " << GetTagOf(sides_[0].pcurve) << "\n  _PCrv2      : " << GetTagOf(sides_[1].pcurve);
  }
  out << "\n  _IsFreeBorder            : " << isFreeBorder_
      << "\n  _StVertexIsLocallySmooth : " << ends_[0].isLocallySmooth
      << "\n  _EnVertexIsLocallySmooth : " << ends_[1].isLocallySmooth;
}

void VyrTopOpEdge::DumpShort() {
  VyrTopOpDump(dumpLevel_, GetDumpStream()) << "\n Edge[" << edge_->GetTag() << "]";
}
