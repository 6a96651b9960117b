// Surfaces that meet at an angle, between the guide points of the edge.
#include <algorithm>
#include <cmath>

#include "EdgeHealingTools.h"
#include "EdgeIntersection.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrIntersectionSurSurWithInits.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrLoop.h"
#include "VyrMassProperties1D.h"
#include "VyrNearestTurn.h"
#include "VyrPCurve.h"
#include "VyrResultCurves.h"
#include "VyrSetOfSurParams.h"
#include "VyrSurface.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealSwitch.h"
#include "VyrTopHealUtilities.h"
#include "VyrTopHealVertex.h"

namespace {

// Place of an init among the exits of a curve, or -1.
int FindExit(const VyrRawCollint& exits, int init) {
  // The collection counts from 1, the returned place from 0; callers here only test for a negative
  // result.
  for (int i = 1; i <= exits.Size(); ++i) {
    if (exits[i] == init) return i - 1;
  }
  return -1;
}

// The curve runs round: it passes one of the two inits again.
bool IsWholeLoop(const VyrRawCollint& exits) {
  // Exits 0, 1, 0 are a whole loop; 0, 1 are a plain arc.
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
    // Turns the length into a parameter step. On a cylinder of radius 10 whose angle is in radians
    // the speed is 10, so a margin of 0.5 becomes 0.05. Where the derivative nearly vanishes, the
    // margin itself is the step, which avoids a division by almost zero.
    return speed > tolerance ? margin / speed : margin;
  };
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  limits.SetExtremities(lowU - getStep(startU), lowV - getStep(startV), highU + getStep(endU), highV + getStep(endV),
                        &surface);
  // The surface has to grow before the cut, or the cut would take the widened limits back to the
  // old border.
  if (canGrow) surface.Extend(limits);
  VyrTopHealCutToSurface(limits, surface);
}
}  // namespace

// Works on the state of the edge itself: the healed curve, the trial counters, the intersection
// and its inits are written there. The edge must therefore outlive this object.
EdgeIntersection::EdgeIntersection(VyrTopHealEdge& edge)
    : edge_(edge),
      run_(edge.run_),
      sides_(edge.sides_),
      guides_(edge.guides_),
      healed_(edge.healed_),
      trials_(edge.trials_),
      intersection_(edge.sharpIntersection_),
      inits_(edge.inits_) {}

