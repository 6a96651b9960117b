// Where a heal edge runs against its surroundings: how far its curve reaches at its ends, on which side of it its faces
// lie, and which p-curve belongs to which side.
#include <algorithm>
#include <cmath>

#include "EdgeHealingTools.h"
#include "HealReasons.h"
#include "RibVersionSwitches.h"
#include "VyrAs.h"
#include "VyrCurveFoot.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrExtrapolCurve.h"
#include "VyrGrowSurfaceOf.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKroVersionLevels.h"
#include "VyrMathConstants.h"
#include "VyrPCurve.h"
#include "VyrPLine.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"
#include "VyrTopHealCasts.h"
#include "VyrTopHealContainer.h"
#include "VyrTopHealEdge.h"
#include "VyrTopHealFace.h"
#include "VyrTopHealVertex.h"

namespace {
// The surfaces are to reach beyond the place too.
void GrowSurfaces(const VyrEdgeCurve& curve, const VyrCrvParam& from, double length, int direction) {
  // Each p-curve of the edge curve gets its own parameter for the same place, and its surface is
  // grown from there in the direction of travel. Curves of other kinds are skipped.
  for (int i = 1; i <= curve.GetNbCurves(); ++i) {
    const auto* const pcurve = VyrAs<VyrPCurve>(curve.GetCurve(i));
    if (!pcurve) continue;
    const VyrCrvParam at = curve.ConvertParam(from, pcurve);
    const double speed = pcurve->EvalFirstDerivative(at).Norm();
    // The speed is a divisor below, so a p-curve that practically stands still here is passed
    // over.
    if (speed < pcurve->GetTolerance().GetLengthTolerance()) continue;
    // Dividing by the speed turns a length into a parameter step, with a tenth to spare. Length 10
    // at speed 2 along a p-curve of orientation -1 gives 1 * -1 * 1.1 * 10 / 2 = -5.5.
    const double ahead = direction * curve.GetOrientation(pcurve) * 1.1 * length / speed;
    VyrGrowSurfaceOf(*pcurve, at.GetParam(), at.GetParam() + ahead);
  }
}

// How far it is from a place to a curve, or at a slant, how far the way leads until it meets the tangent there.
double GetWayBeside(const VyrCurve& curve, const VyrCrvLimits& limits, const VyrMathPoint& from,
                    const VyrMathVector& way) {
  // Bounds the result where the way runs almost parallel to the tangent and would meet it very far
  // off, or nowhere.
  constexpr double kLeastSine = 0.1;
  const VyrCrvParam foot(VyrFindNearest(curve, from, limits), &curve);
  const VyrMathVector to = curve.EvalPoint(foot) - from;
  VyrMathVector tangent = curve.EvalFirstDerivative(foot);
  tangent.Normalize();
  // Despite its name, sine holds the squared sine, floored at 0.01. The way must have unit length
  // for this to hold.
  const double cosine = way * tangent, sine = std::max(1 - cosine * cosine, kLeastSine * kLeastSine);
  // With the foot 3 away, square to the tangent, and the way at 45 degrees, the second term is
  // 2.12 / 0.5 = 4.24. Where the way leads off from the tangent that term is negative, and the
  // plain distance counts.
  return std::max(to.Norm(), (to * way - (to * tangent) * cosine) / sine);
}
}  // namespace

