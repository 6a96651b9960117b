// Chooses how the guide points of a vertex are found, and finds them at free vertices and from given points.
#include <algorithm>

#include "VyrExtandSurLimits.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

namespace {
enum class GuideKind { Smooth, Mixed, Sharp };
}

void VyrTopHealVertex::ComputeGuidesByCase() {
  if (VyrIsMissing({context_})) return;
  // Free borders count as smooth: beside sharp edges alone they make no mixed vertex.
  const auto getKind = [this] {
    if (IsLocallyFullSmooth()) {
      if (IsLocallyFullSharp()) ThrowBadTopology();
      return GuideKind::Smooth;
    }
    const bool isMixed = std::any_of(edges_.begin(), edges_.end(), [this](VyrTopOpEdge* edge) {
      return !edge->IsFreeBorder() && IsEdgeLocallySmooth(edge);
    });
    return isMixed ? GuideKind::Mixed : GuideKind::Sharp;
  };
  const bool isTracing = run_.isDebug && IsScar();
  const auto trace = [&](const char* name) {
    if (isTracing) VyrKroOutput::GetOut() << "\nHVtx::ComputeGuides - " << name;
  };
  if (isTracing) {
    const GuideKind kind = getKind();
    trace(kind == GuideKind::Smooth ? "CasSmooth" : kind == GuideKind::Mixed ? "CasMixte" : "CasSharp");
  }

  if (run_.flexibleMode) {
    if (given_.target) {
      trace("Cas _InputTPGiven");
      return ComputeGuidesForInputTargetPoint();
    }
    if (TouchesGivenGeometry() && IsFreeLinked() && !IsNonManifold() && !HasIsoparamEdge() && !HasLaydownEdge() &&
        context_->GetProtoVtxT3D()) {
      return ComputeGuidesForFreeLinkedFlexCase();
    }
    if (given_.border) {
      if (IsFreeLinked()) {
        trace("Cas _BorderPtGiven");
        return ComputeGuidesForBorderPoint();
      }
      if (given_.borderSide != 1) ThrowInvalidInput();
      given_.border.reset();
    }
    if (given_.moved) {
      trace("Cas _TransfoPtGiven");
      return ComputeGuidesForTransfoPoint();
    }
    if (HasEdgeWithExternalSpec()) return ComputeGuidesForExternalCurves();
    // A free vertex need not know all its edges.
    int smooth = 0, sharp = 0, free = 0;
    if (TouchesGivenGeometry()) GetEdgeCounts(smooth, sharp, free);
    if (smooth == 1 && sharp == 2 && free == 0) return ComputeGuidesForFlexSharpCase();
  }

  if (IsFrozen()) return;
  if (IsFree()) return ComputeGuidesForFreeVertex();
  PropagFrozenComputation();
  if (!IsScar()) return;
  if (!IsOrdered()) ThrowBadTopology();
  if (FreezeForBigGapAndSmallEdge()) return;

  const GuideKind kind = getKind();
  if (kind == GuideKind::Smooth) return ComputeTargetForSmoothCase();
  if (kind == GuideKind::Mixed && TouchesGivenGeometry()) return ComputeGuidesForFlexMixCase();
  ComputeGap(true, false);
  kind == GuideKind::Mixed ? ComputeGuidesForMixCase() : ComputeGuidesForSharpCase();
}

void VyrTopHealVertex::ComputeGuidesForFreeVertex() {
  if (!IsFree() || TouchesGivenGeometry()) ThrowBadTopology();
  // An edge to be healed ends at a free vertex only where the zone of healing was cut down.
  const bool refusesScars = context_ && !context_->GetFreezeDoneForInputRemoval() &&
                            (!IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP4_CptGuideFree) || run_.globalHealing);
  for (VyrTopHealEdge* const edge : GetHealEdges()) {
    if (edge->IsScar() && refusesScars) ThrowBadTopology();
    if (!edge->IsFrozen()) edge->SetEndSurParamsFromTopology(this);
  }
}

// ---- Given points

void VyrTopHealVertex::ComputeGuidesForInputTargetPoint() {
  given_.target ? ComputeGuidesForGivenPoint() : VyrKronull();
}