// Intersects the two surfaces, takes the only curve or chooses one, completes the parameters at
// its ends and checks that it leads from guide point to guide point. The result is left in the
// healed state of the edge. A curve that fails the last checks is dropped again by
// InvalidateSharpCurve, while cases that cannot go on throw.
void EdgeIntersection::HealSharp() {
  if (VyrGetHealContainer(&edge_)->IsSmoothOnly() || (run_.keepFPC && edge_.IsFreeBorder())) edge_.ThrowBadTopology();
  if (VyrIsMissing(
          {sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface, guides_[0].get(), guides_[1].get()}))
    return;
  if (edge_.IsSharpHealingSkipped()) return;
  trials_.nbCurves = RunSharpIntersection();

  const bool takesAnyNumber = run_.simplificationMode != 0 && run_.IsAtLevel(VyrKroVersionLevel_XSimplif_R28SP1);
  // Two curves are let through in flexible mode, none are not. Where any number is taken, even
  // zero gets past this test, and ChooseJoiningCurve then throws because it finds nothing to
  // choose.
  if (trials_.nbCurves != 1 && !(run_.flexibleMode && trials_.nbCurves > 1) && !takesAnyNumber) {
    ++trials_.nbFailed;
    edge_.Trace("\nHealSharp : pas de courbe trouvee pour l'edge ");
    if (run_.flexibleMode || run_.simplificationMode != 0) edge_.ThrowBadTopology();
    edge_.FollowFormerCurvesOrFreeze();
    return;
  }
  // Set before the curve is checked; InvalidateSharpCurve takes both flags back.
  healed_.isDone = healed_.isSharp = true;
  intersection_->BeginningCurve();
  if (trials_.nbCurves == 1) {
    if (!intersection_->NextCurve()) edge_.ThrowBadTopology();
    healed_.curve = edge_.GetUpdatedHealedCurve();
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
  if (hasCurves && trials_.nbCurves == 1) CompleteExitParams(noStart, noEnd, isHealedAgain);
  // The nested HealSharp has already finished the edge, so this outer call must not convert or
  // judge its result a second time.
  if (isHealedAgain) return;
  // The order matters: TakeOrientationFromEnds evaluates and compares the parameters that
  // ConvertHealedParams has brought onto the healed curve.
  const bool hasEnds = hasCurves && !noStart && !noEnd && ConvertHealedParams();
  if (!hasEnds || !TakeOrientationFromEnds()) InvalidateSharpCurve(hasEnds);
}

// The number of curves; one that fails has found none.
int EdgeIntersection::RunSharpIntersection() {
  // Each run needs a fresh start, so whoever heals the edge again has to clear the intersection
  // and the inits before.
  if (intersection_ || inits_[0] || inits_[1]) edge_.ThrowBadTopology();
  intersection_ = std::make_unique<VyrIntersectionSurSurWithInits>(
      edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), sides_[0].surface, sides_[1].surface);
  SetSharpIntersectionDomains();
  inits_[0] = std::make_unique<VyrSetOfSurParams>(sides_[0].surface, 2);
  inits_[1] = std::make_unique<VyrSetOfSurParams>(sides_[1].surface, 2);
  // Point 0 is the start guide and point 1 the end guide, on both surfaces. The exits of a curve
  // name these same numbers, which is how it is known later which end a curve has reached.
  inits_[0]->SetPoint(0, guides_[0]->params[0]);
  inits_[0]->SetPoint(1, guides_[1]->params[0]);
  inits_[1]->SetPoint(0, guides_[0]->params[1]);
  inits_[1]->SetPoint(1, guides_[1]->params[1]);
  intersection_->SetStartingPoints(inits_[0].get(), inits_[1].get(),
                                   edge_.faceSides_ ? edge_.faceSides_->data() : nullptr, nullptr, true);
  intersection_->SetNonCutting(true);
  const auto run = [this] {
    // An error in the intersection counts as no curve, so the caller goes the same way as after an
    // empty result.
    try {
      intersection_->Run();
      return intersection_->GetNumberOfCurves();
    } catch (const VyrError&) {
      return 0;
    }
  };
  const int count = run();
  // Anything but a single curve gets a second run on a wider domain, yet only outside flexible and
  // simplification mode. Those two deal with the number themselves.
  if (count == 1 || run_.flexibleMode || run_.simplificationMode != 0) return count;
  // Where the faces meet at a small angle, the curve moves much farther than the gap is wide.
  HoldDomainAroundGuides(edge_.GetLength());
  return run();
}

// Of several curves the one that leads from the start to the end.
void EdgeIntersection::ChooseJoiningCurve() {
  while (intersection_->NextCurve()) {
    VyrEdgeCurve* const curve = intersection_->GetEdgeCurve();
    const VyrRawCollint* const exits = intersection_->GetExitNumero();
    if (VyrIsMissing({curve, exits})) continue;
    // A curve that misses either guide is not deleted at once: ExtrapolateSurfacesForSharp still
    // looks at where the rejected curves stop.
    if (FindExit(*exits, 0) < 0 || FindExit(*exits, 1) < 0) {
      edge_.ReleaseLater(curve);
      continue;
    }
    // A second curve through both guides leaves the choice open, so none is taken.
    if (healed_.curve) edge_.ThrowBadTopology();
    healed_.curve = curve;
    healed_.params[0] = intersection_->GetExitPoint(0);
    healed_.params[1] = intersection_->GetExitPoint(1);
  }
  if (healed_.curve) return;
  ++trials_.nbFailed;
  edge_.Trace("\nHealSharp : trop de courbes trouvees pour l'edge ");
  if (trials_.nbCurves == 2 && trials_.grownSurfaces <= 3 && trials_.grownBeside == 0) {
    ExtrapolateSurfacesForSharp();
  } else if (trials_.grownSurfaces == 6) {
    trials_.grownSurfaces = 7;
  }
  // Reached even when the surfaces have just grown. The growth stays recorded in the trial
  // counters, where SetSharpIntersectionDomains reads it on a further attempt.
  edge_.ThrowBadTopology();
}

