#include "VyrTopHealEdge.h"
#include "VyrTopHealStateText.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VyrBody.h"
#include "VyrCloneAndMovePCurve.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrEdgeCurveComputation.h"
#include "VyrErrors.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrGeoFactory.h"
#include "VyrIPGMFrFSimilarCurve.h"
#include "VyrInclusionPtCrv.h"
#include "VyrInclusionPtSur.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrLayDownCrvSur.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrProjectionCrvSur.h"
#include "VyrResultCurves.h"
#include "VyrSetOfSurParams.h"
#include "VyrShell.h"
#include "VyrSmartBodyDuplicator.h"
#include "VyrTopData.h"
#include "VyrTopHealCanonicalX.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"
#include "VyrTopOpDump.h"
#include "VyrTopTools.h"
#include "VyrTransfoManager.h"
#include "VyrTryConfusionCrvCrv.h"

namespace {
// What the factory still needs stays.
void RemoveIfUnused(VyrGeoFactory* factory, VyrGeometry* object) {
  if (factory && object && !object->IsUsed() && !object->IsDeleted()) factory->Remove(object);
}
}  // namespace

VyrTopHealEdge::VyrTopHealEdge(VyrEdge* edge, VyrTopHealContainer* container, VyrTopHealState state)
    : VyrTopOpEdge(edge, container), cellType_(state) {
  SetVariant(VyrTopOpStandard);
  if (VyrIsMissing({container})) return;
  resolution_ = container->GetResolution();
  defaultTolerance_ = container->GetDefaultTolerance();
  const VyrGeoFactory* const factory = container->GetFactory();
  tolerance_ = (factory ? factory->GetTolerance() : VyrGetDefaultTolerance()).GetLengthTolerance();
  VyrTopHealContext* const context = container->GetContext();
  if (VyrIsMissing({context})) return;
  healsFreeBorders_ = context->GetHealFreeBorders();
  keepsForeignPCurves_ = context->GetKeepFPCforBorder();
  reusesStoredGap_ = context->GetRecupGapStocke();
  gapTrigger_ = context->GetEdgeGapTriggerValue();
  isFlexible_ = context->GetFlexibleMode();
  isSketcher3D_ = context->Get3DSketcherMode();
  simplificationMode_ = context->GetXSimplifMode();
  level_ = context->GetSoftwareLevel();
  errorMode_ = context->GetErrorDiagnosisLevel();
  surfaceExtrapolLevel_ = context->GetSurfaceExtrapolationLevel();
  crtLevel_ = context->GetCRT();
  if (crtLevel_ != 0) planePairRule_ = 0;
  if (isFlexible_) gapCreationTolerance_ = context->GetGapCreationTolerance();
  isDebug_ = context->GetDbgMode();
}

VyrTopHealEdge::~VyrTopHealEdge() = default;

void VyrTopHealEdge::RunGuarded(void (VyrTopHealEdge::*step)()) {
  if (errorMode_ == 0) {
    (this->*step)();
    return;
  }
  try {
    (this->*step)();
  } catch (const VyrError&) {
    VyrTopHealContainer* const container = VyrGetHealContainer(this);
    container->AddUnsolvedCell(GetEdge());
    container->SetEdgeState10(this);
    if (errorMode_ != 2 && errorMode_ != 3) throw;
  }
}

// The intersection knows much that nobody asks for any more; many edges would keep much memory.
void VyrTopHealEdge::RunComputeHealedCurve() {
  RunGuarded(&VyrTopHealEdge::ComputeHealedCurve);
  if (isHealed_) sharpIntersection_.reset();
}

// ---- Shell and faces

VyrShell* VyrTopHealEdge::GetShell() {
  const VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrShell* const shell = container && container->HasShell() ? container->GetShell() : shell_;
  if (!shell) VyrKronull();
  return shell;
}

void VyrTopHealEdge::SetShell(VyrShell* shell) {
  if (VyrIsMissing({shell})) return;
  if (shell_ && shell_ != shell) ThrowInvalidInput();
  shell_ = shell;
}

