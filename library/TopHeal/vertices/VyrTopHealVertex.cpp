#include "VyrTopHealVertex.h"

#include <algorithm>

#include "VyrDistanceMinPtCrv.h"
#include "VyrDistanceMinPtSur.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrGeoFactory.h"
#include "VyrHomotopy3Sur.h"
#include "VyrInclusionPtCrv.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionCrvCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIntersectionTriSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrMathTransformation.h"
#include "VyrPlane.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"

namespace {
// Gaps that were never set are below this.
constexpr double kUnset = -0.5;

// A point that the caller gives twice is told, and the later one counts.
void SetGiven(std::optional<VyrMathPoint>& given, const VyrMathPoint& point) {
  if (given) VyrKronull();
  given = point;
}

template <class Test>
bool HasAny(const VyrListPtrVyrTopHealEdge& edges, Test test) {
  return std::any_of(edges.begin(), edges.end(), test);
}
}  // namespace

VyrTopHealVertex::VyrTopHealVertex(VyrVertex* vertex, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopOpVertex(vertex, container),
      cellType_(state),
      wasCreatedAsBorder_(state == VyrTopHealBorder),
      context_(container ? container->GetContext() : nullptr) {
  SetVariant(VyrTopOpStandard);
  if (VyrIsMissing({context_})) return;
  run_ = VyrTopHealRun(*container);
  if (run_.flexibleMode) isoParametricLevel_ = run_.isoParametricLevel;
}

VyrTopHealVertex::~VyrTopHealVertex() {
  // The factory may have been closed before the operator goes.
  if (cuttingPlane_ && cuttingPlane_->GetFactory()) cuttingPlane_->GetFactory()->Remove(cuttingPlane_.get());
}

// ---- Given points

void VyrTopHealVertex::SetInputTargetPoint(const VyrMathPoint& point) {
  SetGiven(inputTargetPoint_, point);
}

void VyrTopHealVertex::SetInputTargetPoint2(const VyrMathPoint& point) {
  SetGiven(inputTargetPoint2_, point);
}

void VyrTopHealVertex::SetApproxPoint(const VyrMathPoint& point) {
  SetGiven(approxPoint_, point);
}

void VyrTopHealVertex::SetTransfoPoint(const VyrMathPoint& point) {
  SetGiven(transfoPoint_, point);
}

void VyrTopHealVertex::SetBorderPoint(const VyrMathPoint& point, int side,
                                      const VyrMathTransformation* transformation) {
  if (side < 0 || side > 1) ThrowInvalidInput();
  SetGiven(borderPoint_, point);
  borderSide_ = side;
  borderTransfo_ = transformation ? std::make_unique<VyrMathTransformation>(*transformation) : nullptr;
}

void VyrTopHealVertex::GetBorderPoint(VyrMathPoint& point) const {
  if (!borderPoint_) VyrKronull();
  point = borderPoint_.value_or(VyrMathPoint());
}

void VyrTopHealVertex::GetBorderTransfo(VyrMathTransformation& transformation) const {
  if (!VyrIsMissing({borderTransfo_.get()})) transformation = *borderTransfo_;
}

// ---- Target point

void VyrTopHealVertex::GetTargetPoint(VyrMathPoint& point) {
  if (!HasTargetPoint()) ThrowBadTopology();
  point = targetPoint_ ? *targetPoint_ : *inputTargetPoint_;
}

void VyrTopHealVertex::SetTargetPoint(const VyrMathPoint& point) {
  if (targetPoint_) ThrowBadTopology();
  targetPoint_ = point;
}

void VyrTopHealVertex::SetComputedTargetPoint(const VyrMathPoint& point) {
  if (!run_.flexibleMode) ThrowBadTopology();
  SetTargetPoint(point);
}

void VyrTopHealVertex::SetTargetPointFromEdge(const VyrMathPoint& point) {
  targetPoint_ = point;
  targetIsFromEdge_ = true;
}

// ---- Gaps that are known

double VyrTopHealVertex::GetGap() {
  if (!gapIsComputed_ && nbEdgesOfGap_ == 0) ThrowBadTopology();
  return gap_;
}

bool VyrTopHealVertex::IsGapAboveTrigger() {
  return GetGap() > run_.vertexTriggerGap;
}

void VyrTopHealVertex::SetOrigGap(double gap) {
  if (HasOrigGap()) ThrowInvalidInput();
  origGap_ = gap;
}

void VyrTopHealVertex::SetOrigReducibleGap(double gap) {
  if (HasOrigReducibleGap()) ThrowInvalidInput();
  origReducibleGap_ = gap;
}

double VyrTopHealVertex::GetOrigGap() {
  if (origGap_ < kUnset) ThrowInvalidInput();
  return origGap_;
}

double VyrTopHealVertex::GetOrigReducibleGap() {
  if (origReducibleGap_ < kUnset) ThrowInvalidInput();
  return origReducibleGap_;
}

double VyrTopHealVertex::GetRecordedMaxGap() {
  if (recordedMaxGap_ < kUnset) ThrowInvalidInput();
  return recordedMaxGap_;
}

void VyrTopHealVertex::UpdateRecordedMaxGap(double gap) {
  recordedMaxGap_ = std::max(recordedMaxGap_, gap);
}

// ---- Edges and faces

VyrListPtrVyrTopHealEdge VyrTopHealVertex::GetHealEdges() const {
  VyrListPtrVyrTopHealEdge edges;
  for (VyrTopOpEdge* const edge : edges_) edges.Append(VyrCastToHealObject(edge));
  return edges;
}

VyrListPtrVyrTopHealFace VyrTopHealVertex::GetHealFaces() const {
  VyrListPtrVyrTopHealFace faces;
  for (VyrTopOpFace* const face : faces_) faces.Append(VyrCastToHealObject(face));
  return faces;
}

void VyrTopHealVertex::GetEdges(VyrListPtrVyrTopHealEdge& edges) {
  if (!IsComplete()) ThrowBadTopology();
  edges = GetHealEdges();
}

void VyrTopHealVertex::GetFaces(VyrListPtrVyrTopHealFace& faces) {
  if (!IsComplete()) ThrowBadTopology();
  faces = GetHealFaces();
}

VyrTopHealEdge* VyrTopHealVertex::GetNextHealEdge(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(GetNextEdge(edge));
}

VyrTopHealEdge* VyrTopHealVertex::GetPreviousHealEdge(VyrTopHealEdge* edge) {
  return VyrCastToHealObject(GetPreviousEdge(edge));
}

void VyrTopHealVertex::AddEdge(VyrTopOpEdge* edge) {
  VyrTopOpVertex::AddEdge(edge);
  const VyrTopHealEdge* const added = VyrCastToHealObject(edge);
  if (!added || IsScar() || cellType_ == VyrTopHealBorder || added->GetCellType() == cellType_) return;
  if (added->IsScar()) VyrGetHealContainer(this)->MakeVertexScar(this);
  if (added->IsFree()) VyrGetHealContainer(this)->MakeVertexFree(this);
}

bool VyrTopHealVertex::HasFrozenEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsFrozen(); });
}