void EdgeIntersection::CompleteExitParams(bool& noStart, bool& noEnd, bool& isHealedAgain) {
  const VyrRawCollint* const exits = intersection_->GetExitNumero();
  if (!exits) edge_.ThrowBadTopology();
  noStart = FindExit(*exits, 0) < 0;
  noEnd = FindExit(*exits, 1) < 0;
  if (exits->Size() < 2) {
    // With exactly one end missed, the surfaces are grown towards that guide point. This attempt
    // fails all the same, as its curve was found on the old surfaces.
    if (run_.flexibleMode && noStart != noEnd) ExtrapolateSurfacesToEnd(*guides_[noStart ? 0 : 1]);
    edge_.ThrowBadTopology();
  }
  if (!noStart) healed_.params[0] = intersection_->GetExitPoint(0);
  if (!noEnd) healed_.params[1] = intersection_->GetExitPoint(1);
  if (!noStart && !noEnd) {
    // A plain arc is finished here. So is a loop when the face sides are known, for they were
    // already given to the intersection and asking again would bring nothing new.
    if (!IsWholeLoop(*exits) || edge_.faceSides_) return;
    // An arc that leads round is given up later where former curves may be followed, and older models are built so.
    const bool mayFollow = !run_.flexibleMode && run_.simplificationMode == 0;
    const bool isGivenUp = mayFollow && !run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R27SP1_MultiSols);
    // The conversion has to come first, since LeadsRound interpolates between the converted ends.
    if (isGivenUp && (!ConvertHealedParams() || LeadsRound())) return;
    // Two arcs join the ends: the sides of the faces tell which one is meant.
    edge_.ComputeFaceSides();
    // Counted before the nested call, so healing that keeps returning loops stops at kMostAttempts
    // instead of recursing without end.
    if (++trials_.count > kMostAttempts) edge_.ThrowInvalidInput();
    // The curve is taken out of the healed state before it is removed, so no pointer to a deleted
    // curve is left there.
    VyrRemoveScratch(edge_.GetContainer()->GetFactory(), std::exchange(healed_.curve, nullptr));
    edge_.ResetHealedGeometry();
    edge_.HealSharp();
    isHealedAgain = true;
    return;
  }
  // Outside flexible mode a missing exit stays missing, and HealSharp then invalidates the curve.
  if (!run_.flexibleMode) return;
  // The flag serves as index: with the start missing this is entry 1, the end that was found. The
  // reference is the p-curve on which that known parameter lies, so that both ends are expressed
  // on the same curve. With both ends missing there is none, and FindExitNear answers false.
  const VyrCrvParam& known = healed_.params[noStart];
  VyrPCurve* reference = healed_.pcurves[!known.IsOnCurve(healed_.pcurves[0])];
  if (noStart && noEnd) reference = nullptr;
  if (noStart) noStart = !FindExitNear(edge_.ends_[0].vertex, *guides_[0], reference, healed_.params[0]);
  if (noEnd) noEnd = !FindExitNear(edge_.ends_[1].vertex, *guides_[1], reference, healed_.params[1]);
}