void VyrTopHealEdge::Prepare() {
  if (IsInitialized() || HasFaces()) return;
  VyrFace* cells[2] = {};
  const int count = VyrTopTools::GetBnddFacesOnShell(GetEdge(), GetShell(), GetBody(), cells, 2);
  if (count < 1) return VyrKronull();
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrTopHealFace* const first = container->GetOrCreateHealFace(cells[0]);
  SetFaces(first, count > 1 ? container->GetOrCreateHealFace(cells[1]) : nullptr);
}

int VyrTopHealEdge::GetNbFaces() {
  return IsFreeBorder() ? 1 : 2;
}

VyrTopOpFace* VyrTopHealEdge::GetFace(int i) {
  VyrTopOpFace* const face = i == 1 ? face1_ : i == 2 ? face2_ : nullptr;
  if (!face) VyrKronull();
  return face;
}

VyrTopHealFace* VyrTopHealEdge::GetFaceAt(int i) {
  return VyrCastToHealFace(GetFace(i));
}

void VyrTopHealEdge::GetStdHealFaces(VyrTopHealFace*& first, VyrTopHealFace*& second) {
  first = VyrCastToHealFace(face1_);
  second = VyrCastToHealFace(face2_);
}

void VyrTopHealEdge::OnFreeBorder() {
  if (!healsFreeBorders_) return;
  Prepare();
  if (face2_ && face2_ != face1_) ThrowBadTopology();
  face2_ = face1_;
  surface2_ = surface1_;
  sideInFace2_ = sideInFace1_;
  if (!pcurve1_) {
    ResetPCurveIterator();
    NextPCurve();
  }
  pcurve2_ = pcurve1_;
}

void VyrTopHealEdge::SetSurfaceOfFace(VyrTopOpFace* face, VyrSurface* surface) {
  bool isFirst = face && face == face1_;
  bool isSecond = face && face == face2_;
  if (!isFirst && !isSecond) {
    if (!face || replacingFace1_ == replacingFace2_) ThrowBadTopology();
    isFirst = face == replacingFace1_;
    isSecond = face == replacingFace2_;
    if (!isFirst && !isSecond) ThrowBadTopology();
  }
  if (isFirst) surface1_ = surface;
  if (isSecond) surface2_ = surface;
}

bool VyrTopHealEdge::IsFaceChanged(const VyrTopOpFace* face) const {
  return face && ((face == face1_ && replacedFace1_) || (face == face2_ && replacedFace2_));
}

int VyrTopHealEdge::CountFlaggedFaces() {
  int count = 0;
  for (int i = 1; i <= GetNbFaces(); ++i) count += GetFaceAt(i)->IsSurfaceFixed();
  return count;
}

bool VyrTopHealEdge::HasSpecialFace() {
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const face = GetFaceAt(i);
    if (face->IsFlexible() || face->IsVanished()) return true;
  }
  return false;
}

bool VyrTopHealEdge::IsResCurveOnNonFlaggedFaces() {
  bool isTransformed = false;
  if (!resCurve_) return false;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    VyrTopHealFace* const face = GetFaceAt(i);
    if (face->IsFlexible()) return false;
    isTransformed = isTransformed || face->IsTransformed();
  }
  return isTransformed;
}

int VyrTopHealEdge::GetAllCommonFaces(VyrTopHealEdge* edge, VyrListPtrVyrTopHealFace& faces) {
  faces.RemoveAll();
  if (VyrIsMissing({edge})) return 0;
  for (int i = 1; i <= edge->GetNbFaces(); ++i) {
    VyrTopHealFace* const face = edge->GetFaceAt(i);
    if (IsFaceOf(face)) faces.Append(face);
  }
  return faces.Size();
}

