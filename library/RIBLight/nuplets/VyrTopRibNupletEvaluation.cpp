/*
 * Evaluates points, normals and tangents on the supports of a nuplet, and measures how far the
 * supports beyond its ends lie from it. GetGapMax for one support evaluates the end through
 * EvalOnNuplet and compares it with each candidate support that the contact's link touches.
 * GetGapMaxExact gathers those gaps with their directions and lets the solution combine them
 * through ComputeMaxGap. GetGapMax for a whole side prefers that result and falls back on the
 * largest single gap when it cannot be had.
 */
#include <deque>

#include "EvalAndDebug.h"
#include "TopologicalBasic.h"
#include "VyrAs.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrPCurve.h"
#include "VyrPoint.h"
#include "VyrSurface.h"
#include "VyrTopRibNuplet.h"
#include "VyrVertex.h"

// Places, normals and tangents along a nuplet, and the gaps to the supports on which the rib could go on.

namespace {

const VyrTolerance& GetTolerance(const VyrGeoFactory* factory) {
  return factory ? factory->GetTolerance() : VyrGetDefaultTolerance();
}

// Angle between two supports where they meet, with the direction about which one turns into the other.
struct Turn {
  // Holds a sine instead of an angle in the cases where MeasureTurn does not take the arcsine.
  double angle = 0;
  VyrMathVector direction;
};

// Of normals of faces and tangents of edges.
Turn MeasureTurn(const VyrMathVector& from, bool isFromFace, const VyrMathVector& to, bool isToFace,
                 VyrSoftwareConfiguration* configuration) {
  // A normal against a tangent: their product is the sine between the edge and the tangent plane,
  // given unit vectors. Normal (0, 0, 1) and tangent (0.6, 0, 0.8) give 0.8, and the direction is
  // the tangent scaled by it.
  if (isFromFace != isToFace) {
    const double sine = std::abs(from * to);
    return {sine, (isFromFace ? to : from) * sine};
  }
  const VyrMathVector axis = from ^ to;
  // Rounding can push the length of the product just over 1, where the arcsine is not defined.
  const double sine = std::min(axis.Norm(), 1.0);
  const bool isAngle = isFromFace && sine > VyrGetDefaultTolerance().GetThreshold() &&
                       VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_LocalSelection_MaxGap);
  if (!isAngle) return {sine, axis};
  const double angle = std::asin(sine);
  // Scales the axis so that its length is the angle: a sine of 0.5 gives about 0.5236, a factor of
  // about 1.047. The threshold above keeps the division away from a sine of zero.
  return {angle, axis * (angle / sine)};
}

}  // namespace

// Evaluates support i at param, which counts on the track of the solution. Outputs may be null,
// and with neither point nor normal wanted there is nothing to do. A false answer can still come
// with a valid point.
bool VyrTopRibNuplet::EvalOnNuplet(int i, VyrCrvParam& param, VyrMathPoint* point, VyrMathVector* normal,
                                   VyrMathVector* first, VyrMathVector* second, VyrSurParam* surParam) {
  if (!point && !normal) return true;
  const VyrTopRibSupport& support = *GetSupp(i);
  VyrCell* const cell = support.GetSuppCell();
  if (VyrIsMissing({cell})) return false;

  VyrCell* const track = GetTrack(i);
  VyrGeometry* const solution = geoNuplet_ ? geoNuplet_->GetTrack(i - 1) : nullptr;
  const bool isPoint = track && track->GetDimension() == 0;
  // A vertex as track goes before the solution, as its own point is the place; otherwise the
  // solution goes before the geometry of the track cell.
  VyrGeometry* const geometry = !isPoint && solution ? solution : track ? track->GetGeometry() : nullptr;
  if (!geometry) throw QuillonInternalError(QuillonFault::NoSolution);
  const auto* const place = VyrAs<VyrPoint>(geometry);
  const auto* const curve = VyrAs<VyrEdgeCurve>(geometry);

  if (const auto* const vertex = VyrAs<VyrVertex>(cell)) {
    if (point) *point = vertex->GetMathPoint();
    return true;
  }
  if (const auto* const edge = VyrAs<VyrEdge>(cell)) {
    const VyrEdgeCurve* const support1D = edge->GetCurve();
    if (VyrIsMissing({support1D})) return false;
    VyrCrvParam at = param;
    // If the track is a point, param is ignored and the place is taken from the point itself.
    if (place && !place->GetCrvParamOn(support1D, at)) throw QuillonInternalError(QuillonFault::WrongKind);
    if (curve && curve != support1D && curve->IsContaining(support1D)) at = curve->ConvertParam(param, support1D);
    if (point) *point = support1D->EvalPoint(at);
    // An edge has no normal, so asking for one gives false even though the point has been filled
    // in. GetGapMax relies on this and then fetches a direction from the cell.
    return !normal;
  }
  auto* const face = VyrAs<VyrFace>(cell);
  const VyrSurface* const surface = face ? face->GetSurface() : nullptr;
  if (VyrIsMissing({surface})) return false;
  VyrSurParam at;
  if (place) {
    // A point that has no parameter on the surface still gives its position, but no normal, hence
    // false.
    if (!place->GetSurParamOn(surface, at)) {
      if (!point) throw QuillonInternalError(QuillonFault::WrongKind);
      *point = place->GetMathPoint();
      return false;
    }
  } else {
    if (!curve) throw QuillonInternalError(QuillonFault::WrongKind);
    const VyrPCurve* const pcurve = curve->GetPCurve(surface);
    if (VyrIsMissing({pcurve})) return false;
    at = pcurve->EvalSurParam(curve->ConvertParam(param, pcurve));
  }
  const int mode = (point ? kEvalPoint : 0) + (normal ? kEvalDirection : 0);
  if (!EvalOnFace(at, face, mode, point, normal, 1, first, second)) return false;
  // The normal follows the orientation of the support and not that of the surface; the derivatives
  // are left as they are.
  if (normal && support.GetOrientation() == -1) *normal = -*normal;
  if (surParam) *surParam = at;
  return true;
}

