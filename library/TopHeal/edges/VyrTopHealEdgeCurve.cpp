// Chooses how the curve of an edge is healed, and tells when it stays as it is.

#include <algorithm>

#include "EdgeHealingTools.h"
#include "EdgeIntersection.h"
#include "EdgeLaydown.h"
#include "FreeBorderHealing.h"
#include "HealReasons.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathLine.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealVertex.h"

namespace {
// The code of an edge that is healed as a sharp one, whatever its faces.
constexpr int kSharpOnly = 9;
}  // namespace

void VyrTopHealEdge::ComputeHealedCurve() {
  // Attempts are counted before anything else, so runs that return early count too and repeated
  // retries end in an error.
  if (++trials_.count > kMostAttempts) ThrowInvalidInput();
  // A curve prescribed from outside is accepted as the result without computation, unless healing
  // is forced.
  if (healed_.curve && HasExternalCurveSpec() && !given_.isForced) {
    healed_.isDone = true;
    return;
  }
  if (healed_.isDone || !IsInitialized() || (IsFreeBorder() && !run_.healFreeBorders)) ThrowBadTopology();
  if (VyrIsMissing({ends_[0].vertex, ends_[1].vertex})) return;
  // An edge that keeps its geometry returns without a healed curve and without being marked done.
  if (run_.flexibleMode && KeepsFlexibleGeometry()) return;
  if (run_.flexibleMode && IsFreeBorder() && FreeBorderHealing(*this).HealForFreeBorderCases()) return;
  // This has to come before the guide test, which would otherwise treat the open end of a redrawn
  // edge as an error.
  if (isRedrawn_) CompleteRedrawnEnds();
  if ((!guides_[0] || !guides_[1]) && !CanHealWithoutGuide()) return;

  const bool startSmooth = IsLocallySmoothAt(ends_[0].vertex), endSmooth = IsLocallySmoothAt(ends_[1].vertex);
  try {
    if (run_.flexibleMode && HealByPLines(startSmooth, endSmooth)) return;
    // One smooth end is enough for smooth healing, unless the status code demands a sharp edge.
    if ((!startSmooth && !endSmooth) || HasStatusCode(kSharpOnly)) {
      HealSharp();
    } else {
      HealSmooth(startSmooth, endSmooth);
    }
    const bool mayFollow = !run_.flexibleMode && run_.simplificationMode == 0 && chain_.Size() == 0;
    EdgeIntersection intersection(*this);
    // The order of the tests matters: the intersection is asked whether it leads round only after
    // a run without failure that left a curve.
    if (mayFollow && trials_.nbFailed == 0 && healed_.curve && intersection.LeadsRound()) {
      intersection.InvalidateSharpCurve(true);
    }
  } catch (const VyrError&) {
    // Before this level the error goes on to the caller. From it on, the edge drops its half-made
    // curve and the failure is counted for the steps below.
    if (!run_.IsAtLevel(VyrKroVersionLevel_Fillet_R19SP4)) throw;
    GiveUpHealedCurve();
  }
  // A failure is an error in simplification and leads to another try in flexible mode. Otherwise
  // the method returns with the failure still counted.
  if (trials_.nbFailed == 0) return;
  if (run_.simplificationMode != 0) ThrowBadTopology();
  if (run_.flexibleMode) RetryWithGrownSurfaces();
}

// The other end of a redrawn edge may go along the edge's line with its vertex, or stay.
void VyrTopHealEdge::CompleteRedrawnEnds() {
  // One end is completed at most, and the start comes first if both lack a guide.
  VyrTopOpVertex* const other = !guides_[0] ? ends_[0].vertex : !guides_[1] ? ends_[1].vertex : nullptr;
  if (!other) return;
  VyrListPtrVyrTopHealEdge edges;
  // At an incomplete vertex the list stays empty, and the end is then taken from the topology.
  if (other->IsComplete()) VyrCastToHealVertex(other)->GetEdges(edges);
  for (VyrTopHealEdge* const edge : edges) {
    VyrTopHealEndRecord* guide = nullptr;
    edge->GetEndSurParams(other, guide);
    // The first edge at the vertex that has a guide there decides. Its place in space is then
    // looked up on both surfaces of this edge, as the neighbour's parameters belong to its own
    // surfaces.
    if (!guide) continue;
    const VyrMathPoint place = guide->surfaces[0]->EvalPoint(guide->params[0]);
    return SetEndSurParamsOnSurfaces(other, sides_[0].surface, sides_[1].surface, FindOn(sides_[0].surface, place),
                                     FindOn(sides_[1].surface, place));
  }
  SetEndSurParamsFromTopology(other);
}

