// The makers of points and curves. They answer null for what cannot be made.
#include <cmath>

#include "VyrCartesianPoint.h"
#include "VyrCircle.h"
#include "VyrEdgeCurve.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrIntersectionCurve.h"
#include "VyrLine.h"
#include "VyrMacroPoint.h"
#include "VyrMathConstants.h"
#include "VyrMergedCurve.h"
#include "VyrNurbsCurve.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPNurbsCurve.h"
#include "VyrPlane.h"
#include "VyrPointOnCurve.h"
#include "VyrPointOnEdgeCurve.h"
#include "VyrPointOnSurface.h"
#include "VyrSimCurve.h"
#include "VyrTolerance.h"

namespace {

// A parameter of the surface itself, or one that tells no surface.
bool IsPlaceOn(const VyrSurface* surface, const VyrSurParam& param) {
  return VyrIsFinite(param.GetU()) && VyrIsFinite(param.GetV()) &&
         (!param.GetReference() || param.GetReference() == surface);
}

// Up to one turn; a full turn is one to the last bit.
bool FitTurn(double start, double& end, double epsilon) {
  // Written with negations so that a NaN fails too, since comparisons with it are false.
  if (!(start < end) || !(end - start <= Vyr2PI + epsilon)) return false;
  // The end is moved, never the start: from 1 to a hair less or more than 1 + 2 pi becomes exactly
  // 1 + 2 pi.
  if (end - start >= Vyr2PI - epsilon) end = start + Vyr2PI;
  return true;
}

// Brings the knots near the length of the curve, which a surface may lead into space.
void FitToLength(VyrNurbsBasis& basis, const VyrNurbsPoles& poles, const VyrSurface* surface) {
  // Chords cut corners, so the length comes out slightly short on a bent curve. That is enough
  // here, as the knots need only be near it.
  constexpr int kChords = 8;
  const auto eval = [&](double t) {
    VyrNurbsPole at;
    basis.EvalCurve(poles, t, 0, &at);
    // With a surface the poles are parameters, x being U and y being V, and the surface turns them
    // into a point in space. Without one they are the point itself.
    return surface ? surface->EvalPoint({at.x, at.y}) : VyrMathPoint(at.x, at.y, at.z);
  };
  const std::vector<double> breaks = basis.GetBreaks();
  double length = 0;
  VyrMathPoint last = eval(breaks.front());
  for (std::size_t span = 1; span < breaks.size(); ++span) {
    for (int i = 1; i <= kChords; ++i) {
      // At the last chord the factor is 1 and std::lerp gives the break itself, so each span ends
      // exactly where the next begins.
      const VyrMathPoint next = eval(std::lerp(breaks[span - 1], breaks[span], double(i) / kChords));
      length += last.DistanceTo(next);
      last = next;
    }
  }
  // Changes the caller's basis in place, so it must happen before the curve is made from it. The
  // poles stay as they are.
  basis.FitTo(length);
}

// Curves of another factory or with nothing in common, and limits that are not on them, make no edge curve.
template <class EdgeCurve, class... Arguments>
EdgeCurve* MakeOrNull(Arguments&&... arguments) {
  // Only input errors turn into null; other exceptions, such as lack of memory, pass through to
  // the caller. When the constructor throws, the language frees the memory that new took.
  try {
    return new EdgeCurve(std::forward<Arguments>(arguments)...);
  } catch (const VyrKroInputError&) {
    return nullptr;
  }
}

// The limits are as many as the curves; null means their own.
VyrSimCurve* TieCurves(VyrGeoFactory* factory, const VyrListPtrVyrCurve& curves, const VyrCrvLimits* limits,
                       const std::vector<short>& senses) {
  // Shared by the makers of edge curves and of simultaneous curves. Senses come in ready and must
  // match the curves one to one, as the limits do.
  std::vector<VyrCrvLimits> ranges;
  for (VyrCurve* curve : curves) {
    // Must come before the limits are asked of the curve. One null in the list makes the whole
    // result null.
    if (!curve) return nullptr;
    // The number of ranges gathered so far is the index of this curve: the first curve reads
    // limits[0], the second limits[1].
    ranges.push_back(limits ? limits[ranges.size()] : curve->GetLimits());
  }
  // Whether the curves belong to this factory is not asked here; an input error from the
  // constructor becomes null.
  return ranges.empty() ? nullptr : MakeOrNull<VyrSimCurve>(factory, curves, ranges, senses);
}

}  // namespace

