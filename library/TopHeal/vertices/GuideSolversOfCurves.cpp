// The vertex lies where the curve of one edge meets the face on its other side. A curve that stops short goes on.
#include <algorithm>

#include "EdgeHealingTools.h"
#include "GuideSolvers.h"
#include "MovedParameters.h"
#include "VyrBody.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrExtandSurLimits.h"
#include "VyrExtrapolAndReconvergeSharpCrvSur.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIntersectionCrvSur.h"
#include "VyrIsMissing.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathBox.h"
#include "VyrPCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopOpContainer.h"

namespace {
bool IsStraight(VyrEdgeCurve* curve) {
  // The shape starts as kOtherShape, so a curve that the classifier does not mark counts as not
  // straight.
  int shape = kOtherShape;
  ClassifyEdgeCurveShape(curve, &shape);
  return shape == kStraightShape;
}

// Or nearly so: both ends run along the chord.
bool RunsStraight(VyrEdgeCurve* edgeCurve, double angle, double resolution) {
  if (IsStraight(edgeCurve)) return true;
  const VyrCurve& curve = *edgeCurve;
  const VyrCrvLimits limits = curve.GetLimits();
  const auto eval = [&](double ratio) {
    VyrCrvParam at;
    at.SetParam(ratio, limits);
    return curve.EvalPoint(at);
  };
  const VyrMathPoint start = curve.EvalPoint(limits.GetLow()), end = curve.EvalPoint(limits.GetHigh());
  // The lengths are checked before the angles, so no direction is taken from a vector within the
  // resolution. A half circle fails the angle test for a small angle: after 0.3 of its sweep, 54
  // degrees, the line from its start stands 63 degrees off the chord.
  const VyrMathVector first = eval(0.3) - start, last = end - eval(0.7), chord = end - start;
  // A closed curve has no chord.
  return std::min({first.Norm(), last.Norm(), chord.Norm()}) > resolution && first.GetAngleTo(chord) < angle &&
         last.GetAngleTo(chord) < angle;
}

// The sine of the angle at which a curve passes a surface; its sign tells to which side.
double GetSlope(const VyrSurface& surface, const VyrSurParam& onSurface, const VyrCurve& curve,
                const VyrCrvParam& onCurve) {
  // The tangent is brought to length one, so that its product with a unit normal depends on the
  // angle alone: 30 degrees to the surface gives 0.5. Where there is no normal the result is 0,
  // which KeepSide takes as too flat to judge and PassedToSide as a no.
  VyrMathVector normal, along = curve.EvalFirstDerivative(onCurve);
  along.Normalize();
  return surface.EvalNormal(onSurface, normal) ? along * normal : 0;
}

// Whether an edge of the input passed a surface at its end to the side that the slope of the changed curve tells.
bool PassedToSide(const VyrEdge& edge, bool isStart, const VyrSurface& surface, const VyrMathVector& along,
                  double slope) {
  VyrCrvParam start, end;
  edge.GetEndParams(start, end);
  const VyrCrvParam& at = isStart ? start : end;
  const VyrCurve& curve = *edge.GetCurve();
  VyrSurParam onSurface;
  if (surface.GetParam(curve.EvalPoint(at), onSurface) == 0) return false;
  // The input curve may run against the changed one, and its slope then has the opposite sign. The
  // product of the two directions corrects that: an input slope of -0.5 on a curve running the
  // other way agrees with a slope of 0.5 now, as -0.5 * -1 * 0.5 is positive.
  return GetSlope(surface, onSurface, curve, at) * (curve.EvalFirstDerivative(at) * along) * slope > 0;
}

// The end of a curve that meets a surface flatly lies on that within the resolution, and yet well before the crossing.
bool StopsShort(const VyrCurve& curve, const VyrCrvParam& onCurve, const VyrSurface& surface,
                const VyrSurParam& onSurface) {
  constexpr double kFarthest = 100;  // in resolutions: beyond that the two are tangent
  const double resolution = surface.GetTolerance().GetResolution();
  const VyrCrvLimits limits = curve.GetLimits();
  const VyrMathPoint place = curve.EvalPoint(onCurve);
  const bool isLow = place.DistanceTo(curve.EvalPoint(limits.GetLow())) <= resolution;
  // A hit away from both ends is a real crossing and is kept.
  if (!isLow && place.DistanceTo(curve.EvalPoint(limits.GetHigh())) > resolution) return false;
  // The derivative follows the parameter, so at the low end it is turned round to point out of the
  // curve.
  VyrMathVector du, dv, onwards = curve.EvalFirstDerivative(onCurve) * (isLow ? -1.0 : 1.0);
  surface.EvalFirstDerivatives(onSurface, du, dv);
  onwards.Normalize();
  VyrMathVector normal = du ^ dv;
  normal.Normalize();
  const double missing = (surface.EvalPoint(onSurface) - place) * normal, slope = onwards * normal;
  // Both tests are about missing / slope, the way left along the tangent, written without a
  // division so that a slope of 0 gives false. With a resolution of 0.001, a gap of 0.0005 at
  // slope 0.1 leaves 0.005 to go, which is more than 0.001 and less than 0.1, so the curve stops
  // short. At slope 0.001 the way would be 0.5, and the hit stays as a tangent one. A negative way
  // means that the crossing lies behind the end, and the hit stays too.
  return missing * slope > resolution * slope * slope && std::abs(missing) < kFarthest * resolution * std::abs(slope);
}
}  // namespace

