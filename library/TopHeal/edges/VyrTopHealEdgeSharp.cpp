// The curve of an edge whose faces meet at an angle: the intersection of their surfaces between the guide points.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "EdgeHealingTools.h"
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
    if (exits[i] == init) return i - 1;
  }
  return -1;
}

// The curve runs round: it passes one of the two inits again.
bool IsWholeLoop(const VyrRawCollint& exits) {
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
    return speed > tolerance ? margin / speed : margin;
  };
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  limits.SetExtremities(lowU - getStep(startU), lowV - getStep(startV), highU + getStep(endU), highV + getStep(endV),
                        &surface);
  if (canGrow) surface.Extend(limits);
  VyrTopHealCutToSurface(limits, surface);
}
}  // namespace

void VyrTopHealEdge::Trace(const char* text) const {
  if (isDebug_) VyrKroOutput::GetOut() << text << static_cast<int>(GetEdge()->GetTag());
}

// ---- Guide points

void VyrTopHealEdge::SetEndSurParams(VyrTopOpVertex* vertex, std::unique_ptr<VyrTopHealEndRecord> record,
                                     bool* accepted) {
  if (!vertex || !record || IsStartVertex(vertex) == IsEndVertex(vertex)) ThrowBadTopology();
  if (!HasFaces() || record->surface1 != surface1_) ThrowBadTopology();
  if (!IsFreeBorder() && record->surface2 != surface2_) ThrowBadTopology();
  if (accepted) *accepted = true;
  if (isFlexible_) {
    const VyrMathPoint first = record->surface1->EvalPoint(record->param1);
    if (first.DistanceTo(record->surface2->EvalPoint(record->param2)) > 9.9 * resolution_) {
      if (!accepted) ThrowBadTopology();
      *accepted = false;
      return;
    }
  }
  std::unique_ptr<VyrTopHealEndRecord>& place = IsStartVertex(vertex) ? startSurParams_ : endSurParams_;
  if (place) ThrowBadTopology();
  place = std::move(record);

  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!replacingFace1_ && !replacingFace2_ && end && end->IsScar() && !IsSmooth()) {
    if (face1_->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), face1_);
    if (face2_ && face2_->IsNotOfKind1()) AlignEndSurParamOnSeam(vertex, place.get(), face2_);
  }
  if (isFlexible_) return;
  if (startSurParams_ && endSurParams_) FreezeIfTooShort();
  if (isDebug_ && end) ReportGuide(*end, *place);
}

// Sharp healing would find no curve between guide points that lie together.
void VyrTopHealEdge::FreezeIfTooShort() {
  if (IsLocallySmoothAt(startVertex_) || IsLocallySmoothAt(endVertex_) || VyrIsMissing({surface1_, surface2_})) return;
  if (surface1_->GetDistance(startSurParams_->param1, endSurParams_->param1) >= 2 * resolution_ &&
      surface2_->GetDistance(startSurParams_->param2, endSurParams_->param2) >= 2 * resolution_) {
    return;
  }
  for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
    if (isDebug_) {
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
  if (!surface1_->EvalNormal(record.param1, normals[0]) || !surface2_->EvalNormal(record.param2, normals[1])) {
    out << "--- Eval normales KO!!!\n";
    return;
  }
  const double angle = normals[0].GetAngleTo(normals[1]) * 180 / std::numbers::pi;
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
  const VyrMathVector ways[2] = {surface1_->EvalPoint(record.param1) - target,
                                 surface2_->EvalPoint(record.param2) - target};
  double along[2], across[2];
  for (int i = 0; i < 2; ++i) {
    along[i] = std::abs(ways[i] * normal);
    across[i] = (ways[i] ^ normal).Norm();
  }
  if (GetDumpLevel() < 2 && std::max({along[0], along[1], across[0], across[1]}) <= resolution_) return;
  out << "\ndist MT1 = " << ways[0].Norm() << "\ndist MT2 = " << ways[1].Norm() << "\n DNor1 = " << along[0]
      << " ; DTgt1 = " << across[0] << "\n DNor2 = " << along[1] << " ; DTgt2 = " << across[1];
}

// ---- A given curve

void VyrTopHealEdge::SetResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (!HasSpecialFace()) {
    for (VyrTopOpVertex* const vertex : {startVertex_, endVertex_}) {
      const VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
      if (!end || !end->IsScar()) ThrowInvalidInput();
    }
  }
  TakeResCurve(curve, limits, orientation);
  if (surface1_ == surface2_) {
    ChooseSameSurfacePCurves();
  } else {
    ChoosePCurvesOfResCurve();
  }
  if (!limits || VyrIsMissing({healedPCurve1_, healedPCurve2_})) return;
  healedPCurveLimits1_ = std::make_shared<VyrCrvLimits>(curve->ConvertLimits(*limits, healedPCurve1_));
  healedPCurveLimits2_ = healedPCurve2_ == healedPCurve1_
                             ? healedPCurveLimits1_
                             : std::make_shared<VyrCrvLimits>(curve->ConvertLimits(*limits, healedPCurve2_));
}

