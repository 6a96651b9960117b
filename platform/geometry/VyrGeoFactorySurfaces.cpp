/*
 * Checks frames, lengths and ranges, then creates planes, canonical surfaces and NURBS surfaces
 * for this factory. Angles come in as radians and leave as arc lengths, multiplied by a radius.
 * Turn does this conversion and has to run after the radius is settled, which matters for a cone
 * whose origin is moved. Input that fails a check raises VyrKroInputError with a key for the
 * trouble. A NURBS surface is built twice: once as a trial to measure, then for good.
 */
#include <cmath>

#include "VyrCone.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrMathConstants.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

// Makers of surfaces. Whatever is wrong with the input is found before anything is made.

namespace {

// Long enough to have a direction.
void RequirePositive(double length, const char* key) {
  // The comparison is negated so that NaN, for which it is false, is refused too.
  if (!(length > VyrGetDefaultTolerance().GetSmallLength()) || !VyrIsFinite(length)) throw VyrKroInputError(key);
}

template <class Frame>
void RequireFrame(const Frame& frame) {
  if (!VyrIsFinite(frame)) throw VyrKroInputError("SurfaceInFrame");
}

void RequireRange(double low, double high, const char* key) {
  if (!(low < high) || !VyrIsFinite(low) || !VyrIsFinite(high)) throw VyrKroInputError(key);
}

// Range of angles as parameters; a full turn is one to the last bit.
struct Turn {
  double low, high;

  Turn(const VyrGeoFactory& factory, double start, double end, double radius) {
    RequireRange(start, end, "SurfaceInAngles");
    const double rest = Vyr2PI - (end - start), equal = factory.GetTolerance().GetAngularEpsilon();
    if (rest < -equal) throw VyrKroInputError("SurfaceInMoreThanOneTurn");
    low = start * radius;
    // With start 1 and radius 2 a full turn runs from 2 to 2 + 4 pi. Taking the high end from the
    // low one keeps rounding in the given end angle out of the period.
    high = rest <= equal ? low + Vyr2PI * radius : end * radius;
  }
};

// Mean length of the lines on which the other parameter is constant.
double MeasureLines(const VyrNurbsSurface& surface, int direction) {
  constexpr int kLines = 5, kChords = 8;
  const std::vector<double> breaks = surface.GetBasis(direction).GetBreaks();
  double length = 0;
  for (int line = 0; line < kLines; ++line) {
    // The five lines lie at 0.1, 0.3, 0.5, 0.7 and 0.9 of the other parameter's range, clear of
    // the borders, where a side may have shrunk to a point.
    const VyrSurParam across = surface.GetMaxLimits().GetParam((line + 0.5) / kLines, (line + 0.5) / kLines);
    const auto eval = [&](double t) {
      return surface.EvalPoint(direction == 1 ? VyrSurParam(t, across.GetV()) : VyrSurParam(across.GetU(), t));
    };
    VyrMathPoint last = eval(breaks[0]);
    // Chords start afresh at each break, so a kink there is not cut across; three breaks give 16
    // chords per line.
    for (std::size_t span = 1; span < breaks.size(); ++span) {
      for (int i = 1; i <= kChords; ++i) {
        const VyrMathPoint next = eval(std::lerp(breaks[span - 1], breaks[span], double(i) / kChords));
        length += last.DistanceTo(next);
        last = next;
      }
    }
  }
  return length / kLines;
}

}  // namespace

VyrPlane* VyrGeoFactory::CreatePlane(const VyrMathPlane& plane) {
  RequireFrame(plane);
  return new VyrPlane(this, plane);
}

VyrPlane* VyrGeoFactory::CreatePlane(const VyrMathPoint& origin, const VyrMathPoint& first,
                                     const VyrMathPoint& second) {
  return CreatePlane(VyrMathPlane(origin, first - origin, second - origin));
}

VyrCylinder* VyrGeoFactory::CreateCylinder(const VyrMathAxis& axis, double radius, double startAngle, double endAngle,
                                           double low, double high) {
  RequireFrame(axis);
  RequirePositive(radius, "SurfaceInRadius");
  RequireRange(low, high, "SurfaceInHeights");
  const Turn turn(*this, startAngle, endAngle, radius);
  return new VyrCylinder(this, axis, radius, {{turn.low, low}, {turn.high, high}});
}