// An end without guide point belongs to an unsolved or frozen vertex, whose edge stays as it is, or to one that a merge
// of edges has absorbed.
bool VyrTopHealEdge::CanHealWithoutGuide() {
  VyrTopHealContainer* const container = VyrGetHealContainer(this);
  // From here on a non-null pointer means an end whose guide is missing; an end with a guide is
  // null.
  VyrTopHealVertex* const start = guides_[0] ? nullptr : VyrCastToHealObject(ends_[0].vertex);
  VyrTopHealVertex* const end = guides_[1] ? nullptr : VyrCastToHealObject(ends_[1].vertex);
  // Where only smooth edges are healed, a missing guide is allowed at frozen vertices alone, and
  // the edge then stays as it is.
  if (container->IsSmoothOnly()) {
    if ((start && !start->IsFrozen()) || (end && !end->IsFrozen())) ThrowBadTopology();
    return false;
  }
  if (run_.errorDiagnosisLevel == 3 && ((start && start->IsUnsolved()) || (end && end->IsUnsolved()))) {
    container->AddUnsolvedCell(GetEdge());
    container->Change(this, VyrTopHealUnsolved);
    return false;
  }
  // What remains must be a merged edge: its chain is not empty, exactly one guide is missing and
  // that vertex is simplified. The test for both ends comes before the choice between them, so the
  // pointer chosen is the single open end.
  if (chain_.Size() == 0 || (start && end) || !(start ? start : end)->IsSimplified()) {
    ThrowBadTopology(run_.flexibleMode && IsSmooth() ? kSmoothNeighbour : nullptr);
  }
  return true;
}

void VyrTopHealEdge::GiveUpHealedCurve() {
  ++trials_.nbFailed;
  if (!run_.flexibleMode && run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP3_SmallFreeze)) FreeUnusedGeom();
  // A shared curve has other users and must not be removed with this edge's result.
  if (!healed_.isShared) RemoveOwnCurve(healed_.curve);
  healed_.isDone = healed_.isSharp = false;
  // The member is cleared as the curve is handed over for later release, so the edge no longer
  // points to it. The pcurves and end points below go with it, since they were made for that
  // curve.
  ReleaseLater(std::exchange(healed_.curve, nullptr));
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  healed_.poecs[0] = healed_.poecs[1] = nullptr;
  healed_.relativeOrientation = 0;
  healed_.orientation = 1;
  Trace("\nHealSmooth : probleme dans le calcul de courbe (apres X OK) pour l'edge ");
  // The edge is frozen only outside the two special modes: flexible mode tries again, and
  // simplification raises an error.
  if (!run_.flexibleMode && run_.simplificationMode == 0) VyrGetHealContainer(this)->Change(this, VyrTopHealFrozen);
}

// The failed run may have left surfaces that reach farther.
void VyrTopHealEdge::RetryWithGrownSurfaces() {
  // Another try makes sense just for the values 1 to 6. The 7 set below lies outside them, so a
  // nested run that fails with it ends here in an error.
  if (trials_.grownSurfaces < 1 || trials_.grownSurfaces > 6) {
    VyrKroOutput::GetOut() << "\nIntersection_KO_pour_la_reconstruction_de_l_edge : " << GetEdge()->GetTag() << "\n";
    ThrowBadTopology();
  }
  // Both flags are read before the counters change, because the last line still needs the first
  // state. With grownSurfaces 1 and grownBeside 0 the edge leaves its face and grownSurfaces
  // becomes 7; with grownBeside 1 that becomes 2 and grownSurfaces stays 1.
  const bool staysInFace = trials_.grownBeside == 1;
  const bool leavesFace = trials_.grownSurfaces == 1 && !staysInFace;
  if (staysInFace) trials_.grownBeside = 2;
  if (leavesFace) trials_.grownSurfaces = 7;
  // The reset must come first, as ComputeHealedCurve refuses an edge that is already done.
  ResetHealedGeometry();
  RunComputeHealedCurve();
  if (trials_.nbFailed != 0) ThrowBadTopology();
  // Reached only after a successful run, so a failed try leaves the context's setting alone.
  if (leavesFace) VyrGetHealContainer(this)->GetContext()->SetAutoLightResult(false);
}

void VyrTopHealEdge::HealSharp() {
  // The helper lives for this one call; whatever has to last must be stored in the edge.
  EdgeIntersection(*this).HealSharp();
}

