/*
 * Measures gaps between places at vertices, distances between curves, and whether edges lie along
 * each other. ComputeGap packs its input into two Place values and runs a GapMeasure, which
 * compares them on shared geometry or, where the bases differ, on the supporting edges first and
 * then between the bases. IsFaceCanBeDegenerated builds on InclusionEdgeEdgeDiagnosis, which in
 * turn uses VyrTopRibDistanceMin to find the feet of an edge's ends. These three and
 * GetMinimumDistanceEdgeEdge turn a VyrError into a plain negative answer, while ComputeGap lets
 * errors through.
 */
#include "CellGaps.h"

#include <memory>

#include "EvalAndDebug.h"
#include "RibVersionSwitches.h"
#include "TopoUtilitiesForLight.h"
#include "TopologicalBasic.h"
#include "VyrBody.h"
#include "VyrConfusionPtCrv.h"
#include "VyrCrvLimits.h"
#include "VyrDistanceMinCrvCrvCx2.h"
#include "VyrDistanceMinPtCrv.h"
#include "VyrEdge.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrLoop.h"
#include "VyrMathTransformation2D.h"
#include "VyrSurface.h"
#include "VyrTryConfusionCrvCrv.h"
#include "VyrVertex.h"

namespace {

// Places that near, in units of the resolution, are one whatever their parameters say.
constexpr double kSamePlace = 10.0;

// A vertex seen through a support on a base cell.
struct Place {
  VyrVertex* vertex;
  VyrCell* support;
  VyrCell* base;

  // Evaluates the vertex on any cell, not just its own base; MeasureBases needs this to see one
  // vertex on both bases.
  VyrMathPoint EvalOn(VyrSoftwareConfiguration* configuration, VyrCell* through, VyrCell* on) const {
    VyrMathPoint point;
    EvalOnCell(configuration, vertex, through, on, kEvalPoint, &point, nullptr, 1);
    return point;
  }
  VyrMathPoint Eval(VyrSoftwareConfiguration* configuration) const { return EvalOn(configuration, support, base); }
};

// One comparison of two places. The gaps are references, so results land directly in the caller's
// variables while Measure runs. SharesGeometry has to come first, because it fills the map that
// MeasureOnSurface applies.
class GapMeasure {
public:
  GapMeasure(VyrSoftwareConfiguration* configuration, const Place& a, const Place& b, double& gap, double& baseGap,
             VyrGeometry* common, unsigned char* parametricGapFound, double* parametricGap)
      : configuration_(configuration),
        a_(a),
        b_(b),
        gap_(gap),
        baseGap_(baseGap),
        common_(common),
        parametricGapFound_(parametricGapFound),
        parametricGap_(parametricGap) {}

  bool Measure() {
    // Cleared first, so that a gap which a branch below doesn't measure reads as 0.
    gap_ = baseGap_ = 0.0;
    bool same = true;
    if (SharesGeometry()) {
      if (a_.vertex == b_.vertex) return true;
      same = MeasureOnSharedBase();
    } else {
      if (!a_.support || !b_.support) return Missing();
      // Seen through one common vertex the places count as one, however far apart the bases put
      // them; that distance is reported as the base gap.
      if (a_.support == b_.support && a_.support->GetDimension() == 0) {
        baseGap_ = a_.Eval(configuration_).DistanceTo(b_.Eval(configuration_));
        return true;
      }
      same = MeasureOnEdges();
      MeasureBases();
    }
    // Places with different parameters still count as one within ten resolutions: at a resolution
    // of 0.001, a gap up to 0.01 passes. The flag is needed because missing input leaves the gap
    // at 0, which would pass as a perfect match.
    return same || (isMeasured_ && gap_ <= kSamePlace * a_.vertex->GetFactory()->GetResolution());
  }

private:
  // Always false, so that a branch can report missing input and leave in one statement.
  bool Missing() {
    VyrKronull();
    isMeasured_ = false;
    return false;
  }