// Beside an isoparametric edge the intersection may pass the guide point at a small distance.
bool EdgeIntersection::FindExitNear(VyrTopOpVertex* vertex, const VyrTopHealEndRecord& record, VyrPCurve* reference,
                                    VyrCrvParam& param) {
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!reference || !end || !end->HasIsoparamEdge()) return false;
  if (edge_.IsFreeBorder()) edge_.ThrowInvalidInput();
  VyrMathPoint middle;
  edge_.GetEndSurParamsPoint(&record, middle);
  // The search is confined to the stretch of the p-curve that belongs to the healed curve, or the
  // nearest point could lie beyond its ends.
  const VyrCrvLimits limits = healed_.curve->ConvertLimits(healed_.curve->GetLimits(), reference);
  if (limits.GetState() != 0) edge_.ThrowBadTopology();
  VyrDistanceMinPtCrv distance(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), middle, reference);
  distance.SetLimits(limits);
  distance.Run();
  // At a resolution of 0.001 the curve may pass the guide point at up to 0.01.
  if (!distance.HasSolution() || distance.GetDistance() > 10 * run_.resolution) return false;
  param = distance.GetCurveParam();
  return true;
}

// The ends come as parameters on one of the healed curve's p-curves.
bool EdgeIntersection::ConvertHealedParams() {
  healed_.params[0] = healed_.curve->ConvertParam(healed_.params[0], healed_.curve);
  healed_.params[1] = healed_.curve->ConvertParam(healed_.params[1], healed_.curve);
  if (!healed_.params[0].IsUnset() && !healed_.params[1].IsUnset()) return true;
  if (run_.isDebug) VyrKroOutput::GetOut() << " \n VyrTopHealEdge : Parametres encore pourris!";
  return false;
}

// False for a curve that does not lead from guide point to guide point.
bool EdgeIntersection::TakeOrientationFromEnds() {
  // Both guide points are taken on the first surface, so the distances below are measured from
  // that side only.
  const VyrMathPoint guides[2] = {sides_[0].surface->EvalPoint(guides_[0]->params[0]),
                                  sides_[0].surface->EvalPoint(guides_[1]->params[0])};
  const VyrMathPoint ends[2] = {healed_.curve->EvalPoint(healed_.params[0]),
                                healed_.curve->EvalPoint(healed_.params[1])};
  const double atStart = ends[0].DistanceTo(guides[0]), atEnd = ends[1].DistanceTo(guides[1]);
  const double length = ends[0].DistanceTo(ends[1]);
  const double far = 100 * run_.resolution;
  // Surfaces that hardly meet here may do so elsewhere. Or they meet beside a corner that is open: an edge that went
  // there would draw it apart.
  const auto isAside = [&](int end, double distance) {
    VyrTopHealVertex* const vertex = VyrCastToHealVertex(edge_.ends_[end].vertex);
    if (distance <= run_.resolution) return false;
    // GetGap is read just below and relies on this call.
    vertex->ComputeGap(true, false);
    // At a resolution of 0.001 and a vertex gap of 0.01 the limit is 0.011; however wide the gap
    // is, it never exceeds 0.1.
    return distance > std::min(far, vertex->GetGap() + run_.resolution);
  };
  const bool isElsewhere = !run_.flexibleMode && (isAside(0, atStart) || isAside(1, atEnd));
  // Both ends are far off by nearly the same amount, as when they are exchanged. At a resolution
  // of 0.001, distances of 5.0 and 5.05 are refused, while 5.0 and 0.02 pass this part of the
  // test.
  const bool isReversed = isElsewhere || (atStart > far && atEnd > far && std::abs(atStart - atEnd) < far);
  bool isDegenerate = length < 5 * run_.resolution;
  // Flexible mode keeps a very short curve if an isoparametric edge ends at either vertex. At a
  // resolution of 0.001 a length of 0.003 may be kept so, but 0.002 is always refused.
  if (isDegenerate && run_.flexibleMode && length > 2 * run_.resolution) {
    isDegenerate = !VyrCastToHealVertex(edge_.ends_[0].vertex)->HasIsoparamEdge() &&
                   !VyrCastToHealVertex(edge_.ends_[1].vertex)->HasIsoparamEdge();
  }
  if (isReversed || isDegenerate) {
    edge_.Trace("\n\nVyrTopHealEdge::HealSharp Zarbi pour Edge_");
    if (run_.isDebug && isReversed) {
      VyrKroOutput::GetOut() << "  dMP1MQ1 = " << atStart << " dMP2MQ2 = " << atEnd
                             << " dMP2MP1 = " << guides[0].DistanceTo(guides[1]) << "\n\n";
    }
    if (run_.isDebug && isDegenerate) VyrKroOutput::GetOut() << "  dMP2MP1 = " << length << "\n\n";
    return false;
  }
  // The start lying at the higher parameter gives -1. With an edge curve orientation of -1 as
  // well, the relative orientation is 1.
  healed_.orientation = healed_.params[0] < healed_.params[1] ? 1 : -1;
  healed_.relativeOrientation = edge_.edgeCurveOrientation_ * healed_.orientation;
  edge_.Trace("\nHealSharp : courbe std trouvee pour l'edge ");
  if (run_.isDebug) VyrKroOutput::GetOut() << "                ";
  return true;
}