void VyrTopHealEdge::SetResCurveCrt(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (crtLevel_ == 0 || surface1_ == surface2_) ThrowInvalidInput();
  if (!curve || (!curve->GetPCurve(surface1_) && !curve->GetPCurve(surface2_))) ThrowInvalidInput();
  TakeResCurve(curve, limits, orientation);
  resCurveIsCrt_ = true;
}

void VyrTopHealEdge::TakeResCurve(VyrEdgeCurve* curve, const VyrCrvLimits* limits, short orientation) {
  if (resCurve_ || !curve || isCanonicalTangent_ || isIsoparametric_) ThrowInvalidInput();
  if (orientation < -1 || orientation > 1 || healedPCurveLimits1_ || healedPCurveLimits2_) ThrowInvalidInput();
  if (limits && (limits->GetState() != 0 || !curve->GetLimits().IsContaining(*limits, resolution_))) {
    ThrowInvalidInput();
  }
  resCurve_ = healedCurve_ = curve;
  if (limits) resCurveLimits_ = *limits;
  resCurveOrientation_ = orientation;
}

// A curve may have two p-curves on a surface: the one that the edge has already is meant.
void VyrTopHealEdge::ChoosePCurvesOfResCurve() {
  VyrPCurve* chosen[2];
  bool isAmbiguous = false;
  for (int i = 0; i < 2; ++i) {
    const VyrSurface* const surface = i == 0 ? surface1_ : surface2_;
    if (VyrIsMissing({surface})) return;
    chosen[i] = resCurve_->GetPCurve(surface);
    VyrPCurve* const other = chosen[i] ? resCurve_->GetPCurve(surface, chosen[i]) : nullptr;
    if (!other) continue;
    const VyrPCurve* const present = GetPCurveAtSide(i + 1);
    if (present == other) chosen[i] = other;
    if (present != other && present != chosen[i]) isAmbiguous = true;
  }
  if (isAmbiguous && level_ < VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC) VyrKronull();
  VyrCrvLimits limits;
  const auto* const under = isAmbiguous ? VyrAs<VyrEdgeCurve>(resCurve_->GetUnderlyingCurve(limits)) : nullptr;
  if (under && level_ >= VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC) {
    for (int i = 0; i < 2; ++i) {
      const VyrSurface* const surface = i == 0 ? surface1_ : surface2_;
      chosen[i] = under->GetPCurve(surface);
      if (chosen[i] && under->GetPCurve(surface, chosen[i])) ThrowBadTopology();
    }
  }
  healedPCurve1_ = chosen[0];
  healedPCurve2_ = chosen[1];
  VyrIsMissing({healedPCurve1_, healedPCurve2_});
}