void VyrTopHealEdge::HealSmooth(bool startSmooth, bool endSmooth) {
  EdgeIntersection(*this).HealSmooth(startSmooth, endSmooth);
}

void VyrTopHealEdge::HealSmoothChain(bool startSmooth, bool endSmooth) {
  EdgeIntersection(*this).HealSmoothChain(startSmooth, endSmooth);
}

void VyrTopHealEdge::RunComputeLaydownLine() {
  RunGuarded(&VyrTopHealEdge::ComputeLaydownLine);
}

void VyrTopHealEdge::RunComputeLaydownCurve() {
  RunGuarded(&VyrTopHealEdge::ComputeLaydownCurve);
}

void VyrTopHealEdge::ComputeLaydownLine() {
  EdgeLaydown(*this).ComputeLaydownLine();
}

void VyrTopHealEdge::ComputeLaydownCurve() {
  EdgeLaydown(*this).ComputeLaydownCurve();
}

// ---- Edges that stay as they are

bool VyrTopHealEdge::KeepsFlexibleGeometry() {
  if (!run_.flexibleMode) ThrowInvalidInput();
  if (isExcluded_ || isRedrawn_ || HasSpecialFace()) return false;
  if (run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace) && IsSimplified()) return false;
  VyrTopHealVertex* const ends[2] = {VyrCastToHealVertex(ends_[0].vertex), VyrCastToHealVertex(ends_[1].vertex)};
  if (VyrIsMissing({ends[0], ends[1]})) return false;
  const bool hasTransfoPoint = ends[0]->HasTransfoPoint() || ends[1]->HasTransfoPoint();
  // Nothing moves at either end, so the present curve still fits.
  if (!ends[0]->IsBorderPointAway() && !ends[1]->IsBorderPointAway() && !hasTransfoPoint) return true;
  const auto isAway = [](VyrTopHealVertex* end) { return end->IsBorderPointAway(); };
  if (!IsFreeBorder()) {
    // A sharp edge with a moved end needs a new curve, and so does a smooth one before this level.
    if (!IsSmooth() || !run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R26SP3_Filter)) return false;
    if (hasTransfoPoint || !IsLineBetweenPlanes()) return true;
    const VyrMathLine line(GetEdge()->GetStartVertex()->GetMathPoint(), GetEdge()->GetEndVertex()->GetMathPoint());
    // A line between two planes stays while its moved border points still lie on it. With a
    // resolution of 0.001, a point 0.0005 off keeps the line and one 0.002 off has it computed
    // anew.
    return std::ranges::none_of(ends, [&](VyrTopHealVertex* end) {
      VyrMathPoint place;
      if (isAway(end)) end->GetBorderPoint(place);
      return isAway(end) && line.DistanceTo(place) > run_.resolution;
    });
  }
  if (hasTransfoPoint || VyrIsMissing({edgeCurve_})) return false;
  // Nothing else takes a vertex along that only splits the border.
  const auto isTakenAlong = [](VyrTopHealVertex* end) {
    VyrListPtrVyrTopHealEdge edges;
    end->GetEdges(edges);
    // The vertex is carried along if some edge at it neither maps onto itself under the motion nor
    // is a line between planes.
    return std::ranges::any_of(
        edges, [end](VyrTopHealEdge* edge) { return !edge->StaysOnItselfWith(*end) && !edge->IsLineBetweenPlanes(); });
  };
  // A free border stays if, at either end, the border point is not away, or the motion leaves the
  // border's curves unchanged and another edge carries the vertex.
  return std::ranges::all_of(
      ends, [&](VyrTopHealVertex* end) { return !isAway(end) || (StaysOnItselfWith(*end) && isTakenAlong(end)); });
}

bool VyrTopHealEdge::IsLineBetweenPlanes() {
  const auto isOnPlane = [](const Side& side) { return side.face && side.face->IsPlane(); };
  return !IsFreeBorder() && IsSmooth() && GetEdge()->IsStraight() && std::ranges::all_of(sides_, isOnPlane);
}

bool VyrTopHealEdge::StaysOnItselfWith(const VyrTopHealVertex& end) const {
  if (!end.HasBorderTransfo() || !edgeCurve_) return false;
  VyrMathTransformation motion;
  end.GetBorderTransfo(motion);
  // The curves count from 1. A single one that the motion changes is enough to give up the whole
  // edge.
  for (int i = 1; i <= edgeCurve_->GetNbCurves(); ++i) {
    if (!edgeCurve_->GetCurve(i)->IsInvariant(motion)) return false;
  }
  return true;
}