bool VyrTopHealVertex::HasHealedEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsHealed(); });
}

bool VyrTopHealVertex::HasInvalidatedEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->GetNbInvalidations() > 0; });
}

bool VyrTopHealVertex::HasFailedIntersectionEdge() {
  return HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->GetNbKO() > 0; });
}

bool VyrTopHealVertex::HasEdgeOfMode9() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasStatusCode(9); });
}

bool VyrTopHealVertex::HasEdgeWithFlexData() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasResCurve(); });
}

bool VyrTopHealVertex::HasIsoparamEdge() {
  return run_.flexibleMode &&
         HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsIsoparametric(); });
}

bool VyrTopHealVertex::HasLaydownEdge() {
  return run_.flexibleMode &&
         HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasLaydownCurve(); });
}

bool VyrTopHealVertex::HasEdgeWithExternalSpec() {
  return run_.flexibleMode &&
         HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->HasExternalCurveSpec(); });
}

bool VyrTopHealVertex::HasRemovedEdge() {
  return run_.flexibleMode && HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return edge->IsVanished(); });
}

bool VyrTopHealVertex::AllEdgesRemoved() {
  if (!run_.flexibleMode) return false;
  if (!IsOrdered()) ThrowBadTopology();
  if (allAreRemoved_ < 0) {
    allAreRemoved_ = !HasAny(GetHealEdges(), [](const VyrTopHealEdge* edge) { return !edge->IsVanished(); });
  }
  return allAreRemoved_ == 1;
}

bool VyrTopHealVertex::AllEdgesHaveInputPoec() {
  if (!run_.flexibleMode) return false;
  if (!IsComplete()) ThrowBadTopology();
  if (allHaveInputPoec_ < 0) {
    allHaveInputPoec_ =
        !HasAny(GetHealEdges(), [this](VyrTopHealEdge* edge) { return !edge->HasInputPoecAtVertex(this); });
  }
  return allHaveInputPoec_ == 1;
}