VyrCartesianPoint* VyrGeoFactory::CreateCartesianPoint(const VyrMathPoint& at) {
  return VyrIsFinite(at) ? new VyrCartesianPoint(this, at) : nullptr;
}

VyrPointOnCurve* VyrGeoFactory::CreatePointOnCurve(VyrCurve* curve, const VyrCrvParam& at) {
  if (!VyrIsIn(this, curve) || at.IsUnset() || !VyrIsFinite(at.GetParam())) return nullptr;
  const auto* edgeCurve = dynamic_cast<const VyrEdgeCurve*>(curve);
  // On an edge curve the caller may give the parameter of a member. It is turned into the edge
  // curve's own, so the point is stored on the curve that was asked for; on other curves it is
  // taken as given.
  const VyrCrvParam own = edgeCurve ? edgeCurve->ConvertParam(at, edgeCurve) : at;
  return own.IsOnCurve(curve) ? new VyrPointOnCurve(this, curve, own) : nullptr;
}

VyrPointOnSurface* VyrGeoFactory::CreatePointOnSurface(VyrSurface* surface, const VyrSurParam& at) {
  return VyrIsIn(this, surface) && IsPlaceOn(surface, at) ? new VyrPointOnSurface(this, surface, at) : nullptr;
}

VyrPointOnEdgeCurve* VyrGeoFactory::CreatePointOnEdgeCurve(VyrEdgeCurve* edgeCurve, VyrCurve* on,
                                                           const VyrCrvParam& at) {
  // The two arguments serve as arrays of length one. Their addresses hold only for the duration of
  // the call.
  return CreatePointOnEdgeCurve(edgeCurve, 1, &on, &at);
}

// A parameter given on another curve of the edge curve is meant on this one.
VyrPointOnEdgeCurve* VyrGeoFactory::CreatePointOnEdgeCurve(VyrEdgeCurve* edgeCurve, int count, VyrCurve* const* curves,
                                                           const VyrCrvParam* params) {
  if (!VyrIsIn(this, edgeCurve) || count < 1 || !curves || !params) return nullptr;
  // Runs parallel to the curves: entry i is the parameter on curves[i], which the constructor
  // relies on.
  VyrFewList<VyrCrvParam, 2> own;
  bool isPlace = false;
  for (int i = 0; i < count; ++i) {
    if (!VyrIsIn(this, curves[i]) || !VyrIsFinite(params[i].GetParam())) return nullptr;
    // A parameter that already lies on its curve is kept unchanged, so no accuracy is lost by
    // converting it.
    own.push_back(params[i].IsOnCurve(curves[i]) ? params[i] : edgeCurve->ConvertParam(params[i], curves[i]));
    if (own.back().IsUnset()) return nullptr;
    // One parameter that converts to the edge curve itself is enough. If the first of two does not
    // and the second does, the point is still made; if neither does, the answer is null. Each one
    // must still be valid on its own curve.
    isPlace = isPlace || !edgeCurve->ConvertParam(own.back(), edgeCurve).IsUnset();
  }
  return isPlace ? new VyrPointOnEdgeCurve(this, edgeCurve, count, curves, own.begin()) : nullptr;
}

VyrMacroPoint* VyrGeoFactory::CreateMacroPoint(const VyrListPtrVyrPoint& points) {
  const auto isHere = [this](const VyrPoint* point) { return VyrIsIn(this, point); };
  // An empty list passes, as the default argument needs, and gives a macro point without points. A
  // single point that is not in this factory makes the answer null.
  return std::all_of(points.begin(), points.end(), isHere) ? new VyrMacroPoint(this, points) : nullptr;
}

VyrLine* VyrGeoFactory::CreateLine(const VyrMathPoint& start, const VyrMathPoint& end) {
  const double length = start.DistanceTo(end);
  // The tests for finite points are needed beside the length: a NaN length is not smaller than or
  // equal to anything and would pass the last test.
  if (!VyrIsFinite(start) || !VyrIsFinite(end) || length <= GetTolerance().GetSmallLength()) return nullptr;
  // The limits run from 0 to the distance: between (0, 0, 0) and (3, 4, 0) they are 0 and 5.
  return new VyrLine(this, VyrMathLine(start, end), 0, length);
}