// Lengthens the edge at this vertex by the given length, or by one resolution without one. Callers
// take 1 as success and then cross the face again; 0 comes back at once for a missing edge, a
// canonical tangent one or a length below 0.9 resolutions.
int GuideSolvers::ExtrapolateEdgeToVertex(VyrTopHealEdge* edge, const double* length) {
  const double wanted = length ? *length : run_.resolution;
  if (VyrIsMissing({edge}) || wanted < 0.9 * run_.resolution || edge->IsCanonicalTangent()) return 0;
  const bool isIsoparametric = edge->IsIsoparametric(), isLaidDown = edge->HasLaydownCurve();
  // An isoparametric or laid down edge is extended on its result curve and put back afterwards.
  // Both questions are asked before the first switch, and the isoparametric case goes first where
  // both hold, so that each switch is undone by its own counterpart.
  if (isIsoparametric) edge->SwitchIsoparToResCurve();
  if (!isIsoparametric && isLaidDown) edge->SwitchLaydownToResCurve();
  // The number after the vertex differs between the calls here: 1 in this one, -1 to -4 in
  // KeepSide, 3 for the other vertex in ExtrapolateEdgeTo, and 4 upwards in CrossFaceFarther.
  const int result = edge->Extrapolate(&vertex_, 1, &wanted);
  if (isIsoparametric) edge->SwitchResCurveToIsopar();
  if (!isIsoparametric && isLaidDown) edge->DropResCurve();
  return result;
}

// Collects the crossings of the curve, within its present limits, with the face's surface inside
// the given domain. An empty result may also mean that the hits were at an end that stops short;
// callers answer it by extending the curve or the domain and calling again.
std::vector<GuideSolvers::CurveHit> GuideSolvers::CrossFace(VyrCurve* curve, VyrTopHealFace* face,
                                                            const VyrSurLimits& domain) {
  const std::unique_ptr<VyrIntersectionCrvSur> crossing(VyrCreateIntersection(
      vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), curve, face->GetSurface()));
  // Both limits are set before the run. Those of the curve are read anew at each call, which is
  // how an extension made in between takes effect.
  crossing->SetLimits(curve->GetLimits());
  crossing->SetLimits(domain);
  crossing->Run();
  std::vector<CurveHit> hits;
  crossing->BeginningPoint();
  while (crossing->NextPoint()) {
    const CurveHit hit{crossing->GetSurParam(), crossing->GetCurveParam()};
    if (!StopsShort(*curve, hit.onCurve, *face->GetSurface(), hit.onFace)) hits.push_back(hit);
  }
  return hits;
}