VyrCone* VyrGeoFactory::CreateCone(const VyrMathAxis& axis, double radius, double halfAngle, double startAngle,
                                   double endAngle, double low, double high) {
  RequireFrame(axis);
  if (!VyrIsDistance(radius)) throw VyrKroInputError("SurfaceInRadius");
  const double flat = GetTolerance().GetAngularEpsilon();
  if (!(halfAngle > flat && halfAngle < VyrPIBY2 - flat)) throw VyrKroInputError("SurfaceInConeAngle");
  RequireRange(low, high, "SurfaceInHeights");
  // An origin at the apex moves up to the end of the cone: there U has a scale.
  VyrMathAxis frame = axis;
  if (radius <= GetTolerance().GetSmallLength()) {
    // With low 0, high 10 and a half angle of 30 degrees the origin climbs 8.66, the radius
    // becomes 5 and the range -10 to 0. High has to be positive, or there would be no wide end to
    // move to.
    RequirePositive(high, "SurfaceInPastApex");
    const VyrMathVector up = axis.GetThirdDirection() * (high * std::cos(halfAngle));
    frame = VyrMathAxis(axis.GetOrigin() + up, axis.GetFirstDirection(), axis.GetSecondDirection(),
                        axis.GetThirdDirection());
    radius = high * std::sin(halfAngle);
    low -= high;
    high = 0;
  }
  const double apex = -radius / std::sin(halfAngle);
  // V runs along the slant, which puts the apex at -radius / sin(halfAngle). A low end past it by
  // no more than the resolution is accepted and pulled back to it when the cone is made.
  if (low < apex - GetResolution() || high <= apex) throw VyrKroInputError("SurfaceInPastApex");
  const Turn turn(*this, startAngle, endAngle, radius);
  return new VyrCone(this, frame, radius, halfAngle, {{turn.low, std::max(low, apex)}, {turn.high, high}});
}

VyrSphere* VyrGeoFactory::CreateSphere(const VyrMathAxis& axis, double radius, double uStart, double uEnd, double vLow,
                                       double vHigh) {
  RequireFrame(axis);
  RequirePositive(radius, "SurfaceInRadius");
  RequireRange(vLow, vHigh, "SurfaceInAngles");
  const double equal = GetTolerance().GetAngularEpsilon();
  if (vLow < -VyrPIBY2 - equal || vHigh > VyrPIBY2 + equal) throw VyrKroInputError("SurfaceInPastPole");
  const Turn turn(*this, uStart, uEnd, radius);
  // Ends close to a pole are set exactly on it, so that no tiny hole is left there.
  vLow = vLow < -VyrPIBY2 + equal ? -VyrPIBY2 : vLow;
  vHigh = vHigh > VyrPIBY2 - equal ? VyrPIBY2 : vHigh;
  return new VyrSphere(this, axis, radius, {{turn.low, vLow * radius}, {turn.high, vHigh * radius}});
}

VyrTorus* VyrGeoFactory::CreateTorus(const VyrMathAxis& axis, double major, double minor, double uStart, double uEnd,
                                     double vStart, double vEnd) {
  RequireFrame(axis);
  RequirePositive(major, "SurfaceInRadius");
  RequirePositive(minor, "SurfaceInRadius");
  // Each turn has its own radius: with major 5 and minor 2, full turns span 10 pi in U and 4 pi in
  // V.
  const Turn u(*this, uStart, uEnd, major), v(*this, vStart, vEnd, minor);
  return new VyrTorus(this, axis, major, minor, {{u.low, v.low}, {u.high, v.high}});
}

VyrNurbsSurface* VyrGeoFactory::CreateNurbsSurface(int uDegree, const VyrRawColldouble& uKnots,
                                                   const VyrRawCollint& uMultiplicities, int vDegree,
                                                   const VyrRawColldouble& vKnots, const VyrRawCollint& vMultiplicities,
                                                   const std::vector<VyrMathPoint>& points,
                                                   const VyrRawColldouble* weights) {
  VyrNurbsBasis u(uDegree, uKnots, uMultiplicities), v(vDegree, vKnots, vMultiplicities);
  // A net of 4 by 3 poles needs 12 points.
  if (points.size() != std::size_t(u.GetNbPoles()) * v.GetNbPoles()) throw VyrKroInputError("NurbsInPoleCount");
  const VyrNurbsPoles poles = VyrMakeNurbsPoles(points, weights);
  // The trial belongs to no factory and lives only for this call. It supplies the lengths for
  // FitTo, which has to run before the final surface takes the two bases.
  const VyrNurbsSurface trial(nullptr, u, v, poles);
  u.FitTo(MeasureLines(trial, 1));
  v.FitTo(MeasureLines(trial, 2));
  return new VyrNurbsSurface(this, u, v, poles);
}