// Treats the edge as an arc of the circle through its start, middle and end, and returns 45
// percent of the circle's remainder, so that growing at both ends does not close it. The result is
// not positive when the edge is as long as that circle or longer.
double GetRoomBeyond(const VyrEdge& edge) {
  constexpr double kShare = 0.45;
  VyrCrvParam start, end, middle;
  edge.GetEndParams(start, end);
  middle.SetParam(0.5, start, end);
  const VyrEdgeCurve& curve = *edge.GetCurve();
  const VyrMathPoint point = curve.EvalPoint(middle);
  const VyrMathVector a = curve.EvalPoint(start) - point, b = curve.EvalPoint(end) - point;
  const double doubledArea = (a ^ b).Norm(), product = a.Norm() * b.Norm() * (b - a).Norm();
  // Points in line have no circle and set no bound. Coinciding ends come here too, since a and b
  // are then equal.
  if (doubledArea <= 1e-9 * a.Norm() * b.Norm()) return VyrMathInfinite;
  // Pi times the product of the three chords over the doubled area is the circumference. A half
  // circle of radius 10 has 4000 / 200 * pi = 62.8, less its length 31.4, and 45 percent of that
  // is 14.1.
  return kShare * (VyrPI * product / doubledArea - edge.GetLength());
}

// ---- Reaching a healed vertex

