#include "VyrTopOpEdge.h"

#include "CommonEdges.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrInfoTopObject.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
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
    : VyrTopOpObject(container),
      edge_(edge),
      edgeCurve_(edge ? edge->GetCurve(&edgeCurveOrientation_) : nullptr),
      softwareLevel_(GetKroLevel(GetSoftwareConfiguration(), "")) {
  SetType(VyrTopOpEdgeType);
  if (!edge) VyrKronull();
}

VyrTopOpEdge::~VyrTopOpEdge() = default;

// ---- Vertices and faces

void VyrTopOpEdge::Prepare() {
  ThrowBadTopology();
}

VyrTopOpFace* VyrTopOpEdge::GetFace1() {
  if (!face1_) VyrKronull();
  return face1_;
}

VyrTopOpFace* VyrTopOpEdge::GetFace2() {
  if (!face2_) VyrKronull();
  return face2_;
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
  if (!surface1_) VyrKronull();
  return surface1_;
}

VyrSurface* VyrTopOpEdge::GetSurface2() {
  if (!surface2_) VyrKronull();
  return surface2_;
}

void VyrTopOpEdge::SetStartVertex(VyrTopOpVertex* vertex, bool takePoint) {
  startVertex_ = vertex;
  UpdateInitialized();
  if (!takePoint) startPoecDropped_ = startPoecDropped_ || startPoec_;
  startPoec_ = takePoint && !VyrIsMissing({vertex}) ? vertex->GetVertex()->GetPointOnEdge(edge_.get(), 1) : nullptr;
  if (takePoint && !startPoec_) VyrKronull();
}

void VyrTopOpEdge::SetEndVertex(VyrTopOpVertex* vertex, bool takePoint) {
  endVertex_ = vertex;
  UpdateInitialized();
  if (!takePoint) endPoecDropped_ = endPoecDropped_ || endPoec_;
  endPoec_ = takePoint && !VyrIsMissing({vertex}) ? vertex->GetVertex()->GetPointOnEdge(edge_.get(), -1) : nullptr;
  if (takePoint && !endPoec_) VyrKronull();
}

void VyrTopOpEdge::SetFaces(VyrTopOpFace* first, VyrTopOpFace* second) {
  if (HasFaces()) return;
  face1_ = first;
  face2_ = second;
  surface1_ = first ? first->GetSurface() : nullptr;
  surface2_ = second ? second->GetSurface() : nullptr;
  UpdateInitialized();
  if (!computesSides_) return;
  if (first) sideInFace1_ = edge_->GetSideInFace(first->GetFace());
  if (second) sideInFace2_ = edge_->GetSideInFace(second->GetFace());
}

short VyrTopOpEdge::GetSideInFace(VyrTopOpFace* face) {
  const short side = GetSideOf(face) == 1 ? sideInFace1_ : sideInFace2_;
  if (side == -10) ThrowBadTopology();
  return side;
}

bool VyrTopOpEdge::HasFaces() {
  return face1_ && (face2_ || IsFreeBorder());
}

void VyrTopOpEdge::UpdateInitialized() {
  isInitialized_ = startVertex_ && endVertex_ && HasFaces();
}

int VyrTopOpEdge::GetSideOf(const VyrTopOpFace* face) {
  if (!face || (face != face1_ && face != face2_)) ThrowBadTopology();
  return face == face1_ ? 1 : 2;
}

