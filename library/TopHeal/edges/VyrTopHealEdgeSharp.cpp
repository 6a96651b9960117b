// The curve of an edge whose faces meet at an angle: the intersection of their surfaces between the guide points.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "EdgeHealingTools.h"
#include "HealReasons.h"
#include "VyrAs.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrEnvironment.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurGen.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLoop.h"
#include "VyrMassProperties1D.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealContext.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSmoothSector.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {

// Place of an init among the exits of a curve, or -1.
int FindExit(const VyrRawCollint& exits, int init) {
  for (int i = 1; i <= exits.Size(); ++i) {
    // The collection counts from 1 and the result from 0: among the exits 5, 1, 0 the init 0 is
    // found at place 2.
    if (exits[i] == init) return i - 1;
  }
  return -1;
}

// The curve runs round: it passes one of the two inits again.
bool IsWholeLoop(const VyrRawCollint& exits) {
  // Exits 0, 1, 0 make a loop; 0, 1 or 0, 1, 2 do not.
  return exits.Size() == 3 && exits[1] != exits[2] && exits[3] == exits[1];
}

// By a length in space on each side, as far as the surface goes.
void Widen(VyrSurLimits& limits, VyrSurface& surface, bool canGrow, const VyrSurParam& start, const VyrSurParam& end,
           double margin, double tolerance) {
  VyrMathVector startU, startV, endU, endV;
  surface.EvalFirstDerivatives(start, startU, startV);
  surface.EvalFirstDerivatives(end, endU, endV);
  const auto getStep = [&](const VyrMathVector& derivative) {
    const double speed = derivative.Norm();
    // Turns the length into a parameter step: a margin of 0.1 at a speed of 50 gives 0.002. Where
    // the derivative nearly vanishes, as in a pole, the margin itself is the step and the division
    // is avoided.
    return speed > tolerance ? margin / speed : margin;
  };
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  limits.SetExtremities(lowU - getStep(startU), lowV - getStep(startV), highU + getStep(endU), highV + getStep(endV),
                        &surface);
  if (canGrow) surface.Extend(limits);
  // Cutting comes after the growth, so that it takes away just what the surface still does not
  // cover.
  VyrTopHealCutToSurface(limits, surface);
}
}  // namespace

void VyrTopHealEdge::Trace(const char* text) const {
  if (run_.isDebug) VyrKroOutput::GetOut() << text << static_cast<int>(GetEdge()->GetTag());
}

// ---- Guide points

void VyrTopHealEdge::SetEndSurParams(VyrTopOpVertex* vertex, std::unique_ptr<VyrTopHealEndRecord> record,
                                     bool* accepted) {
  // The comparison refuses a vertex at neither end and also one at both, for which the place of
  // the record could not be told.
  if (!vertex || !record || IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowBadTopology();
  if (!HasFaces() || record->surfaces[0] != sides_[0].surface) ThrowBadTopology();
  if (!IsFreeBorder() && record->surfaces[1] != sides_[1].surface) ThrowBadTopology();
  if (accepted) *accepted = true;
  if (run_.flexibleMode) {
    const VyrMathPoint first = record->surfaces[0]->EvalPoint(record->params[0]);
    // The two surfaces must meet at the guide point: with a resolution of 0.001 a distance above
    // 0.0099 is refused. A caller that passes accepted gets false and nothing is stored; otherwise
    // it throws.
    if (first.DistanceTo(record->surfaces[1]->EvalPoint(record->params[1])) > 9.9 * run_.resolution) {
      if (!accepted) ThrowBadTopology(kWideGap);
      *accepted = false;
      return;
    }
  }
  std::unique_ptr<VyrTopHealEndRecord>& place = guides_[!IsStartVertex(vertex)];
  // An end takes one record. To replace it, the place must be emptied first.
  if (place) ThrowBadTopology();
  place = std::move(record);

  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!changes_[0].replacing && !changes_[1].replacing && end && end->IsScar() && !IsSmooth()) {
    if (sides_[0].face->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), sides_[0].face);
    if (sides_[1].face && sides_[1].face->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), sides_[1].face);
  }
  if (run_.flexibleMode) return;
  // The length can be judged when the second end arrives, whichever of the two that is.
  if (guides_[0] && guides_[1]) FreezeIfTooShort();
  if (run_.isDebug && end) ReportGuide(*end, *place);
}