// Replaces the curve by the line along its chord and lets that meet the surface, which may be
// extended for it. The result is a place on the surface alone; the caller still has to find the
// matching curve parameter.
bool GuideSolvers::ProlongToFace(VyrCurve* curve, VyrTopHealFace* face, const VyrSurParam& start, VyrSurParam& onFace,
                                 bool& surfaceHasGrown) {
  const VyrCrvLimits limits = curve->GetLimits();
  const VyrMathPoint from = curve->EvalPoint(limits.GetLow());
  const VyrMathVector chord = curve->EvalPoint(limits.GetHigh()) - from;
  // The line needs a direction, which a closed or tiny curve does not give.
  if (chord.Norm() < run_.resolution) vertex_.ThrowBadTopology();
  const std::unique_ptr<VyrExtrapolAndReconvergeSharpCrvSur> meeting(VyrCreateExtrapolAndReconvergeSharpCrvSur(
      vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), face->GetSurface(), start,
      VyrMathLine(from, chord), 50 * run_.resolution));
  if (vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R23SP3)) meeting->AvoidExtrapolatationOnSingularity();
  meeting->Run();
  // Set before the result is known, because a surface may have grown even where no meeting was
  // found, and CrossFaceOrExtend then crosses it again.
  surfaceHasGrown = meeting->SurfaceHasBeenExtrapolated();
  return meeting->GetReconvergedSurParam(onFace);
}

// ---- An edge on the border of one face

bool GuideSolvers::RunXCrvSurSharp(VyrTopHealEdge* edge, VyrTopHealEdge* sharp, VyrTopHealFace* face,
                                   VyrTopHealFace* beside, VyrTopHealEdge* border) {
  // The border is left out of this check because it may be null. That is allowed for an edge with
  // an external curve; the test of edges without one below insists on a border.
  if (VyrIsMissing({edge, sharp, face, beside})) return false;
  const bool isBorderOfFace = !border || (border->IsFreeBorder() && border->GetFace1() == face);
  const bool isBetween = sharp->IsFaceOf(face) && sharp->IsFaceOf(beside) && edge->IsFaceOf(beside);
  if (sharp->IsSmooth() || !isBorderOfFace || !isBetween) vertex_.ThrowInvalidInput();

  const bool isGiven = edge->HasExternalCurveSpec();
  if (!isGiven && (!edge->IsFreeBorder() || !border || edge->HasSpecialFace())) vertex_.ThrowInvalidInput();
  // An edge with an external curve is solved on its healed curve and pcurve, another one on its
  // own. The two must come from the same source, since the hit's parameter is converted from one
  // to the other.
  VyrEdgeCurve* const curve = isGiven ? edge->GetHealedCurve() : edge->GetEdgeCurve();
  VyrPCurve* const pcurve = isGiven ? edge->GetHealedPCurve(beside) : edge->GetPCurveOfFace(beside);
  if (VyrIsMissing({curve, pcurve})) return false;
  CurveHit hit;
  if (!CrossFaceOrExtend(edge, sharp, face, curve, hit)) return false;
  const VyrSurParam onBeside = pcurve->EvalSurParam(curve->ConvertParam(hit.onCurve, pcurve));
  bool accepted = true;
  vertex_.GiveGuide(sharp, face, hit.onFace, beside, onBeside, &accepted);
  // A refused guide is an error, except at a vertex that touches given geometry, where the caller
  // gets false instead.
  if (!accepted && !vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  // The border has this face alone, so the same face and parameter stand for both of its sides.
  if (accepted && border) vertex_.GiveGuide(border, face, hit.onFace, face, hit.onFace);
  return accepted;
}

bool GuideSolvers::GrowDomain(VyrTopHealFace* face, VyrSurLimits& domain) {
  // The domain is overwritten below, so the old one is kept for the comparison.
  const VyrSurLimits before = domain;
  // A moved face has another one than in the input. Older models never grew that.
  VyrSurface* const surface =
      vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim) ? face->GetSurface() : face->GetFaceSupport();
  VyrExtandSurLimits(vertex_.GetSoftwareConfiguration(), before, surface->GetMaxLimits(), 1.0, domain, surface, 0, 1);
  // True if the domain has grown by more than the resolution. Otherwise another crossing would
  // find nothing new, and callers skip it.
  return !before.IsContaining(domain, run_.resolution);
}

