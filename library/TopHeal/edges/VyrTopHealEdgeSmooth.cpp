#include <algorithm>

#include "EdgeHealingTools.h"
#include "VyrBody.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrPCurve.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {
// The code of an edge that is healed as a sharp one, whatever its faces.
constexpr int kSharpOnly = 9;

// A part of a surface that is widened by lengths in space, as far as they reach in the parameters of a place.
class GrowingDomain {
public:
  GrowingDomain(const VyrSurface& surface, const VyrSurLimits& limits, double tolerance)
      : surface_(surface), tolerance_(tolerance) {
    limits.GetExtremities(lowU_, lowV_, highU_, highV_);
  }
  void GrowLow(const VyrSurParam& at, double margin) {
    lowU_ -= GetLength(at, margin, true);
    lowV_ -= GetLength(at, margin, false);
  }
  void GrowHigh(const VyrSurParam& at, double margin) {
    highU_ += GetLength(at, margin, true);
    highV_ += GetLength(at, margin, false);
  }
  VyrSurLimits GetLimits() const {
    VyrSurLimits limits;
    limits.SetExtremities(lowU_, lowV_, highU_, highV_, &surface_);
    VyrTopHealCutToSurface(limits, surface_);
    return limits;
  }

private:
  double GetLength(const VyrSurParam& at, double margin, bool alongU) const {
    VyrMathVector du, dv;
    surface_.EvalFirstDerivatives(at, du, dv);
    const double speed = (alongU ? du : dv).Norm();
    return speed > tolerance_ ? margin / speed : margin;
  }

  const VyrSurface& surface_;
  double tolerance_, lowU_ = 0, lowV_ = 0, highU_ = 0, highV_ = 0;
};

VyrSurLimits GetFaceLimits(const VyrTopOpFace& face) {
  VyrSurLimits limits;
  face.GetFace()->GetParamLimits(limits);
  return limits;
}
}  // namespace

// ---- Choice of the healing

void VyrTopHealEdge::ComputeHealedCurve() {
  if (++nbHealAttempts_ > kMostAttempts) ThrowInvalidInput();
  if (healedCurve_ && HasExternalCurveSpec() && !isForced_) {
    isHealed_ = true;
    return;
  }
  if (isHealed_ || !IsInitialized() || (IsFreeBorder() && !healsFreeBorders_)) ThrowBadTopology();
  if (VyrIsMissing({startVertex_, endVertex_})) return;
  if (isFlexible_ && (KeepsFlexibleGeometry() || (IsFreeBorder() && HealForFreeBorderCases()))) return;
  if (isRedrawn_) CompleteRedrawnEnds();
  if ((!startSurParams_ || !endSurParams_) && !CanHealWithoutGuide()) return;

  const bool startSmooth = IsLocallySmoothAt(startVertex_), endSmooth = IsLocallySmoothAt(endVertex_);
  try {
    if (isFlexible_ && HealByPLines(startSmooth, endSmooth)) return;
    if ((!startSmooth && !endSmooth) || HasStatusCode(kSharpOnly)) {
      HealSharp();
    } else {
      HealSmooth(startSmooth, endSmooth);
    }
  } catch (const VyrError&) {
    if (level_ < VyrKroVersionLevel_Fillet_R19SP4) throw;
    GiveUpHealedCurve();
  }
  if (nbKO_ == 0) return;
  if (simplificationMode_ != 0) ThrowBadTopology();
  if (isFlexible_) RetryWithGrownSurfaces();
}

// The other end of a redrawn edge may go along the edge's line with its vertex, or stay.
void VyrTopHealEdge::CompleteRedrawnEnds() {
  VyrTopOpVertex* const other = !startSurParams_ ? startVertex_ : !endSurParams_ ? endVertex_ : nullptr;
  if (!other) return;
  VyrListPtrVyrTopHealEdge edges;
  if (other->IsComplete()) VyrCastToHealVertex(other)->GetEdges(edges);
  for (VyrTopHealEdge* const edge : edges) {
    VyrTopHealEndRecord* guide = nullptr;
    edge->GetEndSurParams(other, guide);
    if (!guide) continue;
    const VyrMathPoint place = guide->surface1->EvalPoint(guide->param1);
    return SetEndSurParamsOnSurfaces(other, surface1_, surface2_, FindOn(surface1_, place), FindOn(surface2_, place));
  }
  SetEndSurParamsFromTopology(other);
}