// Sharp healing would find no curve between guide points that lie together.
void VyrTopHealEdge::FreezeIfTooShort() {
  if (IsLocallySmoothAt(ends_[0].vertex) || IsLocallySmoothAt(ends_[1].vertex) ||
      VyrIsMissing({sides_[0].surface, sides_[1].surface}))
    return;
  // One short side is enough to freeze: with a resolution of 0.001, distances of 0.0019 and 0.05
  // freeze both vertices.
  if (sides_[0].surface->GetDistance(guides_[0]->params[0], guides_[1]->params[0]) >= 2 * run_.resolution &&
      sides_[1].surface->GetDistance(guides_[0]->params[1], guides_[1]->params[1]) >= 2 * run_.resolution) {
    return;
  }
  for (VyrTopOpVertex* const vertex : GetVertices()) {
    if (run_.isDebug) {
      VyrKroOutput::GetOut() << "\nFreeze de " << static_cast<int>(vertex->GetVertex()->GetTag())
                             << " car dist pts obj trop faible pour HealSharp";
    }
    vertex->Freeze();
  }
}

// For the trace only: the angle of the faces at the guide point, and how far it lies from the vertex's target.
void VyrTopHealEdge::ReportGuide(VyrTopHealVertex& vertex, const VyrTopHealEndRecord& record) {
  if (IsFreeBorder() || !vertex.IsOrdered() || !vertex.IsLocallyFullSmooth()) return;
  VyrKroOutput& out = VyrKroOutput::GetOut();
  VyrMathVector normals[2];
  if (!sides_[0].surface->EvalNormal(record.params[0], normals[0]) ||
      !sides_[1].surface->EvalNormal(record.params[1], normals[1])) {
    out << "--- Eval normales KO!!!\n";
    return;
  }
  const double angle = normals[0].GetAngleTo(normals[1]) * 180 / std::numbers::pi;
  // Normals that point opposite ways count as smooth too, so 180 degrees is as quiet as 0, and at
  // a low dump level just the angles between are told.
  if (GetDumpLevel() >= 2 || (angle > 1 && angle < 179)) {
    out << "\n----- Evaluation pts guides\n Edge : " << static_cast<int>(GetEdge()->GetTag())
        << " et Vertex : " << static_cast<int>(vertex.GetVertex()->GetTag()) << "  Angle trouve : " << angle;
  }
  VyrListPtrVyrTopOpSmoothSector sectors;
  if (!vertex.HasTargetPoint()) return;
  vertex.GetSmoothSectors(sectors);
  if (sectors.Size() != 1) return;
  VyrMathPoint target;
  VyrMathVector normal;
  vertex.GetTargetPoint(target);
  VyrCastToHealSmoothSector(sectors[1])->GetNormal(normal);
  normal.Normalize();
  const VyrMathVector ways[2] = {sides_[0].surface->EvalPoint(record.params[0]) - target,
                                 sides_[1].surface->EvalPoint(record.params[1]) - target};
  double along[2], across[2];
  for (int i = 0; i < 2; ++i) {
    // Splits the way to the target into a part along the normal and a part across it, which needs
    // the unit normal from above. The way (3, 0, 4) with normal (0, 0, 1) gives 4 and 3.
    along[i] = std::abs(ways[i] * normal);
    across[i] = (ways[i] ^ normal).Norm();
  }
  if (GetDumpLevel() < 2 && std::max({along[0], along[1], across[0], across[1]}) <= run_.resolution) return;
  out << "\ndist MT1 = " << ways[0].Norm() << "\ndist MT2 = " << ways[1].Norm() << "\n DNor1 = " << along[0]
      << " ; DTgt1 = " << across[0] << "\n DNor2 = " << along[1] << " ; DTgt2 = " << across[1];
}

// ---- A given curve

void VyrTopHealEdge::SetResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (!HasSpecialFace()) {
    for (VyrTopOpVertex* const vertex : GetVertices()) {
      const VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
      // Without a special face a given curve is accepted just between two scar vertices.
      if (!end || !end->IsScar()) ThrowInvalidInput();
    }
  }
  // Has to come before the p-curves are chosen, because the choice reads given_.curve.
  TakeResCurve(curve, limits, orientation);
  if (sides_[0].surface == sides_[1].surface) {
    ChooseSameSurfacePCurves();
  } else {
    ChoosePCurvesOfResCurve();
  }
  if (!limits || VyrIsMissing({healed_.pcurves[0], healed_.pcurves[1]})) return;
  for (const int i : {0, 1}) healed_.limits[i] = curve->ConvertLimits(*limits, healed_.pcurves[i]);
}

void VyrTopHealEdge::SetResCurveCrt(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (run_.crt == 0 || sides_[0].surface == sides_[1].surface) ThrowInvalidInput();
  // A p-curve on one of the two surfaces is enough here, and none is chosen, unlike in
  // SetResCurve.
  if (!curve || (!curve->GetPCurve(sides_[0].surface) && !curve->GetPCurve(sides_[1].surface))) ThrowInvalidInput();
  TakeResCurve(curve, limits, orientation);
  given_.isBesideChange = true;
}

