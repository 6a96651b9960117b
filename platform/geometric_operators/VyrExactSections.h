#pragma once
#include <optional>
#include <vector>

#include "VyrMathAxis.h"

// Directions count as parallel up to here: at the far end of the model they are then apart by the resolution.
inline constexpr double kVyrParallel = 1e-9;
// In resolutions: what dips no deeper into a surface touches it, as far as rounding goes.
inline constexpr double kVyrTouching = 0.02;

// A plane, cylinder, cone, sphere or torus, by its frame. The third direction is the plane's normal or the axis.
struct VyrCanonicalShape {
  enum Kind { Other, Plane, Cylinder, Cone, Sphere, Torus };
  Kind kind = Other;
  VyrMathAxis frame;
  double radius = 0;  // at the origin's height for a cone, the major one for a torus
  double minor = 0;
  double slope = 0;  // growth of a cone's radius along its axis
  int hand = 1;      // -1 where U runs the other way round the axis, as on mirrored surfaces
};

// A whole line (along the frame's third direction), circle or ellipse (from the first direction, in which it is longer,
// towards the second one).
struct VyrExactCurve {
  bool isCircle = false;
  VyrMathAxis frame;
  double radius = 0;
  double across = radius;  // half as wide as the ellipse
};

// What two canonical shapes have in common, where that is lines, circles and points alone. A touch within the
// resolution counts as one of them.
struct VyrExactSections {
  enum Answer {
    Unknown,  // another curve, or another kind of surface: to be traced
    Known,    // all of it stands here
    Same      // one surface in space
  };
  Answer answer = Unknown;
  std::vector<VyrExactCurve> curves;
  std::vector<VyrMathPoint> points;  // isolated contacts
};

VyrExactSections VyrFindExactSections(const VyrCanonicalShape& a, const VyrCanonicalShape& b, double resolution);

// A plane that runs nearly along a cylinder cuts it in a long ellipse; none for other pairs. Says nothing of touches.
std::optional<VyrExactCurve> VyrFindLongEllipse(const VyrCanonicalShape& a, const VyrCanonicalShape& b);