// An end without guide point belongs to an unsolved or frozen vertex, whose edge stays as it is, or to one that a merge
// of edges has absorbed.
bool VyrTopHealEdge::CanHealWithoutGuide() {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  VyrTopHealVertex* const start = startSurParams_ ? nullptr : VyrCastToHealObject(startVertex_);
  VyrTopHealVertex* const end = endSurParams_ ? nullptr : VyrCastToHealObject(endVertex_);
  if (container->IsSmoothOnly()) {
    if ((start && !start->IsFrozen()) || (end && !end->IsFrozen())) ThrowBadTopology();
    return false;
  }
  if (errorMode_ == 3 && ((start && start->IsUnsolved()) || (end && end->IsUnsolved()))) {
    container->AddUnsolvedCell(GetEdge());
    container->SetEdgeState10(this);
    return false;
  }
  if (chain_.Size() == 0 || (start && end) || !(start ? start : end)->IsState6()) ThrowBadTopology();
  return true;
}

void VyrTopHealEdge::GiveUpHealedCurve() {
  ++nbKO_;
  if (!isFlexible_ && level_ >= VyrKroVersionLevel_TopHeal_R27SP3_SmallFreeze) FreeUnusedGeom();
  if (!curveIsShared_) RemoveOwnCurve(healedCurve_);
  isHealed_ = isHealedSharp_ = false;
  ReleaseLater(std::exchange(healedCurve_, nullptr));
  healedPCurve1_ = healedPCurve2_ = nullptr;
  healedStartPoec_ = healedEndPoec_ = nullptr;
  relativeOrientation_ = 0;
  healedOrientation_ = 1;
  Trace("\nHealSmooth : probleme dans le calcul de courbe (apres X OK) pour l'edge ");
  if (!isFlexible_ && simplificationMode_ == 0) VyrGetHealContainer(this)->FreezeEdge(this);
}

// The failed run may have left surfaces that reach farther.
void VyrTopHealEdge::RetryWithGrownSurfaces() {
  if (extrapolState_ < 1 || extrapolState_ > 6) {
    VyrKroOutput::GetOut() << "\nIntersection_KO_pour_la_reconstruction_de_l_edge : " << GetEdge()->GetTag() << "\n";
    ThrowBadTopology();
  }
  const bool isFirst = extrapolState_ == 1;
  if (isFirst) extrapolState_ = 7;
  ResetHealedGeometry();
  RunComputeHealedCurve();
  if (nbKO_ != 0) ThrowBadTopology();
  if (isFirst) VyrGetHealContainer(this)->GetContext()->SetAutoLightResult(false);
}

// ---- Smooth healing

void VyrTopHealEdge::HealSmooth(bool startSmooth, bool endSmooth) {
  if (chain_.Size() != 0) return HealSmoothChain(startSmooth, endSmooth);
  if (!startSmooth && !endSmooth) ThrowBadTopology();
  if (VyrIsMissing({GetEdge(), face1_, face2_, surface1_, surface2_, startSurParams_.get(), endSurParams_.get()})) {
    return;
  }
  if (IsHealSmoothInvalidated()) return;
  if (isFlexible_) {
    if (HealByPLines(startSmooth, endSmooth)) return;
    ++nbKO_;
    ThrowBadTopology();
  }
  if (!IsFreeBorder()) {
    sharpness_.reset();
    MeasureSharpness(nullptr);
    if (sharpness_ && sharpness_->sharpness == 0) sharpness_.reset();
  }

  CreateTangentIntersection();
  HoldSmoothDomainAroundGuides();
  CreateInits({startSurParams_.get(), endSurParams_.get()});
  AddGuides(*this, GetGuidePCurveTolerance(), 0, 1);
  if (!RunTangentIntersection()) {
    VyrGetHealContainer(this)->FreezeEdge(this);
    return;
  }
  TakeTangentCurve(0, 1);
}