// Compares the healed curve with the present edge by length and by the place of its middle. Both
// ends must be converted before.
bool EdgeIntersection::LeadsRound() {
  constexpr double kLonger = 1.5;  // than before
  constexpr double kAside = 0.5;   // of the length; two halves of a circle are 0.64 apart
  constexpr double kRoom = 100;    // in resolutions
  VyrMassProperties1D measure(edge_.GetSoftwareConfiguration(), healed_.curve);
  const double way = std::abs(measure.GetRoughLengthFromParams(healed_.params[0], healed_.params[1]));
  const double length = edge_.GetLength(), room = kRoom * run_.resolution;
  // Between opposite places of a circle both ways are of one length.
  const VyrEdge* const former = edge_.GetEdge();
  VyrCrvParam from, to, middle, healedMiddle;
  former->GetEndParams(from, to);
  middle.SetParam(0.5, from, to);
  healedMiddle.SetParam(0.5, healed_.params[0], healed_.params[1]);
  const double aside = former->GetCurve()->EvalPoint(middle).DistanceTo(healed_.curve->EvalPoint(healedMiddle));
  // Either sign is enough. For a half circle of radius 10 both ways are 31.4 long, so the length
  // tells nothing, but the middles lie 20 apart, more than half the length.
  return way > kLonger * length + room || aside > kAside * length + room;
}

// Takes back what HealSharp has set. The p-curves came from the curve, so their pointers are
// cleared along with it.
void EdgeIntersection::InvalidateSharpCurve(bool hasEnds) {
  healed_.isDone = healed_.isSharp = false;
  VyrRemoveScratch(edge_.GetContainer()->GetFactory(), healed_.curve);
  healed_.curve = nullptr;
  healed_.pcurves[0] = healed_.pcurves[1] = nullptr;
  ++trials_.nbFailed;
  ++trials_.nbGivenUp;
  edge_.Trace(hasEnds ? "\nHealSharp : HealSharp Zarbi conduit a invalider l'edge "
                      : "\nHealSharp : pas de recv des inits/exits pour l'edge ");
  if (!run_.flexibleMode && run_.simplificationMode == 0) edge_.FollowFormerCurvesOrFreeze();
}

// ---- Where the surfaces are intersected

void EdgeIntersection::SetSharpIntersectionDomains() {
  // From 2 to 6 growth was tried in earlier attempts, and the full limits are used so that the
  // added parts count. At 7 growing has been given up, and the flexible domain serves again.
  if (trials_.grownSurfaces >= 2 && trials_.grownSurfaces <= 6) {
    if (!run_.flexibleMode) edge_.ThrowInvalidInput();
    intersection_->HoldDomain(sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits());
  } else if (run_.flexibleMode) {
    HoldFlexibleDomain();
  } else {
    HoldDomainAroundGuides();
  }
}