VyrTopOpFace* VyrTopHealEdge::FindSharedFace(VyrTopHealEdge* edge) {
  if (!edge || edge->IsNonManifold()) ThrowBadTopology();
  if (!(IsInitialized() && edge->IsInitialized()) && !(HasFaces() && edge->HasFaces())) ThrowBadTopology();
  const auto isOnSurface = [this](const VyrSurface* surface) { return surface == surface1_ || surface == surface2_; };
  const bool first = isOnSurface(edge->surface1_);
  const bool second = !edge->IsFreeBorder() && isOnSurface(edge->surface2_);
  if (first && second) ThrowBadTopology();
  return first ? edge->face1_ : second ? edge->face2_ : nullptr;
}

// ---- Prescriptions

bool VyrTopHealEdge::HasExternalCurveSpec() const {
  return resCurve_ || isCanonicalTangent_ || isIsoparametric_ || laydownCurve_;
}

bool VyrTopHealEdge::GetMergedEdge(VyrTopHealEdge** edge) const {
  if (edge) *edge = mergeEdge_;
  return mergeEdge_ != nullptr;
}

bool VyrTopHealEdge::GetReplacingEdge(VyrTopHealEdge** edge) const {
  if (!mergeEdge_ || IsVanished()) return false;
  if (edge) *edge = mergeEdge_;
  return true;
}

int VyrTopHealEdge::GetEndCount(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  return IsStartVertex(vertex) ? startCount_ : endCount_;
}

bool VyrTopHealEdge::IsEndSet(VyrTopOpVertex* vertex) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  return IsStartVertex(vertex) ? startIsSet_ : endIsSet_;
}

bool VyrTopHealEdge::HasInputPoecAtVertex(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return (IsAtEnd(vertex) ? inputEndPoec_ : inputStartPoec_) != nullptr;
}

void VyrTopHealEdge::GetInputPoecAtVertex(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve*& point) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowInvalidInput();
  point = IsStartVertex(vertex) ? inputStartPoec_ : inputEndPoec_;
}

// ---- Guides

void VyrTopHealEdge::SetEndSurParamsOnSurfaces(VyrTopOpVertex* vertex, VyrSurface* a, VyrSurface* b,
                                               const VyrSurParam& onA, const VyrSurParam& onB, bool* accepted) {
  if (a == surface1_ && b == surface2_) {
    SetEndSurParams(vertex, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{a, b, onA, onB}), accepted);
  } else if (a == surface2_ && b == surface1_) {
    SetEndSurParams(vertex, std::make_unique<VyrTopHealEndRecord>(VyrTopHealEndRecord{b, a, onB, onA}), accepted);
  } else {
    ThrowBadTopology();
  }
}

void VyrTopHealEdge::GetEndSurParams(VyrTopOpVertex* vertex, VyrTopHealEndRecord*& record) {
  record = (IsAtEnd(vertex) ? endSurParams_ : startSurParams_).get();
}

bool VyrTopHealEdge::HasEndInfoAtVertex(VyrTopOpVertex* vertex) {
  VyrTopHealEndRecord* record = nullptr;
  GetEndSurParams(vertex, record);
  return record != nullptr;
}

std::unique_ptr<VyrTopHealEndRecord> VyrTopHealEdge::ClearEndSurParams(VyrTopOpVertex* vertex) {
  if (!vertex || IsNonManifold()) VyrKronull();
  return std::move(IsAtEnd(vertex) ? endSurParams_ : startSurParams_);
}

void VyrTopHealEdge::FreeEndData(VyrTopOpVertex* vertex) {
  ClearEndSurParams(vertex).reset();
}

void VyrTopHealEdge::GetEndSurParamsPoint(const VyrTopHealEndRecord* record, VyrMathPoint& point) {
  if (!record || (record != startSurParams_.get() && record != endSurParams_.get()) || !surface1_) return VyrKronull();
  point = surface1_->EvalPoint(record->param1);
  if (IsFreeBorder()) return;
  if (surface2_) {
    point = point + (surface2_->EvalPoint(record->param2) - point) * 0.5;
  } else if (level_ < VyrKroVersionLevel_TopHeal_R26SP4_1) {
    VyrKronull();
  }
}