void VyrTopHealEdge::TakeResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (given_.curve || !curve || given_.isTangent || given_.isIsoparametric) ThrowInvalidInput();
  if (orientation < -1 || orientation > 1 || healed_.limits[0] || healed_.limits[1]) ThrowInvalidInput();
  // The limits may stick out of the curve by no more than the resolution.
  if (limits && (limits->GetState() != 0 || !curve->GetLimits().IsContaining(*limits, run_.resolution))) {
    ThrowInvalidInput();
  }
  given_.curve = healed_.curve = curve;
  if (limits) given_.limits = *limits;
  given_.orientation = orientation;
}

// A curve may have two p-curves on a surface: the one that the edge has already is meant.
void VyrTopHealEdge::ChoosePCurvesOfResCurve() {
  VyrPCurve* chosen[2];
  bool isAmbiguous = false;
  for (int i = 0; i < 2; ++i) {
    const VyrSurface* const surface = sides_[i].surface;
    if (VyrIsMissing({surface})) return;
    chosen[i] = given_.curve->GetPCurve(surface);
    // Asks for a p-curve on the same surface other than the first one found. Null means that there
    // is nothing to choose.
    VyrPCurve* const other = chosen[i] ? given_.curve->GetPCurve(surface, chosen[i]) : nullptr;
    if (!other) continue;
    const VyrPCurve* const present = GetPCurveAtSide(i + 1);
    if (present == other) chosen[i] = other;
    // The edge has a p-curve that is neither of the two, so it cannot tell which one is meant.
    if (present != other && present != chosen[i]) isAmbiguous = true;
  }
  if (isAmbiguous && run_.level < VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC) VyrKronull();
  VyrCrvLimits limits;
  const auto* const under = isAmbiguous ? VyrAs<VyrEdgeCurve>(given_.curve->GetUnderlyingCurve(limits)) : nullptr;
  if (under && run_.level >= VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC) {
    for (int i = 0; i < 2; ++i) {
      const VyrSurface* const surface = sides_[i].surface;
      chosen[i] = under->GetPCurve(surface);
      // The curve underneath is to settle the matter, so it may not have two p-curves on one
      // surface again.
      if (chosen[i] && under->GetPCurve(surface, chosen[i])) ThrowBadTopology();
    }
  }
  healed_.pcurves[0] = chosen[0];
  healed_.pcurves[1] = chosen[1];
  VyrIsMissing({healed_.pcurves[0], healed_.pcurves[1]});
}

// ---- Between the guide points

bool VyrTopHealEdge::KeepsFlexibleGeometry() {
  if (!run_.flexibleMode) ThrowInvalidInput();
  // True means that the edge keeps its geometry and HealSharp returns without computing anything.
  if (isExcluded_ || isRedrawn_ || HasSpecialFace()) return false;
  if (run_.level >= VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace && IsSimplified()) return false;
  VyrTopHealVertex* const ends[2] = {VyrCastToHealVertex(ends_[0].vertex), VyrCastToHealVertex(ends_[1].vertex)};
  if (VyrIsMissing({ends[0], ends[1]})) return false;
  const bool hasTransfoPoint = ends[0]->HasTransfoPoint() || ends[1]->HasTransfoPoint();
  // No end has moved, so the input curve still fits.
  if (!ends[0]->IsBorderPointAway() && !ends[1]->IsBorderPointAway() && !hasTransfoPoint) return true;
  if (!IsFreeBorder()) return IsSmooth() && run_.level >= VyrKroVersionLevel_FlexPlus_R26SP3_Filter;
  if (hasTransfoPoint || VyrIsMissing({edgeCurve_})) return false;
  for (VyrTopHealVertex* const end : ends) {
    if (!end->IsBorderPointAway()) continue;
    if (!end->HasBorderTransfo()) return false;
    VyrMathTransformation motion;
    end->GetBorderTransfo(motion);
    for (int i = 1; i <= edgeCurve_->GetNbCurves(); ++i) {
      // A free border may keep its curve though an end moves, provided the motion maps the curves
      // onto themselves, as when a line slides along its own direction. One curve that changes is
      // enough to refuse.
      if (!edgeCurve_->GetCurve(i)->IsInvariant(motion)) return false;
    }
  }
  return true;
}

bool VyrTopHealEdge::IsSharpHealingSkipped() {
  if (run_.flexibleMode) return KeepsFlexibleGeometry();
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return false;
  if (IsFreeBorder()) ThrowBadTopology();
  return false;
}

