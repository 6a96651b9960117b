/*
 * Derives surfaces from curves and other surfaces by offset, extrusion, revolution and blending.
 * The sweeps first take a Profile of the curve; a line or circle is tried as a simple shape, and
 * where a helper answers null the general surface is built on the curve itself. Offsets of curved
 * canonical surfaces go through Ranges, which turns arc lengths back into angles, and GrowRadius,
 * which decides the sign. Simple results come from the factory's own makers, so their checks apply
 * and their errors pass through.
 */
#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <utility>

#include "VyrChamferSurface.h"
#include "VyrCone.h"
#include "VyrCreaseAngle.h"
#include "VyrCurve.h"
#include "VyrCylinder.h"
#include "VyrErrors.h"
#include "VyrExtrusionSurface.h"
#include "VyrFilletSurface.h"
#include "VyrGeoFactory.h"
#include "VyrGeoInput.h"
#include "VyrMathCircle.h"
#include "VyrMathConstants.h"
#include "VyrMathLine.h"
#include "VyrOffsetSurface.h"
#include "VyrPCurve.h"
#include "VyrPlane.h"
#include "VyrRevolutionSurface.h"
#include "VyrSphere.h"
#include "VyrTolerance.h"
#include "VyrTorus.h"

// Makers of surfaces that rest on other geometry. Where the result is a plane or a canonical surface, that is what they
// make: later work recognises these by their type.

namespace {

void RequirePart(const VyrGeoFactory* factory, const VyrGeometry* part) {
  if (!part) throw VyrKroInputError("SurfaceInNoGeometry");
  // Compared by address: geometry of another factory is refused even if that one has the same
  // scale.
  if (part->GetFactory() != factory) throw VyrKroInputError("SurfaceInForeignGeometry");
}

void RequireRange(double low, double high) {
  if (!(low < high) || !VyrIsFinite(low) || !VyrIsFinite(high)) throw VyrKroInputError("SurfaceInRange");
}

// A profile whose shape is a line or a circle, as it is limited.
struct Profile {
  std::unique_ptr<VyrMathCurve> shape;
  // These two point into shape and hold as long as it does. Both stay null for a curve of another
  // kind, which sends the sweeps to the general surface.
  const VyrMathLine* line = nullptr;
  const VyrMathCircle* circle = nullptr;
  VyrMathPoint start, middle, end;
  VyrMathVector tangent;  // at the start
  bool isClosed;
  double low, high;

  explicit Profile(const VyrCurve& curve) : shape(curve.GetMathCurve()), isClosed(curve.IsClosed()) {
    if (shape && shape->IsATypeOf(VyrMathLine::kTypeId)) line = static_cast<const VyrMathLine*>(shape.get());
    if (shape && shape->IsATypeOf(VyrMathCircle::kTypeId)) circle = static_cast<const VyrMathCircle*>(shape.get());
    const VyrCrvLimits limits = curve.GetLimits();
    low = limits.GetLow().GetParam();
    high = limits.GetHigh().GetParam();
    VyrCrvEvalLocal local;
    curve.EvalAt(low, 1, local);
    start = local.point;
    tangent = local.d1;
    // On a closed profile start and end coincide; the middle then supplies a second, distinct
    // point for finding the half-plane.
    curve.EvalAt(0.5 * (low + high), 0, local);
    middle = local.point;
    curve.EvalAt(high, 0, local);
    end = local.point;
  }