bool VyrTopHealEdge::GetGuideGap(const VyrTopHealEndRecord* record, double& distance) {
  distance = 0;
  if (!surface1_ || !surface2_ || !record) return false;
  try {
    distance = surface1_->EvalPoint(record->param1).DistanceTo(surface2_->EvalPoint(record->param2));
    return true;
  } catch (const VyrError&) {
    return false;
  }
}

bool VyrTopHealEdge::GetStartGuideGap(double& distance) {
  return GetGuideGap(startSurParams_.get(), distance);
}

bool VyrTopHealEdge::GetEndGuideGap(double& distance) {
  return GetGuideGap(endSurParams_.get(), distance);
}

double VyrTopHealEdge::GetTargetPointsDistance() {
  if (!targetPointsDistanceIsSet_) ThrowBadTopology();
  if (targetPointsDistance_ >= 0) return targetPointsDistance_;
  VyrKronull();
  return 0.0;
}

bool VyrTopHealEdge::IsTargetPointsDistanceSet() {
  return targetPointsDistanceIsSet_;
}

void VyrTopHealEdge::UpdateEndVertices() {
  if (!IsInitialized()) ThrowBadTopology();
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (VyrTopHealVertex* const end = VyrCastToHealVertex(vertex)) end->GenLoopCorners(this);
  }
}

// ---- Smoothness

double VyrTopHealEdge::ComputeAngleAt(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex, face1_, face2_, surface1_, surface2_})) return 0.0;
  if (IsNonManifold()) {
    VyrKronull();
    return 0.0;
  }
  if (!face1_->HasReplacedSurface() && !face2_->HasReplacedSurface()) ThrowBadTopology();
  const bool isEnd = IsAtEnd(vertex);
  double& angle = isEnd ? endAngle_ : startAngle_;
  if (angle > -10.0) return angle;
  const VyrTopHealEndRecord* const record = (isEnd ? endSurParams_ : startSurParams_).get();
  if (!record) {
    VyrKronull();
    return 0.0;
  }
  VyrMathVector normal1(1, 0, 0), normal2(1, 0, 0);
  surface1_->EvalNormal(record->param1, normal1);
  surface2_->EvalNormal(record->param2, normal2);
  angle = std::abs(normal1.GetAngleTo(normal2));
  return angle;
}

bool VyrTopHealEdge::IsSmooth() {
  if (planePairRule_ == -1) {
    planePairRule_ = 0;
    if (isSmooth_ >= 0) isGeometricallySmooth_ = isSmooth_;
    if (face1_ && face2_ && face1_->IsPlane() && face2_->IsPlane()) {
      planePairRule_ = 1;
      const VyrMathVector normal1(face1_->GetPlane()->GetNormal()), normal2(face2_->GetPlane()->GetNormal());
      const double angle = normal1.GetAngleTo(normal2);
      isSmooth_ = angle < GetTolerance() || std::numbers::pi - angle < GetTolerance();
    }
  }
  return VyrTopOpEdge::IsSmooth();
}

bool VyrTopHealEdge::IsGeometricallySmooth() {
  if (isGeometricallySmooth_ >= 0) return isGeometricallySmooth_ == 1;
  IsSmooth();
  if (planePairRule_ == 1) {
    const int ofPlanes = std::exchange(isSmooth_, -1);
    VyrTopOpEdge::IsSmooth();
    isGeometricallySmooth_ = std::exchange(isSmooth_, ofPlanes);
  } else {
    isGeometricallySmooth_ = isSmooth_;
  }
  if (isGeometricallySmooth_ < 0) VyrKronull();
  return isGeometricallySmooth_ == 1;
}

void VyrTopHealEdge::MeasureSharpness(VyrShell* shell) {
  if (VyrIsMissing({GetEdge(), face1_, face2_})) return;
  if (sharpness_) ThrowInvalidInput();
  constexpr double kHalfDegree = std::numbers::pi / 360;
  sharpness_ = GetEdge()->GetSharpness(GetTopData(), face1_->GetFace(), face2_->GetFace(), shell, kHalfDegree);
}