void VyrTopHealEdge::CreateTangentIntersection() {
  if (sharpIntersection_ || surParamSet1_ || surParamSet2_) ThrowBadTopology();
  sharpIntersection_.reset(
      VyrCreateIntersection(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface1_, surface2_));
  if (!sharpIntersection_) ThrowBadTopology();
  sharpIntersection_->SetCheckSurfsOverlap(false);
  sharpIntersection_->SetOnlyTangentComputation(true);
}

void VyrTopHealEdge::CreateInits(const std::vector<const VyrTopHealEndRecord*>& records) {
  const int count = static_cast<int>(records.size());
  surParamSet1_ = std::make_unique<VyrSetOfSurParams>(surface1_, count);
  surParamSet2_ = std::make_unique<VyrSetOfSurParams>(surface2_, count);
  for (int i = 0; i < count; ++i) {
    surParamSet1_->SetPoint(i, records[i]->param1);
    surParamSet2_->SetPoint(i, records[i]->param2);
  }
  sharpIntersection_->SetStartingPoints(surParamSet1_.get(), surParamSet2_.get());
}

// The intersection follows the input p-curves of the edge, which runs from one init to the other.
void VyrTopHealEdge::AddGuides(VyrTopHealEdge& edge, double tolerance, int initAtStart, int initAtEnd) {
  short senses[2] = {1, 1};
  VyrCrvLimits limits[2];
  VyrPCurve* const first = edge.GetPCurveAndLimits(1, &senses[0], &limits[0]);
  VyrPCurve* const second = edge.GetPCurveAndLimits(2, &senses[1], &limits[1]);
  if (VyrIsMissing({first, second})) ThrowBadTopology();
  if (senses[0] == -1) std::swap(initAtStart, initAtEnd);
  sharpIntersection_->UseGuidePCurves(first, second, limits[0], limits[1], senses[0] * senses[1], tolerance,
                                      initAtStart, initAtEnd);
}

// Exactly one curve is wanted.
bool VyrTopHealEdge::RunTangentIntersection() {
  try {
    sharpIntersection_->Run();
    nbInterCurves_ = sharpIntersection_->GetNumberOfCurves();
  } catch (const VyrError&) {
    nbInterCurves_ = 0;
  }
  if (nbInterCurves_ == 1) return true;
  ++nbKO_;
  Trace("\nHealSmooth : pas de courbe trouvee pour l'edge ");
  return false;
}

void VyrTopHealEdge::TakeTangentCurve(int initAtStart, int initAtEnd) {
  isHealed_ = true;
  sharpIntersection_->BeginningCurve();
  if (!sharpIntersection_->NextCurve()) ThrowBadTopology();
  healedCurve_ = GetUpdatedHealedCurve();
  if (nbKO_ != 0 || VyrIsMissing({healedCurve_})) return;

  const bool choosesSides = chain_.Size() != 0 || isFlexible_ || level_ >= VyrKroVersionLevel_Fillet_R17SP5;
  if (surface1_ == surface2_ && choosesSides) {
    ChooseSameSurfacePCurves();
  } else {
    healedPCurve1_ = healedCurve_->GetPCurve(surface1_);
    healedPCurve2_ = healedCurve_->GetPCurve(surface2_);
  }
  if (!healedPCurve1_ || !healedPCurve2_) VyrKronull();

  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  if (!exits || exits->Size() != surParamSet1_->GetNumberOfPoints()) ThrowBadTopology();
  const int first = (*exits)[1];
  if (first != initAtStart && first != initAtEnd) ThrowBadTopology();
  SetHealedOrientation(first == initAtStart ? 1 : -1);
  healedStartParam_ = sharpIntersection_->GetExitPoint(initAtStart);
  healedEndParam_ = sharpIntersection_->GetExitPoint(initAtEnd);

  const double length = healedCurve_->EvalPoint(healedStartParam_).DistanceTo(healedCurve_->EvalPoint(healedEndParam_));
  if (length < 5 * resolution_) Trace("\n dist petite pour HEC de E_");
  Trace("\nHealSmooth : courbe std trouvee pour l'edge ");
}