void VyrTopHealVertex::ComputeGuidesForBorderPoint() {
  if (given_.target || given_.moved || !given_.border || !IsFreeLinked()) ThrowInvalidInput();
  ComputeGuidesForGivenPoint();
}

void VyrTopHealVertex::ComputeGuidesForTransfoPoint() {
  if (given_.target || !given_.moved || given_.border) ThrowInvalidInput();
  ComputeGuidesForGivenPoint();
}

void VyrTopHealVertex::ComputeGuidesForGivenPoint(bool isRetry) {
  const std::optional<VyrMathPoint>& given = given_.GetPlace();
  if (!given) ThrowInvalidInput();
  if (faces_.Size() == 0) return VyrKronull();
  if (!surParams_.empty()) ThrowBadTopology();

  double factor = 1;
  if (run_.gapCreationTolerance > run_.resolution) {
    factor = 10;
  } else if (isRetry) {
    factor = 0.1;
  } else if (IsAtLevel(VyrKroVersionLevel_FlexBRep_R25SP1) && TouchesGivenGeometry()) {
    factor = 5;
  }
  const bool staysInPlace = given_.border && !IsBorderPointAway();
  std::vector<VyrSurParam> params;
  for (VyrTopHealFace* const face : GetHealFaces()) {
    if (staysInPlace && !face->IsFlexible()) {
      params.push_back(GetMiddleOn(face));
    } else if (!PlaceOn(face, *given, factor * run_.resolution, isRetry, params.emplace_back())) {
      return ComputeGuidesForGivenPoint(true);
    }
  }
  surParams_ = std::move(params);
  SendSurParamsToEdges();
}

bool VyrTopHealVertex::PlaceOn(VyrTopHealFace* face, const VyrMathPoint& point, double tolerance, bool isRetry,
                               VyrSurParam& param) {
  VyrSurface* const surface = face->GetSurface();
  VyrSurLimits limits = surface->GetLimits();
  std::unique_ptr<VyrInclusionPtSur> places = FindOn(point, surface, limits, tolerance);
  if (places->GetNumberOfPoints() == 0) {
    if (!IsAtLevel(VyrKroVersionLevel_FlexBRep_R25SP1) || face->IsCanonical()) ThrowBadTopology();
    const VyrSurLimits before = limits;
    VyrExtandSurLimits(GetSoftwareConfiguration(), before, before, 1.0, limits, surface, 0, 1);
    if (before.IsContaining(limits, run_.resolution)) ThrowBadTopology();
    places = FindOn(point, surface, limits, tolerance);
  }
  const int count = places->GetNumberOfPoints();
  if (count == 1) {
    places->BeginningPoint();
    if (!places->NextPoint()) ThrowBadTopology();
    param = places->GetSurParam();
    if (run_.isDebug) places->Dump(VyrKroOutput::GetOut());
    return true;
  }
  const bool isOpen = !surface->IsClosedU() && !surface->IsClosedV();
  if (count > 1 && isOpen && IsAtLevel(VyrKroVersionLevel_FlexPlus_R28SP2_MultiSolCRT) && !isRetry && run_.crt != 0) {
    return false;
  }
  if (count != 2 || surface->IsClosedU() == surface->IsClosedV()) ThrowBadTopology();
  param = ChooseSideOfSeam(face, *places);
  return true;
}

// Of two solutions on a surface that closes in one direction the one on the side of the vertex's edges.
VyrSurParam VyrTopHealVertex::ChooseSideOfSeam(VyrTopHealFace* face, VyrInclusionPtSur& solutions) {
  const VyrSurface* const surface = face->GetSurface();
  const auto get = [&](const VyrSurParam& at) { return surface->IsClosedU() ? at.GetU() : at.GetV(); };
  VyrSurParam found[2];
  solutions.BeginningPoint();
  for (VyrSurParam& solution : found) {
    if (!solutions.NextPoint()) ThrowBadTopology();
    solution = solutions.GetSurParam();
  }
  const VyrSurLimits limits = surface->GetLimits();
  const double half = 0.5 * (get(limits.GetHigh()) - get(limits.GetLow()));
  if (std::abs(get(found[0]) - get(found[1])) <= half) ThrowBadTopology();
  const double reference = get(GetMiddleOn(face));
  return found[std::abs(get(found[0]) - reference) < std::abs(get(found[1]) - reference) ? 0 : 1];
}