// ---- Between the guide points

bool VyrTopHealEdge::KeepsFlexibleGeometry() {
  if (!isFlexible_) ThrowInvalidInput();
  if (isExcluded_ || isRedrawn_ || HasSpecialFace()) return false;
  if (level_ >= VyrKroVersionLevel_FlexPlus_R26SP4_SmoothReplace && IsSimplified()) return false;
  VyrTopHealVertex* const ends[2] = {VyrCastToHealVertex(startVertex_), VyrCastToHealVertex(endVertex_)};
  if (VyrIsMissing({ends[0], ends[1]})) return false;
  const bool hasTransfoPoint = ends[0]->HasTransfoPoint() || ends[1]->HasTransfoPoint();
  if (!ends[0]->IsBorderPointAway() && !ends[1]->IsBorderPointAway() && !hasTransfoPoint) return true;
  if (!IsFreeBorder()) return IsSmooth() && level_ >= VyrKroVersionLevel_FlexPlus_R26SP3_Filter;
  if (hasTransfoPoint || VyrIsMissing({edgeCurve_})) return false;
  for (VyrTopHealVertex* const end : ends) {
    if (!end->IsBorderPointAway()) continue;
    if (!end->HasBorderTransfo()) return false;
    VyrMathTransformation motion;
    end->GetBorderTransfo(motion);
    for (int i = 1; i <= edgeCurve_->GetNbCurves(); ++i) {
      if (!edgeCurve_->GetCurve(i)->IsInvariant(motion)) return false;
    }
  }
  return true;
}

bool VyrTopHealEdge::IsSharpHealingSkipped() {
  if (isFlexible_) return KeepsFlexibleGeometry();
  if (VyrIsMissing({face1_, face2_, surface1_, surface2_, startSurParams_.get(), endSurParams_.get()})) return false;
  if (IsFreeBorder()) ThrowBadTopology();
  return false;
}

void VyrTopHealEdge::HealSharp() {
  if (VyrGetHealContainer(this)->IsSmoothOnly() || (keepsForeignPCurves_ && IsFreeBorder())) ThrowBadTopology();
  if (VyrIsMissing({face1_, face2_, surface1_, surface2_, startSurParams_.get(), endSurParams_.get()})) return;
  if (IsSharpHealingSkipped()) return;
  nbInterCurves_ = RunSharpIntersection();

  const bool takesAnyNumber = simplificationMode_ != 0 && level_ >= VyrKroVersionLevel_XSimplif_R28SP1;
  if (nbInterCurves_ != 1 && !(isFlexible_ && nbInterCurves_ > 1) && !takesAnyNumber) {
    ++nbKO_;
    Trace("\nHealSharp : pas de courbe trouvee pour l'edge ");
    if (isFlexible_ || simplificationMode_ != 0) ThrowBadTopology();
    VyrGetHealContainer(this)->FreezeEdge(this);
    return;
  }
  isHealed_ = isHealedSharp_ = true;
  sharpIntersection_->BeginningCurve();
  if (nbInterCurves_ == 1) {
    if (!sharpIntersection_->NextCurve()) ThrowBadTopology();
    healedCurve_ = GetUpdatedHealedCurve();
  } else {
    ChooseJoiningCurve();
  }
  if (nbKO_ != 0) return;
  bool noStart = false, noEnd = false, isHealedAgain = false;
  if (healedCurve_) {
    healedPCurve1_ = healedCurve_->GetPCurve(surface1_);
    healedPCurve2_ = healedCurve_->GetPCurve(surface2_);
  }
  const bool hasCurves = !VyrIsMissing({healedCurve_, healedPCurve1_, healedPCurve2_});
  if (hasCurves && nbInterCurves_ == 1) CompleteExitParams(noStart, noEnd, isHealedAgain);
  if (isHealedAgain) return;
  const bool hasEnds = hasCurves && !noStart && !noEnd && ConvertHealedParams();
  if (!hasEnds || !TakeOrientationFromEnds()) InvalidateSharpCurve(hasEnds);
}

