// Chooses the case, and finds the guide points of a vertex whose place is given.
#include <algorithm>

#include "GuideCases.h"
#include "HealReasons.h"
#include "VyrExtandSurLimits.h"
#include "VyrInclusionPtSur.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"

namespace {
enum class GuideKind { Smooth, Mixed, Sharp };
}

// Given geometry comes first and, when it settles the vertex, ends the run. The scar state is
// asked for again after the frozen computation and once more after the case, because each of these
// steps may have changed it.
void GuideCases::Run() {
  if (VyrIsMissing({vertex_.context_})) return;
  // Free borders count as smooth: beside sharp edges alone they make no mixed vertex.
  const auto getKind = [this] {
    if (vertex_.IsLocallyFullSmooth()) {
      // A vertex that answers to both descriptions at once is contradictory and is refused.
      if (vertex_.IsLocallyFullSharp()) vertex_.ThrowBadTopology();
      return GuideKind::Smooth;
    }
    const bool isMixed = std::any_of(edges_.begin(), edges_.end(), [this](VyrTopOpEdge* edge) {
      return !edge->IsFreeBorder() && vertex_.IsEdgeLocallySmooth(edge);
    });
    return isMixed ? GuideKind::Mixed : GuideKind::Sharp;
  };
  if (run_.flexibleMode && RunForGivenGeometry()) return;

  if (vertex_.IsFrozen()) return;
  if (vertex_.IsFree()) return vertex_.ComputeGuidesForFreeVertex();
  vertex_.PropagFrozenComputation();
  if (!vertex_.IsScar()) return;
  if (!vertex_.IsOrdered()) vertex_.ThrowBadTopology();
  if (vertex_.FreezeForBigGapAndSmallEdge()) return;

  const GuideKind kind = getKind();
  Trace(kind == GuideKind::Smooth ? "CasSmooth" : kind == GuideKind::Mixed ? "CasMixte" : "CasSharp");
  if (kind == GuideKind::Smooth) return vertex_.ComputeTargetForSmoothCase();
  // This branch must stand before ComputeGap: mixed vertices at given geometry, like the smooth
  // ones above, go without that gap computation.
  if (kind == GuideKind::Mixed && vertex_.TouchesGivenGeometry()) return ComputeGuidesForFlexMixCase();
  vertex_.ComputeGap(true, false);
  kind == GuideKind::Mixed ? ComputeGuidesForMixCase() : ComputeGuidesForSharpCase();
  if (vertex_.IsScar()) vertex_.CheckGuides();
}

bool GuideCases::IsTracing() const {
  return run_.isDebug && vertex_.IsScar();
}

void GuideCases::Trace(const char* name) const {
  if (IsTracing()) VyrKroOutput::GetOut() << "\nHVtx::ComputeGuides - " << name;
}

// True means that the guides are settled and Run has to stop. The order of the tests is a ranking:
// a given target point wins over a border point, and that over a moved point.
bool GuideCases::RunForGivenGeometry() {
  if (given_.target) {
    Trace("Cas _InputTPGiven");
    vertex_.ComputeGuidesForInputTargetPoint();
    return true;
  }
  if (vertex_.TouchesGivenGeometry() && vertex_.IsFreeLinked() && !vertex_.IsNonManifold() &&
      !vertex_.HasIsoparamEdge() && !vertex_.HasLaydownEdge() && vertex_.context_->GetProtoVtxT3D()) {
    ComputeGuidesForFreeLinkedFlexCase();
    return true;
  }
  if (given_.border) {
    if (vertex_.IsFreeLinked()) {
      Trace("Cas _BorderPtGiven");
      ComputeGuidesForBorderPoint();
      return true;
    }
    if (given_.borderSide != 1) vertex_.ThrowInvalidInput();
    // A border point on a vertex that is not free-linked is tolerated for side 1 and dropped.
    // Without the reset a moved point would fail below, as ComputeGuidesForTransfoPoint rejects a
    // border given beside it.
    given_.border.reset();
  }
  if (given_.moved) {
    Trace("Cas _TransfoPtGiven");
    ComputeGuidesForTransfoPoint();
    return true;
  }
  if (vertex_.HasEdgeWithExternalSpec()) {
    ComputeGuidesForExternalCurves();
    return true;
  }
  // A free vertex need not know all its edges.
  int smooth = 0, sharp = 0, free = 0;
  // If no given geometry is touched, the counts stay 0 and the test for one smooth and two sharp
  // edges fails.
  if (vertex_.TouchesGivenGeometry()) vertex_.GetEdgeCounts(smooth, sharp, free);
  const bool isFlexSharp = smooth == 1 && sharp == 2 && free == 0;
  if (isFlexSharp) ComputeGuidesForFlexSharpCase();
  return isFlexSharp;
}

// ---- Given points

void GuideCases::ComputeGuidesForBorderPoint() {
  if (given_.target || given_.moved || !given_.border || !vertex_.IsFreeLinked()) vertex_.ThrowInvalidInput();
  ComputeGuidesForGivenPoint();
}

void GuideCases::ComputeGuidesForTransfoPoint() {
  if (given_.target || !given_.moved || given_.border) vertex_.ThrowInvalidInput();
  ComputeGuidesForGivenPoint();
}