// A fixed face with holes, beside a flexible one and not along its outer border: the edge stays inside that face.
bool EdgeIntersection::IsAcrossFace(int side) {
  // Sides count from 1 here and from 0 in sides_, so callers in a loop pass i + 1, and 3 - side is
  // the opposite one.
  VyrTopHealFace *const face = edge_.GetFaceAt(side), *const other = edge_.GetFaceAt(3 - side);
  if (!other->IsFlexible() || face->IsFlexible() || face->GetFace()->GetNbDomains() < 2) return false;
  return !face->GetFace()->GetDomain(1)->GetPosition(edge_.GetEdge()) && face->HasNoSpecialEdgeOnFirstLoop();
}

void EdgeIntersection::HoldFlexibleDomain() {
  const VyrSurParam starts[2] = {guides_[0]->params[0], guides_[0]->params[1]};
  const VyrSurParam ends[2] = {guides_[1]->params[0], guides_[1]->params[1]};
  VyrSurface* const surfaces[2] = {sides_[0].surface, sides_[1].surface};
  VyrSurLimits limits[2] = {sides_[0].surface->GetLimits(), sides_[1].surface->GetLimits()};
  if (sides_[0].face->IsPlane() && sides_[1].face->IsPlane()) {
    if (!edge_.IsNonManifold()) edge_.ThrowBadTopology();
    // Guides at (0, 0) and (3, 4) are 5 apart, so the margin is 10 and the domain runs from (-10,
    // -10) to (13, 14).
    const double margin = 2 * starts[0].DistanceTo(ends[0]);
    for (int i = 0; i < 2; ++i) {
      limits[i] = VyrSurLimits(starts[i], ends[i]);
      double lowU, lowV, highU, highV;
      limits[i].GetExtremities(lowU, lowV, highU, highV);
      limits[i].SetExtremities(lowU - margin, lowV - margin, highU + margin, highV + margin, surfaces[i]);
    }
    intersection_->HoldDomain(limits[0], limits[1]);
    return;
  }
  int heldSide = 0;
  // At most one face is held; the second is asked first and wins if both qualify.
  if (!edge_.IsNonManifold() && trials_.grownSurfaces <= 1) heldSide = IsAcrossFace(2) ? 2 : IsAcrossFace(1) ? 1 : 0;
  // The value 1 is a mark rather than a growth: GrowWhereCurvesStop reads it and leaves the held
  // face as it is.
  if (heldSide != 0) trials_.grownSurfaces = 1;
  for (int i = 0; i < 2; ++i) {
    VyrTopHealFace* const face = edge_.GetFaceAt(i + 1);
    if (VyrIsMissing({face})) return;
    bool isChanged = false, isExtrapolated = false;
    // The surface of a swept arc ends with the face, and a neighbour that goes out leads beyond.
    const VyrSurLimits largest = surfaces[i]->GetMaxLimits();
    const bool isInside =
        largest.IsContaining(starts[i], run_.resolution) && largest.IsContaining(ends[i], run_.resolution);
    // Three cases: a held face keeps to its own limits; a face with a domain has that stretched to
    // take in both guides; otherwise the limits are extrapolated towards the guides. The last also
    // applies once the surface beside a held face has grown, since the domain of the face would
    // cut the added part off.
    if (heldSide == i + 1) {
      face->GetFace()->GetParamLimits(limits[i]);
    } else if (const VyrSurLimits* const domain = isInside && !trials_.grownBeside ? face->GetDomain() : nullptr) {
      VyrGeoFactory* const factory = edge_.GetContainer()->GetFactory();
      limits[i] = *domain;
      VyrTopHealExtendSurLimitsToParam(factory, surfaces[i], limits[i], starts[i], isChanged);
      VyrTopHealExtendSurLimitsToParam(factory, surfaces[i], limits[i], ends[i], isChanged);
    } else {
      VyrTopHealExtrapolateSurfaceLimits(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(),
                                         surfaces[i], limits[i], starts[i], ends[i], isChanged, isExtrapolated);
    }
  }
  intersection_->HoldDomain(limits[0], limits[1]);
}