void VyrTopHealEdge::ComputeSharpness() {
  MeasureSharpness(isFlexible_ && !IsNonManifold() ? GetShell() : nullptr);
}

void VyrTopHealEdge::ComputeSharpnessIfSmooth() {
  if (!GetEdge()->IsSmooth()) return;
  if (isFlexible_ || !IsFrozen()) ThrowInvalidInput();
  MeasureSharpness(nullptr);
  if (sharpness_ && sharpness_->sharpness == 0) sharpness_.reset();
}

const VyrTopSharpness* VyrTopHealEdge::GetSharpness() {
  return sharpness_ ? &*sharpness_ : nullptr;
}

void VyrTopHealEdge::TransferSharpness() {
  if (IsFrozen() && sharpness_ && IsModified()) resultEdge_->SetStoredSharpness(*sharpness_);
}

// ---- Healed curve

bool VyrTopHealEdge::HasHealedPoecAtVertex(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return (IsAtEnd(vertex) ? healedEndPoec_ : healedStartPoec_) != nullptr;
}

VyrPointOnEdgeCurve* VyrTopHealEdge::GetHealedPoecAtVertex(VyrTopOpVertex* vertex, short* side) {
  if (!vertex || !IsBoundedBy(vertex)) {
    VyrKronull();
    return nullptr;
  }
  if (side) *side = IsStartVertex(vertex) ? 1 : -1;
  return IsStartVertex(vertex) ? healedStartPoec_ : healedEndPoec_;
}

bool VyrTopHealEdge::GetEndPoecState(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve*& point, short* side) {
  point = nullptr;
  if (side) *side = 2;
  if (!vertex || !IsBoundedBy(vertex)) {
    VyrKronull();
    return false;
  }
  const bool isStart = IsStartVertex(vertex);
  point = isStart ? healedStartPoec_ : healedEndPoec_;
  const VyrPointOnEdgeCurve* const own = isStart ? startPoec_ : endPoec_;
  const bool isOther = isStart ? startPoecDropped_ : endPoecDropped_;
  if (!point || !(isOther || (own && own != point))) return false;
  if (side) *side = isStart ? 1 : -1;
  return true;
}

bool VyrTopHealEdge::IsEndParamSet(VyrTopOpVertex* vertex) {
  if (VyrIsMissing({vertex})) return false;
  return !(IsAtEnd(vertex) ? healedEndParam_ : healedStartParam_).IsUnset();
}

void VyrTopHealEdge::GetEndParam(VyrTopOpVertex* vertex, VyrCrvParam& param) {
  const VyrCrvParam& kept = IsAtEnd(vertex) ? healedEndParam_ : healedStartParam_;
  if (kept.IsUnset()) ThrowBadTopology();
  param = kept;
}

VyrPCurve* VyrTopHealEdge::GetHealedPCurve(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  return GetSideOf(face) == 1 ? healedPCurve1_ : healedPCurve2_;
}

const VyrCrvLimits* VyrTopHealEdge::GetHealedPCurveLimits(VyrTopOpFace* face) {
  if (VyrIsMissing({face})) return nullptr;
  return (GetSideOf(face) == 1 ? healedPCurveLimits1_ : healedPCurveLimits2_).get();
}

void VyrTopHealEdge::SetEndStatus(VyrTopOpVertex* vertex, VyrPointOnEdgeCurve* point) {
  if (!vertex || !IsBoundedBy(vertex)) return;
  const bool isStart = IsStartVertex(vertex);
  if (point != (isStart ? healedStartPoec_ : healedEndPoec_)) ThrowBadTopology();
  if (isStart) startIsConfirmed_ = true;
}

void VyrTopHealEdge::SetCanonicalX(std::unique_ptr<VyrTopHealCanonicalX> intersection) {
  if (!intersection || canonicalX_) return VyrKronull();
  canonicalX_ = std::move(intersection);
}