  bool SharesGeometry() {
    if (common_ || a_.base == b_.base) return true;
    // Must come before the geometry is compared: two faces seen through one edge are measured on
    // that edge, even when both lie on the same surface.
    if (a_.support == b_.support) return false;
    VyrGeometry *first = a_.base->GetGeometry(), *second = b_.base->GetGeometry();
    if (!first || !second) return false;
    if (first == second) return true;
    if (first->IsATypeOf(VyrSurface::kTypeId) && second->IsATypeOf(VyrSurface::kTypeId)) {
      // On success the map takes parameters of the first surface to those of the second, which may
      // be parametrized differently.
      const VyrMathTransformation identity;
      return static_cast<VyrSurface*>(first)->GetBasicSurface()->IsSameSurface(
          static_cast<VyrSurface*>(second)->GetBasicSurface(), &identity, &map_);
    }
    if (!first->IsATypeOf(VyrCurve::kTypeId) || !second->IsATypeOf(VyrCurve::kTypeId)) return false;
    // Filled only because the calls ask for it. Two stretches of one curve count as shared
    // whatever their ranges are.
    VyrCrvLimits limits;
    const VyrCurve* curve = static_cast<VyrCurve*>(first)->GetUnderlyingCurve(limits);
    const VyrCurve* other = static_cast<VyrCurve*>(second)->GetUnderlyingCurve(limits);
    return curve == other || curve->IsSameCurve(other);
  }

  // The dimension of the first base decides for both places. On a vertex the supports play no
  // part.
  bool MeasureOnSharedBase() {
    switch (a_.base->GetDimension()) {
      case 0:
        gap_ = a_.vertex->GetMathPoint().DistanceTo(b_.vertex->GetMathPoint());
        return true;
      case 1:
        return MeasureOnCurve();
      case 2:
        return MeasureOnSurface();
      default:
        throw QuillonInternalError(QuillonFault::WrongKind);
    }
  }

  void MeasurePoints() { gap_ = a_.Eval(configuration_).DistanceTo(b_.Eval(configuration_)); }

  // With an edge as support, the vertex is located on that edge. Otherwise the support is taken as
  // a vertex and located on the base, which then has to be an edge.
  static VyrCrvParam GetParam(const Place& place) {
    VyrCrvParam param;
    if (place.support->GetDimension() == 1) {
      TopologicalBasic::GetGeometryOn(place.vertex, static_cast<VyrEdge*>(place.support), param);
    } else {
      TopologicalBasic::GetGeometryOn(static_cast<VyrVertex*>(place.support), static_cast<VyrEdge*>(place.base), param);
    }
    return param;
  }

  bool MeasureOnCurve() {
    if (!a_.support || !b_.support) return Missing();
    // A common geometry given for edges must be a curve, since the cast does not check it.
    auto* curve = static_cast<VyrCurve*>(common_ ? common_ : a_.base->GetGeometry());
    if (!curve) return Missing();
    // Pieces of one curve may have curves of their own: there the distance alone tells.
    const bool isShared = common_ || a_.base->GetGeometry() == b_.base->GetGeometry();
    const bool same = isShared && curve->CompareParams(GetParam(a_), GetParam(b_)) != 2;
    // Measured even when the parameters agree, because the caller gets the gap as well as the
    // answer.
    MeasurePoints();
    return same;
  }

  bool MeasureOnSurface() {
    VyrSurParam first, second;
    GetGeometryOn(configuration_, static_cast<VyrFace*>(a_.base), a_.support, a_.vertex, first);
    GetGeometryOn(configuration_, static_cast<VyrFace*>(b_.base), b_.support, b_.vertex, second);
    const VyrSurface* surface = static_cast<VyrFace*>(b_.base)->GetSurface();
    if (!surface) return Missing();
    // The first place is moved into the parameters of the second surface, as only there can the
    // two be compared.
    const VyrMathPoint2D moved = map_ * VyrMathPoint2D(first.GetU(), first.GetV());
    first = VyrSurParam(moved.GetX(), moved.GetY(), surface);
    const bool same = !surface->AreDistinct(first, second);
    MeasurePoints();
    const double samePlace = kSamePlace * a_.vertex->GetFactory()->GetResolution();
    // Distinct parameters at one place mean a seam only if the point lies on it. The answer stays
    // false here, but Measure accepts it afterwards, since the gap is within the same bound.
    if (!same && gap_ <= samePlace && IsOnSeam(*surface, a_.vertex->GetMathPoint(), samePlace)) {
      MeasureInParameters(*surface, first, second);
    }
    return same;
  }