// Tries the plain crossing first and then ever stronger means: a small extension, the line along a
// nearly straight curve, a wider domain, and at last long extensions. Each step runs only if those
// before it gave no hit.
bool GuideSolvers::CrossFaceOrExtend(VyrTopHealEdge* edge, VyrTopHealEdge* sharp, VyrTopHealFace* face,
                                     VyrEdgeCurve* curve, CurveHit& hit) {
  std::vector<CurveHit> hits = CrossFace(curve, face, GetDomainOf(face));
  if (hits.empty()) {
    bool hasGrown = ExtrapolateEdgeToVertex(edge) == 1;
    const bool isProlonged = (!face->IsFlexible() || face->GetIsoParametricLevel() == 2) &&
                             RunsStraight(curve, vertex_.GetTolerance(), run_.resolution);
    if (isProlonged) {
      const VyrSurParam start = face->IsFlexible() ? ProjectMeanOn(face) : GetParamOn(sharp, face);
      bool surfaceHasGrown = false;
      if (ProlongToFace(curve, face, start, hit.onFace, surfaceHasGrown)) {
        const std::unique_ptr<VyrInclusionPtCrv> places(VyrCreateInclusion(
            vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(),
            face->GetSurface()->EvalPoint(hit.onFace), static_cast<VyrCurve*>(curve), run_.resolution));
        places->Run();
        // One place on the curve settles the matter without a look at the distance. With none the
        // curve does not reach the meeting point, with several the parameter is ambiguous, and the
        // search goes on below.
        if (places->GetNumberOfPoints() == 1) {
          hit.onCurve = places->GetCurveParam();
          return true;
        }
      }
      hasGrown |= surfaceHasGrown;
    }
    // Neither the curve nor the surface has changed, so the straight case ends here.
    if (isProlonged && !hasGrown) return false;
    VyrSurLimits domain = GetDomainOf(face);
    if (hasGrown) hits = CrossFace(curve, face, domain);
    // GrowDomain widens the domain in place, so the long extensions in the next step search the
    // wider one as well.
    if (hits.empty() && GrowDomain(face, domain)) hits = CrossFace(curve, face, domain);
    if (hits.empty()) hits = CrossFaceFarther(edge, face, curve, domain);
  }
  double distance = 0;
  if (!TakeNearest(hits, edge, *curve, hit, distance)) return false;
  // A hit at the expected place is final. One farther off, say 0.4 away at a resolution of 0.001,
  // leads to a second search with the edge extended by those 0.4.
  if (distance <= run_.resolution || !vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim)) return true;
  // What is round meets the other once more, perhaps nearer by, beyond the end of either.
  const bool goesOn = !IsStraight(curve) && ExtrapolateEdgeToVertex(edge, &distance) == 1;
  VyrSurLimits domain = GetDomainOf(face);
  const bool isWider = face->IsCanonical() && !face->IsPlane() && GrowDomain(face, domain);
  // The result is not needed: without new hits TakeNearest leaves the hit and the distance as they
  // were, and the first hit stands.
  if (goesOn || isWider) TakeNearest(CrossFace(curve, face, domain), edge, *curve, hit, distance);
  return true;
}

// To the place where the vertex belongs.
bool GuideSolvers::TakeNearest(const std::vector<CurveHit>& hits, VyrTopHealEdge* edge, const VyrCurve& curve,
                               CurveHit& nearest, double& distance) {
  // The place to compare with is the target point if there is one, else the approximate point,
  // else the edge's end at this vertex. The hits must carry parameters of the curve that was
  // passed, because the distances are measured in space on it. On failure neither output is
  // touched, and of equally near hits the first wins.
  VyrMathPoint reference;
  if (vertex_.HasTargetPoint()) {
    vertex_.GetTargetPoint(reference);
  } else if (given_.approximate) {
    reference = *given_.approximate;
  } else {
    const VyrPointOnEdgeCurve* const end = edge->GetPoecAtVertex(&vertex_);
    if (VyrIsMissing({end})) return false;
    reference = end->GetMathPoint();
  }
  const auto measure = [&](const CurveHit& at) { return curve.EvalPoint(at.onCurve).DistanceTo(reference); };
  const auto found = std::ranges::min_element(hits, {}, measure);
  if (found == hits.end()) return false;
  nearest = *found;
  distance = measure(nearest);
  return true;
}

// ---- An edge between two faces