  // Angles of its ends in a frame around the circle's centre, the lower one first, whatever the sense of the profile.
  void GetAngles(const VyrMathVector& first, const VyrMathVector& second, double& from, double& to) const {
    const auto angle = [&](const VyrMathPoint& point) {
      const VyrMathVector v = point - circle->GetCenter();
      return std::atan2(v * second, v * first);
    };
    const VyrMathVector outwards = start - circle->GetCenter();
    // The bracket is outwards turned a quarter left in the frame. For a start at (1, 0) it is (0,
    // 1), so a tangent of (0, 1) means anticlockwise and the start gives the lower angle; a
    // tangent of (0, -1) swaps the ends.
    const bool isLeft = tangent * (second * (outwards * first) - first * (outwards * second)) > 0;
    from = angle(isLeft ? start : end);
    to = angle(isLeft ? end : start);
    // The result of atan2 jumps at half a turn: an arc from 170 to 190 degrees yields 170 and
    // -170, and the added turn restores 190. On a closed profile both angles are nearly equal, in
    // either order, so the end is set from the start outright.
    if (isClosed || to <= from) to = isClosed ? from + Vyr2PI : to + Vyr2PI;
  }
};

// The heights of a canonical surface hold 0.
VyrCylinder* MakeCylinder(VyrGeoFactory& factory, const VyrMathAxis& frame, double radius, double startAngle,
                          double endAngle, double low, double high) {
  // A range of 3 to 8 moves the origin up by 3 and becomes 0 to 5; -8 to -3 becomes -5 to 0; -2 to
  // 4 stays.
  const double shift = low > 0 ? low : high < 0 ? high : 0;
  const VyrMathAxis moved(frame.GetOrigin() + frame.GetThirdDirection() * shift, frame.GetFirstDirection(),
                          frame.GetSecondDirection(), frame.GetThirdDirection());
  return factory.CreateCylinder(moved, radius, startAngle, endAngle, low - shift, high - shift);
}

VyrSurface* ExtrudeLine(VyrGeoFactory& factory, const Profile& profile, const VyrMathDirection& direction) {
  return factory.CreatePlane(VyrMathPlane(profile.start, profile.line->GetDirection(), direction));
}

// Only a circle across its direction makes a cylinder.
VyrSurface* ExtrudeCircle(VyrGeoFactory& factory, const Profile& profile, const VyrMathDirection& direction, double low,
                          double high) {
  const VyrMathPlane& plane = profile.circle->GetPlane();
  // Slope is the sine of the tilt, and slope times reach the sideways drift at the far end. For 2
  // to 10 the reach is 10, not 8, as the drift counts from the circle itself, which lies at 0.
  const double slope = (plane.GetNormal() ^ direction).Norm(), reach = std::max({-low, high, high - low});
  if (slope * reach > factory.GetTolerance().GetLengthTolerance()) return nullptr;
  const bool isUp = plane.GetNormal() * direction > 0;
  const VyrMathAxis frame(plane.GetOrigin(), plane.GetFirstDirection(), plane.GetSecondDirection(), plane.GetNormal());
  double from, to;
  profile.GetAngles(frame.GetFirstDirection(), frame.GetSecondDirection(), from, to);
  // Heights are counted along the circle's normal. If that opposes the direction, 2 to 10 turns
  // into -10 to -2.
  return MakeCylinder(factory, frame, profile.circle->GetRadius(), from, to, isUp ? low : -high, isUp ? high : -low);
}

// The half-plane of an axis in which a profile lies.
struct HalfPlane {
  VyrMathPoint origin;
  VyrMathVector axis, outwards;