int VyrTopHealEdge::Extrapolate(VyrTopOpVertex* vertex, int stamp, const double* length) {
  // Returns 1 when the curve has become longer at this vertex or at its other end, and 0 when
  // nothing was gained. The given curve goes before the edge's own one.
  if (!IsInitialized() || !vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  const bool isStart = IsStartVertex(vertex);
  // Arrays kept per end have the start at index 0 and the end at index 1, hence the negated flag
  // here and below.
  int& known = extrapolatedFor_[!isStart];
  // Zero means not yet extrapolated. Outside flexible mode one run per end is all; in flexible
  // mode a new stamp allows another.
  if (known != 0 && (!run_.flexibleMode || stamp == known)) return 0;
  if (healed_.isDone && (!given_.curve || healed_.poecs[!isStart])) return 0;

  VyrEdgeCurve* const curve = given_.curve ? given_.curve : edgeCurve_;
  int orientation = edgeCurveOrientation_;
  if (given_.curve && given_.orientation != 0) {
    orientation = given_.orientation;
  } else if (given_.curve && healed_.relativeOrientation != 0) {
    orientation *= healed_.relativeOrientation;
  }
  // The start lies at the low limit when edge and curve run alike, and at the high limit when they
  // run opposite. For the end it is the reverse.
  const bool isLow = isStart == (orientation == 1);
  const VyrCrvLimits former = curve->GetLimits();
  const VyrCrvParam limit = isLow ? former.GetLow() : former.GetHigh();
  VyrCrvParam from = limit;
  // The edge may use just a part of its own curve, so the way starts at the edge's end there,
  // while a given curve is continued from its limit.
  if (!given_.curve) {
    VyrCrvParam start, end;
    GetEdge()->GetEndParams(start, end);
    from = isStart ? start : end;
  }

  // What the curve already offers past the edge's end. It is zero for a given curve, where both
  // places are the same.
  const double reach = curve->EvalPoint(from).DistanceTo(curve->EvalPoint(limit));
  // The derivative points towards higher parameters, so it is turned round at the low limit to
  // lead outwards.
  VyrMathVector way = curve->EvalFirstDerivative(from) * (isLow ? -1 : 1);
  way.Normalize();
  // A length from the caller counts when it exceeds 50 resolutions; a shorter one is replaced by
  // the computed length.
  double wanted = length && *length > 50 * run_.resolution
                      ? *length
                      : GetExtrapolationLength(vertex, reach, curve->EvalPoint(from), way);
  if (!length && given_.curve && IsFreeBorder()) {
    // The border of a moved face ends beside a vertex that has not gone all the way with it.
    VyrMathPoint place;
    GetEndPointAt(vertex, place);
    if (const VyrTopHealEndRecord* const guide = guides_[!isStart].get()) GetEndSurParamsPoint(guide, place);
    const double missing = curve->EvalPoint(limit).DistanceTo(place);
    if (missing > run_.resolution) wanted = std::max({wanted, 25 * run_.unit, 1.1 * missing});
  }
  if (wanted <= 0) return 0;
  Lengthen(*curve, from, wanted, isLow ? -1 : 1);
  if (const VyrTopHealEndRecord* const guide = guides_[!isStart].get()) {
    // A short edge may slide beyond its other end.
    VyrMathPoint target;
    GetEndSurParamsPoint(guide, target);
    // The limits are read anew because the curve may have just been lengthened.
    const double low = curve->GetLimits().GetLow().GetParam(), high = curve->GetLimits().GetHigh().GetParam();
    const VyrCrvParam otherEnd(isLow ? high : low, curve);
    const double beyond = curve->EvalPoint(otherEnd).DistanceTo(target);
    // If the nearest place to the target is the very end opposite, the target lies past that end,
    // and the curve is lengthened there as well, with a tenth to spare.
    if (beyond > run_.resolution && VyrFindNearest(*curve, target, low, high) == otherEnd.GetParam()) {
      Lengthen(*curve, otherEnd, 1.1 * beyond, isLow ? 1 : -1);
    }
  }
  // The stamp is kept even when lengthening failed, so the same call is not tried again.
  known = stamp;
  // Lengthen reports no failure, so success is judged by whether the new limits go beyond the
  // former ones.
  return !former.IsContaining(curve->GetLimits(), run_.resolution);
}

void VyrTopHealEdge::Lengthen(VyrEdgeCurve& curve, const VyrCrvParam& from, double length, int direction) const {
  try {
    // The surfaces grow first, so that the curve has ground to run on when it is extended.
    GrowSurfaces(curve, from, length, direction);
    VyrExtrapolCurve(GetContainer()->GetFactory(), &curve, from, length, direction, GetSoftwareConfiguration())
        .RunAsFarAsItGoes();
  } catch (const VyrError&) {
    // It stays as it was.
  }
}

// Zero tells the caller to leave the curve alone. The cases are tried in order: an invariant
// vertex with a given point, a vertex with a gap, then an end with or without a guide record.
double VyrTopHealEdge::GetExtrapolationLength(VyrTopOpVertex* vertex, double reach, const VyrMathPoint& from,
                                              const VyrMathVector& way) {
  const double least = 50 * run_.resolution;
  VyrTopHealVertex* const end = VyrCastToHealVertex(vertex);
  if (!end) return 0;
  const bool isStart = IsStartVertex(vertex);
  const VyrPointOnEdgeCurve* const given = given_.poecs[!isStart];
  if (end->IsInvariant() && given && !healed_.poecs[!isStart]) {
    const VyrPointOnEdgeCurve* const own = GetPoecAtVertex(vertex);
    if (VyrIsMissing({own})) return least;
    const double distance = given->GetMathPoint().DistanceTo(own->GetMathPoint());
    // With a resolution of 0.001 the least is 0.05: points 0.2 apart give 0.25, and points 0.03
    // apart give 0.05.
    return distance > least ? least + distance : least;
  }
  const bool hasBorderPoint = run_.IsAtLevel(VyrKroVersionLevel_TopHeal_R29SP1_Extrapol) && end->HasBorderPoint();
  if ((!end->TouchesGivenGeometry() || end->HasInputTargetPoint()) && !hasBorderPoint) {
    if (!end->HasGap()) end->ComputeGap(true, false);
    const double gap = end->IsGapAboveTrigger() ? end->GetGap() : 0;
    // The curve is extended when the gap is wider than what it already covers. A gap of 2 with a
    // reach of 0.5 gives 2, with a reach of 3 nothing. A gap below the trigger counts as zero and
    // so never passes.
    if (gap >= reach + run_.resolution) return std::max(gap, least);
    if (run_.isDebug) VyrKroOutput::GetOut() << "\nVyrTopHealEdge::Extrapolate - HVtxGap < Dist";
    return 0;
  }
  const VyrTopHealEndRecord* const record = guides_[!isStart].get();
  VyrMathPoint present, target;
  GetEndPointAt(vertex, present);
  if (!record) {
    // As far as what is given for its neighbours, at least.
    double length = 25 * run_.unit;
    if (run_.IsAtLevel(VyrKroVersionLevel_TopHeal_RoundEdges)) {
      // The two curves of a small arc would lead far apart.
      const double room = GetRoomBeyond(*GetEdge());
      // This caps the starting value alone; the neighbours below may still raise the length above
      // it.
      if (room > 0) length = std::min(length, room);
    }
    VyrListPtrVyrTopHealEdge edges;
    end->GetEdges(edges);
    // This edge may be in the list itself. Then its given point counts, but its curves are not
    // measured against it.
    for (const VyrTopHealEdge* const edge : edges) {
      const Given& told = edge->given_;
      const VyrPointOnEdgeCurve* const place = told.poecs[!edge->IsStartVertex(vertex)];
      if (place) length = std::max(length, 1.1 * present.DistanceTo(place->GetMathPoint()));
      const VyrCurve* curve = told.laydownCurve ? told.laydownCurve : told.curve;
      VyrCrvLimits limits;
      if (curve) {
        // A laydown curve goes before the given curve, and each falls back to its full limits when
        // none were told.
        limits = (told.laydownCurve ? told.laydownLimits : told.limits).value_or(curve->GetLimits());
      } else if (given_.curve && edge->edgeCurve_) {
        curve = edge->edgeCurve_;
        limits = curve->GetLimits();
      }
      // A smooth edge that falls short of where its neighbours touch cannot be made anew.
      const VyrEdgeCurve* const touching = edge->IsCanonicalTangent() ? edge->healed_.curve : nullptr;
      if (touching && edge != this && IsLocallySmoothAt(vertex)) {
        const double missing = GetWayBeside(*touching, touching->GetLimits(), from, way);
        if (missing > length) length = 1.1 * missing;
      }
      // A given point has already been counted above, so no estimate from the curve is needed.
      if (place || !curve || edge == this) continue;
      const double missing = GetWayBeside(*curve, limits, from, way);
      if (missing <= length) continue;
      const auto getDistance = [&](const VyrCrvParam& at) { return from.DistanceTo(curve->EvalPoint(at)); };
      constexpr double kForBends = 1.5;
      // The tangent is just an estimate for bent curves, so the length is at least the distance to
      // the nearer end of the neighbour, plus half. With 40 missing and ends at 60 and 90 it
      // becomes 1.5 * 60 = 90.
      length = kForBends * std::max(missing, std::min(getDistance(limits.GetLow()), getDistance(limits.GetHigh())));
    }
    return length;
  }
  GetEndSurParamsPoint(record, target);
  return 1.1 * present.DistanceTo(target);
}

// The result is a point, not a distance: the mean of the places nearest to the given point on the
// edge's p-curves.
void VyrTopHealEdge::ComputeDistanceAtEnd(const VyrMathPoint& point, VyrMathPoint& result, VyrTopOpVertex* vertex) {
  if (vertex && !IsBoundedBy(vertex)) ThrowBadTopology();
  VyrSoftwareConfiguration* const configuration =
      GetControlledConfiguration_R19SP4Deployment(GetSoftwareConfiguration());
  VyrMathVector sum;
  int count = 0;
  ResetPCurveIterator();
  while (VyrPCurve* const pcurve = NextPCurve()) {
    VyrDistanceMinPtCrv distance(GetContainer()->GetFactory(), configuration, point, pcurve);
    // With two faces the search starts at the vertex, which steers it to the right place where a
    // p-curve comes near the point more than once. The running count serves as the side number.
    if (vertex && GetNbFaces() == 2) {
      VyrCrvParam start;
      GetPCurveAndParamAt(count + 1, vertex, start);
      distance.SetStartingParam(start);
    }
    distance.SetLimits(pcurve->GetLimits());
    distance.Run();
    // Points cannot be added, so their vectors from the origin are summed and the mean is put back
    // onto it.
    sum += pcurve->EvalPoint(distance.GetCurveParam()) - VyrMathO;
    ++count;
  }
  if (count == 0) return VyrKronull();
  result = VyrMathO + sum / count;
}

void VyrTopHealEdge::ComputePointInNormalPlane(const VyrMathPoint& point, VyrTopOpVertex* vertex,
                                               VyrMathPoint& result) {
  if (!vertex || !IsBoundedBy(vertex)) ThrowBadTopology();
  // Flexible mode accepts just an edge with the same planar face on both sides and an
  // isoparametric line as p-curve.
  if (run_.flexibleMode) {
    if (!sides_[0].face || sides_[0].face != sides_[1].face || !sides_[0].face->IsPlane()) {
      ThrowInvalidInput(kSmoothNeighbour);
    }
    const auto* const line = VyrAs<VyrPLine>(GetPCurveAtSide(1));
    if (!line || line->GetIsoParameter() == VyrIsoNone) ThrowInvalidInput(kSmoothNeighbour);
  }
  int count = 0;
  VyrMathPoint ends[2];
  GetEndPointsAt(vertex, count, ends[0], ends[1]);
  if (count != 1 && count != 2) ThrowBadTopology();
  const VyrMathPoint middle = count == 1 ? ends[0] : ends[0] + (ends[1] - ends[0]) * 0.5;
  const VyrMathVector& tangent = GetTangentAtVertex(vertex);
  // Drops the point onto the tangent line through the middle of the end points; the tangent has to
  // be a unit vector. From middle (0,0,0) along (1,0,0), point (3,4,0) gives (3,0,0).
  result = middle + tangent * ((point - middle) * tangent);
}

// ---- Measures for its curve

double VyrTopHealEdge::GetGuidePCurveTolerance() {
  const double usual = 0.1 * run_.unit, fine = 0.01 * run_.unit;
  double startGap = 0, endGap = 0, tolerance = usual;
  if (GetStartGuideGap(startGap) && startGap > tolerance) tolerance = fine + startGap;
  // Compared with the value the start may have raised. With a unit of 1, a start gap of 0.3 gives
  // 0.31, and an end gap of 0.2 leaves it so.
  if (GetEndGuideGap(endGap) && endGap > tolerance) tolerance = fine + endGap;
  if (VyrIsMissing({ends_[0].vertex, ends_[1].vertex, GetEdge()})) return 0;
  VyrMathPoint start, end;
  ends_[0].vertex->GetAveragePoint(start);
  ends_[1].vertex->GetAveragePoint(end);
  if (start.DistanceTo(end) > tolerance) return tolerance;
  // The ends lie within the tolerance of each other, so the edge is either nearly closed or very
  // short; its length tells which.
  const double length = GetLength(), gap = std::max(startGap, endGap);
  if (length <= fine) return run_.resolution + std::max(gap, run_.resolution);
  // A long, nearly closed edge keeps the tolerance. For a short one it shrinks to the gap plus the
  // resolution, but not below the fine value.
  return length > tolerance ? tolerance : std::max(run_.resolution + gap, fine);
}

void VyrTopHealEdge::UpdateEdgOri_CRT() {
  if (run_.crt == 0) ThrowInvalidInput();
  if (!given_.curve || !given_.poecs[0] || !given_.poecs[1]) return;
  for (int i = 1; i <= GetNbFaces(); ++i) {
    if (GetFaceAt(i)->IsTransfoOfKind(0)) return;
  }
  VyrCrvParam start, end, newStart, newEnd;
  GetEdge()->GetEndParams(start, end);
  if (!given_.poecs[0]->GetCrvParamOn(given_.curve, newStart) ||
      !given_.poecs[1]->GetCrvParamOn(given_.curve, newEnd)) {
    return VyrKronull();
  }
  // The two curves run alike if start and end keep their parameter order. From 0 and 10 to 7 and 2
  // the order is reversed, which gives -1.
  healed_.relativeOrientation = (start < end) == (newStart < newEnd) ? 1 : -1;
  healed_.orientation = static_cast<short>(healed_.relativeOrientation * edgeCurveOrientation_);
  crtOrientationIsSet_ = true;
}

// The edge leaves its start along the product of the normals, each times its side.
void VyrTopHealEdge::SetFaceSides(const VyrMathVector& normal1, const VyrMathVector& normal2,
                                  const VyrMathVector& inwards) {
  // Just the sign matters, so the vectors need no unit length. Parallel normals give zero and fall
  // to -1.
  const int side = (normal1 ^ normal2) * inwards > 0 ? 1 : -1;
  faceSides_ = {side, -side};
}

namespace {
// Whether a face's present surface looks the other way than the former one, which had this normal at a place that is
// now elsewhere.
bool IsTurnedOver(VyrTopHealFace& face, const VyrSurface& surface, const VyrSurParam& now,
                  const VyrMathVector& normal) {
  const VyrMathTransformation* motion = nullptr;
  short kind = 0, former = 1;
  face.GetTransfo(motion, kind);
  // Without a motion, comparing the two orientation flags is enough and no normal has to be
  // evaluated.
  if (!motion && face.HasUnitSurfaceOrientation()) {
    face.GetInitialSurface(&former);
    return former != face.GetSurfaceOrientation();
  }
  VyrMathVector present;
  // The former normal is moved along with the face before the comparison. If the present surface
  // yields no normal here, the face counts as not turned.
  return surface.EvalNormal(now, present) && present * (motion ? *motion * normal : normal) < 0;
}
}  // namespace

void VyrTopHealEdge::ComputeFaceSides() {
  if (faceSides_ || !guides_[0] || !guides_[1] || IsFreeBorder() || IsSmooth()) ThrowInvalidInput();
  VyrTopHealFace* const faces[2] = {GetFaceAt(1), GetFaceAt(2)};
  VyrMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    const VyrSurface* const present = sides_[i].surface;
    // On a replaced surface the normal is taken from the initial one, at the edge's old start, and
    // its sign is then corrected to the present surface at the guide's place.
    const VyrSurface* const surface = faces[i]->HasReplacedSurface() ? faces[i]->GetInitialSurface() : present;
    VyrSurParam start;
    GetParamAtSide(i + 1, ends_[0].vertex, start);
    if (!VyrIsMissing({surface})) surface->EvalNormal(start, normals[i]);
    const VyrSurParam& guide = guides_[0]->params[i];
    if (surface != present && IsTurnedOver(*faces[i], *present, guide, normals[i])) normals[i] = -normals[i];
  }
  SetFaceSides(normals[0], normals[1], -GetStartTangent());
}