void EdgeIntersection::HoldDomainAroundGuides(double leastMargin) {
  if (VyrIsMissing({intersection_.get(), sides_[0].face, sides_[1].face, sides_[0].surface, sides_[1].surface})) return;
  const bool hasGuideMode = (run_.simplificationMode != 0 && run_.IsAtLevel(VyrKroVersionLevel_XSimplif_R28SP1)) ||
                            run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R27SP3_HoldDom) ||
                            VyrTopHealIsSwitched("VyrTopHeal_HoldDom");
  if (!edge_.gaps_.greatestTangent || !edge_.gaps_.leastTangent) edge_.ComputeGaps();
  // Even where the faces fit closely, five resolutions count as the gap, so the margin is never
  // zero.
  const double gap = std::max(edge_.gaps_.leastTangent.value_or(0), 5 * run_.resolution);
  const double nearby = std::max(hasGuideMode ? 100 * run_.resolution : 0.0, 2 * gap);
  // With a gap of 0.2 the nearby margin is 0.4, unless the guide mode asks for more. The second
  // run passes the length of the edge, say 50, and that then decides.
  const double margin = std::max(leastMargin, nearby);
  const bool keepsGaps = !run_.IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim);  // as older models do
  VyrSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = sides_[i].face;
    VyrSurface* const surface = sides_[i].surface;
    const VyrSurParam& start = guides_[0]->params[i];
    const VyrSurParam& end = guides_[1]->params[i];
    if (hasGuideMode && !face->IsCanonical()) {
      // The limits worked out here are a copy that is not used further; the domain is built
      // separately below.
      VyrSurLimits grown = surface->GetLimits();
      bool isChanged = false, isExtrapolated = false;
      VyrTopHealExtrapolateSurfaceLimits(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), surface,
                                         grown, start, end, isChanged, isExtrapolated);
    }
    // The face's own limits say nothing about another surface.
    if (face->GetSurface() == surface) {
      face->GetFace()->GetParamLimits(limits[i]);
    } else {
      limits[i] = surface->GetLimits();
    }
    // The p-curve of the edge may lie whole turns beside those of its neighbours.
    const VyrSurParam middle = limits[i].GetParam(0.5, 0.5);
    for (const VyrSurParam* const guide : {&start, &end}) {
      // On a surface with a period of 360, a guide at 370 beside a face from 0 to 90 is taken at
      // 10. As it stands it would stretch the domain over more than a whole turn.
      limits[i].AddInside(keepsGaps ? *guide : VyrGetNearestTurn(*surface, *guide, middle));
    }
    // Between its ends the curve may pass over the border of a free-form surface, as far as the gap is wide.
    if (leastMargin > 0 && !keepsGaps && !face->IsCanonical()) {
      // Works on a copy because only the surface is to grow, and only by the nearby margin. It has
      // to precede the widening below, which cuts the real limits to the surface as it is then.
      VyrSurLimits grown = limits[i];
      Widen(grown, *surface, true, start, end, nearby, run_.lengthTolerance);
    }
    Widen(limits[i], *surface, face->IsCanonical(), start, end, margin, run_.lengthTolerance);
  }
  intersection_->HoldDomain(limits[0], limits[1]);
}

// Two curves that both stop at a border may be one curve on larger surfaces.
void EdgeIntersection::ExtrapolateSurfacesForSharp() {
  // Rejected curves pile up over the attempts, two for each: 2 after the first, 4 after the
  // second. The last two are those of the present attempt.
  const int count = static_cast<int>(edge_.curvesToRelease_.size());
  if (count > 4) {
    trials_.grownSurfaces = 7;
    return;
  }
  const bool fits = (count == 2 && trials_.grownSurfaces <= 1) ||
                    (count == 4 && (trials_.grownSurfaces == 2 || trials_.grownSurfaces == 3));
  if (trials_.nbCurves != 2 || !fits) edge_.ThrowInvalidInput();
  const VyrListPtrVyrEdgeCurve curves{edge_.curvesToRelease_[count - 2].get(), edge_.curvesToRelease_[count - 1].get()};
  // With nothing left to grow, 6 ends this kind of attempt: ChooseJoiningCurve turns it into 7
  // when it fails once more.
  if (!GrowWhereCurvesStop(curves, nullptr) && trials_.grownSurfaces != 1) trials_.grownSurfaces = 6;
}