  // Signed: a point beyond the axis has a negative radius. FindHalfPlane relies on this.
  double GetRadius(const VyrMathPoint& point) const { return (point - origin) * outwards; }
  double GetHeight(const VyrMathPoint& point) const { return (point - origin) * axis; }
  VyrMathAxis GetFrame(double height, double sense = 1) const {
    // A negative sense reverses the second and third directions together, which keeps the frame
    // right-handed.
    return {origin + axis * height, outwards, (axis ^ outwards) * sense, axis * sense};
  }
};

// As far beside the axis as this, a point stands still in a turn.
double GetReachOfAxis(const VyrGeoFactory& factory) {
  return factory.GetTolerance().GetResolution() / 2;
}

std::optional<HalfPlane> FindHalfPlane(const VyrGeoFactory& factory, const Profile& profile, const VyrMathAxis& axis) {
  const double tolerance = factory.GetTolerance().GetLengthTolerance();
  const VyrMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  HalfPlane half{axis.GetOrigin(), axis.GetThirdDirection(), {}};
  for (const VyrMathPoint& point : {profile.start, profile.middle, profile.end}) {
    const VyrMathVector outwards = point - line.Project(point);
    // The farthest of the three points gives the direction, since one close to the axis would give
    // a poor one or none.
    if (outwards.Norm() > half.outwards.Norm()) half.outwards = outwards;
  }
  if (half.outwards.Normalize() <= tolerance) return {};
  const VyrMathVector across = half.axis ^ half.outwards;
  for (const VyrMathPoint& point : {profile.start, profile.middle, profile.end}) {
    // This settles it for a line but not for a circle: its arc may cross the axis between the
    // points, and a closed one offers only two. RevolveCircle checks the rest.
    if (std::abs((point - half.origin) * across) > tolerance || half.GetRadius(point) < -GetReachOfAxis(factory))
      return {};
  }
  return half;
}

// A line turns into a cylinder, a plane or a cone, unless it is skew to the axis or crosses it.
VyrSurface* RevolveLine(VyrGeoFactory& factory, const Profile& profile, const HalfPlane& half, double start,
                        double end) {
  const double tolerance = factory.GetTolerance().GetLengthTolerance();
  const double radii[2] = {half.GetRadius(profile.start), half.GetRadius(profile.end)};
  const double heights[2] = {half.GetHeight(profile.start), half.GetHeight(profile.end)};
  const double widening = radii[1] - radii[0], rise = heights[1] - heights[0];
  // Past this test the widening exceeds the tolerance, so the sine that divides further down is
  // not zero.
  if (std::abs(widening) <= tolerance) {
    const auto [low, high] = std::minmax(heights[0], heights[1]);
    return MakeCylinder(factory, half.GetFrame(0), 0.5 * (radii[0] + radii[1]), start, end, low, high);
  }
  if (std::abs(rise) <= tolerance) {
    return factory.CreatePlane(
        VyrMathPlane(half.origin + half.axis * heights[0], half.outwards, half.axis ^ half.outwards));
  }
  // The frame stands at the wide end and points there; turned over, it counts angles the other way.
  const int wide = widening > 0 ? 1 : 0;
  const double sense = widening * rise > 0 ? 1 : -1;
  const double halfAngle = std::atan2(std::abs(widening), std::abs(rise));
  // Radii 2 and 5 over a rise of 4 give a half angle of 36.87 degrees and a slant of 5, with the
  // apex 8.33 away. The minimum matters where the line ends a hair beyond the axis: the full slant
  // would then pass the apex.
  const double length = std::min(std::hypot(widening, rise), radii[wide] / std::sin(halfAngle));
  return factory.CreateCone(half.GetFrame(heights[wide], sense), radii[wide], halfAngle, sense > 0 ? start : -end,
                            sense > 0 ? end : -start, -length, 0);
}

// A circle in a plane through the axis turns into a sphere or a torus, unless it crosses the axis.
VyrSurface* RevolveCircle(VyrGeoFactory& factory, const Profile& profile, const HalfPlane& half, double start,
                          double end) {
  const double tolerance = factory.GetTolerance().GetLengthTolerance(), radius = profile.circle->GetRadius();
  const VyrMathVector normal = profile.circle->GetPlane().GetNormal(), across = half.axis ^ half.outwards;
  if ((normal ^ across).Norm() * radius > tolerance) return nullptr;
  const double distance = half.GetRadius(profile.circle->GetCenter());
  const VyrMathAxis frame = half.GetFrame(half.GetHeight(profile.circle->GetCenter()));
  double from, to;
  // Angle 0 points away from the axis and a quarter turn points along it, so the results serve as
  // latitudes of a sphere or as tube angles of a torus.
  profile.GetAngles(half.outwards, half.axis, from, to);
  if (const double still = GetReachOfAxis(factory); std::abs(distance) <= still) {
    // This is the angle that the small distance spans at the circle's radius. An arc past a pole
    // by no more is clamped to it; one that goes further reaches the other side of the axis and is
    // left to the general surface.
    const double equal = still / radius;
    if (from < -VyrPIBY2 - equal || to > VyrPIBY2 + equal) return nullptr;
    return factory.CreateSphere(frame, radius, start, end, std::max(from, -VyrPIBY2), std::min(to, VyrPIBY2));
  }
  if (distance < radius) {
    // The arc has to stay away from the part beyond the axis.
    const double crossing = std::acos(std::clamp(-distance / radius, -1.0, 1.0));
    // Distance 1 and radius 2 put the crossing at 120 degrees either way, where 1 + 2 cos(angle)
    // is 0. The clamp above keeps acos defined for a centre far beyond the axis, which this test
    // then refuses.
    if (from < -crossing || to > crossing || distance < 0) return nullptr;
  }
  return factory.CreateTorus(frame, distance, radius, start, end, from, to);
}

double GetLargestDistance(const VyrCurve& curve, const Profile& profile, const VyrMathLine& axis) {
  constexpr int kPlaces = 16;
  std::vector<double> breaks{profile.low};
  curve.GetBreaks(profile.low, profile.high, breaks);
  breaks.push_back(profile.high);
  double farthest = 0;
  VyrCrvEvalLocal local;
  for (std::size_t i = 1; i < breaks.size(); ++i) {
    // Each stretch is sampled at 17 places, both ends included, so corners at the breaks are met
    // exactly.
    for (int k = 0; k <= kPlaces; ++k) {
      curve.EvalAt(std::lerp(breaks[i - 1], breaks[i], double(k) / kPlaces), 0, local);
      farthest = std::max(farthest, axis.DistanceTo(local.point));
    }
  }
  return farthest;
}

// Ranges of a canonical surface as its maker takes them.
struct Ranges {
  double lowU, lowV, highU, highV;