// The number of curves; one that fails has found none.
int VyrTopHealEdge::RunSharpIntersection() {
  if (sharpIntersection_ || surParamSet1_ || surParamSet2_) ThrowBadTopology();
  sharpIntersection_ = std::make_unique<VyrIntersectionSurSurWithInits>(
      GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface1_, surface2_);
  SetSharpIntersectionDomains();
  surParamSet1_ = std::make_unique<VyrSetOfSurParams>(surface1_, 2);
  surParamSet2_ = std::make_unique<VyrSetOfSurParams>(surface2_, 2);
  surParamSet1_->SetPoint(0, startSurParams_->param1);
  surParamSet1_->SetPoint(1, endSurParams_->param1);
  surParamSet2_->SetPoint(0, startSurParams_->param2);
  surParamSet2_->SetPoint(1, endSurParams_->param2);
  sharpIntersection_->SetStartingPoints(surParamSet1_.get(), surParamSet2_.get(),
                                        faceSides_ ? faceSides_->data() : nullptr, nullptr, true);
  sharpIntersection_->SetNonCutting(true);
  const auto run = [this] {
    try {
      sharpIntersection_->Run();
      return sharpIntersection_->GetNumberOfCurves();
    } catch (const VyrError&) {
      return 0;
    }
  };
  const int count = run();
  if (count == 1 || isFlexible_ || simplificationMode_ != 0) return count;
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
      ReleaseLater(curve);
      continue;
    }
    if (healedCurve_) ThrowBadTopology();
    healedCurve_ = curve;
    healedStartParam_ = sharpIntersection_->GetExitPoint(0);
    healedEndParam_ = sharpIntersection_->GetExitPoint(1);
  }
  if (healedCurve_) return;
  ++nbKO_;
  Trace("\nHealSharp : trop de courbes trouvees pour l'edge ");
  if (nbInterCurves_ == 2 && (extrapolState_ == 0 || extrapolState_ == 2 || extrapolState_ == 3)) {
    ExtrapolateSurfacesForSharp();
  } else if (extrapolState_ == 6) {
    extrapolState_ = 7;
  }
  ThrowBadTopology();
}

void VyrTopHealEdge::CompleteExitParams(bool& noStart, bool& noEnd, bool& isHealedAgain) {
  const VyrRawCollint* const exits = sharpIntersection_->GetExitNumero();
  if (!exits || exits->Size() < 2) ThrowBadTopology();
  noStart = FindExit(*exits, 0) < 0;
  noEnd = FindExit(*exits, 1) < 0;
  if (!noStart) healedStartParam_ = sharpIntersection_->GetExitPoint(0);
  if (!noEnd) healedEndParam_ = sharpIntersection_->GetExitPoint(1);
  if (!noStart && !noEnd) {
    if (!IsWholeLoop(*exits) || faceSides_ || level_ < VyrKroVersionLevel_FlexPlus_R27SP1_MultiSols) return;
    // Two arcs join the ends: the sides of the faces tell which one is meant.
    ComputeFaceSides();
    if (++nbHealAttempts_ > kMostAttempts) ThrowInvalidInput();
    VyrRemoveScratch(GetContainer()->GetFactory(), std::exchange(healedCurve_, nullptr));
    ResetHealedGeometry();
    HealSharp();
    isHealedAgain = true;
    return;
  }
  if (!isFlexible_) return;
  const VyrCrvParam& known = noStart ? healedEndParam_ : healedStartParam_;
  VyrPCurve* reference = known.IsOnCurve(healedPCurve1_) ? healedPCurve1_ : healedPCurve2_;
  if (noStart && noEnd) reference = nullptr;
  if (noStart) noStart = !FindExitNear(startVertex_, *startSurParams_, reference, healedStartParam_);
  if (noEnd) noEnd = !FindExitNear(endVertex_, *endSurParams_, reference, healedEndParam_);
}