const double* VyrTopHealEdge::GetCanonicalIsoU(VyrTopOpFace* face) {
  if (!isCanonicalTangent_) ThrowInvalidInput();
  return VyrIsMissing({face, canonicalX_.get()}) ? nullptr : canonicalX_->GetIsoUOfFace(face);
}

const double* VyrTopHealEdge::GetCanonicalIsoV(VyrTopOpFace* face) {
  if (!isCanonicalTangent_) ThrowInvalidInput();
  return VyrIsMissing({face, canonicalX_.get()}) ? nullptr : canonicalX_->GetIsoVOfFace(face);
}

void VyrTopHealEdge::AddChain(const VyrListPtrVyrTopHealEdge& edges) {
  if (edges.Size() < 2 || chain_.Size() != 0) ThrowInvalidInput();
  chain_.Append(edges);
}

void VyrTopHealEdge::CopyHealedCurveFrom(VyrTopHealEdge* edge, bool sameDirection) {
  if (VyrIsMissing({edge})) return;
  nbInterCurves_ = edge->nbInterCurves_;
  healedCurve_ = edge->healedCurve_;
  healedPCurve1_ = edge->healedPCurve1_;
  healedPCurve2_ = edge->healedPCurve2_;
  isHealed_ = edge->isHealed_;
  isHealedSharp_ = edge->isHealedSharp_;
  curveIsShared_ = true;
  healedOrientation_ = sameDirection ? edge->healedOrientation_ : -edge->healedOrientation_;
  healedStartParam_ = edge->healedStartParam_;
  healedEndParam_ = edge->healedEndParam_;
  if (!sameDirection && level_ >= VyrKroVersionLevel_XSimplif_R26SP4_HealedCrvPar) {
    std::swap(healedStartParam_, healedEndParam_);
  }
  relativeOrientation_ = edgeCurveOrientation_ * healedOrientation_;
}

void VyrTopHealEdge::ShareHealedPoec(VyrTopHealEdge* edge, VyrTopOpVertex* itsVertex, VyrTopOpVertex* vertex) {
  if (VyrIsMissing({edge, itsVertex, vertex, healedCurve_})) return;
  if (!IsBoundedBy(vertex)) ThrowInvalidInput();
  VyrPointOnEdgeCurve*& own = IsStartVertex(vertex) ? healedStartPoec_ : healedEndPoec_;
  VyrPointOnEdgeCurve* const point = edge->IsStartVertex(itsVertex) ? edge->healedStartPoec_ : edge->healedEndPoec_;
  if (own || !point || point->GetEdgeCurve() != healedCurve_) ThrowInvalidInput();
  own = point;
}

void VyrTopHealEdge::ResetHealedGeometry() {
  sharpIntersection_.reset();
  surParamSet1_.reset();
  surParamSet2_.reset();
  isHealed_ = isHealedSharp_ = false;
  ReleaseLater(std::exchange(healedCurve_, nullptr));
  healedPCurve1_ = healedPCurve2_ = nullptr;
  healedPCurveLimits1_.reset();
  healedPCurveLimits2_.reset();
  healedStartPoec_ = healedEndPoec_ = nullptr;
  relativeOrientation_ = 0;
  healedOrientation_ = 1;
  nbKO_ = 0;
}

void VyrTopHealEdge::ReleaseLater(VyrEdgeCurve* curve) {
  const auto isCurve = [curve](const VyrRef<VyrEdgeCurve>& kept) { return kept.get() == curve; };
  if (curve && std::ranges::none_of(curvesToRelease_, isCurve)) curvesToRelease_.emplace_back(curve);
}

// A curve that the caller gave, or that is the input edge's, was not made here.
void VyrTopHealEdge::RemoveOwnCurve(VyrEdgeCurve* curve) {
  const bool isGiven = curve == resCurve_ || curve == edgeCurve_;
  // Surfaces that are new have no other users yet.
  if (curve && !isGiven && !curve->IsUsed() && !curve->IsDeleted()) {
    VyrRemoveScratch(GetContainer()->GetFactory(), curve);
  }
}