  Ranges(const VyrCanonicalSurface& surface, double scaleU, double scaleV) {
    surface.GetMaxLimits().GetExtremities(lowU, lowV, highU, highV);
    // On a cylinder of radius 2, U from 0 to 2 pi comes out as 0 to pi. The makers multiply by the
    // new radius again, so an offset keeps the angles and not the arc lengths.
    lowU /= scaleU, highU /= scaleU, lowV /= scaleV, highV /= scaleV;
    // Mirrored angles: 10 to 40 degrees become -40 to -10, still low before high. The exchange
    // hands out the old high end while putting the new one in place.
    if (surface.IsLeftHanded()) lowU = -std::exchange(highU, -lowU);
  }
};

// A radius after the offset. The surface's own normal may point to the centre.
double GrowRadius(const VyrSurface& surface, double radius, const VyrMathPoint& centre, double offset) {
  const VyrSurParam at = surface.GetDefaultParam();
  VyrMathVector normal;
  surface.EvalNormal(at, normal);
  // A normal towards the centre makes a positive offset shrink: radius 5 and offset 2 give 3. With
  // offset 5 nothing is left, and the offset is refused.
  radius += normal * (surface.EvalPoint(at) - centre) > 0 ? offset : -offset;
  if (!(radius > 0)) throw VyrKroInputError("SurfaceInOffsetPastCentre");
  return radius;
}

VyrMathPoint GetFootOnAxis(const VyrCanonicalSurface& surface) {
  const VyrMathLine axis(surface.GetAxis().GetOrigin(), surface.GetAxis().GetThirdDirection());
  // The foot lies at the height of the surface point, so the difference that GrowRadius tests is
  // purely radial, on a cone too.
  return axis.Project(surface.EvalPoint(surface.GetDefaultParam()));
}

VyrSurface* OffsetCylinder(VyrGeoFactory& factory, const VyrCylinder& cylinder, double offset) {
  const Ranges r(cylinder, cylinder.GetRadius(), 1);
  const double radius = GrowRadius(cylinder, cylinder.GetRadius(), GetFootOnAxis(cylinder), offset);
  return factory.CreateCylinder(cylinder.GetAxis(), radius, r.lowU, r.highU, r.lowV, r.highV);
}

// The rulings move along their normals; the frame goes to the wide end, where there is most room, and the low end stays
// before the apex.
VyrSurface* OffsetCone(VyrGeoFactory& factory, const VyrCone& cone, double offset) {
  const Ranges r(cone, cone.GetRadius(), 1);
  const double sine = std::sin(cone.GetHalfAngle()), cosine = std::cos(cone.GetHalfAngle());
  const double wide = cone.GetRadiusAt(r.highV);
  // An outward offset d moves the wide end by d cos(halfAngle) away from the axis and d
  // sin(halfAngle) down it: with 30 degrees and 2, by 1.73 and 1. Dividing the change of radius by
  // the cosine gets back the offset with the sign that GrowRadius chose.
  const double radius = GrowRadius(cone, wide, GetFootOnAxis(cone), offset * cosine),
               outwards = (radius - wide) / cosine;
  const VyrMathAxis& axis = cone.GetAxis();
  const VyrMathVector up = axis.GetThirdDirection() * (r.highV * cosine - outwards * sine);
  const VyrMathAxis frame(axis.GetOrigin() + up, axis.GetFirstDirection(), axis.GetSecondDirection(),
                          axis.GetThirdDirection());
  // An inward offset brings the apex nearer, so the old low end may now lie past it. A wide radius
  // of 3 at 30 degrees allows nothing below -6.
  return factory.CreateCone(frame, radius, cone.GetHalfAngle(), r.lowU, r.highU,
                            std::max(r.lowV - r.highV, -radius / sine), 0);
}

VyrSurface* OffsetSphere(VyrGeoFactory& factory, const VyrSphere& sphere, double offset) {
  const Ranges r(sphere, sphere.GetRadius(), sphere.GetRadius());
  const double radius = GrowRadius(sphere, sphere.GetRadius(), sphere.GetCentre(), offset);
  return factory.CreateSphere(sphere.GetAxis(), radius, r.lowU, r.highU, r.lowV, r.highV);
}

VyrSurface* OffsetTorus(VyrGeoFactory& factory, const VyrTorus& torus, double offset) {
  const Ranges r(torus, torus.GetMajorRadius(), torus.GetMinorRadius());
  const std::unique_ptr<VyrMathCurve> section(torus.CreateIsoCurve(torus.GetDefaultParam(), VyrIsoU));
  const VyrMathPoint& centre = static_cast<const VyrMathCircle&>(*section).GetCenter();
  // The normal is judged against the centre of the section circle, not against the axis, and only
  // the minor radius changes.
  const double radius = GrowRadius(torus, torus.GetMinorRadius(), centre, offset);
  return factory.CreateTorus(torus.GetAxis(), torus.GetMajorRadius(), radius, r.lowU, r.highU, r.lowV, r.highV);
}

void RequireParts(const VyrGeoFactory* factory, const VyrSurface* shape, const VyrBlendData& data) {
  RequirePart(factory, shape);
  if (!VyrIsDistance(data.radius)) throw VyrKroInputError("SurfaceInRadius");
  // Supports and contacts may be left null; the shape and each listed curve may not.
  for (int side : {0, 1}) {
    if (data.supports[side]) RequirePart(factory, data.supports[side]);
    if (data.contacts[side]) RequirePart(factory, data.contacts[side]);
  }
  for (const VyrCurve* curve : data.curves) RequirePart(factory, curve);
}

// Over a crease the normals of the two sides lead apart, and the offset would be torn there.
bool IsTorn(const VyrSurface& reference, double offset) {
  const VyrSurLimits limits = reference.GetMaxLimits();
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    std::vector<double> breaks;
    reference.GetBreaks(k + 1, low[k], high[k], breaks);
    for (const double place : breaks) {
      // Two normals of length |offset| at an angle a end 2 |offset| sin(a / 2) apart: offset 10
      // and 0.01 radians leave a gap of about 0.1. A weak crease can therefore pass for a small
      // offset and fail for a large one.
      const double gap = 2 * std::abs(offset) * std::sin(VyrGetCreaseAngle(reference, limits, k + 1, place) / 2);
      if (gap > reference.GetTolerance().GetResolution()) return true;
    }
  }
  return false;
}

}  // namespace