bool GuideSolvers::RunXCrvSurTwoFaces(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1, VyrTopHealEdge* sharp2,
                                      VyrTopHealFace* face, VyrTopHealFace* beside1, VyrTopHealFace* beside2) {
  // Crosses the face with the pcurve of each side on its own, brings the two places together or
  // accepts that they stand apart, and gives one guide for each sharp edge.
  if (VyrIsMissing({edge, sharp1, sharp2, face, beside1, beside2})) return false;
  // Of a face that merges with its neighbour each sharp edge may have its own part.
  const bool isOneFace = sharp1->IsFaceOf(face) && sharp2->IsFaceOf(face);
  // Either both sharp edges bound this face, or they share no face at all, as when each has its
  // own part of a merged one.
  const bool isBetween = (isOneFace || sharp1->GetNbCommonFaces(sharp2) == 0) && !edge->IsFreeBorder();
  if (sharp1->IsSmooth() || sharp2->IsSmooth() || !isBetween) vertex_.ThrowInvalidInput();
  VyrTopHealEdge* const sharps[2] = {sharp1, sharp2};
  SideOfEdge sides[2] = {{sharp1->GetCommonFace(edge)}, {sharp2->GetCommonFace(edge)}};
  if (VyrIsMissing({sides[0].face, sides[1].face})) return false;

  const bool isGiven = edge->HasExternalCurveSpec();
  if (!isGiven) {
    // Without an external curve, a smooth edge needs a flexible face or a recent enough level. A
    // sharp one needs a flexible face between two that are not flexible.
    const bool isAllowed = edge->IsSmooth() ? face->IsFlexible() || vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1)
                                            : face->IsFlexible() && !beside1->IsFlexible() && !beside2->IsFlexible();
    if (!isAllowed) vertex_.ThrowInvalidInput();
  }
  VyrEdgeCurve* const curve = isGiven ? edge->GetHealedCurve() : edge->GetEdgeCurve();
  for (SideOfEdge& side : sides) {
    side.pcurve = isGiven ? edge->GetHealedPCurve(side.face) : edge->GetPCurveOfFace(side.face);
  }
  if (VyrIsMissing({curve, sides[0].pcurve, sides[1].pcurve})) return false;

  if (!CrossFaceWithPCurve(edge, sharp1, sharp2, face, curve, sides[0])) return false;
  // One pcurve serving both sides has the same crossing, so the distance between the two becomes
  // 0.
  if (sides[0].pcurve == sides[1].pcurve) {
    sides[1].hit = sides[0].hit;
  } else if (!CrossFaceWithPCurve(edge, sharp1, sharp2, face, curve, sides[1])) {
    return false;
  }
  const double apart = face->GetSurface()->GetDistance(sides[0].hit.onFace, sides[1].hit.onFace);
  // This may replace the hit of one side, parameter included. The distance is therefore taken
  // before it and the places on the side faces after it.
  if (!BringTogether(edge, *face->GetSurface(), *curve, apart, sides)) return false;
  const VyrSurParam onSides[2] = {sides[0].pcurve->EvalSurParam(sides[0].hit.onCurve),
                                  sides[1].pcurve->EvalSurParam(sides[1].hit.onCurve)};

  if (vertex_.TouchesGivenGeometry()) {
    double distance = 0;
    for (const SideOfEdge& side : sides) {
      const VyrCrvParam at = side.hit.onCurve;
      const VyrMathPoint onCurve = curve->EvalPoint(curve->ConvertParam(at, curve->GetReferenceCurve()));
      // Compares the pcurve with the reference curve at the same parameter and keeps the larger
      // gap of the two sides.
      distance = std::max(distance, onCurve.DistanceTo(side.pcurve->EvalPoint(at)));
    }
    const double length = distance + 1000 * run_.resolution;
    // At a resolution of 0.001, a gap of 0.2 with the hits 0.05 apart extends the edge by 0.2 + 1
    // = 1.2.
    if (distance > apart + run_.resolution) ExtrapolateEdgeToVertex(edge, &length);
  }
  bool accepted = true;
  // Ends at the first refusal, so the second sharp edge gets no guide once the first was refused.
  for (int i = 0; i < 2 && accepted; ++i) {
    VyrTopOpFace* const part = isOneFace ? face : sharps[i]->GetOtherFace(sides[i].face);
    vertex_.GiveGuide(sharps[i], part, sides[i].hit.onFace, sides[i].face, onSides[i], &accepted);
  }
  if (!accepted && !vertex_.TouchesGivenGeometry()) vertex_.ThrowBadTopology();
  return accepted;
}