bool VyrTopOpEdge::IsAtEnd(const VyrTopOpVertex* vertex) {
  if (IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowBadTopology();
  return IsEndVertex(vertex);
}

VyrTopOpFace* VyrTopOpEdge::GetOtherFace(VyrTopOpFace* face) {
  if (!HasFaces()) ThrowBadTopology();
  const int side = GetSideOf(face);
  if (IsFreeBorder()) return nullptr;
  return side == 1 ? face2_ : face1_;
}

bool VyrTopOpEdge::IsFaceOf(VyrTopOpFace* face) {
  return face && (face == face1_ || face == face2_);
}

void VyrTopOpEdge::RequireFacesOf(VyrTopOpEdge* edge) {
  if (!edge) ThrowBadTopology();
  if (!(isInitialized_ && edge->isInitialized_) && !(HasFaces() && edge->HasFaces())) ThrowBadTopology();
}

int VyrTopOpEdge::GetNbCommonFaces(VyrTopOpEdge* edge) {
  RequireFacesOf(edge);
  return IsFaceOf(edge->face1_) + (!edge->IsFreeBorder() && IsFaceOf(edge->face2_));
}

VyrTopOpFace* VyrTopOpEdge::GetCommonFace(VyrTopOpEdge* edge) {
  if (edge && edge->IsNonManifold()) return edge->GetCommonFace(this);
  if (GetNbCommonFaces(edge) != 1) ThrowBadTopology();
  return IsFaceOf(edge->face1_) ? edge->face1_ : edge->face2_;
}

int VyrTopOpEdge::GetCommonFaces(VyrTopOpEdge* edge, VyrListPtrVyrTopOpFace& faces) {
  faces.RemoveAll();
  if (GetNbCommonFaces(edge) != 2) return 0;
  faces.Append(edge->face1_);
  faces.Append(edge->face2_);
  return 1;
}

VyrTopOpVertex* VyrTopOpEdge::GetStartVertex() const {
  if (!startVertex_) VyrKronull();
  return startVertex_;
}

VyrTopOpVertex* VyrTopOpEdge::GetEndVertex() const {
  if (!endVertex_) VyrKronull();
  return endVertex_;
}

VyrTopOpVertex* VyrTopOpEdge::GetOtherVertex(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  return IsStartVertex(vertex) ? endVertex_ : startVertex_;
}

int VyrTopOpEdge::GetNbCommonVertices(VyrTopOpEdge* edge) {
  if (!edge || !isInitialized_ || !edge->isInitialized_) ThrowBadTopology();
  return IsBoundedBy(edge->startVertex_) + IsBoundedBy(edge->endVertex_);
}

VyrTopOpVertex* VyrTopOpEdge::GetSharedVertexWith(VyrTopOpEdge* edge) {
  const int count = GetNbCommonVertices(edge);
  if (count == 2) ThrowBadTopology();
  if (count == 0) return nullptr;
  return IsBoundedBy(edge->startVertex_) ? edge->startVertex_ : edge->endVertex_;
}

void VyrTopOpEdge::GetLoopCorners(VyrListPtrVyrTopOpLoopCorner& corners) {
  corners.RemoveAll();
  if (VyrIsMissing({startVertex_, endVertex_})) return;
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    VyrListPtrVyrTopOpLoopCorner atVertex;
    vertex->GetLoopCornersOfEdge(this, atVertex);
    corners.Append(atVertex);
  }
}

// ---- Curves on the faces