VyrSurface* VyrGeoFactory::CreateOffsetSurface(VyrSurface* reference, double offset) {
  RequirePart(this, reference);
  if (!VyrIsFinite(offset)) throw VyrKroInputError("SurfaceInOffset");
  VyrSurface* basic = reference->GetBasicSurface();
  if (const auto* plane = dynamic_cast<const VyrPlane*>(basic)) {
    const VyrMathPlane& frame = plane->GetMathPlane();
    return CreatePlane(VyrMathPlane(frame.GetOrigin() + frame.GetNormal() * offset, frame.GetFirstDirection(),
                                    frame.GetSecondDirection()));
  }
  if (const auto* cylinder = dynamic_cast<const VyrCylinder*>(basic)) return OffsetCylinder(*this, *cylinder, offset);
  if (const auto* cone = dynamic_cast<const VyrCone*>(basic)) return OffsetCone(*this, *cone, offset);
  if (const auto* sphere = dynamic_cast<const VyrSphere*>(basic)) return OffsetSphere(*this, *sphere, offset);
  if (const auto* torus = dynamic_cast<const VyrTorus*>(basic)) return OffsetTorus(*this, *torus, offset);
  // Offsets along a chain add up. Where the first one has turned the normal over, the second one leads back.
  if (const auto* inner = dynamic_cast<const VyrOffsetSurface*>(basic)) {
    VyrMathVector normal, below;
    const VyrSurParam at = inner->GetDefaultParam();
    if (!inner->EvalNormal(at, normal) || !inner->GetReferenceSurface()->EvalNormal(at, below)) {
      throw VyrKroInputError("SurfaceInNoNormal");
    }
    // An inner offset of 5 and a new one of 2 give 7, or 3 if the inner normal is turned against
    // the reference's. The result rests on the inner reference, so the chain does not grow deeper.
    return new VyrOffsetSurface(this, inner->GetReferenceSurface(),
                                inner->GetOffset() + (normal * below > 0 ? offset : -offset));
  }
  if (IsTorn(*reference, offset)) throw VyrKroInputError("SurfaceInCrease");
  return new VyrOffsetSurface(this, reference, offset);
}