void VyrTopHealEdge::HealSharp() {
  if (VyrGetHealContainer(this)->IsSmoothOnly() || (run_.keepFPC && IsFreeBorder())) ThrowBadTopology();
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return;
  // Comes before the intersection, so a kept edge has neither a healed curve nor a counted failure
  // from here.
  if (IsSharpHealingSkipped()) return;
  trials_.nbCurves = RunSharpIntersection();

  const bool takesAnyNumber = run_.simplificationMode != 0 && run_.level >= VyrKroVersionLevel_XSimplif_R28SP1;
  // One curve is the normal case. Several are let through in flexible mode, where
  // ChooseJoiningCurve picks one: 3 curves go on, 0 count as a failure. In simplification mode,
  // from the level above, the number does not matter.
  if (trials_.nbCurves != 1 && !(run_.flexibleMode && trials_.nbCurves > 1) && !takesAnyNumber) {
    ++trials_.nbFailed;
    Trace("\nHealSharp : pas de courbe trouvee pour l'edge ");
    if (run_.flexibleMode || run_.simplificationMode != 0) ThrowBadTopology();
    FollowFormerCurvesOrFreeze();
    return;
  }
  // Set in advance. If the ends turn out not to fit, InvalidateSharpCurve takes both marks back.
  healed_.isDone = healed_.isSharp = true;
  sharpIntersection_->BeginningCurve();
  if (trials_.nbCurves == 1) {
    if (!sharpIntersection_->NextCurve()) ThrowBadTopology();
    healed_.curve = GetUpdatedHealedCurve();
  } else {
    ChooseJoiningCurve();
  }
  if (trials_.nbFailed != 0) return;
  bool noStart = false, noEnd = false, isHealedAgain = false;
  if (healed_.curve) {
    healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
    healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
  }
  const bool hasCurves = !VyrIsMissing({healed_.curve, healed_.pcurves[0], healed_.pcurves[1]});
  // With several curves the exit parameters have been read already, while the right one was being
  // chosen.
  if (hasCurves && trials_.nbCurves == 1) CompleteExitParams(noStart, noEnd, isHealedAgain);
  // The inner run of HealSharp has finished the edge, and going on would work on its result a
  // second time.
  if (isHealedAgain) return;
  // The parameters are converted just when both ends were found, since an end not found has no
  // usable value.
  const bool hasEnds = hasCurves && !noStart && !noEnd && ConvertHealedParams();
  if (!hasEnds || !TakeOrientationFromEnds()) InvalidateSharpCurve(hasEnds);
}

// The number of curves; one that fails has found none.
int VyrTopHealEdge::RunSharpIntersection() {
  // The intersection and its inits stay in members for the steps that follow, so another attempt
  // has to clear them first.
  if (sharpIntersection_ || inits_[0] || inits_[1]) ThrowBadTopology();
  sharpIntersection_ = std::make_unique<VyrIntersectionSurSurWithInits>(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), sides_[0].surface, sides_[1].surface);
  SetSharpIntersectionDomains();
  inits_[0] = std::make_unique<VyrSetOfSurParams>(sides_[0].surface, 2);
  inits_[1] = std::make_unique<VyrSetOfSurParams>(sides_[1].surface, 2);
  // Point 0 is the start and point 1 the end, in both sets. FindExit and GetExitPoint later use
  // these numbers, so the order must not change.
  inits_[0]->SetPoint(0, guides_[0]->params[0]);
  inits_[0]->SetPoint(1, guides_[1]->params[0]);
  inits_[1]->SetPoint(0, guides_[0]->params[1]);
  inits_[1]->SetPoint(1, guides_[1]->params[1]);
  sharpIntersection_->SetStartingPoints(inits_[0].get(), inits_[1].get(), faceSides_ ? faceSides_->data() : nullptr,
                                        nullptr, true);
  sharpIntersection_->SetNonCutting(true);
  const auto run = [this] {
    try {
      sharpIntersection_->Run();
      return sharpIntersection_->GetNumberOfCurves();
    } catch (const VyrError&) {
      // A failed run counts as no curve, so the normal handling of 0 curves, with its second try
      // below, covers it too.
      return 0;
    }
  };
  const int count = run();
  if (count == 1 || run_.flexibleMode || run_.simplificationMode != 0) return count;
  // Where the faces meet at a small angle, the curve moves much farther than the gap is wide.
  HoldDomainAroundGuides(GetLength());
  return run();
}

// Of several curves the one that leads from the start to the end.
void VyrTopHealEdge::ChooseJoiningCurve() {
  while (sharpIntersection_->NextCurve()) {
    VyrEdgeCurve* const curve = sharpIntersection_->GetEdgeCurve();
    const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
    if (VyrIsMissing({curve, exits})) continue;
    if (FindExit(*exits, 0) < 0 || FindExit(*exits, 1) < 0) {
      // The curve is not removed at once, because ExtrapolateSurfacesForSharp looks at the ends of
      // the last two curves left here.
      ReleaseLater(curve);
      continue;
    }
    // Two curves that both join the ends leave no way to tell which is meant.
    if (healed_.curve) ThrowBadTopology();
    healed_.curve = curve;
    healed_.params[0] = sharpIntersection_->GetExitPoint(0);
    healed_.params[1] = sharpIntersection_->GetExitPoint(1);
  }
  if (healed_.curve) return;
  ++trials_.nbFailed;
  Trace("\nHealSharp : trop de courbes trouvees pour l'edge ");
  // These stages mean that at most one of the surfaces has grown, so there is still something to
  // gain.
  if (trials_.nbCurves == 2 &&
      (trials_.grownSurfaces == 0 || trials_.grownSurfaces == 2 || trials_.grownSurfaces == 3)) {
    ExtrapolateSurfacesForSharp();
  } else if (trials_.grownSurfaces == 6) {
    trials_.grownSurfaces = 7;
  }
  // Thrown even when the surfaces have grown, as this attempt has no curve. The stage in
  // grownSurfaces is what a later attempt goes by.
  ThrowBadTopology();
}