VyrPCurve* VyrTopOpEdge::NextPCurve() {
  ++pcurvePosition_;
  if (pcurvePosition_ != 1 && pcurvePosition_ != 2) return nullptr;
  VyrPCurve*& pcurve = pcurvePosition_ == 1 ? pcurve1_ : pcurve2_;
  if (!pcurve && (pcurvePosition_ == 1 ? face1_ : face2_)) pcurve = GetPCurveAtSide(pcurvePosition_);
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
  VyrTopOpFace* const face = side == 1 ? face1_ : face2_;
  if (VyrIsMissing({face})) return nullptr;
  short sideInFace = edge_->GetSideInFace(face->GetFace());
  // Each side of a seam has a p-curve of its own.
  if (sideInFace == 2 && face1_ == face2_) sideInFace = side == 1 ? 1 : -1;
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
  if (nbStartPoints_ < 0 && nbEndPoints_ < 0) ReadEndPointsFromInfo();
  const bool isStart = IsStartVertex(vertex);
  int& known = isStart ? nbStartPoints_ : nbEndPoints_;
  auto& points = isStart ? startPoints_ : endPoints_;
  if (known > 2) ThrowBadTopology();
  if (known <= 0) {
    known = 0;
    for (int side = 1; side <= (face2_ ? 2 : 1); ++side) {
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
  if (count < 1 || (count == 1 && (face2_ || !IsFreeBorder()))) ThrowBadTopology();
  point = count == 2 ? first + (second - first) * 0.5 : first;
}

void VyrTopOpEdge::ReadEndPointsFromInfo() {
  if (nbStartPoints_ >= 0 || nbEndPoints_ >= 0 || startPoints_[0] || endPoints_[0]) ThrowBadTopology();
  VyrInfoTopObject* const info = GetContainer()->GetInfoOfCell(edge_.get());
  if (!info) return;
  auto* const record = static_cast<VyrInfoTopEdge*>(info);
  startPoints_[0] = record->TakePrimaryObject1();
  startPoints_[1] = record->TakePrimaryObject2();
  endPoints_[0] = record->TakeSecondaryObject1();
  endPoints_[1] = record->TakeSecondaryObject2();
  // A count whose points another edge object has taken before is worth nothing.
  nbStartPoints_ = startPoints_[0] ? record->GetStartCount() : -1;
  nbEndPoints_ = endPoints_[0] ? record->GetEndCount() : -1;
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
  int& isSmooth = isEnd ? endIsLocallySmooth_ : startIsLocallySmooth_;
  if (isSmooth < 0) {
    if (IsFreeBorder()) {
      startIsLocallySmooth_ = endIsLocallySmooth_ = 1;
      if (softwareLevel_ >= VyrKroVersionLevel_TopHeal_R27SP3_LocSmoo) startAngle_ = endAngle_ = 0.0;
    } else {
      if (VyrIsMissing({face1_, face2_})) ThrowBadTopology();
      const double angle = MeasureAngleAt(vertex);
      (isEnd ? endAngle_ : startAngle_) = angle;
      isSmooth = std::abs(GetTolerance()) > std::abs(angle);
    }
  }
  return isSmooth == 1;
}

double VyrTopOpEdge::MeasureAngleAt(VyrTopOpVertex* vertex) {
  if (face1_->HasReplacedSurface() || face2_->HasReplacedSurface()) {
    if (face1_->IsPlane() && face2_->IsPlane()) return GetAngleBetween(*face1_->GetPlane(), *face2_->GetPlane());
    const bool isHealVertex = vertex->IsOfSubType(VyrTopOpStandard) || vertex->IsOfSubType(VyrTopOpNonManifold);
    if (isHealVertex && static_cast<VyrTopHealVertex*>(vertex)->UsesAngleByEdge()) return ComputeAngleAt(vertex);
  }
  VyrCrvParam start, end;
  edge_->GetEndParams(start, end);
  return edge_->EvalSharpness(GetTopData(), IsStartVertex(vertex) ? start : end, face1_->GetFace(), face2_->GetFace());
}

double VyrTopOpEdge::GetAngleAt(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return 0.0;
  if (!isInitialized_) {
    VyrKronull();
    return 0.0;
  }
  const bool isEnd = IsAtEnd(vertex);
  if ((isEnd ? endIsLocallySmooth_ : startIsLocallySmooth_) < 0) IsLocallySmoothAt(vertex);
  const double angle = isEnd ? endAngle_ : startAngle_;
  if (angle < -9) ThrowBadTopology();
  return angle;
}

double VyrTopOpEdge::ComputeAngleAt(VyrTopOpVertex*) {
  VyrKronull();
  return 0.0;
}

bool VyrTopOpEdge::IsSmooth() {
  if (isSmooth_ < 0) {
    if (IsFreeBorder()) {
      isSmooth_ = 1;
    } else if (isForcedSharp_) {
      isSmooth_ = 0;
    } else {
      VyrFace* face = face1_ ? face1_->GetFace() : nullptr;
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
  if (startPoec_) start = startPoec_;
  if (endPoec_) end = endPoec_;
  return IsStartVertex(vertex) ? start : end;
}

const VyrMathVector& VyrTopOpEdge::GetStartTangent() {
  return NeedTangent(startTangent_, 0.0, -1);
}

const VyrMathVector& VyrTopOpEdge::GetEndTangent() {
  return NeedTangent(endTangent_, 1.0, 1);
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
    GetEndPointAt(startVertex_, start);
    GetEndPointAt(endVertex_, end);
    vertexDistance_ = start.DistanceTo(end);
  }
  return vertexDistance_;
}

double VyrTopOpEdge::GetLength() {
  if (VyrIsMissing({edgeCurve_, edge_.get()})) return 0.0;
  massProperties_.reset(VyrDynCreateMassProperties1D(edgeCurve_, GetSoftwareConfiguration()));
  const VyrCrvLimits limits = edge_->GetLimits();
  return std::abs(massProperties_->GetLengthFromParams(limits.GetLow(), limits.GetHigh()));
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
  DumpPart(out, "_StVertex", startVertex_);
  DumpPart(out, "_EnVertex", endVertex_);
  DumpPart(out, "_Face1", face1_);
  DumpPart(out, "_Face2", face2_);
  if (out.IsFile()) {
    out << "\n  _Surf1      : " << GetTagOf(surface1_) << "\n  _Surf2      : " << GetTagOf(surface2_)
        << "\n  _PCrv1      : " << GetTagOf(pcurve1_) << "\n  _PCrv2      : " << GetTagOf(pcurve2_);
  }
  out << "\n  _IsFreeBorder            : " << isFreeBorder_
      << "\n  _StVertexIsLocallySmooth : " << startIsLocallySmooth_
      << "\n  _EnVertexIsLocallySmooth : " << endIsLocallySmooth_;
}

void VyrTopOpEdge::DumpShort() {
  VyrTopOpDump(dumpLevel_, GetDumpStream()) << "\n Edge[" << edge_->GetTag() << "]";
}