void VyrTopHealEdge::FreeHealedPoints() {
  for (VyrPointOnEdgeCurve* const point : {healedStartPoec_, healedEndPoec_}) {
    const bool isGiven = point == inputStartPoec_ || point == inputEndPoec_;
    if (!isGiven) RemoveIfUnused(GetContainer()->GetFactory(), point);
  }
  healedStartPoec_ = healedEndPoec_ = nullptr;
}

void VyrTopHealEdge::FreeUnusedGeom() {
  VyrGeoFactory* const factory = GetContainer()->GetFactory();
  if (!healedCurve_) {
    // A failed step has made them, and nothing has tied them yet.
    for (VyrPCurve* const pcurve : {healedPCurve1_, healedPCurve2_}) {
      const bool isGiven = pcurve == pcurve1_ || pcurve == pcurve2_ || pcurve == laydownCurve_;
      if (!isGiven) RemoveIfUnused(factory, pcurve);
    }
    healedPCurve1_ = healedPCurve2_ = nullptr;
  }
  if (healedCurve_ != resCurve_ && !curveIsShared_) RemoveOwnCurve(std::exchange(healedCurve_, nullptr));
  for (VyrRef<VyrEdgeCurve>& kept : curvesToRelease_) {
    RemoveOwnCurve(kept.get());
    kept = {};
  }
  curvesToRelease_.clear();
  if (!startIsConfirmed_) {
    for (VyrGeometry* const point : pointsToRelease_) RemoveIfUnused(factory, point);
  }
  pointsToRelease_.RemoveAll();
  savedHealedCurve_ = nullptr;
  savedStartPoec_ = savedEndPoec_ = nullptr;
}

// ---- Result

void VyrTopHealEdge::UpdateModel(VyrSmartBodyDuplicator* duplicator) {
  if (resultEdge_) return VyrKronull();
  if (VyrIsMissing({duplicator})) return;
  resultEdge_ = static_cast<VyrEdge*>(duplicator->GetImage(GetEdge()));
  if (!resultEdge_) VyrKronull();
}

VyrEdge* VyrTopHealEdge::GetResultEdge() {
  if (!resultEdge_) VyrKronull();
  return resultEdge_;
}

bool VyrTopHealEdge::IsModified() const {
  return resultEdge_ && resultEdge_ != GetEdge();
}

void VyrTopHealEdge::TakeResultEdgeFrom(VyrTopHealEdge* edge) {
  if (VyrIsMissing({resultEdge_, edge})) return;
  if (!IsSimplified() || !edge->IsSimplifiedResult()) ThrowInvalidInput();
  resultEdge_ = edge->GetResultEdge();
}

void VyrTopHealEdge::Dump() {
  VyrTopOpEdge::Dump();
  VyrTopOpDump out(dumpLevel_, GetDumpStream());
  if (!out) return;
  out << "\n" << std::string(47, ' ') << "--- HealEdge ---";
  if (gapIsLoaded_) out << "\n  Gap calcule : " << storedGap_[0];
  out << "\n  CellType    : " << VyrTopHealGetStateText(cellType_) << "\n  _Healed     : " << VyrGetFlagText(isHealed_)
      << "\n  _NbKO       : " << nbKO_ << "\n  _Healed     : " << VyrGetFlagText(isHealed_)
      << "\n  _HOri       : " << healedOrientation_ << "\n  _HOriRel    : " << relativeOrientation_;
  if (out.IsFile()) {
    out << "\n  _HEdge      = ";
    if (!resultEdge_) {
      out << "NULL";
    } else if (resultEdge_ == GetEdge()) {
      out << "_HEdge";
    } else {
      out << resultEdge_->GetTag();
    }
  }
  double distance = 0;
  const bool hasStart = GetStartGuideGap(distance);
  out << "\n  GP : StOK = " << (hasStart ? "TRUE " : "FALSE") << " StDist = " << distance;
  const bool hasEnd = GetEndGuideGap(distance);
  out << "\n  GP : EnOK = " << (hasEnd ? "TRUE " : "FALSE") << " EnDist = " << distance;
}