void VyrTopHealEdge::CompleteExitParams(bool& noStart, bool& noEnd, bool& isHealedAgain) {
  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  if (!exits || exits->Size() < 2) ThrowBadTopology();
  noStart = FindExit(*exits, 0) < 0;
  noEnd = FindExit(*exits, 1) < 0;
  if (!noStart) healed_.params[0] = sharpIntersection_->GetExitPoint(0);
  if (!noEnd) healed_.params[1] = sharpIntersection_->GetExitPoint(1);
  if (!noStart && !noEnd) {
    // With the sides of the faces already known the choice has been made, which also keeps this
    // branch from being entered over and over.
    if (!IsWholeLoop(*exits) || faceSides_ || run_.level < VyrKroVersionLevel_FlexPlus_R27SP1_MultiSols) return;
    // Two arcs join the ends: the sides of the faces tell which one is meant.
    ComputeFaceSides();
    if (++trials_.count > kMostAttempts) ThrowInvalidInput();
    // The old curve and the rest of the results must go before the new run, since
    // RunSharpIntersection refuses to start over an existing intersection.
    VyrRemoveScratch(GetContainer()->GetFactory(), std::exchange(healed_.curve, nullptr));
    ResetHealedGeometry();
    HealSharp();
    isHealedAgain = true;
    return;
  }
  if (!run_.flexibleMode) return;
  // The flag serves as an index: a missing start gives 1, the end that is known. Likewise the next
  // line takes p-curve 0 if the known parameter lies on it, else p-curve 1.
  const VyrCrvParam& known = healed_.params[noStart];
  VyrPCurve* reference = healed_.pcurves[!known.IsOnCurve(healed_.pcurves[0])];
  // With no end known there is nothing to start from, and FindExitNear then returns false.
  if (noStart && noEnd) reference = nullptr;
  if (noStart) noStart = !FindExitNear(ends_[0].vertex, *guides_[0], reference, healed_.params[0]);
  if (noEnd) noEnd = !FindExitNear(ends_[1].vertex, *guides_[1], reference, healed_.params[1]);
}

// Beside an isoparametric edge the intersection may pass the guide point at a small distance.
bool VyrTopHealEdge::FindExitNear(VyrTopOpVertex* vertex, const VyrTopHealEndRecord& record, VyrPCurve* reference,
                                  VyrCrvParam& param) {
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!reference || !end || !end->HasIsoparamEdge()) return false;
  if (IsFreeBorder()) ThrowInvalidInput();
  VyrMathPoint middle;
  GetEndSurParamsPoint(&record, middle);
  // The search stays within the healed piece, as the p-curve may run on beyond it.
  const VyrCrvLimits limits = healed_.curve->ConvertLimits(healed_.curve->GetLimits(), reference);
  if (limits.GetState() != 0) ThrowBadTopology();
  VyrDistanceMinPtCrv distance(GetContainer()->GetFactory(), GetSoftwareConfiguration(), middle, reference);
  distance.SetLimits(limits);
  distance.Run();
  if (!distance.HasSolution() || distance.GetDistance() > 10 * run_.resolution) return false;
  param = distance.GetCurveParam();
  return true;
}

// The ends come as parameters on one of the healed curve's p-curves.
bool VyrTopHealEdge::ConvertHealedParams() {
  // Both are brought onto the edge curve itself. On two different p-curves their values could not
  // be compared for the orientation.
  healed_.params[0] = healed_.curve->ConvertParam(healed_.params[0], healed_.curve);
  healed_.params[1] = healed_.curve->ConvertParam(healed_.params[1], healed_.curve);
  if (!healed_.params[0].IsUnset() && !healed_.params[1].IsUnset()) return true;
  if (run_.isDebug) VyrKroOutput::GetOut() << " \n VyrTopHealEdge : Parametres encore pourris!";
  return false;
}