// Evaluates at the end of the nuplet on one side; the bits of mode choose which of point and
// normal are filled.
bool VyrTopRibNuplet::EvalOnNuplet(int side, int support, int mode, VyrMathPoint& point, VyrMathVector& normal,
                                   VyrMathVector* first, VyrMathVector* second) {
  if (mode == 0) return true;
  VyrCrvParam param;
  GetEndParam(side, support, param);
  return EvalOnNuplet(support, param, mode & kEvalPoint ? &point : nullptr, mode & kEvalDirection ? &normal : nullptr,
                      first, second, nullptr);
}

bool VyrTopRibNuplet::EvalTangentOnNuplet(int side, int support, VyrMathVector& tangent) {
  VyrVertex* const vertex = GetEndVertex(side, support);
  auto* const edge = VyrAs<VyrEdge>(GetTrack(support));
  short sense = 1;
  const VyrEdgeCurve* const curve = edge ? edge->GetCurve(&sense) : nullptr;
  if (!curve || VyrIsMissing({vertex})) return false;
  VyrCrvParam param;
  TopologicalBasic::GetGeometryOn(vertex, edge, param);
  // The sign is the product of side, nuplet orientation and sense of the edge on its curve: -1, 1
  // and -1 give 1, so the derivative is kept. Its length is not normalised.
  tangent = curve->EvalFirstDerivative(param) * (side * orientation_ * sense);
  return true;
}

// ---- Gaps

bool VyrTopRibNuplet::GetGapMax(int side, int support, int mode, double& gap, double& angularGap,
                                VyrMathVector* gapDirection, VyrMathVector* angularDirection) {
  gap = angularGap = 0;
  VyrSoftwareConfiguration* const configuration = GetSoftwareConfiguration();
  VyrSupContact contact;
  GetSupContact(side, VyrTopRibPropagationNormal, support, &contact);
  // Without a link there is nothing beyond the end to measure against, and both gaps stay 0.
  if (!(contact.GetContactType() & VyrSupContact::kOnLink)) return false;
  VyrCell *const link = contact.GetLinkCell(), *const cell = GetSupp(support)->GetSuppCell();
  VyrVertex* const vertex = contact.GetEndVertex();
  VyrTopRibNupletCand* const all = GetNupletCand(side);
  const VyrTopRibSupCand* const candidates = all ? all->ReadSupCandidate(support - 1) : nullptr;
  if (VyrIsMissing({candidates, cell, vertex})) return false;

  VyrMathPoint place;
  VyrMathVector direction;
  // For an edge as support the point is already set here and only the direction is missing, which
  // the cell supplies at the end vertex.
  if (!EvalOnNuplet(side, support, mode, place, direction, nullptr, nullptr)) {
    EvalOnCell(configuration, vertex, cell, cell, kEvalDirection, nullptr, &direction, 1);
  }
  bool found = false;
  for (const VyrTopRibSupport* const candidate : candidates->GetSupportCandidatesList()) {
    VyrCell* const next = candidate ? candidate->GetSuppCell() : nullptr;
    if (VyrIsMissing({next})) return false;
    if (!link || link == cell) continue;
    // A candidate that is the link itself counts only from this level on; otherwise the link has
    // to bound the candidate.
    const bool meets = next == link ? VyrIsAtLevel(configuration, VyrKroVersionLevel_KeepEdgeFillet_Propagation)
                                    : link->IsBounding(next);
    VyrMathPoint otherPlace;
    VyrMathVector otherDirection;
    if (!meets || !EvalOnCell(configuration, vertex, link, next, mode, &otherPlace, &otherDirection, 1)) continue;
    double distance = place.DistanceTo(otherPlace);
    if (gapDirection && distance > gap) *gapDirection = otherPlace - place;
    if (mode & kEvalDirection) {
      const Turn turn =
          MeasureTurn(direction, cell->GetDimension() == 2, otherDirection, next->GetDimension() == 2, configuration);
      if (angularDirection && turn.angle > angularGap) *angularDirection = turn.direction;
      angularGap = std::max(angularGap, turn.angle);
      // With directions asked for, the turn is added to the length: a distance of 0.02 and a turn
      // of 0.1 give a gap of 0.12. With kEvalPoint alone the gap stays 0.02.
      distance += turn.angle;
    }
    gap = std::max(gap, distance);
    found = true;
  }
  // Below this level it is enough that a candidate could be measured, even with a gap of 0. From
  // it on, a gap has to exceed one of the tolerances.
  if (!VyrIsAtLevel(configuration, VyrKroVersionLevel_BlendRibbon_Hermetisation_3)) return found;
  const VyrTolerance& tolerance = GetTolerance(GetFactory());
  return gap > tolerance.GetResolution() || angularGap > tolerance.GetAngularTolerance();
}