// Beside an isoparametric edge the intersection may pass the guide point at a small distance.
bool VyrTopHealEdge::FindExitNear(VyrTopOpVertex* vertex, const VyrTopHealEndRecord& record, VyrPCurve* reference,
                                  VyrCrvParam& param) {
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!reference || !end || !end->HasIsoparamEdge()) return false;
  if (IsFreeBorder()) ThrowInvalidInput();
  VyrMathPoint middle;
  GetEndSurParamsPoint(&record, middle);
  const VyrCrvLimits limits = healedCurve_->ConvertLimits(healedCurve_->GetLimits(), reference);
  if (limits.GetState() != 0) ThrowBadTopology();
  VyrDistanceMinPtCrv distance(GetContainer()->GetFactory(), GetSoftwareConfiguration(), middle, reference);
  distance.SetLimits(limits);
  distance.Run();
  if (!distance.HasSolution() || distance.GetDistance() > 10 * resolution_) return false;
  param = distance.GetCurveParam();
  return true;
}

// The ends come as parameters on one of the healed curve's p-curves.
bool VyrTopHealEdge::ConvertHealedParams() {
  healedStartParam_ = healedCurve_->ConvertParam(healedStartParam_, healedCurve_);
  healedEndParam_ = healedCurve_->ConvertParam(healedEndParam_, healedCurve_);
  if (!healedStartParam_.IsUnset() && !healedEndParam_.IsUnset()) return true;
  if (isDebug_) VyrKroOutput::GetOut() << " \n VyrTopHealEdge : Parametres encore pourris!";
  return false;
}

// False for a curve that does not lead from guide point to guide point.
bool VyrTopHealEdge::TakeOrientationFromEnds() {
  const VyrMathPoint guides[2] = {surface1_->EvalPoint(startSurParams_->param1),
                                  surface1_->EvalPoint(endSurParams_->param1)};
  const VyrMathPoint ends[2] = {healedCurve_->EvalPoint(healedStartParam_), healedCurve_->EvalPoint(healedEndParam_)};
  const double atStart = ends[0].DistanceTo(guides[0]), atEnd = ends[1].DistanceTo(guides[1]);
  const double length = ends[0].DistanceTo(ends[1]);
  const double far = 100 * resolution_;
  const bool isReversed = atStart > far && atEnd > far && std::abs(atStart - atEnd) < far;
  bool isDegenerate = length < 5 * resolution_;
  if (isDegenerate && isFlexible_ && length > 2 * resolution_) {
    isDegenerate =
        !VyrCastToHealVertex(startVertex_)->HasIsoparamEdge() && !VyrCastToHealVertex(endVertex_)->HasIsoparamEdge();
  }
  if (isReversed || isDegenerate) {
    Trace("\n\nVyrTopHealEdge::HealSharp Zarbi pour Edge_");
    if (isDebug_ && isReversed) {
      VyrKroOutput::GetOut() << "  dMP1MQ1 = " << atStart << " dMP2MQ2 = " << atEnd
                             << " dMP2MP1 = " << guides[0].DistanceTo(guides[1]) << "\n\n";
    }
    if (isDebug_ && isDegenerate) VyrKroOutput::GetOut() << "  dMP2MP1 = " << length << "\n\n";
    return false;
  }
  healedOrientation_ = healedStartParam_ < healedEndParam_ ? 1 : -1;
  relativeOrientation_ = edgeCurveOrientation_ * healedOrientation_;
  Trace("\nHealSharp : courbe std trouvee pour l'edge ");
  if (isDebug_) VyrKroOutput::GetOut() << "                ";
  return true;
}