VyrLine* VyrGeoFactory::CreateLine(const VyrMathPoint& through, const VyrMathDirection& direction) {
  if (!VyrIsFinite(through) || !VyrIsFinite(direction)) return nullptr;
  return new VyrLine(this, VyrMathLine(through, direction), -GetInfinite(), GetInfinite());
}

VyrCircle* VyrGeoFactory::CreateCircle(const VyrMathPlane& plane, double radius, double start, double end) {
  const VyrTolerance& tolerance = GetTolerance();
  // FitTurn may move the end, and the circle below is made with the moved one. Angles must rise
  // here: 3 to 1 gives null, and so does 0 to 7, which is more than a turn.
  if (!VyrIsFinite(plane) || !VyrIsFinite(radius) || radius <= tolerance.GetSmallLength() ||
      !FitTurn(start, end, tolerance.GetAngularEpsilon())) {
    return nullptr;
  }
  const VyrMathCircle circle(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), radius);
  return new VyrCircle(this, circle, start, end);
}

VyrPLine* VyrGeoFactory::CreatePLine(VyrSurface* surface, const VyrSurParam& from, const VyrSurParam& to) {
  if (!VyrIsIn(this, surface) || !IsPlaceOn(surface, from) || !IsPlaceOn(surface, to)) return nullptr;
  // The distance is measured in the parameter plane, so two places that meet in space across the
  // seam of a closed surface still make a line.
  return from.DistanceTo(to) > GetTolerance().GetSmallLength() ? new VyrPLine(this, surface, from, to) : nullptr;
}

VyrPCircle* VyrGeoFactory::CreatePCircle(VyrPlane* plane, const VyrSurParam& centre, double radius, double start,
                                         double end) {
  const VyrTolerance& tolerance = GetTolerance();
  // FitTurn takes only rising angles, so the pair is sorted for the test and put back in order
  // below. From 3 to 1 it is tested as 1 to 3 and made as 3 to 1. Equal angles fail.
  double low = std::min(start, end), high = std::max(start, end);
  if (!VyrIsIn(this, plane) || !IsPlaceOn(plane, centre) || !VyrIsFinite(radius) ||
      radius <= tolerance.GetSmallLength() || !FitTurn(low, high, tolerance.GetAngularEpsilon())) {
    return nullptr;
  }
  // For a clockwise full turn the larger angle is the start, so there it is the start that was
  // fitted, not the end.
  return start < end ? new VyrPCircle(this, plane, centre, radius, low, high)
                     : new VyrPCircle(this, plane, centre, radius, high, low);
}

VyrPLine* VyrGeoFactory::CreateIsoparametric(VyrSurface* surface, int kind, const VyrSurParam& through) {
  // The surface is read below, so null is caught here; whether it belongs to this factory is left
  // to CreatePLine.
  if (!surface || !IsPlaceOn(surface, through) || (kind != VyrIsoU && kind != VyrIsoV)) return nullptr;
  // Begins with two opposite corners of the limits and then gives both ends the same fixed
  // parameter. With U from 0 to 10 and V from 0 to 5, constant U through (4, 2) runs from (4, 0)
  // to (4, 5). The other parameter of the place has no effect on the line, though it must be
  // finite.
  VyrSurParam from = surface->GetLimits().GetLow(), to = surface->GetLimits().GetHigh();
  if (kind == VyrIsoU) {
    from.SetU(through.GetU());
    to.SetU(through.GetU());
  } else {
    from.SetV(through.GetV());
    to.SetV(through.GetV());
  }
  return CreatePLine(surface, from, to);
}

VyrEdgeCurve* VyrGeoFactory::CreateEdgeCurve(const VyrListPtrVyrCurve& curves, const VyrCrvLimits* limits,
                                             const short* orientations, double gap) {
  if (!VyrIsDistance(gap)) return nullptr;
  // Tried only when the caller leaves both limits and orientations open. When it answers null, the
  // curves are tied by the general way below with their own limits and orientation 1.
  if (VyrEdgeCurve* const made = limits || orientations ? nullptr : VyrSimCurve::CreateFromEnds(this, curves)) {
    return made;
  }
  std::vector<short> senses(curves.Size(), 1);
  if (orientations) senses.assign(orientations, orientations + curves.Size());
  return TieCurves(this, curves, limits, senses);
}