VyrSurface* VyrGeoFactory::CreateExtrusionSurface(VyrCurve* curve, const VyrMathDirection& direction, double low,
                                                  double high) {
  RequirePart(this, curve);
  RequireRange(low, high);
  if (!VyrIsFinite(direction)) throw VyrKroInputError("SurfaceInFrame");
  const Profile profile(*curve);
  if (profile.line) {
    // The length of the cross product is the sine of the angle between the two; near 0 the line
    // would sweep no area.
    if ((profile.line->GetDirection() ^ direction).Norm() <= GetTolerance().GetAngularTolerance()) {
      throw VyrKroInputError("SurfaceInSweptAlongItself");
    }
    return ExtrudeLine(*this, profile, direction);
  }
  if (profile.circle) {
    if (VyrSurface* cylinder = ExtrudeCircle(*this, profile, direction, low, high)) return cylinder;
  }
  return new VyrExtrusionSurface(this, curve, direction, {{profile.low, low}, {profile.high, high}});
}

VyrSurface* VyrGeoFactory::CreateRevolutionSurface(VyrCurve* curve, const VyrMathAxis& axis, double start, double end) {
  RequirePart(this, curve);
  RequireRange(start, end);
  if (!VyrIsFinite(axis)) throw VyrKroInputError("SurfaceInFrame");
  const double rest = Vyr2PI - (end - start), equal = GetTolerance().GetAngularEpsilon();
  if (rest < -equal) throw VyrKroInputError("SurfaceInMoreThanOneTurn");
  if (rest <= equal) end = start + Vyr2PI;

  const Profile profile(*curve);
  const VyrMathLine line(axis.GetOrigin(), axis.GetThirdDirection());
  const double tolerance = GetTolerance().GetLengthTolerance(), reach = GetLargestDistance(*curve, profile, line);
  // A circle centred on the axis and square to it slides along itself and covers no area.
  // Multiplying by reach turns its tilt into a distance at the rim.
  const bool isTurnedInItself =
      profile.circle && line.DistanceTo(profile.circle->GetCenter()) <= tolerance &&
      (profile.circle->GetPlane().GetNormal() ^ line.GetDirection()).Norm() * reach <= tolerance;
  // Past this point reach exceeds the tolerance, so it can serve as the scale of U for the general
  // surface.
  if (reach <= tolerance || isTurnedInItself) throw VyrKroInputError("SurfaceInSweptAlongItself");

  if (profile.line || profile.circle) {
    const std::optional<HalfPlane> half = FindHalfPlane(*this, profile, axis);
    VyrSurface* simple = !half          ? nullptr
                         : profile.line ? RevolveLine(*this, profile, *half, start, end)
                                        : RevolveCircle(*this, profile, *half, start, end);
    if (simple) return simple;
  }
  // U is the angle times the largest distance found: a quarter turn with reach 10 spans about
  // 15.7.
  return new VyrRevolutionSurface(this, curve, axis, reach,
                                  {{start * reach, profile.low}, {end * reach, profile.high}});
}

VyrFilletSurface* VyrGeoFactory::CreateFilletSurface(VyrSurface* shape, const VyrBlendData& data) {
  // The parts are checked before new runs, so a refusal here leaves no surface behind.
  RequireParts(this, shape, data);
  return new VyrFilletSurface(this, shape, data);
}

VyrChamferSurface* VyrGeoFactory::CreateChamferSurface(VyrSurface* shape, const VyrBlendData& data) {
  RequireParts(this, shape, data);
  return new VyrChamferSurface(this, shape, data);
}