bool GuideSolvers::BringTogether(VyrTopHealEdge* edge, const VyrSurface& surface, const VyrEdgeCurve& curve,
                                 double apart, SideOfEdge (&sides)[2]) {
  // Later settings override earlier ones. At a resolution of 0.001 in flexible mode 0.005 is
  // allowed; a trigger of 0.008 makes that 0.008, and a gap creation tolerance of 0.05 makes it
  // 0.05. A trigger of ten resolutions or more is passed over.
  const double trigger = run_.edgeTriggerGap;
  double allowed = run_.flexibleMode ? 5 * run_.resolution : run_.resolution;
  if (trigger > run_.resolution && trigger < 10 * run_.resolution) allowed = trigger;
  if (run_.gapCreationTolerance > run_.resolution) allowed = run_.gapCreationTolerance;
  // What stands apart in the input goes on doing so, here perhaps at a slant: also where a gap may come about, but a
  // place in the middle would lie too far from both sides.
  const double closable = std::min(allowed, 2 * kWidestGuide * run_.resolution);
  const bool isKept = !edge->HasExternalCurveSpec() || (sides[0].face->IsFlexible() && sides[1].face->IsFlexible());
  // Success with the hits left apart, so each sharp edge later gets its own place on the face.
  if (run_.flexibleMode && isKept && apart > closable && apart < 2 * curve.GetGap()) return true;
  if (apart > allowed) {
    if (!run_.flexibleMode) return false;
    // The nearness can decide only if exactly one side was found at the expected place. Otherwise
    // there is no telling which of them to trust.
    if (!vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R29SP2_RunXCrvSur) || sides[0].isNear == sides[1].isNear) {
      vertex_.ThrowBadTopology("the borders of an edge end too far apart: allow it with a gap creation tolerance");
    }
    const SideOfEdge& good = sides[sides[0].isNear ? 0 : 1];
    SideOfEdge& other = sides[sides[0].isNear ? 1 : 0];
    // The other side takes over the good place, with the parameter converted to its own pcurve.
    // Its point in space must still lie within the allowed distance of the good one, or the
    // topology is refused.
    other.hit = {good.hit.onFace, curve.ConvertParam(good.hit.onCurve, other.pcurve)};
    const VyrMathPoint place = good.pcurve->EvalPoint(good.hit.onCurve);
    if (place.DistanceTo(other.pcurve->EvalPoint(other.hit.onCurve)) > allowed) vertex_.ThrowBadTopology();
  } else if (apart < run_.gapCreationTolerance && apart > 10 * run_.resolution && edge->HasLaydownCurve()) {
    // A laid down edge whose hits differ by more than ten resolutions, but less than the gap
    // creation tolerance, keeps them apart. This holds if exactly one of its side faces is
    // flexible; otherwise the solver gives up.
    return sides[0].face->IsFlexible() != sides[1].face->IsFlexible();
  }
  // After a takeover both places are already the same, and the middle changes nothing.
  sides[0].hit.onFace = sides[1].hit.onFace = GetMiddle(surface, sides[0].hit.onFace, sides[1].hit.onFace);
  return true;
}

bool GuideSolvers::CrossFaceWithPCurve(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1, VyrTopHealEdge* sharp2,
                                       VyrTopHealFace* face, VyrEdgeCurve* curve, SideOfEdge& side) {
  // Works on the pcurve of one side, so the hit's parameter belongs to that pcurve and not to the
  // edge curve.
  std::vector<CurveHit> hits = CrossFace(side.pcurve, face, GetDomainOf(face));
  if (!RunsStraight(curve, vertex_.GetTolerance(), run_.resolution) &&
      vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_NearestRim)) {
    KeepSide(edge, face, side.pcurve, hits);
  }
  if (hits.empty()) hits = CrossFaceBeyondEnd(edge, sharp1, sharp2, face, curve, side.pcurve);
  if (hits.empty()) return false;
  side.hit = hits[0];
  if (hits.size() == 1) return true;

  double distance = 0;
  if (!TakeNearest(hits, edge, *side.pcurve, side.hit, distance)) return false;
  // Noted where several hits had to be compared. BringTogether uses it to choose between two sides
  // that lie too far apart.
  side.isNear = distance <= run_.resolution;
  return true;
}