VyrSimCurve* VyrGeoFactoryProtected::CreateSimCurve(VyrCurve* curve, const VyrCrvLimits* limits) {
  // A null curve needs no test of its own, as TieCurves answers null for it.
  return TieCurves(static_cast<VyrGeoFactory*>(this), {curve}, limits, {1});
}

VyrSimCurve* VyrGeoFactoryProtected::CreateSimCurve(const VyrListPtrVyrCurve& curves, const VyrRawCollint& orientations,
                                                    double tolerance) {
  // The counts are compared here because the orientations come as a list of their own and
  // TieCurves does not compare them with the curves.
  if (orientations.Size() != curves.Size() || !VyrIsDistance(tolerance)) return nullptr;
  const std::vector<short> senses(orientations.begin(), orientations.end());
  return TieCurves(static_cast<VyrGeoFactory*>(this), curves, nullptr, senses);
}

VyrMergedCurve* VyrGeoFactoryProtected::CreateMergedCurve(VyrCurve* first, const VyrCrvLimits& firstLimits,
                                                          VyrCurve* second, const VyrCrvLimits& secondLimits,
                                                          VyrMathSetOfPointsND* params, double gap) {
  if (!VyrIsDistance(gap)) return nullptr;
  return MakeOrNull<VyrMergedCurve>(static_cast<VyrGeoFactory*>(this), first, firstLimits, second, secondLimits,
                                    params);
}

VyrMergedCurve* VyrGeoFactoryProtected::CreateMergedCurve(VyrCurve* first, VyrCurve* second) {
  // Null must be caught here, before the limits are read; the other overload then does the rest.
  return first && second ? CreateMergedCurve(first, first->GetLimits(), second, second->GetLimits()) : nullptr;
}

VyrNurbsCurve* VyrGeoFactory::CreateNurbsCurve(int degree, const VyrRawColldouble& knots,
                                               const VyrRawCollint& multiplicities,
                                               const std::vector<VyrMathPoint>& points,
                                               const VyrRawColldouble* weights) {
  VyrNurbsBasis basis(degree, knots, multiplicities);
  const VyrNurbsPoles poles = VyrMakeNurbsPoles(points, weights);
  // The count follows from the knots: degree 3 with two knots of multiplicity 4 takes 8 - 3 - 1 =
  // 4 poles. The test comes before FitToLength, which evaluates the curve with these poles.
  if (static_cast<int>(poles.size()) != basis.GetNbPoles()) throw VyrKroInputError("NurbsInPoleCount");
  FitToLength(basis, poles, nullptr);
  return new VyrNurbsCurve(this, basis, poles);
}

VyrPNurbsCurve* VyrGeoFactory::CreatePNurbsCurve(VyrSurface* surface, int degree, const VyrRawColldouble& knots,
                                                 const VyrRawCollint& multiplicities,
                                                 const std::vector<VyrSurParam>& params,
                                                 const VyrRawColldouble* weights) {
  // A surface that is not in this factory gives null, while bad poles or a wrong count throw.
  // Callers have to be ready for both.
  if (!VyrIsIn(this, surface)) return nullptr;
  VyrNurbsBasis basis(degree, knots, multiplicities);
  std::vector<VyrMathPoint> points;
  for (const VyrSurParam& param : params) {
    if (!IsPlaceOn(surface, param)) throw VyrKroInputError("NurbsInPole");
    // The parameters travel as points with z = 0, so that one pole maker serves both kinds of
    // curve.
    points.emplace_back(param.GetU(), param.GetV(), 0);
  }
  const VyrNurbsPoles poles = VyrMakeNurbsPoles(points, weights);
  if (static_cast<int>(poles.size()) != basis.GetNbPoles()) throw VyrKroInputError("NurbsInPoleCount");
  // The length is taken in space, not in the parameter plane. On a cylinder of radius 10 with U as
  // an angle, a quarter turn counts as about 15.7, not 1.57.
  FitToLength(basis, poles, surface);
  return new VyrPNurbsCurve(this, surface, basis, poles);
}

VyrIntersectionCurve* VyrGeoFactory::CreateIntersectionCurve(VyrPCurve* first, const VyrCrvLimits& firstLimits,
                                                             VyrPCurve* second, const VyrCrvLimits& secondLimits,
                                                             const VyrMathSetOfPointsND& params, double gap) {
  // Nothing is tested before the constructor; what it rejects with an input error comes back as
  // null.
  return MakeOrNull<VyrIntersectionCurve>(this, first, firstLimits, second, secondLimits, params, gap);
}