void VyrTopHealEdge::HoldSmoothDomainAroundGuides() {
  if (VyrIsMissing({sharpIntersection_.get(), face1_, face2_, startSurParams_.get(), endSurParams_.get()})) return;
  constexpr double kNotMeasured = -99;
  if (storedGap_[1] < kNotMeasured || storedGap_[2] < kNotMeasured) {
    if (gapIsLoaded_ && gapTrigger_ >= 1.01 * resolution_) {
      if (storedGap_[0] >= std::min(gapTrigger_, 10 * resolution_)) ThrowBadTopology();
      storedGap_[2] = storedGap_[0];
    } else {
      ComputeGaps();
    }
  }
  const double margin = 2 * std::max(storedGap_[2], 5 * resolution_);
  const VyrTopHealEndRecord &start = *startSurParams_, &end = *endSurParams_;
  const auto getDomain = [&](VyrTopOpFace& face, VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
    VyrSurLimits limits = GetFaceLimits(face);
    limits.AddInside(from);
    limits.AddInside(to);
    GrowingDomain growing(*surface, limits, tolerance_);
    growing.GrowLow(from, margin);
    growing.GrowHigh(to, margin);
    VyrSurLimits domain = growing.GetLimits();
    if (surfaceExtrapolLevel_ > 0) {
      bool domainChanged = false, surfaceGrew = false;
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, domain,
                                         from, to, domainChanged, surfaceGrew);
    }
    return domain;
  };
  const VyrSurLimits domain1 = getDomain(*face1_, surface1_, start.param1, end.param1);
  const VyrSurLimits domain2 = getDomain(*face2_, surface2_, start.param2, end.param2);
  sharpIntersection_->HoldDomain(domain1, domain2);
}

bool VyrTopHealEdge::IsHealSmoothInvalidated() {
  if (VyrIsMissing({GetEdge()})) return false;
  if (isFlexible_) return KeepsFlexibleGeometry();
  if (simplificationMode_ != 0 && level_ >= VyrKroVersionLevel_XSimplif_R28SP1) return false;
  if (VyrIsMissing({face1_, face2_, surface1_, surface2_, startSurParams_.get(), endSurParams_.get()})) return false;
  VyrTopHealVertex* const vertices[2] = {VyrCastToHealObject(startVertex_), VyrCastToHealObject(endVertex_)};
  const VyrTopHealContext* const context = VyrGetHealContainer(this)->GetContext();
  if (VyrIsMissing({vertices[0], vertices[1], context})) return false;
  if (vertices[0]->IsTargetPointFromEdge() || vertices[1]->IsTargetPointFromEdge()) return false;

  if (context->GetLargerGapsMode() != 0) {
    for (VyrTopHealVertex* const vertex : vertices) {
      VyrTopHealEndRecord* record = nullptr;
      GetEndSurParams(vertex, record);
      VyrMathPoint end, guide;
      GetEndPointAt(vertex, end);
      GetEndSurParamsPoint(record, guide);
      if (end.DistanceTo(guide) > gapTrigger_) return false;
    }
  }
  if (IsScar()) return false;
  if (!IsFree()) ThrowBadTopology();
  for (VyrTopHealVertex* const vertex : vertices) {
    vertex->ComputeGap(true, false);
    if (vertex->IsGapAboveTrigger()) return false;
  }
  Trace("\n Invalidation du HealSmooth par recup du gap de vertex sur ");
  return true;
}

// ---- A chain of merged edges