// So may one that stops there before its other end.
void EdgeIntersection::ExtrapolateSurfacesToEnd(const VyrTopHealEndRecord& missed) {
  // Beside a held face the surface grows only once.
  if (trials_.grownBeside != 0) return;
  if (trials_.grownSurfaces > 1) {
    trials_.grownSurfaces = 7;
    return;
  }
  GrowWhereCurvesStop({healed_.curve}, &missed);
}

// Enlarges each surface on which the curves end at its border, and tells whether any grew. The
// missed guide point, if given, shows a further direction to grow in. What has grown is noted in
// the trial counters for later attempts.
bool EdgeIntersection::GrowWhereCurvesStop(const VyrListPtrVyrEdgeCurve& curves, const VyrTopHealEndRecord* missed) {
  const bool isHeld = trials_.grownSurfaces == 1;
  bool isAny = false;
  for (int i = 0; i < 2; ++i) {
    VyrTopOpFace* const face = sides_[i].face;
    VyrSurface* const surface = sides_[i].surface;
    if (face->IsNotOfKind1() || (isHeld && IsAcrossFace(i + 1))) continue;
    VyrSurLimits limits = surface->GetLimits();
    VyrRawColl<VyrSurParam> atBorder;
    const auto add = [&](const VyrSurParam& at) {
      // The negative tolerance draws the limits in, so points just inside count as well. With
      // limits from 0 to 10 and a resolution of 0.001, an end at 9.9995 is collected and one at
      // 9.5 is not.
      if (!limits.IsContaining(at, -run_.resolution)) atBorder.Append(at);
    };
    for (const VyrEdgeCurve* const curve : curves) {
      const VyrPCurve* const pcurve = curve->GetPCurve(surface);
      if (VyrIsMissing({pcurve})) continue;
      add(pcurve->EvalSurParam(pcurve->GetLimits().GetLow()));
      add(pcurve->EvalSurParam(pcurve->GetLimits().GetHigh()));
    }
    if (missed) add(missed->params[i]);
    // The wall of a hole is low: its rim may rise by as much.
    const double times = isHeld ? 10 : 1;
    bool isChanged = false, isExtrapolated = false;
    // Two points span the new limits directly, and more need the variant for a list. With fewer
    // the surface is left alone, for one curve end at a border gives nothing to join.
    if (atBorder.Size() == 2) {
      VyrTopHealExtrapolateSurfaceLimits(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(), surface,
                                         limits, atBorder[1], atBorder[2], isChanged, isExtrapolated, times);
    } else if (atBorder.Size() > 2) {
      VyrTopHealExtrapolateSurfaceForPoints(edge_.GetContainer()->GetFactory(), edge_.GetSoftwareConfiguration(),
                                            surface, limits, atBorder, isChanged, isExtrapolated, times);
    }
    if (!isExtrapolated) continue;
    isAny = true;
    // 2 the first alone, 3 the second alone, 4 and 5 both in the order in which they grew.
    if (isHeld) {
      trials_.grownBeside = 1;
    } else if (trials_.grownSurfaces == 0) {
      // If both surfaces grow in one call, the first sets 2 and the second turns it into 4. If the
      // second grew in an earlier attempt, 3 becomes 5 when the first follows.
      trials_.grownSurfaces = i == 0 ? 2 : 3;
    } else if (trials_.grownSurfaces == (i == 0 ? 3 : 2)) {
      trials_.grownSurfaces = i == 0 ? 5 : 4;
    }
  }
  return isAny;
}