  // Elsewhere a curve that runs round the surface comes to the same place with other parameters.
  static bool IsOnSeam(const VyrSurface& surface, const VyrMathPoint& point, double tolerance) {
    VyrSurParam at;
    if (!(surface.IsClosedU() || surface.IsClosedV()) || !surface.GetParam(point, at)) return false;
    double lowU, lowV, highU, highV;
    surface.GetLimits().GetExtremities(lowU, lowV, highU, highV);
    const auto isAt = [&](double u, double v) {
      return surface.EvalPoint(VyrSurParam(u, v, &surface)).DistanceTo(point) <= tolerance;
    };
    // Testing the low limit is enough, because on a closed surface the high limit is the same
    // place. On a cylinder with U from 0 to 2 pi, a point found at U near 2 pi is also met at U =
    // 0 with the same V.
    return (surface.IsClosedU() && isAt(lowU, at.GetV())) || (surface.IsClosedV() && isAt(at.GetU(), lowV));
  }

  // Two sides of a seam: one place, far apart in the parameter plane.
  void MeasureInParameters(const VyrSurface& surface, const VyrSurParam& a, const VyrSurParam& b) {
    VyrSurParam middle;
    middle.SetParam(0.5, 0.5, a, b);
    VyrMathVector du, dv;
    // The lengths of the derivatives turn parameter steps into distances. On a cylinder of radius
    // 2 with U as the angle, a step of 2 pi in U and none in V gives about 12.57, once around.
    // Both outputs are optional.
    surface.EvalFirstDerivatives(middle, du, dv);
    const double u = b.GetU() - a.GetU(), v = b.GetV() - a.GetV();
    if (parametricGap_) *parametricGap_ = std::sqrt(du.SquareNorm() * u * u + dv.SquareNorm() * v * v);
    if (parametricGapFound_) *parametricGapFound_ = 1;
  }

  // Different bases: the places are compared on the edges through which they are seen.
  bool MeasureOnEdges() {
    VyrGeometry* common = nullptr;
    if (a_.support == b_.support) {
      if (a_.support->GetDimension() != 1) throw QuillonInternalError(QuillonFault::WrongKind);
    } else {
      if (a_.support->GetDimension() != 1 || b_.support->GetDimension() != 1)
        throw QuillonInternalError(QuillonFault::WrongKind);
      VyrEdgeCurve* first = static_cast<VyrEdge*>(a_.support)->GetCurve();
      VyrEdgeCurve* second = static_cast<VyrEdge*>(b_.support)->GetCurve();
      if (!first || !second) return Missing();
      // The curve that contains the other serves as the common one, so that both places have
      // parameters on it. If neither contains the other there is nothing to compare on, and this
      // throws.
      common = first->IsContaining(second) ? first : second->IsContaining(first) ? second : nullptr;
      if (!common) throw QuillonInternalError(QuillonFault::WrongKind);
    }
    // The supports become the bases of an inner measure. It has one base or a common curve, so
    // SharesGeometry holds at once and the nesting stops there. It writes to this object's gap,
    // while its base gap is dropped.
    double unused = 0.0;
    return GapMeasure(configuration_, {a_.vertex, a_.support, a_.support}, {b_.vertex, b_.support, b_.support}, gap_,
                      unused, common, nullptr, nullptr)
        .Measure();
  }

  // True when the edge has geometry on both faces. Only then can a vertex be evaluated through it
  // on either base. The orientation is just a required output.
  bool LiesOnBoth(VyrCell* support) const {
    short orientation = 1;
    const auto liesOn = [&](VyrCell* base) {
      return TopologicalBasic::GetGeometryOn(configuration_, static_cast<VyrEdge*>(support),
                                             static_cast<VyrFace*>(base), orientation) != nullptr;
    };
    return liesOn(a_.base) && liesOn(b_.base);
  }

  void AddBaseGap(const Place& place) {
    // Keeps the larger distance: 0.002 at the first place and 0.005 at the second give 0.005.
    baseGap_ = std::max(baseGap_, place.EvalOn(configuration_, place.support, a_.base)
                                      .DistanceTo(place.EvalOn(configuration_, place.support, b_.base)));
  }

  void MeasureBases() {
    if (!isMeasured_) return;
    const bool areFaces = a_.base->GetDimension() == 2 && b_.base->GetDimension() == 2;
    // Only between two faces can a support miss one of the bases in a way that is tested here; for
    // other bases both supports are used as they are.
    const bool first = !areFaces || LiesOnBoth(a_.support), second = !areFaces || LiesOnBoth(b_.support);
    if (first) AddBaseGap(a_);
    if (second) AddBaseGap(b_);
    if (first || second) return;
    // Neither edge lies on both faces, so each vertex is evaluated directly on its own base, which
    // it has to bound.
    if (a_.vertex->IsBounding(a_.base) && b_.vertex->IsBounding(b_.base)) {
      baseGap_ =
          std::max(baseGap_,
                   a_.EvalOn(configuration_, a_.base, a_.base).DistanceTo(b_.EvalOn(configuration_, b_.base, b_.base)));
    } else if (a_.vertex == b_.vertex && VyrIsAtLevel(configuration_, VyrKroVersionLevel_Fillet_R17SP5)) {
      // One vertex that does not bound both bases: from this level on the gap is taken at the
      // vertex itself, below it the case throws.
      ComputeGapOnVertex(configuration_, a_.vertex, nullptr, baseGap_, nullptr, nullptr);
    } else {
      throw QuillonInternalError(QuillonFault::WrongKind);
    }
  }