void VyrTopHealEdge::InvalidateSharpCurve(bool hasEnds) {
  isHealed_ = isHealedSharp_ = false;
  VyrRemoveScratch(GetContainer()->GetFactory(), healedCurve_);
  healedCurve_ = nullptr;
  healedPCurve1_ = healedPCurve2_ = nullptr;
  ++nbKO_;
  ++nbInvalidations_;
  Trace(hasEnds ? "\nHealSharp : HealSharp Zarbi conduit a invalider l'edge "
                : "\nHealSharp : pas de recv des inits/exits pour l'edge ");
  if (!isFlexible_ && simplificationMode_ == 0) VyrGetHealContainer(this)->FreezeEdge(this);
}

// ---- Where the surfaces are intersected

void VyrTopHealEdge::SetSharpIntersectionDomains() {
  if (extrapolState_ >= 2 && extrapolState_ <= 6) {
    if (!isFlexible_) ThrowInvalidInput();
    sharpIntersection_->HoldDomain(surface1_->GetLimits(), surface2_->GetLimits());
  } else if (isFlexible_) {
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
  const VyrSurParam starts[2] = {startSurParams_->param1, startSurParams_->param2};
  const VyrSurParam ends[2] = {endSurParams_->param1, endSurParams_->param2};
  VyrSurface* const surfaces[2] = {surface1_, surface2_};
  VyrSurLimits limits[2] = {surface1_->GetLimits(), surface2_->GetLimits()};
  if (face1_->IsPlane() && face2_->IsPlane()) {
    if (!IsNonManifold()) ThrowBadTopology();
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
  if (!IsNonManifold() && extrapolState_ == 0) heldSide = IsAcrossFace(2) ? 2 : IsAcrossFace(1) ? 1 : 0;
  if (heldSide != 0) extrapolState_ = 1;
  for (int i = 0; i < 2; ++i) {
    VyrTopHealFace* const face = GetFaceAt(i + 1);
    if (VyrIsMissing({face})) return;
    bool isChanged = false, isExtrapolated = false;
    if (heldSide == i + 1) {
      face->GetFace()->GetParamLimits(limits[i]);
    } else if (const VyrSurLimits* const domain = face->GetDomain()) {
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
  if (VyrIsMissing({sharpIntersection_.get(), face1_, face2_, surface1_, surface2_})) return;
  const bool hasGuideMode = (simplificationMode_ != 0 && level_ >= VyrKroVersionLevel_XSimplif_R28SP1) ||
                            level_ >= VyrKroVersionLevel_TopHeal_R27SP3_HoldDom ||
                            (VyrKroDebugAvailable() && VyrGetEnv("VyrTopHeal_HoldDom") == std::string_view("Yes"));
  if (storedGap_[1] < -99 || storedGap_[2] < -99) ComputeGaps();
  const double gap = std::max(storedGap_[2], 5 * resolution_);
  const double margin = std::max({leastMargin, hasGuideMode ? 100 * resolution_ : 0.0, 2 * gap});
  VyrSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = i == 0 ? face1_ : face2_;
    VyrSurface* const surface = i == 0 ? surface1_ : surface2_;
    const VyrSurParam& start = i == 0 ? startSurParams_->param1 : startSurParams_->param2;
    const VyrSurParam& end = i == 0 ? endSurParams_->param1 : endSurParams_->param2;
    if (hasGuideMode && !face->IsCanonical()) {
      VyrSurLimits grown = surface->GetLimits();
      bool isChanged = false, isExtrapolated = false;
      VyrTopHealExtrapolateSurfaceLimits(GetContainer()->GetFactory(), GetSoftwareConfiguration(), surface, grown,
                                         start, end, isChanged, isExtrapolated);
    }
    // The face's own limits say nothing about another surface.
    if (face->GetSurface() == surface) {
      face->GetFace()->GetParamLimits(limits[i]);
    } else {
      limits[i] = surface->GetLimits();
    }
    limits[i].AddInside(start);
    limits[i].AddInside(end);
    Widen(limits[i], *surface, face->IsCanonical(), start, end, margin, tolerance_);
  }
  sharpIntersection_->HoldDomain(limits[0], limits[1]);
}

// Two curves that both stop at a border may be one curve on larger surfaces.
void VyrTopHealEdge::ExtrapolateSurfacesForSharp() {
  const int count = static_cast<int>(curvesToRelease_.size());
  if (count > 4) {
    extrapolState_ = 7;
    return;
  }
  const bool fits = (count == 2 && extrapolState_ == 0) || (count == 4 && (extrapolState_ == 2 || extrapolState_ == 3));
  if (nbInterCurves_ != 2 || !fits) ThrowInvalidInput();
  bool isAny = false;
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = i == 0 ? face1_ : face2_;
    VyrSurface* const surface = i == 0 ? surface1_ : surface2_;
    if (face->IsNotOfKind1()) continue;
    VyrSurLimits limits = surface->GetLimits();
    VyrRawColl<VyrSurParam> atBorder;
    for (int k = count - 2; k < count; ++k) {
      const VyrPCurve* const pcurve = curvesToRelease_[k]->GetPCurve(surface);
      if (VyrIsMissing({pcurve})) continue;
      for (const VyrCrvParam& end : {pcurve->GetLimits().GetLow(), pcurve->GetLimits().GetHigh()}) {
        const VyrSurParam at = pcurve->EvalSurParam(end);
        if (!limits.IsContaining(at, -resolution_)) atBorder.Append(at);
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
    if (!isExtrapolated) continue;
    isAny = true;
    // 2 the first alone, 3 the second alone, 4 and 5 both in the order in which they grew.
    if (extrapolState_ == 0) {
      extrapolState_ = i == 0 ? 2 : 3;
    } else if (extrapolState_ == (i == 0 ? 3 : 2)) {
      extrapolState_ = i == 0 ? 5 : 4;
    }
  }
  if (!isAny) extrapolState_ = 6;
}

// ---- Without guide points

void VyrTopHealEdge::HealRaw() {
  if (!isFlexible_ || isHealed_ || !IsInitialized() || healedCurve_ || HasExternalCurveSpec() || IsFreeBorder() ||
      IsSmooth() || startSurParams_ || endSurParams_) {
    ThrowInvalidInput();
  }
  try {
    ComputeRawCurve();
  } catch (const VyrError&) {
    const int failures = nbKO_;
    ResetHealedGeometry();
    nbKO_ = failures + 1;
    Trace("\nHealRaw : probleme dans le calcul de courbe pour l'edge ");
  }
}

void VyrTopHealEdge::ComputeRawCurve() {
  if (!isFlexible_ || (startSurParams_ && endSurParams_)) ThrowInvalidInput();
  if (rawIntersection_) ThrowBadTopology();
  if (VyrIsMissing({surface1_, surface2_})) return;
  rawIntersection_ = std::make_unique<VyrIntersectionSurSurGen>(GetContainer()->GetFactory(),
                                                                GetSoftwareConfiguration(), surface1_, surface2_);
  rawIntersection_->HoldDomain(surface1_->GetLimits(), surface2_->GetLimits());
  try {
    rawIntersection_->Run();
    nbInterCurves_ = rawIntersection_->GetNumberOfCurves();
  } catch (const VyrError&) {
    nbInterCurves_ = 0;
  }
  if (nbInterCurves_ != 1) {
    ++nbKO_;
    return;
  }
  rawIntersection_->BeginningCurve();
  if (!rawIntersection_->NextCurve()) ThrowBadTopology();
  healedCurve_ = rawIntersection_->GetEdgeCurve();
  if (VyrIsMissing({healedCurve_})) ThrowBadTopology();
  isHealed_ = isHealedSharp_ = true;
  healedPCurve1_ = healedCurve_->GetPCurve(surface1_);
  healedPCurve2_ = healedCurve_->GetPCurve(surface2_);
}