bool VyrTopRibNuplet::GetGapMax(int side, int support, double& gap) {
  double angularGap = 0;
  return GetGapMax(side, support, kEvalPoint, gap, angularGap, nullptr, nullptr);
}

bool VyrTopRibNuplet::GetGapMax(int side, double& gap) {
  if (VyrIsAtLevel(GetSoftwareConfiguration(), VyrKroVersionLevel_BlendRibbon_Hermetisation_3)) {
    const short exact = GetGapMaxExact(side, 1, gap);
    // -1 means that the exact value could not be computed, and only then are the single supports
    // compared below.
    if (exact != -1) return exact == 1;
  }
  gap = 0;
  bool found = false;
  for (int i = 1; i <= GetDimension(); ++i) {
    double one = 0;
    if (!GetGapMax(side, i, one)) continue;
    gap = std::max(gap, one);
    found = true;
  }
  return found;
}

// Answers 1 with gap set, 0 when no gap was found and -1 when the solution cannot compute it; gap
// is written only with 1. index counts from 1.
short VyrTopRibNuplet::GetGapMaxExact(int side, int index, double& gap) {
  VyrMathSetOfLongs supports;
  VyrMathSetOfVectors gapDirections, angularDirections, incidenceDirections;
  for (int i = 1; i <= GetDimension(); ++i) {
    double distance = 0, angle = 0;
    VyrMathVector gapDirection, angularDirection;
    if (!GetGapMax(side, i, kEvalPoint | kEvalDirection, distance, angle, &gapDirection, &angularDirection)) continue;
    VyrSupContact contact;
    GetSupContact(side, VyrTopRibPropagationNormal, i, &contact);
    VyrMathVector incidence(1, 0, 0);
    double angleOfIncidence = 0;
    contact.EvalAngleOfIncidence(angleOfIncidence, &incidence);
    // Near zero incidence has no usable direction, so the x axis stands in and the four lists keep
    // equal lengths.
    if (angleOfIncidence < GetTolerance(GetFactory()).GetAngularTolerance()) incidence = VyrMathVector(1, 0, 0);
    supports.push_back(i);
    gapDirections.push_back(gapDirection);
    angularDirections.push_back(angularDirection);
    incidenceDirections.push_back(incidence);
  }
  if (supports.empty()) return 0;
  VyrRawColldouble values;
  try {
    if (!ComputeMaxGap(side, supports, gapDirections, angularDirections, incidenceDirections, values)) return -1;
  } catch (const VyrError&) {
    return -1;
  }
  if (index < 1 || index > values.Size()) {
    VyrKronull();
    return 0;
  }
  gap = values[index];
  return 1;
}

bool VyrTopRibNuplet::ComputeMaxGap(int side, const VyrMathSetOfLongs& supports,
                                    const VyrMathSetOfVectors& gapDirections,
                                    const VyrMathSetOfVectors& angularDirections,
                                    const VyrMathSetOfVectors& incidenceDirections, VyrRawColldouble& values) {
  if (!geoNuplet_ || supports.empty()) return false;
  VyrMathSetOfLongs tracks;
  // The list holds pointers to these parameters. A deque does not move its elements when it grows
  // at the end, as a vector could, and it lives until the solution has answered.
  std::deque<VyrCrvParam> params;
  VyrListPtrVyrCrvParam list;
  for (const long support : supports) {
    tracks.push_back(support - 1);
    GetEndParam(side, static_cast<int>(support), params.emplace_back());
    list.Append(&params.back());
  }
  return geoNuplet_->ComputeMaxGap(tracks, list, gapDirections, angularDirections, incidenceDirections, values);
}

double VyrTopRibNuplet::MinimalDistanceBetweenEndVerticesAndPoint(const VyrMathPoint& point) const {
  // Remains the answer if no end vertex has a point, so callers get a very large distance and not
  // zero.
  double least = GetTolerance(GetFactory()).GetInfinite();
  for (int i = 1; i <= GetDimension(); ++i) {
    for (const int side : {-1, 1}) {
      const VyrVertex* const vertex = GetEndVertex(side, i);
      if (vertex && vertex->GetPoint()) least = std::min(least, vertex->GetMathPoint().DistanceTo(point));
    }
  }
  return least;
}