  VyrSoftwareConfiguration* configuration_;
  Place a_, b_;
  double &gap_, &baseGap_;
  VyrGeometry* common_;
  unsigned char* parametricGapFound_;
  double* parametricGap_;
  // From parameters of the first base surface to those of the second; set by SharesGeometry when
  // the surfaces differ as objects but are the same in shape.
  VyrMathTransformation2D map_;
  // Cleared by Missing, after which the gaps say nothing.
  bool isMeasured_ = true;
};

// The two ranges may run in opposite directions: 0 to 5 covers 5 to 0.
bool CoversRange(const VyrCrvParam& a, const VyrCrvParam& b, const VyrCrvParam& start, const VyrCrvParam& end) {
  return (a == start && b == end) || (a == end && b == start);
}

}  // namespace

// Without a base, a vertex or its factory the result is 0 and the gaps keep their old values. The
// parametric outputs are written only at a seam and the flag is never reset, so the caller has to
// clear it beforehand.
unsigned char ComputeGap(VyrSoftwareConfiguration* configuration, VyrVertex* vertex1, VyrCell* support1, VyrCell* base1,
                         VyrVertex* vertex2, VyrCell* support2, VyrCell* base2, double& gap, double& baseGap,
                         VyrGeometry* commonGeometry, unsigned char* parametricGapFound, double* parametricGap) {
  if (!base1 || !base2 || !vertex1 || !vertex2 || !vertex1->GetFactory()) {
    VyrKronull();
    return 0;
  }
  return GapMeasure(configuration, {vertex1, support1, base1}, {vertex2, support2, base2}, gap, baseGap, commonGeometry,
                    parametricGapFound, parametricGap)
      .Measure();
}

// Missing input gives 0. A distance equal to the maximum already counts as too far: with maximum
// 5, a distance of 3 is returned as 3 and one of 5 as -1.
double GetMinimumDistanceEdgeEdge(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrEdge* edge1,
                                  VyrEdge* edge2, double maximum) {
  if (VyrIsMissing({factory, configuration, edge1, edge2})) return 0.0;
  try {
    VyrDistanceMinCrvCrvCx2 distance(factory, configuration, edge1->GetCurve(), edge2->GetCurve());
    // Without these limits the curves would be measured beyond the ends of their edges.
    distance.SetLimits(edge1->GetLimits(), 1);
    distance.SetLimits(edge2->GetLimits(), 2);
    distance.SetMaxDistance(maximum);
    distance.Run();
    const double found = distance.GetDistance();
    return found < maximum ? found : -1.0;
  } catch (const VyrError&) {
    return -1.0;
  }
}

// The parameter and the distance are written only when the result is 1. Limits and distance may be
// null.
unsigned char VyrTopRibDistanceMin(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                   const VyrMathPoint& point, VyrCurve* curve, VyrCrvParam& parameter,
                                   const VyrCrvLimits* limits, double* distance) {
  if (!factory || !curve) return 0;
  try {
    VyrDistanceMinPtCrv nearest(factory, configuration, point, curve);
    if (limits) nearest.SetLimits(*limits);
    nearest.Run();
    if (nearest.GetNumberOfPoints() == 0) return 0;
    parameter = nearest.GetCurveParam();
    if (distance) *distance = nearest.GetDistance();
    return 1;
  } catch (const VyrError&) {
    return 0;
  }
}

namespace {
// An edge whose ends lie within the tolerance of one place lies there as a whole only when it is short.
bool FitsIntoOnePlace(const VyrEdge* edge, double tolerance) {
  // The ends may lie on opposite sides of the place, hence twice the tolerance. With tolerance
  // 0.01 and resolution 0.001 the longest such edge is 0.02; with tolerance 0 it is 0.001.
  return edge->GetLength() <= std::max(2 * tolerance, edge->GetFactory()->GetResolution());
}
}  // namespace