void VyrTopHealEdge::HealSmoothChain(bool startSmooth, bool endSmooth) {
  if (VyrIsMissing({GetEdge(), face1_, face2_, surface1_, surface2_})) return;
  if (!startSmooth && !endSmooth) ThrowBadTopology();
  if (chain_.Size() < 2 || simplificationMode_ == 0) ThrowInvalidInput();
  CreateTangentIntersection();
  HoldSmoothDomainForChain();

  // Init i is the vertex before the chain's edge i + 1.
  const std::vector<VyrTopHealVertex*> vertices = GetChainVertices();
  const int last = chain_.Size();
  std::vector<const VyrTopHealEndRecord*> records;
  for (int i = 0; i <= last; ++i) {
    VyrTopHealEdge* const edge = chain_[std::min(i + 1, last)];
    VyrTopHealEndRecord* record = nullptr;
    edge->GetEndSurParams(vertices[i], record);
    if (i > 0 && i < last) {
      if (record || !vertices[i]->IsState6()) ThrowBadTopology();
      edge->SetEndSurParamsFromTopology(vertices[i]);
      edge->GetEndSurParams(vertices[i], record);
    }
    if (!record) ThrowBadTopology();
    records.push_back(record);
  }
  CreateInits(records);
  bool runsAlongChain = true;
  for (int i = 1; i <= last; ++i) {
    // Each edge has one end of the chain: longer chains are not healed.
    if (vertices[i - 1]->IsState6() == vertices[i]->IsState6()) ThrowBadTopology();
    const bool isForward = chain_[i]->IsStartVertex(vertices[i - 1]);
    if (chain_[i] == this) runsAlongChain = isForward;
    AddGuides(*chain_[i], 10 * resolution_, isForward ? i - 1 : i, isForward ? i : i - 1);
  }
  if (RunTangentIntersection()) TakeTangentCurve(runsAlongChain ? 0 : last, runsAlongChain ? last : 0);
}

// From one end of the chain to the other.
std::vector<VyrTopHealVertex*> VyrTopHealEdge::GetChainVertices() {
  const int count = chain_.Size();
  std::vector<VyrTopHealVertex*> vertices;
  for (int i = 1; i < count; ++i) {
    vertices.push_back(VyrCastToHealObject(chain_[i]->GetSharedVertexWith(chain_[i + 1])));
    if (!vertices.back()) ThrowBadTopology();
  }
  vertices.insert(vertices.begin(), VyrCastToHealObject(chain_[1]->GetOtherVertex(vertices.front())));
  vertices.push_back(VyrCastToHealObject(chain_[count]->GetOtherVertex(vertices.back())));
  for (std::size_t i = 0; i < vertices.size(); ++i) {
    if (!vertices[i] || std::count(vertices.begin(), vertices.end(), vertices[i]) != 1) ThrowBadTopology();
  }
  return vertices;
}

void VyrTopHealEdge::HoldSmoothDomainForChain() {
  if (chain_.Size() < 2 || !chain_.Locate(this)) ThrowInvalidInput();
  std::vector<const VyrTopHealEndRecord*> records;
  for (VyrTopHealEdge* const edge : chain_) {
    if (edge->face1_ != face1_ || edge->face2_ != face2_) ThrowInvalidInput();
    for (const auto* record : {edge->startSurParams_.get(), edge->endSurParams_.get()}) {
      if (record) records.push_back(record);
    }
  }
  const double margin = 10 * resolution_;
  GrowingDomain domain1(*surface1_, GetFaceLimits(*face1_), tolerance_);
  GrowingDomain domain2(*surface2_, GetFaceLimits(*face2_), tolerance_);
  for (const VyrTopHealEndRecord* const record : records) {
    domain1.GrowLow(record->param1, margin);
    domain1.GrowHigh(record->param1, margin);
    domain2.GrowLow(record->param2, margin);
    domain2.GrowHigh(record->param2, margin);
  }
  sharpIntersection_->HoldDomain(domain1.GetLimits(), domain2.GetLimits());
}