// What is round passes a face twice, the second time back. A given curve keeps to the place where it goes to the side
// to which its end leads, also when that lies beyond.
void GuideSolvers::KeepSide(VyrTopHealEdge* edge, VyrTopHealFace* face, VyrPCurve* pcurve,
                            std::vector<CurveHit>& hits) {
  // The hits are replaced only when some on the right side are found. Every early return leaves
  // the list as it came.
  VyrPointOnEdgeCurve* given = nullptr;
  VyrCrvParam end;
  edge->GetInputPoecAtVertex(&vertex_, given);
  if (!given || !given->GetCrvParamOn(pcurve, end)) return;
  const VyrSurface& surface = *face->GetSurface();
  const double low = pcurve->GetLimits().GetLow().GetParam(), high = pcurve->GetLimits().GetHigh().GetParam();
  // The end belongs to the limit whose parameter is closer: between 0 and 10, an end at 2 is the
  // low one.
  const bool isLow = end.GetParam() - low < high - end.GetParam();

  constexpr double kFlattest = 1e-3;
  constexpr int kSteps = 4;
  double side = 0;
  std::vector<CurveHit> kept = hits;
  for (int i = 1; i <= kSteps; ++i) {
    VyrSurParam beside;
    const VyrMathPoint place = pcurve->EvalPoint(end);
    if (surface.GetParam(place, beside) == 0) return;
    const double slope = GetSlope(surface, beside, *pcurve, end);
    // Dividing by a flatter slope would give lengths that say little: a gap of 0.01 at 0.0001
    // would ask for 100.
    if (std::abs(slope) < kFlattest) return;
    // Beside a round face the end may have come to where that turns away.
    if (i == 1 && !PassedToSide(*edge->GetEdge(), edge->IsStartVertex(&vertex_), *face->GetFaceSupport(),
                                pcurve->EvalFirstDerivative(end), slope)) {
      return;
    }
    // The side is fixed in the first round, since the slope at later ends may have turned.
    if (i == 1) side = slope;
    // A curve through a ball goes in with a slope of, say, -0.8 and comes out with 0.8. If the end
    // led inwards, the second hit is dropped, and so is one with a slope of 0.
    std::erase_if(kept,
                  [&](const CurveHit& hit) { return GetSlope(surface, hit.onFace, *pcurve, hit.onCurve) * side <= 0; });
    if (!kept.empty()) return void(hits = kept);
    // As far as the tangent leads, and on from there.
    VyrMathVector normal;
    surface.EvalNormal(beside, normal);
    // The gap along the normal divided by the slope is the way along the tangent: 0.02 at 0.5
    // gives 0.04. At the low end outwards is against the parameter, so the slope changes its sign.
    // A result of 0 or less means that the surface does not lie ahead.
    const double missing = (surface.EvalPoint(beside) - place) * normal / (isLow ? -slope : slope);
    const auto isNearer = [&](const CurveHit& hit) {
      return pcurve->EvalPoint(hit.onCurve).DistanceTo(place) < missing;
    };
    const double length = missing + 100 * run_.resolution;
    // Gives up as well if the way is longer than the edge, or if one of the original hits is
    // closer than the place aimed at.
    if (missing <= 0 || missing > edge->GetLength() || std::ranges::any_of(hits, isNearer)) return;
    if (edge->Extrapolate(&vertex_, -i, &length) != 1) return;
    kept = CrossFace(pcurve, face, GetDomainOf(face));
    // The next round starts from the end that the extension has moved.
    end = isLow ? pcurve->GetLimits().GetLow() : pcurve->GetLimits().GetHigh();
  }
}