void VyrTopHealEdge::GetParamAtSide(int side, VyrTopOpVertex* vertex, VyrSurParam& param) {
  VyrCrvParam at;
  const VyrPCurve* const pcurve = GetPCurveAndParamAt(side, vertex, at);
  if (pcurve) param = pcurve->EvalSurParam(at);
}

// ---- Both sides on one surface

namespace {
// The two p-curves of a curve on one surface; the second one is null when there is one only.
struct PCurvePair {
  VyrPCurve *first = nullptr, *second = nullptr;
  bool hasMore = false;

  // Each call with the previous p-curve asks for the next one, so hasMore tells that a third
  // exists and the pair is not unique.
  PCurvePair(const VyrEdgeCurve& curve, const VyrSurface* surface) : first(curve.GetPCurve(surface)) {
    if (first) second = curve.GetPCurve(surface, first);
    hasMore = second && curve.GetPCurve(surface, second);
  }
};
}  // namespace

void VyrTopHealEdge::ChooseSameSurfacePCurves() {
  if (VyrIsMissing({healed_.curve, sides_[0].surface}) || healed_.pcurves[0] || healed_.pcurves[1] ||
      sides_[0].surface != sides_[1].surface) {
    return VyrKronull();
  }
  PCurvePair pair(*healed_.curve, sides_[0].surface);
  if (VyrIsMissing({pair.first})) return;
  // More than two p-curves leave the choice open, so the underlying curve is tried instead, which
  // must have one or two. A free border at the newer level goes on with the first two.
  if (pair.hasMore && (!IsFreeBorder() || !run_.IsAtLevel(VyrKroVersionLevel_FlexPlus_R25SP1))) {
    VyrCrvLimits limits;
    const auto* const under = VyrAs<VyrEdgeCurve>(healed_.curve->GetUnderlyingCurve(limits));
    if (!run_.IsAtLevel(VyrKroVersionLevel_FlexiblePlus_R30SP1_InputMC) || !under) ThrowBadTopology();
    pair = PCurvePair(*under, sides_[0].surface);
    if (!pair.first || pair.hasMore) ThrowBadTopology();
  }
  // With a single p-curve both sides share it; the steps below refine this for a seam.
  healed_.pcurves[0] = healed_.pcurves[1] = pair.first;
  if (!pair.second) return;
  healed_.isOnSeam = true;
  if (IsFreeBorder()) {
    // A free border has one side to serve, so in flexible mode it keeps the p-curve it already
    // had, if that is one of the two.
    if (run_.flexibleMode && (sides_[0].pcurve == pair.first || sides_[0].pcurve == pair.second)) {
      healed_.pcurves[0] = healed_.pcurves[1] = sides_[0].pcurve;
    }
    return;
  }
  if (sides_[0].surface->IsClosedU() || sides_[0].surface->IsClosedV()) ChooseSeamPCurves(pair.first, pair.second);
}