bool VyrTopHealEdge::IsSharpHealingSkipped() {
  if (run_.flexibleMode) return KeepsFlexibleGeometry();
  // Outside flexible mode the answer is false on both paths; with complete data the method just
  // makes sure that no free border gets here.
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return false;
  if (IsFreeBorder()) ThrowBadTopology();
  return false;
}

bool VyrTopHealEdge::IsHealSmoothInvalidated() {
  if (VyrIsMissing({GetEdge()})) return false;
  if (run_.flexibleMode) return KeepsFlexibleGeometry();
  if (run_.simplificationMode != 0 && run_.IsAtLevel(VyrKroVersionLevel_XSimplif_R28SP1)) return false;
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return false;
  VyrTopHealVertex* const vertices[2] = {VyrCastToHealObject(ends_[0].vertex), VyrCastToHealObject(ends_[1].vertex)};
  const VyrTopHealContext* const context = VyrGetHealContainer(this)->GetContext();
  if (VyrIsMissing({vertices[0], vertices[1], context})) return false;
  // A target point that an edge has set asks for a new curve even where the gap is small.
  if (vertices[0]->IsTargetPointFromEdge() || vertices[1]->IsTargetPointFromEdge()) return false;

  // In this mode the guide points are compared with the present ends as well. With a trigger of
  // 0.01, a guide 0.015 away means that the edge is healed.
  if (context->GetLargerGapsMode() != 0) {
    for (VyrTopHealVertex* const vertex : vertices) {
      VyrTopHealEndRecord* record = nullptr;
      GetEndSurParams(vertex, record);
      VyrMathPoint end, guide;
      GetEndPointAt(vertex, end);
      GetEndSurParamsPoint(record, guide);
      if (end.DistanceTo(guide) > run_.edgeTriggerGap) return false;
    }
  }
  if (IsScar()) return false;
  if (!IsFree()) ThrowBadTopology();
  for (VyrTopHealVertex* const vertex : vertices) {
    // The gap is computed afresh before the trigger is tested. One end above it is enough to heal
    // the edge; true is returned when both stay within it.
    vertex->ComputeGap(true, false);
    if (vertex->IsGapAboveTrigger()) return false;
  }
  Trace("\n Invalidation du HealSmooth par recup du gap de vertex sur ");
  return true;
}

// ---- Without guide points

void VyrTopHealEdge::HealRaw() {
  // Meant for a sharp edge between two faces in flexible mode that has no guide at either end and
  // no curve yet.
  if (!run_.flexibleMode || healed_.isDone || !IsInitialized() || healed_.curve || HasExternalCurveSpec() ||
      IsFreeBorder() || IsSmooth() || guides_[0] || guides_[1]) {
    ThrowInvalidInput();
  }
  try {
    ComputeRawCurve();
  } catch (const VyrError&) {
    // The count is saved before the reset and written back one higher, so that the failure stays
    // visible afterwards.
    const int failures = trials_.nbFailed;
    ResetHealedGeometry();
    trials_.nbFailed = failures + 1;
    Trace("\nHealRaw : probleme dans le calcul de courbe pour l'edge ");
  }
}

void VyrTopHealEdge::ComputeRawCurve() {
  if (!run_.flexibleMode || (guides_[0] && guides_[1])) ThrowInvalidInput();
  if (VyrIsMissing({sides_[0].surface, sides_[1].surface})) return;
  VyrIntersectionSurSurGen intersection(GetContainer()->GetFactory(), GetSoftwareConfiguration(), sides_[0].surface,
                                        sides_[1].surface);
  // The search is held to the limits of both surfaces, which keeps out branches beyond them.
  intersection.HoldDomain(sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits());
  try {
    intersection.Run();
    trials_.nbCurves = intersection.GetNumberOfCurves();
  } catch (const VyrError&) {
    // An intersection that breaks off counts as one without curves and takes the same way out as
    // an empty result.
    trials_.nbCurves = 0;
  }
  // Without guide points nothing can choose between several curves, so two count as a failure just
  // as none does. The failure is counted rather than thrown.
  if (trials_.nbCurves != 1) {
    ++trials_.nbFailed;
    return;
  }
  // The iteration has to be started before the first curve can be fetched.
  intersection.BeginningCurve();
  if (!intersection.NextCurve()) ThrowBadTopology();
  healed_.curve = intersection.GetEdgeCurve();
  if (VyrIsMissing({healed_.curve})) ThrowBadTopology();
  // The edge is marked as done only once a curve is really there.
  healed_.isDone = healed_.isSharp = true;
  // Both pcurves come from the new curve itself, looked up by the surface of their side.
  healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
  healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
}