std::vector<GuideSolvers::CurveHit> GuideSolvers::CrossFaceBeyondEnd(VyrTopHealEdge* edge, VyrTopHealEdge* sharp1,
                                                                     VyrTopHealEdge* sharp2, VyrTopHealFace* face,
                                                                     VyrEdgeCurve* curve, VyrPCurve* pcurve) {
  if (!vertex_.TouchesGivenGeometry() && !vertex_.IsAtLevel(VyrKroVersionLevel_TopHeal_R21SP1)) return {};
  const short level = face->GetIsoParametricLevel();
  const bool goesOn = (!face->IsFlexible() || level < 2) && IsStraight(curve);
  bool surfaceHasGrown = false;
  VyrSurParam onFace;
  // If one sharp edge alone bounds the face, both names stand for it, and the start is taken from
  // that edge by itself.
  VyrTopHealEdge *const a = sharp1->IsFaceOf(face) ? sharp1 : sharp2, *const b = sharp2->IsFaceOf(face) ? sharp2 : a;
  if (goesOn && ProlongToFace(pcurve, face, GetMiddleOn(face, a, b), onFace, surfaceHasGrown)) {
    // The surface place is known already, so the edge is extended to reach it and a single hit is
    // returned.
    return {{onFace, ExtrapolateEdgeTo(face->GetSurface()->EvalPoint(onFace), edge, curve, pcurve)}};
  }
  std::vector<CurveHit> hits;
  if (ExtrapolateEdgeToVertex(edge) == 1) hits = CrossFace(pcurve, face, GetDomainOf(face));
  if (hits.empty()) hits = CrossFaceFarther(edge, face, pcurve, GetDomainOf(face));
  // Or it passes beside the border of a face that ends here.
  VyrSurLimits domain = GetDomainOf(face);
  if (hits.empty() && GrowDomain(face, domain)) hits = CrossFace(pcurve, face, domain);
  return hits;
}

// The face may have gone farther than a curve reaches that was only extended a little.
std::vector<GuideSolvers::CurveHit> GuideSolvers::CrossFaceFarther(VyrTopHealEdge* edge, VyrTopHealFace* face,
                                                                   VyrCurve* curve, const VyrSurLimits& domain) {
  std::vector<CurveHit> hits;
  VyrMathBox box;
  edge->GetBody()->GetBoundingBox(box);
  int stamp = 3;
  // With a unit of 1 and a box 300 across, the lengths are 100, 200 and 400; 800 is past the limit
  // of 600. In a box of 50 units or less the loop does not run. A failed extension ends it too.
  for (double length = 100 * run_.unit; hits.empty() && length < 2 * box.GetSize().Norm(); length *= 2) {
    if (edge->Extrapolate(&vertex_, ++stamp, &length) != 1) break;
    hits = CrossFace(curve, face, domain);
  }
  return hits;
}

// Extends the edge until the place lies on it and returns the parameter there. It throws unless
// exactly one is found.
VyrCrvParam GuideSolvers::ExtrapolateEdgeTo(const VyrMathPoint& place, VyrTopHealEdge* edge, VyrEdgeCurve* curve,
                                            VyrPCurve* pcurve) {
  // A given curve may end far from where the vertex was.
  VyrMathPoint mean;
  vertex_.GetAveragePoint(mean);
  const VyrCrvLimits limits = pcurve->GetLimits();
  const double missing = std::min(place.DistanceTo(pcurve->EvalPoint(limits.GetLow())),
                                  place.DistanceTo(pcurve->EvalPoint(limits.GetHigh())));
  // The larger of the two distances counts, with a fifth on top: 3 from the mean and 5 from the
  // nearer end give 6, plus 50 resolutions.
  const double length = 50 * run_.resolution + 1.2 * std::max(mean.DistanceTo(place), missing);
  ExtrapolateEdgeToVertex(edge, &length);
  std::unique_ptr<VyrInclusionPtCrv> places;
  const auto isOnCurve = [&] {
    // Each call replaces the previous search, so the code after the lambda reads the latest one.
    places.reset(VyrCreateInclusion(vertex_.GetContainer()->GetFactory(), vertex_.GetSoftwareConfiguration(), place,
                                    static_cast<VyrCurve*>(curve), static_cast<VyrCurve*>(pcurve), run_.resolution));
    places->Run();
    return places->GetNumberOfPoints() != 0;
  };
  // Where both ends have gone farther than the edge is long, the vertex lies beyond the other one.
  if (!isOnCurve()) {
    edge->Extrapolate(edge->GetOtherVertex(&vertex_), 3, &length);
    // The answer is not looked at here, because the count below covers both none and several.
    isOnCurve();
  }
  if (places->GetNumberOfPoints() != 1) vertex_.ThrowBadTopology();
  return places->GetCurveParam();
}