// ---- Result vertex

VyrVertex* VyrTopHealVertex::GetNewVertex() const {
  if (!resultVertex_) VyrKronull();
  return resultVertex_;
}

VyrVertex* VyrTopHealVertex::GetResultVertex() const {
  return resultVertex_ ? resultVertex_ : GetVertex();
}

bool VyrTopHealVertex::HasNewMacroPoint() const {
  return healedMacroPoint_ && healedMacroPoint_ != GetPoint();
}

// ---- What the guide cases share

VyrKroOutput& VyrTopHealVertex::GetTrace() const {
  static VyrKroOutput silent(static_cast<const char*>(nullptr));
  return run_.isDebug ? VyrKroOutput::GetOut() : silent;
}

void VyrTopHealVertex::FreezeFor(const char* reason) {
  GetTrace() << "\nFreeze de " << GetVertex()->GetTag() << reason;
  Freeze();
}

VyrMathPoint VyrTopHealVertex::GetEndOf(VyrTopHealEdge* edge) {
  VyrMathPoint point;
  edge->GetEndPointAt(this, point);
  return point;
}

VyrSurParam VyrTopHealVertex::GetParamOn(VyrTopHealEdge* edge, VyrTopOpFace* face) {
  VyrSurParam param;
  edge->GetParamOnFaceAt(this, face, param);
  return param;
}

VyrSurParam VyrTopHealVertex::GetMiddle(const VyrSurface& surface, const VyrSurParam& a, const VyrSurParam& b,
                                        double ratio) {
  // Two sides of a seam have their middle on the seam, not across the surface.
  const auto getNear = [&](int direction, double from, double to) {
    const double period = surface.GetPeriod(direction);
    return period > 0 ? to - period * std::round((to - from) / period) : to;
  };
  const VyrSurParam near(getNear(1, a.GetU(), b.GetU()), getNear(2, a.GetV(), b.GetV()), a.GetReference());
  VyrSurParam middle(a);
  middle.SetParam(ratio, ratio, a, near);
  return middle;
}

VyrSurParam VyrTopHealVertex::GetMiddleOn(VyrTopOpFace* face, VyrTopOpEdge* a, VyrTopOpEdge* b) {
  VyrSurParam onA, onB;
  a->GetParamOnFaceAt(this, face, onA);
  b->GetParamOnFaceAt(this, face, onB);
  return GetMiddle(*face->GetSurface(), onA, onB);
}

VyrSurParam VyrTopHealVertex::GetMiddleOn(VyrTopOpFace* face) {
  VyrListPtrVyrTopOpEdge edges;
  GetEdgesOfFace(face, edges);
  if (edges.Size() != 2) ThrowBadTopology();
  return GetMiddleOn(face, edges[1], edges[2]);
}

VyrSurface* VyrTopHealVertex::MakeCuttingPlane(const VyrMathPoint& through, const VyrMathVector& normal,
                                               VyrSurParam& param) {
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  const VyrMathPlane plane(through, normal);
  factory->Remove(cuttingPlane_.get());
  cuttingPlane_ = factory->CreatePlane(plane);
  cuttingPlane_->GetParam(through, param);
  return cuttingPlane_.get();
}

void VyrTopHealVertex::GiveGuide(VyrTopHealEdge* edge, VyrTopOpFace* a, const VyrSurParam& onA, VyrTopOpFace* b,
                                 const VyrSurParam& onB, bool* accepted) {
  const VyrTopOpFace* const face1 = edge->GetFace1();
  const VyrTopOpFace* const face2 = edge->IsFreeBorder() ? face1 : edge->GetFace2();
  const bool isStraight = face1 == a && face2 == b;
  if (!isStraight && (face1 != b || face2 != a)) ThrowBadTopology();
  if (!isStraight) return GiveGuide(edge, b, onB, a, onA, accepted);
  auto record =
      std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{{a->GetSurface(), b->GetSurface()}, {onA, onB}});
  edge->SetEndSurParams(this, std::move(record), accepted);
}

bool VyrTopHealVertex::GetGuidePoint(VyrTopHealEdge* edge, VyrMathPoint& point) {
  VyrTopHealEndRecord* record = nullptr;
  edge->GetEndSurParams(this, record);
  if (record) edge->GetEndSurParamsPoint(record, point);
  return record != nullptr;
}