// On a seam each p-curve goes to the side on which the input edge had it: the two lie a period apart.
void VyrTopHealEdge::ChooseSeamPCurves(VyrPCurve* first, VyrPCurve* second) {
  VyrIsoParameter direction = sides_[0].surface->IsClosedU() ? VyrIsoU : VyrIsoV;
  // Closed both ways, the surface alone does not tell which period separates the sides, so both
  // p-curves must be isoparametric in the same direction, which is then used.
  if (sides_[0].surface->IsClosedU() && sides_[0].surface->IsClosedV()) {
    direction = first->GetIsoParameter();
    if ((direction != VyrIsoU && direction != VyrIsoV) || second->GetIsoParameter() != direction) ThrowBadTopology();
  }
  const double half = sides_[0].surface->GetPeriod(direction) / 2;
  const VyrCrvLimits limits = healed_.curve->GetLimits();
  const auto getStep = [&](const VyrCrvParam& at) {
    return GetCoordinate(second->EvalSurParam(healed_.curve->ConvertParam(at, second)), direction) -
           GetCoordinate(first->EvalSurParam(healed_.curve->ConvertParam(at, first)), direction);
  };
  const auto getInputStep = [&](VyrTopOpVertex* vertex) {
    VyrSurParam sides[2];
    GetParamAtSide(1, vertex, sides[0]);
    GetParamAtSide(2, vertex, sides[1]);
    return GetCoordinate(sides[1], direction) - GetCoordinate(sides[0], direction);
  };
  const double step = getStep(limits.GetLow()), inputStep = getInputStep(ends_[0].vertex);
  const bool isApart = std::abs(step) > half;
  // Both ends of the healed curve and of the input edge must agree on whether the sides lie more
  // than half a period apart.
  for (const double other : {getStep(limits.GetHigh()), inputStep, getInputStep(ends_[1].vertex)}) {
    if ((std::abs(other) > half) != isApart) ThrowBadTopology();
  }
  // Opposite signs mean that the pair was found in the other order. With a period of 6.28, a step
  // of 6.28 against an input step of -6.28 gives the second p-curve to side 1. Sides that are not
  // apart keep the order found.
  const bool isExchanged = isApart && step * inputStep < 0;
  healed_.pcurves[0] = isExchanged ? second : first;
  healed_.pcurves[1] = isExchanged ? first : second;
}