unsigned char InclusionEdgeEdgeDiagnosis(VyrGeoFactory* factory, VyrEdge* edge1, VyrEdge* edge2, double tolerance,
                                         VyrSoftwareConfiguration* configuration) {
  if (!factory || !edge1 || !edge2) return 0;
  // Tested before the curves, vertices and tolerance, so an edge includes itself even without
  // them.
  if (edge1 == edge2) return 1;
  VyrEdgeCurve *curve1 = edge1->GetCurve(), *curve2 = edge2->GetCurve();
  const bool haveEnds =
      edge1->GetStartVertex() && edge1->GetEndVertex() && edge2->GetStartVertex() && edge2->GetEndVertex();
  if (tolerance < 0.0 || !curve1 || !curve2 || !haveEnds) return 0;
  VyrCrvParam start, end;
  edge1->GetEndParams(start, end);
  const VyrCrvLimits limits1 = edge1->GetLimits(), limits2 = edge2->GetLimits();

  VyrSoftwareConfiguration* controlled = GetControlledConfiguration_R19SP4Deployment(configuration);
  VyrCrvParam feet[2];
  const VyrCrvParam* const ends[2] = {&start, &end};
  // Both ends of the first edge must come within the tolerance of the second one. This is
  // necessary but not sufficient, as the edge may bulge away in between. The limits keep feet off
  // the curve beyond the second edge.
  for (int i = 0; i < 2; ++i) {
    const VyrMathPoint point = curve1->EvalPoint(*ends[i]);
    if (!VyrTopRibDistanceMin(factory, controlled, point, curve2, feet[i], &limits2, nullptr)) return 0;
    if (point.DistanceTo(curve2->EvalPoint(feet[i])) > tolerance) return 0;
  }
  try {
    const std::unique_ptr<VyrConfusionPtCrv> onePlace(
        VyrCreateConfusion(factory, configuration, feet[0], feet[1], curve2, factory->GetResolution()));
    // Feet in one place are not enough: a closed edge has both ends together and can still be
    // long, so its length is checked as well.
    if (onePlace->IsConfused() && FitsIntoOnePlace(edge1, tolerance)) return 1;
  } catch (const VyrError&) {
    // The curves themselves may still tell.
  }
  try {
    const std::unique_ptr<VyrTryConfusionCrvCrv> confusion(
        VyrCreateTryConfusionCrvCrv(factory, configuration, curve1, limits1, curve2, limits2, tolerance));
    confusion->Run();
    confusion->BeginningConfusion();
    // Only the first common stretch is looked at, and it has to span the whole first edge. If that
    // runs from 0 to 10 and the stretch from 0 to 6, the answer is 0.
    if (!confusion->NextConfusion()) return 0;
    VyrCrvParam low, high;
    // Asked on the first curve, so that the limits compare directly with the edge's end
    // parameters.
    confusion->GetConfusionLimits(curve1, low, high);
    return CoversRange(low, high, start, end);
  } catch (const VyrError&) {
    return 0;
  }
}

// The body only supplies the factory for the inclusion tests.
unsigned char IsFaceCanBeDegenerated(VyrFace* face, double tolerance, VyrBody* body,
                                     VyrSoftwareConfiguration* configuration) {
  if (VyrIsMissing({face, body})) return 0;
  try {
    if (face->GetNbDomains() == 0) return 0;
    VyrListPtrVyrCell edges;
    face->GetDomain(1)->GetAllCells(edges, 1);
    // A lone edge has no other to lie along, so its length alone decides.
    if (edges.Size() == 1) return FitsIntoOnePlace(static_cast<VyrEdge*>(edges[1]), tolerance);
    // Each edge is tried in turn as the one that holds all others. With lengths 5, 3 and 2 the
    // first can succeed, when the other two lie along it. An empty list gives 0.
    return std::any_of(edges.begin(), edges.end(), [&](VyrCell* whole) {
      return std::all_of(edges.begin(), edges.end(), [&](VyrCell* edge) {
        return edge == whole || InclusionEdgeEdgeDiagnosis(body->GetFactory(), static_cast<VyrEdge*>(edge),
                                                           static_cast<VyrEdge*>(whole), tolerance, configuration);
      });
    });
  } catch (const VyrError&) {
    VyrKroOutput::GetOut() << "Warning: Flushed Error in IsFaceCanBeDegenerated (TopologicalUtilities)\n";
    return 0;
  }
}
