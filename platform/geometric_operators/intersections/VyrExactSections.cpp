#include "VyrExactSections.h"

#include <algorithm>
#include <cmath>

#include "VyrMathVector2D.h"

namespace {

using Shape = VyrCanonicalShape;

bool AreParallel(const VyrMathVector& a, const VyrMathVector& b) {
  return (a ^ b).Norm() < kVyrParallel;
}

bool AreOrthogonal(const VyrMathVector& a, const VyrMathVector& b) {
  return std::abs(a * b) < kVyrParallel;
}

double DistanceToAxis(const VyrMathPoint& point, const VyrMathAxis& frame) {
  return ((point - frame.GetOrigin()) ^ frame.GetThirdDirection()).Norm();
}

// Line (normal * p = offset) or circle of a plane.
struct PlaneCurve {
  bool isCircle;
  VyrMathVector2D centre;  // or the line's unit normal
  double size;             // radius or offset
};

enum class Common { Places, All };

// The common points of two curves of a plane; a touch within the resolution is one point.
Common Meet(const PlaneCurve& a, const PlaneCurve& b, double resolution, std::vector<VyrMathVector2D>& places) {
  const auto perpendicular = [](const VyrMathVector2D& v) { return VyrMathVector2D(-v.GetY(), v.GetX()); };
  const double near = resolution / 100;
  if (!a.isCircle && b.isCircle) return Meet(b, a, resolution, places);
  if (!a.isCircle) {
    const double sine = a.centre.GetX() * b.centre.GetY() - a.centre.GetY() * b.centre.GetX();
    if (std::abs(sine) < kVyrParallel) {
      const double side = a.centre * b.centre > 0 ? 1 : -1;
      return std::abs(a.size - side * b.size) < near ? Common::All : Common::Places;
    }
    places.push_back(perpendicular(b.centre) * (-a.size / sine) + perpendicular(a.centre) * (b.size / sine));
    return Common::Places;
  }
  // A circle's common points with a line or another circle lie on a chord square to this direction.
  VyrMathVector2D towards;
  double until, touch, dip;
  if (b.isCircle) {
    towards = b.centre - a.centre;
    const double apart = towards.Normalize();
    // Nowhere farther from each other than the resolution: the two places where they cross part nothing.
    if (apart + std::abs(a.size - b.size) < resolution) return Common::All;
    if (apart < near) return Common::Places;
    // Signed height of the gap between the circles, outside or inside one another.
    const double outside = apart - a.size - b.size, inside = std::abs(a.size - b.size) - apart;
    if (std::max(outside, inside) > resolution) return Common::Places;
    dip = -std::max(outside, inside);
    until = (apart * apart + a.size * a.size - b.size * b.size) / (2 * apart);
    touch = outside > inside ? a.size + outside / 2 : a.size > b.size ? a.size - inside / 2 : -a.size - inside / 2;
  } else {
    towards = b.centre;
    until = touch = b.size - a.centre * towards;
    dip = a.size - std::abs(until);
    if (dip < -resolution) return Common::Places;
  }
  // Circles that dip in by less than the resolution still cross in two places well apart, unless rounding tells it.
  const double square = a.size * a.size - until * until;
  if (square < resolution * resolution || dip < kVyrTouching * resolution) {
    places.push_back(a.centre + towards * touch);
    return Common::Places;
  }
  const VyrMathVector2D foot = a.centre + towards * until;
  const VyrMathVector2D half = perpendicular(towards) * std::sqrt(square);
  places.push_back(foot - half);
  places.push_back(foot + half);
  return Common::Places;
}

// The curve that a shape traces in the half-plane beside an axis: (distance from the axis, height above the origin).
// False when the shape is not turned about that axis.
bool GetMeridian(const Shape& shape, const VyrMathAxis& axis, double resolution, PlaneCurve& meridian) {
  const VyrMathVector& up = axis.GetThirdDirection();
  const double height = (shape.frame.GetOrigin() - axis.GetOrigin()) * up;
  const bool centred = DistanceToAxis(shape.frame.GetOrigin(), axis) < resolution / 100;
  const bool along = AreParallel(shape.frame.GetThirdDirection(), up);
  const double sense = shape.frame.GetThirdDirection() * up > 0 ? 1 : -1;
  switch (shape.kind) {
    case Shape::Plane:
      // The height where the plane cuts the axis.
      meridian = {false, {0, 1}, height};
      return along;
    case Shape::Cylinder:
      meridian = {false, {1, 0}, shape.radius};
      return along && centred;
    case Shape::Cone: {
      const double slope = sense * shape.slope, length = std::hypot(1, slope);
      meridian = {false, {1 / length, -slope / length}, (shape.radius - slope * height) / length};
      return along && centred;
    }
    case Shape::Sphere:
      meridian = {true, {0, height}, shape.radius};
      return centred;
    case Shape::Torus:
      meridian = {true, {shape.radius, height}, shape.minor};
      return along && centred;
    default:
      return false;
  }
}

VyrExactCurve MakeCircle(const VyrMathAxis& frame, double radius) {
  return {true, frame, radius};
}

VyrExactCurve MakeLine(const VyrMathPoint& through, const VyrMathVector& direction) {
  return {false, VyrMathAxis::FromNormal(through, direction), 0};
}

// Both shapes turned about one axis: each common point of their meridians is a circle.
bool FindCoaxial(const Shape& a, const Shape& b, double resolution, VyrExactSections& sections) {
  VyrMathAxis axis = a.frame;
  if (a.kind == Shape::Sphere) {
    axis = b.frame;
    if (b.kind == Shape::Sphere) {
      const VyrMathVector between = b.frame.GetOrigin() - a.frame.GetOrigin();
      if (between.Norm() >= resolution / 100) axis = VyrMathAxis::FromNormal(a.frame.GetOrigin(), between);
    }
  }
  // The axis of a plane runs through the centre of the other shape.
  if (a.kind == Shape::Plane || (a.kind == Shape::Sphere && b.kind == Shape::Plane)) {
    const Shape& turned = a.kind == Shape::Plane ? b : a;
    axis = VyrMathAxis(turned.frame.GetOrigin(), axis.GetFirstDirection(), axis.GetSecondDirection(),
                       axis.GetThirdDirection());
  }
  PlaneCurve ofA, ofB;
  if (!GetMeridian(a, axis, resolution, ofA) || !GetMeridian(b, axis, resolution, ofB)) return false;
  std::vector<VyrMathVector2D> places;
  if (Meet(ofA, ofB, resolution, places) == Common::All) {
    sections.answer = VyrExactSections::Same;
    return true;
  }
  std::sort(places.begin(), places.end(), [](const VyrMathVector2D& p, const VyrMathVector2D& q) {
    return p.GetY() < q.GetY() || (p.GetY() == q.GetY() && p.GetX() < q.GetX());
  });
  for (const VyrMathVector2D& place : places) {
    const VyrMathPoint centre = axis.FromFrame(0, 0, place.GetY());
    // Beyond the axis lies the same circle once more, or the other half of a cone.
    if (place.GetX() < -resolution) continue;
    if (place.GetX() <= resolution) {
      sections.points.push_back(centre);
    } else {
      sections.curves.push_back(
          MakeCircle(VyrMathAxis(centre, axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection()),
                     place.GetX()));
    }
  }
  sections.answer = VyrExactSections::Known;
  return true;
}

// Both shapes made of parallel lines: each common point of their sections is a line.
bool FindParallelLines(const Shape& a, const Shape& b, double resolution, VyrExactSections& sections) {
  if (a.kind != Shape::Cylinder) return false;
  const VyrMathAxis& frame = a.frame;
  const VyrMathVector offset = frame.ToFrame(b.frame.GetOrigin());
  PlaneCurve section;
  if (b.kind == Shape::Cylinder && AreParallel(frame.GetThirdDirection(), b.frame.GetThirdDirection())) {
    section = {true, {offset.GetX(), offset.GetY()}, b.radius};
  } else if (b.kind == Shape::Plane && AreOrthogonal(frame.GetThirdDirection(), b.frame.GetThirdDirection())) {
    const VyrMathVector& normal = b.frame.GetThirdDirection();
    const VyrMathVector2D inPlane(normal * frame.GetFirstDirection(), normal * frame.GetSecondDirection());
    section = {false, inPlane, inPlane.GetX() * offset.GetX() + inPlane.GetY() * offset.GetY()};
  } else {
    return false;
  }
  std::vector<VyrMathVector2D> places;
  if (Meet({true, {0, 0}, a.radius}, section, resolution, places) == Common::All) {
    sections.answer = VyrExactSections::Same;
    return true;
  }
  for (const VyrMathVector2D& place : places) {
    sections.curves.push_back(MakeLine(frame.FromFrame(place.GetX(), place.GetY()), frame.GetThirdDirection()));
  }
  sections.answer = VyrExactSections::Known;
  return true;
}

bool FindOfPlanes(const Shape& a, const Shape& b, VyrExactSections& sections) {
  if (b.kind != Shape::Plane) return false;
  const VyrMathVector &n = a.frame.GetThirdDirection(), &m = b.frame.GetThirdDirection();
  VyrMathVector along = n ^ m;
  const double sine = along.Normalize();
  if (sine < kVyrParallel) return false;  // left to the common axis
  // From the first plane's origin to the line, square to the line.
  const double height = (b.frame.GetOrigin() - a.frame.GetOrigin()) * m;
  sections.curves.push_back(MakeLine(a.frame.GetOrigin() + (along ^ n) * (height / sine), along));
  sections.answer = VyrExactSections::Known;
  return true;
}

// A plane through the apex of a cone: none, one or two rulings, or the apex alone.
bool FindThroughApex(const Shape& plane, const Shape& cone, double resolution, VyrExactSections& sections) {
  if (cone.kind != Shape::Cone) return false;
  const VyrMathVector &axis = cone.frame.GetThirdDirection(), &normal = plane.frame.GetThirdDirection();
  const VyrMathPoint apex = cone.frame.GetOrigin() - axis * (cone.radius / cone.slope);
  if (std::abs((apex - plane.frame.GetOrigin()) * normal) > resolution / 100) return false;
  const VyrMathVector opening = cone.slope > 0 ? axis : -axis;
  // In the plane, the direction nearest to the axis, and the one square to it.
  VyrMathVector nearest = opening - normal * (opening * normal);
  const double cosine = nearest.Normalize();  // of the angle between axis and plane
  const double ruling = 1 / std::hypot(1, cone.slope);
  sections.answer = VyrExactSections::Known;
  if (cosine < ruling - kVyrParallel) {
    sections.points.push_back(apex);
    return true;
  }
  const VyrMathVector side = normal ^ nearest;
  const double along = std::min(1.0, ruling / cosine), across = std::sqrt(1 - along * along);
  if (across < std::sqrt(kVyrParallel)) {
    sections.curves.push_back(MakeLine(apex, nearest));
  } else {
    sections.curves.push_back(MakeLine(apex, nearest * along - side * across));
    sections.curves.push_back(MakeLine(apex, nearest * along + side * across));
  }
  return true;
}

VyrMathPoint GetApex(const Shape& cone) {
  return cone.frame.FromFrame(0, 0, -cone.radius / cone.slope);
}

// Along the axis, away from the apex.
VyrMathVector GetOpening(const Shape& cone) {
  return cone.frame.GetThirdDirection() * (cone.slope > 0 ? 1 : -1);
}

// Cones from one apex: none, one or two rulings, or the apex alone.
bool FindFromOneApex(const Shape& a, const Shape& b, double resolution, VyrExactSections& sections) {
  if (a.kind != Shape::Cone || b.kind != Shape::Cone) return false;
  const VyrMathPoint apex = GetApex(a);
  if (apex.DistanceTo(GetApex(b)) > resolution / 100) return false;
  const VyrMathVector alongA = GetOpening(a), alongB = GetOpening(b), side = alongA ^ alongB;
  const double square = side.SquareNorm(), between = alongA * alongB;
  if (square < kVyrParallel) return false;  // left to the common axis
  // A common ruling makes the angle of each cone with its axis.
  const double ofA = 1 / std::hypot(1, a.slope), ofB = 1 / std::hypot(1, b.slope);
  const VyrMathVector middle = (alongA * (ofA - between * ofB) + alongB * (ofB - between * ofA)) / square;
  const double rest = 1 - middle.SquareNorm();
  sections.answer = VyrExactSections::Known;
  if (rest < -kVyrParallel) {
    sections.points.push_back(apex);
  } else if (rest < kVyrParallel) {
    sections.curves.push_back(MakeLine(apex, middle));
  } else {
    const VyrMathVector across = side * std::sqrt(rest / square);
    sections.curves.push_back(MakeLine(apex, middle - across));
    sections.curves.push_back(MakeLine(apex, middle + across));
  }
  return true;
}

// Cones of one angle and direction with their apexes on a common ruling touch all along it.
bool FindCommonRuling(const Shape& a, const Shape& b, double resolution, VyrExactSections& sections) {
  if (a.kind != Shape::Cone || b.kind != Shape::Cone) return false;
  const VyrMathVector opening = GetOpening(a), way = GetApex(b) - GetApex(a);
  const double slope = std::abs(a.slope), ahead = way * opening;
  if (!AreParallel(opening, GetOpening(b)) || std::abs(slope - std::abs(b.slope)) > kVyrParallel) return false;
  VyrMathVector out = way - opening * ahead;
  const double beside = (out.Normalize() - slope * std::abs(ahead)) / std::hypot(1, slope);
  if (std::abs(beside) > kVyrTouching * resolution) return false;
  VyrMathVector ruling = opening + out * (ahead < 0 ? -slope : slope);
  ruling.Normalize();
  sections.curves.push_back(MakeLine(GetApex(a), ruling));
  sections.answer = VyrExactSections::Known;
  return true;
}

// A plane through the axis of a torus: two circles of its tube.
bool FindThroughTorusAxis(const Shape& plane, const Shape& torus, double resolution, VyrExactSections& sections) {
  if (torus.kind != Shape::Torus) return false;
  const VyrMathVector &axis = torus.frame.GetThirdDirection(), &normal = plane.frame.GetThirdDirection();
  const double apart = (torus.frame.GetOrigin() - plane.frame.GetOrigin()) * normal;
  if (!AreOrthogonal(axis, normal) || std::abs(apart) > resolution / 100) return false;
  const VyrMathVector out = axis ^ normal;
  for (const double side : {1.0, -1.0}) {
    const VyrMathPoint centre = torus.frame.GetOrigin() + out * (side * torus.radius);
    sections.curves.push_back(MakeCircle(VyrMathAxis(centre, out * side, axis, (out * side) ^ axis), torus.minor));
  }
  sections.answer = VyrExactSections::Known;
  return true;
}

// A ball that fits a pipe or the tube of a torus touches it all along one circle, also a little beside its middle.
bool FindBallInPipe(const Shape& ball, const Shape& pipe, double resolution, VyrExactSections& sections) {
  const bool isBent = pipe.kind == Shape::Torus && pipe.minor < pipe.radius;
  if (ball.kind != Shape::Sphere || !(isBent || pipe.kind == Shape::Cylinder)) return false;
  const double radius = isBent ? pipe.minor : pipe.radius, play = radius - ball.radius;
  const VyrMathPoint& origin = pipe.frame.GetOrigin();
  const VyrMathVector &axis = pipe.frame.GetThirdDirection(), from = ball.frame.GetOrigin() - origin;
  const double height = from * axis;
  VyrMathVector out = from - axis * height;
  if (isBent && out.Normalize() == 0) return false;
  const VyrMathPoint middle = isBent ? origin + out * pipe.radius : origin + axis * height;
  const double aside = middle.DistanceTo(ball.frame.GetOrigin());
  if (aside + play > resolution || play < -kVyrTouching * resolution) return false;
  sections.curves.push_back(
      MakeCircle(isBent ? VyrMathAxis(middle, out, axis, out ^ axis) : VyrMathAxis::FromNormal(middle, axis), radius));
  sections.answer = VyrExactSections::Known;
  return true;
}

}  // namespace