void GuideCases::ComputeGuidesForGivenPoint(bool isRetry) {
  const std::optional<VyrMathPoint>& given = given_.GetPlace();
  if (!given) vertex_.ThrowInvalidInput();
  if (faces_.Size() == 0) return VyrKronull();
  // The vertex must not have parameters yet. The new ones are gathered in a local list, one for
  // each face in order, and stored when the last face has succeeded.
  if (!vertex_.surParams_.empty()) vertex_.ThrowBadTopology();

  double factor = 1;
  // The first condition that holds decides. With a resolution of 0.001 and no larger gap
  // tolerance, a first attempt searches within 0.001, or 0.005 for given geometry at the newer
  // level, and a retry within 0.0001. A larger gap tolerance gives 0.01 even on a retry.
  if (run_.gapCreationTolerance > run_.resolution) {
    factor = 10;
  } else if (isRetry) {
    factor = 0.1;
  } else if (vertex_.IsAtLevel(VyrKroVersionLevel_FlexBRep_R25SP1) && vertex_.TouchesGivenGeometry()) {
    factor = 5;
  }
  const bool staysInPlace = given_.border && !vertex_.IsBorderPointAway();
  std::vector<VyrSurParam> params;
  for (VyrTopHealFace* const face : vertex_.GetHealFaces()) {
    // If the border point has not moved away, a rigid face keeps its own middle parameter and is
    // not searched.
    if (staysInPlace && !face->IsFlexible()) {
      params.push_back(GetMiddleOn(face));
    } else if (!PlaceOn(face, *given, factor * run_.resolution, isRetry, params.emplace_back())) {
      // Starts over for all faces with the tighter tolerance and discards what was gathered.
      // PlaceOn does not ask for a retry twice, so this happens at most once.
      return ComputeGuidesForGivenPoint(true);
    }
  }
  vertex_.surParams_ = std::move(params);
  vertex_.SendSurParamsToEdges();
}

// False asks the caller for a retry with a smaller tolerance; a place that cannot be found or is
// not clear otherwise throws.
bool GuideCases::PlaceOn(VyrTopHealFace* face, const VyrMathPoint& point, double tolerance, bool isRetry,
                         VyrSurParam& param) {
  VyrSurface* const surface = face->GetSurface();
  VyrSurLimits limits = surface->GetLimits();
  std::unique_ptr<VyrInclusionPtSur> places = FindOn(point, surface, limits, tolerance);
  if (places->GetNumberOfPoints() == 0) {
    if (!vertex_.IsAtLevel(VyrKroVersionLevel_FlexBRep_R25SP1) || face->IsCanonical()) {
      vertex_.ThrowBadTopology(kPlaceOffFace);
    }
    const VyrSurLimits before = limits;
    VyrExtandSurLimits(vertex_.GetSoftwareConfiguration(), before, before, 1.0, limits, surface, 0, 1);
    // If extending gained no more than the resolution, a second search would see the same area, so
    // it is given up here.
    if (before.IsContaining(limits, run_.resolution)) vertex_.ThrowBadTopology(kPlaceOffFace);
    places = FindOn(point, surface, limits, tolerance);
  }
  const int count = places->GetNumberOfPoints();
  if (count == 1) {
    places->BeginningPoint();
    if (!places->NextPoint()) vertex_.ThrowBadTopology();
    param = places->GetSurParam();
    if (run_.isDebug) places->Dump(VyrKroOutput::GetOut());
    return true;
  }
  const bool isOpen = !surface->IsClosedU() && !surface->IsClosedV();
  // Several places on a surface that is open both ways suggest a tolerance that is too wide, so
  // the first attempt is handed back.
  if (count > 1 && isOpen && vertex_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R28SP2_MultiSolCRT) && !isRetry &&
      run_.crt != 0) {
    return false;
  }
  // What is left must be exactly two places on a surface closed in one direction. No place after
  // the extension ends here too.
  if (count != 2 || surface->IsClosedU() == surface->IsClosedV()) vertex_.ThrowBadTopology();
  param = ChooseSideOfSeam(face, *places);
  return true;
}

// Of two solutions on a surface that closes in one direction the one on the side of the vertex's edges.
VyrSurParam GuideCases::ChooseSideOfSeam(VyrTopHealFace* face, VyrInclusionPtSur& solutions) {
  const VyrSurface* const surface = face->GetSurface();
  const auto get = [&](const VyrSurParam& at) { return surface->IsClosedU() ? at.GetU() : at.GetV(); };
  VyrSurParam found[2];
  solutions.BeginningPoint();
  for (VyrSurParam& solution : found) {
    if (!solutions.NextPoint()) vertex_.ThrowBadTopology();
    solution = solutions.GetSurParam();
  }
  const VyrSurLimits limits = surface->GetLimits();
  const double half = 0.5 * (get(limits.GetHigh()) - get(limits.GetLow()));
  // Two places on either side of the seam lie more than half the range apart. On a range from 0 to
  // 10, 0.1 and 9.9 pass, while 3 and 6 are refused as two separate places.
  if (std::abs(get(found[0]) - get(found[1])) <= half) vertex_.ThrowBadTopology();
  const double reference = get(GetMiddleOn(face));
  // With a middle parameter of 8 the distances are 7.9 and 1.9, so 9.9 is chosen. Equal distances
  // give the second place.
  return found[std::abs(get(found[0]) - reference) < std::abs(get(found[1]) - reference) ? 0 : 1];
}