// False for a curve that does not lead from guide point to guide point.
bool VyrTopHealEdge::TakeOrientationFromEnds() {
  const VyrMathPoint guides[2] = {sides_[0].surface->EvalPoint(guides_[0]->params[0]),
                                  sides_[0].surface->EvalPoint(guides_[1]->params[0])};
  const VyrMathPoint ends[2] = {healed_.curve->EvalPoint(healed_.params[0]),
                                healed_.curve->EvalPoint(healed_.params[1])};
  const double atStart = ends[0].DistanceTo(guides[0]), atEnd = ends[1].DistanceTo(guides[1]);
  const double length = ends[0].DistanceTo(ends[1]);
  const double far = 100 * run_.resolution;
  // Surfaces that hardly meet here may do so elsewhere.
  const bool isElsewhere = !run_.flexibleMode && std::max(atStart, atEnd) > far;
  // Ends that were exchanged lie about equally far off. With a resolution of 0.001, distances of
  // 5.00 and 5.02 are refused in flexible mode, while 5.00 and 0.01 pass.
  const bool isReversed = isElsewhere || (atStart > far && atEnd > far && std::abs(atStart - atEnd) < far);
  bool isDegenerate = length < 5 * run_.resolution;
  if (isDegenerate && run_.flexibleMode && length > 2 * run_.resolution) {
    // Between 2 and 5 resolutions a short curve is kept in flexible mode if one of its vertices
    // has an isoparametric edge: 0.003 passes there with a resolution of 0.001.
    isDegenerate = !VyrCastToHealVertex(ends_[0].vertex)->HasIsoparamEdge() &&
                   !VyrCastToHealVertex(ends_[1].vertex)->HasIsoparamEdge();
  }
  if (isReversed || isDegenerate) {
    Trace("\n\nVyrTopHealEdge::HealSharp Zarbi pour Edge_");
    if (run_.isDebug && isReversed) {
      VyrKroOutput::GetOut() << "  dMP1MQ1 = " << atStart << " dMP2MQ2 = " << atEnd
                             << " dMP2MP1 = " << guides[0].DistanceTo(guides[1]) << "\n\n";
    }
    if (run_.isDebug && isDegenerate) VyrKroOutput::GetOut() << "  dMP2MP1 = " << length << "\n\n";
    return false;
  }
  // Parameters from 2 to 7 give 1, from 7 to 2 give -1. Equal values cannot be told apart by this
  // test and give -1.
  healed_.orientation = healed_.params[0] < healed_.params[1] ? 1 : -1;
  healed_.relativeOrientation = edgeCurveOrientation_ * healed_.orientation;
  Trace("\nHealSharp : courbe std trouvee pour l'edge ");
  if (run_.isDebug) VyrKroOutput::GetOut() << "                ";
  return true;
}

bool VyrTopHealEdge::LeadsRound() {
  constexpr double kLonger = 1.5;  // than before
  constexpr double kRoom = 100;    // in resolutions
  VyrMassProperties1D measure(GetSoftwareConfiguration(), healed_.curve);
  const double way = std::abs(measure.GetRoughLengthFromParams(healed_.params[0], healed_.params[1]));
  // The fixed room keeps short edges from failing on small changes. With a resolution of 0.001, a
  // former length of 10 allows 15.1, and one of 0.01 allows 0.115.
  return way > kLonger * GetLength() + kRoom * run_.resolution;
}

void VyrTopHealEdge::InvalidateSharpCurve(bool hasEnds) {
  healed_.isDone = healed_.isSharp = false;
  // Removed while the pointer is still set; the p-curves read from this curve are cleared with it.
  VyrRemoveScratch(GetContainer()->GetFactory(), healed_.curve);
  healed_.curve = nullptr;
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  ++trials_.nbFailed;
  ++trials_.nbGivenUp;
  Trace(hasEnds ? "\nHealSharp : HealSharp Zarbi conduit a invalider l'edge "
                : "\nHealSharp : pas de recv des inits/exits pour l'edge ");
  if (!run_.flexibleMode && run_.simplificationMode == 0) FollowFormerCurvesOrFreeze();
}

// ---- Where the surfaces are intersected

void VyrTopHealEdge::SetSharpIntersectionDomains() {
  if (trials_.grownSurfaces >= 2 && trials_.grownSurfaces <= 6) {
    if (!run_.flexibleMode) ThrowInvalidInput();
    // At these stages the surfaces were grown on purpose, or could not grow, so they are used to
    // their full limits.
    sharpIntersection_->HoldDomain(sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits());
  } else if (run_.flexibleMode) {
    HoldFlexibleDomain();
  } else {
    HoldDomainAroundGuides();
  }
}

// A fixed face with holes, beside a flexible one and not along its outer border: the edge stays inside that face.
bool VyrTopHealEdge::IsAcrossFace(int side) {
  VyrTopHealFace *const face = GetFaceAt(side), *const other = GetFaceAt(3 - side);
  if (!other->IsFlexible() || face->IsFlexible() || face->GetFace()->GetNbDomains() < 2) return false;
  return !face->GetFace()->GetDomain(1)->GetPosition(GetEdge()) && face->HasNoSpecialEdgeOnFirstLoop();
}