VyrExactSections VyrFindExactSections(const Shape& a, const Shape& b, double resolution) {
  VyrExactSections sections;
  if (a.kind == Shape::Other || b.kind == Shape::Other) return sections;
  // Each reduction looks at the simpler kind first, but for lines on cylinders.
  const Shape &first = a.kind <= b.kind ? a : b, &second = a.kind <= b.kind ? b : a;
  if (first.kind == Shape::Plane) {
    if (FindOfPlanes(first, second, sections) || FindThroughTorusAxis(first, second, resolution, sections)) {
      return sections;
    }
    if (FindCoaxial(first, second, resolution, sections)) return sections;
    if (FindThroughApex(first, second, resolution, sections)) return sections;
    FindParallelLines(second, first, resolution, sections);
    return sections;
  }
  if (FindCoaxial(first, second, resolution, sections)) return sections;
  if (FindFromOneApex(first, second, resolution, sections)) return sections;
  if (FindCommonRuling(first, second, resolution, sections)) return sections;
  if (FindBallInPipe(first, second, resolution, sections) || FindBallInPipe(second, first, resolution, sections)) {
    return sections;
  }
  FindParallelLines(first, second, resolution, sections);
  return sections;
}

std::optional<VyrExactCurve> VyrFindLongEllipse(const Shape& a, const Shape& b) {
  constexpr double kAlong = 0.01;  // sine between plane and axis
  const Shape &plane = a.kind == Shape::Plane ? a : b, &pipe = a.kind == Shape::Plane ? b : a;
  if (plane.kind != Shape::Plane || pipe.kind != Shape::Cylinder) return std::nullopt;
  const VyrMathVector &normal = plane.frame.GetThirdDirection(), &axis = pipe.frame.GetThirdDirection();
  const double sine = normal * axis;
  if (std::abs(sine) < kVyrParallel || std::abs(sine) > kAlong) return std::nullopt;
  const VyrMathPoint& origin = pipe.frame.GetOrigin();
  const VyrMathPoint centre = origin + axis * ((plane.frame.GetOrigin() - origin) * normal / sine);
  VyrMathVector across = normal ^ axis;
  across.Normalize();
  return VyrExactCurve{true, VyrMathAxis(centre, across ^ normal, across, normal), pipe.radius / std::abs(sine),
                       pipe.radius};
}