void VyrTopHealEdge::HoldFlexibleDomain() {
  const VyrSurParam starts[2] = {guides_[0]->params[0], guides_[0]->params[1]};
  const VyrSurParam ends[2] = {guides_[1]->params[0], guides_[1]->params[1]};
  VyrSurface* const surfaces[2] = {sides_[0].surface, sides_[1].surface};
  VyrSurLimits limits[2] = {sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits()};
  if (sides_[0].face->IsPlane() && sides_[1].face->IsPlane()) {
    if (!IsNonManifold()) ThrowBadTopology();
    // Measured between the parameters on the first plane and used for both: guide points at (0, 0)
    // and (3, 4) give 10, and limits from -10 to 13 and from -10 to 14.
    const double margin = 2 * starts[0].DistanceTo(ends[0]);
    for (int i = 0; i < 2; ++i) {
      limits[i] = VyrSurLimits(starts[i], ends[i]);
      double lowU, lowV, highU, highV;
      limits[i].GetExtremities(lowU, lowV, highU, highV);
      limits[i].SetExtremities(lowU - margin, lowV - margin, highU + margin, highV + margin, surfaces[i]);
    }
    sharpIntersection_->HoldDomain(limits[0], limits[1]);
    return;
  }
  int heldSide = 0;
  if (!IsNonManifold() && trials_.grownSurfaces == 0) heldSide = IsAcrossFace(2) ? 2 : IsAcrossFace(1) ? 1 : 0;
  // Marks the held domain as tried. The next attempt finds a stage other than 0 and holds no side,
  // so the same narrow domain is not used twice.
  if (heldSide != 0) trials_.grownSurfaces = 1;
  for (int i = 0; i < 2; ++i) {
    VyrTopHealFace* const face = GetFaceAt(i + 1);
    if (VyrIsMissing({face})) return;
    bool isChanged = false, isExtrapolated = false;
    // The surface of a swept arc ends with the face, and a neighbour that goes out leads beyond.
    const VyrSurLimits largest = surfaces[i]->GetMaxLimits();
    const bool isInside =
        largest.IsContaining(starts[i], run_.resolution) && largest.IsContaining(ends[i], run_.resolution);
    if (heldSide == i + 1) {
      // With both guide points on the largest extent, the face's domain is stretched to hold them.
      // A guide point outside, or a face without a domain, leads to the branch that extrapolates
      // the surface.
      face->GetFace()->GetParamLimits(limits[i]);
    } else if (const VyrSurLimits* const domain = isInside ? face->GetDomain() : nullptr) {
      VyrGeoFactory* const factory = GetContainer()->GetFactory();
      limits[i] = *domain;
      VyrTopHealExtendSurLimitsToParam(factory, surfaces[i], limits[i], starts[i], isChanged);
      VyrTopHealExtendSurLimitsToParam(factory, surfaces[i], limits[i], ends[i], isChanged);
    } else {
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surfaces[i],
                                         limits[i], starts[i], ends[i], isChanged, isExtrapolated);
    }
  }
  sharpIntersection_->HoldDomain(limits[0], limits[1]);
}

void VyrTopHealEdge::HoldDomainAroundGuides(double leastMargin) {
  if (VyrIsMissing({sharpIntersection_.get(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface}))
    return;
  const bool hasGuideMode = (run_.simplificationMode != 0 && run_.level >= VyrKroVersionLevel_XSimplif_R28SP1) ||
                            run_.level >= VyrKroVersionLevel_TopHeal_R27SP3_HoldDom ||
                            (VyrKroDebugAvailable() && VyrGetEnv("VyrTopHeal_HoldDom") == std::string_view("Yes"));
  if (!gaps_.greatestTangent || !gaps_.leastTangent) ComputeGaps();
  const double gap = std::max(gaps_.leastTangent.value_or(0), 5 * run_.resolution);
  // The greatest demand wins. With a resolution of 0.001 and a tangent gap of 0.003, the gap
  // counts as 0.005 and asks for 0.01, and guide mode raises that to 0.1.
  const double margin = std::max({leastMargin, hasGuideMode ? 100 * run_.resolution : 0.0, 2 * gap});
  VyrSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = sides_[i].face;
    VyrSurface* const surface = sides_[i].surface;
    const VyrSurParam& start = guides_[0]->params[i];
    const VyrSurParam& end = guides_[1]->params[i];
    if (hasGuideMode && !face->IsCanonical()) {
      VyrSurLimits grown = surface->GetLimits();
      bool isChanged = false, isExtrapolated = false;
      // Called for what it does to the surface: the limits in grown are not used afterwards. It
      // must run before the surface's limits are read below.
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, grown,
                                         start, end, isChanged, isExtrapolated);
    }
    // The face's own limits say nothing about another surface.
    if (face->GetSurface() == surface) {
      face->GetFace()->GetParamLimits(limits[i]);
    } else {
      limits[i] = surface->GetLimits();
    }
    // The guide points may lie outside the limits just read, and a domain without them could not
    // give a curve between them.
    limits[i].AddInside(start);
    limits[i].AddInside(end);
    // Here just a canonical surface may be extended. Others had their chance above, in guide mode,
    // and are cut to what they cover.
    Widen(limits[i], *surface, face->IsCanonical(), start, end, margin, run_.lengthTolerance);
  }
  sharpIntersection_->HoldDomain(limits[0], limits[1]);
}

// Two curves that both stop at a border may be one curve on larger surfaces.
void VyrTopHealEdge::ExtrapolateSurfacesForSharp() {
  const int count = static_cast<int>(curvesToRelease_.size());
  if (count > 4) {
    trials_.grownSurfaces = 7;
    return;
  }
  // An attempt leaves two curves, so 2 belong to the first failure and 4 to the second, after one
  // surface has grown. Beyond that the stage goes to 7 and no more growth is tried.
  const bool fits = (count == 2 && trials_.grownSurfaces == 0) ||
                    (count == 4 && (trials_.grownSurfaces == 2 || trials_.grownSurfaces == 3));
  if (trials_.nbCurves != 2 || !fits) ThrowInvalidInput();
  bool isAny = false;
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = sides_[i].face;
    VyrSurface* const surface = sides_[i].surface;
    if (face->IsNotOfKind1()) continue;
    VyrSurLimits limits = surface->GetLimits();
    VyrRawColl<VyrSurParam> atBorder;
    // The last two curves are those of the latest attempt; older ones ended on borders that may
    // have moved since.
    for (int k = count - 2; k < count; ++k) {
      const VyrPCurve* const pcurve = curvesToRelease_[k]->GetPCurve(surface);
      if (VyrIsMissing({pcurve})) continue;
      for (const VyrCrvParam& end : {pcurve->GetLimits().GetLow(), pcurve->GetLimits().GetHigh()}) {
        const VyrSurParam at = pcurve->EvalSurParam(end);
        // The negative tolerance shrinks the limits, so an end on the border or less than a
        // resolution inside it counts as stopped there.
        if (!limits.IsContaining(at, -run_.resolution)) atBorder.Append(at);
      }
    }
    bool isChanged = false, isExtrapolated = false;
    if (atBorder.Size() == 2) {
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, limits,
                                         atBorder[1], atBorder[2], isChanged, isExtrapolated);
    } else if (atBorder.Size() > 2) {
      VyrTopHealExtrapolateSurfaceForPoints(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, limits,
                                            atBorder, isChanged, isExtrapolated);
    }
    // Fewer than two ends at the border, or an extrapolation that had no effect, leave this
    // surface out of the stage.
    if (!isExtrapolated) continue;
    isAny = true;
    // 2 the first alone, 3 the second alone, 4 and 5 both in the order in which they grew.
    if (trials_.grownSurfaces == 0) {
      trials_.grownSurfaces = i == 0 ? 2 : 3;
    } else if (trials_.grownSurfaces == (i == 0 ? 3 : 2)) {
      // If the first surface grows and then the second, the stage goes from 0 to 2 and on to 4
      // within one pass. If the second grew in an earlier attempt, 3 becomes 5 once the first
      // follows.
      trials_.grownSurfaces = i == 0 ? 5 : 4;
    }
  }
  // Nothing could grow. If the next attempt again finds no joining curve, ChooseJoiningCurve turns
  // this into 7.
  if (!isAny) trials_.grownSurfaces = 6;
}

// ---- Without guide points

void VyrTopHealEdge::HealRaw() {
  if (!run_.flexibleMode || healed_.isDone || !IsInitialized() || healed_.curve || HasExternalCurveSpec() ||
      IsFreeBorder() || IsSmooth() || guides_[0] || guides_[1]) {
    ThrowInvalidInput();
  }
  try {
    ComputeRawCurve();
  } catch (const VyrError&) {
    // The count is saved before the reset and goes on from there: 1 failure becomes 2, whatever
    // the reset does to it.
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
  // With no guide points to narrow it, the search covers the surfaces as far as they go.
  intersection.HoldDomain(sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits());
  try {
    intersection.Run();
    trials_.nbCurves = intersection.GetNumberOfCurves();
  } catch (const VyrError&) {
    trials_.nbCurves = 0;
  }
  // Without guide points nothing could tell several curves apart, so any number but one is a
  // failure. It is counted here and does not reach the handler in HealRaw.
  if (trials_.nbCurves != 1) {
    ++trials_.nbFailed;
    return;
  }
  intersection.BeginningCurve();
  if (!intersection.NextCurve()) ThrowBadTopology();
  healed_.curve = intersection.GetEdgeCurve();
  if (VyrIsMissing({healed_.curve})) ThrowBadTopology();
  healed_.isDone = healed_.isSharp = true;
  healed_.pcurves[0] = healed_.curve->GetPCurve(sides_[0].surface);
  healed_.pcurves[1] = healed_.curve->GetPCurve(sides_[1].surface);
}
