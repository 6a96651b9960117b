/*
 * Draws a random closed profile beside an axis, measures it by numbers alone, and makes it as a
 * flat body, so that what is swept from it can be compared with known values. The corners run
 * counter-clockwise, with x the distance from the axis and y the height along it; each holds the
 * bulge of the side that starts there. Measure and Make read the same corners and the same Arc, so
 * they describe one shape.
 */
#include "SweptProfile.h"

#include <cmath>

#include "PatchBody.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"

namespace {
constexpr double kResolution = 1e-3;
using Corner = SweptProfile::Corner;

// Arcs would cross their neighbours there.
void FlattenAtSharpCorners(std::vector<Corner>& corners) {
  constexpr double kLeast = 0.5;
  const std::size_t count = corners.size();
  for (std::size_t i = 0; i < count; ++i) {
    Corner &before = corners[(i + count - 1) % count], &corner = corners[i], &after = corners[(i + 1) % count];
    // The directions to both neighbours are compared; remainder brings their difference into half
    // a turn either way. Directions 3.0 and -3.0 differ by 6.0, which becomes -0.28 and counts as
    // sharp. Both sides that meet here are made straight.
    const double back = std::atan2(before.y - corner.y, before.x - corner.x),
                 on = std::atan2(after.y - corner.y, after.x - corner.x);
    if (std::abs(std::remainder(back - on, Vyr2PI)) < kLeast) before.bulge = corner.bulge = 0;
  }
}

// The arc over a side: its centre, radius, and where it begins and ends.
struct Arc {
  // The bulge is the arc's height as a part of its chord and must not be 0. From (0, 0) to (10, 0)
  // with 0.05 the height is 0.5, the radius 25 + 0.25, and the centre (5, 24.75). A positive bulge
  // swells to the right of the side, which is out of the profile.
  Arc(const Corner& from, const Corner& to) {
    const double dx = to.x - from.x, dy = to.y - from.y, chord = std::hypot(dx, dy),
                 high = std::abs(from.bulge) * chord;
    radius = chord * chord / (8 * high) + high / 2;
    const double in = (radius - high) * (from.bulge > 0 ? 1 : -1) / chord;
    x = (from.x + to.x) / 2 - dy * in, y = (from.y + to.y) / 2 + dx * in;
    start = std::atan2(from.y - y, from.x - x), end = std::atan2(to.y - y, to.x - x);
    // Brings the end past the start in the sense of the arc, so that going evenly from start to
    // end never takes the long way round.
    if (from.bulge > 0 && end < start) end += Vyr2PI;
    if (from.bulge < 0 && end > start) end -= Vyr2PI;
  }
  double x, y, radius, start, end;
};
}  // namespace

SweptProfile::SweptProfile(Dice& dice) {
  const double size = dice.Chance(0.5) ? 10 : dice.Between(1, 60);
  const int levels = 2 + dice.Below(3);
  const auto pick = [&](double low, double high) {
    // More often than not a quarter step is taken, so that equal sizes and aligned sides turn up;
    // a part of at least 0.1 keeps levels from falling together.
    return low + (high - low) * (dice.Chance(0.4) ? dice.Between(0.1, 1) : (1 + dice.Below(4)) / 4.);
  };
  std::vector<double> heights{0}, inner, outer;
  while (static_cast<int>(heights.size()) < levels) heights.push_back(heights.back() + pick(0, size));
  const bool isOnAxis = dice.Chance(0.5);
  for (int i = 0; i < levels; ++i) {
    const bool touches = isOnAxis || dice.Chance(0.2);
    // Inner places reach 2 * size at most and outer ones begin above that, so the profile keeps a
    // wall at every level.
    inner.push_back(touches ? 0 : dice.Chance(0.5) ? size : pick(size, 2 * size));
    outer.push_back(dice.Chance(0.5) ? 3 * size : pick(2 * size, 4 * size));
  }
  const auto bulge = [&] { return dice.Chance(0.3) ? (dice.Chance(0.5) ? 1 : -1) * dice.Between(0.02, 0.05) : 0; };
  for (int i = 0; i < levels; ++i) corners_.push_back({outer[i], heights[i], i + 1 < levels ? bulge() : 0});
  for (int i = levels; i > 0; --i) {
    // A side with an end on the axis stays straight, for an arc there could cross the axis.
    const bool staysClear = i > 1 && inner[i - 1] > size / 2 && inner[i - 2] > size / 2;
    corners_.push_back({inner[i - 1], heights[i - 1], staysClear ? bulge() : 0});
  }
  std::erase_if(corners_, [&](const Corner& corner) {
    // The last corner is followed by the first. Arc divides by the distance between the two, so a
    // side must have some length.
    const Corner& next = &corner == &corners_.back() ? corners_.front() : *(&corner + 1);
    return std::hypot(next.x - corner.x, next.y - corner.y) < kResolution;
  });
  FlattenAtSharpCorners(corners_);
}

VyrMathAxis SweptProfile::PickAxis(Dice& dice) {
  if (dice.Chance(0.5)) return {};
  const auto vector = [&] { return VyrMathVector(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1)); };
  const VyrMathVector x = vector(), z = vector();
  return {VyrMathO + vector() * 50, x, z ^ x, z};
}

SweptProfile::Measures SweptProfile::Measure() const {
  constexpr int kSteps = 2000;
  Measures sums;
  for (std::size_t i = 0; i < corners_.size(); ++i) {
    const Corner &from = corners_[i], &to = corners_[(i + 1) % corners_.size()];
    const int steps = from.bulge == 0 ? 1 : kSteps;
    double x = from.x, y = from.y;
    for (int k = 1; k <= steps; ++k) {
      double nextX = to.x, nextY = to.y;
      if (k < steps) {
        const Arc arc(from, to);
        const double angle = arc.start + (arc.end - arc.start) * k / steps;
        nextX = arc.x + arc.radius * std::cos(angle), nextY = arc.y + arc.radius * std::sin(angle);
      }
      const double length = std::hypot(nextX - x, nextY - y);
      sums.length += length, sums.ofSides += length * (x + nextX) / 2;
      sums.area += (x + nextX) / 2 * (nextY - y);
      // Sums the integral of x * x / 2 over y, which times a full turn gives the volume. A
      // rectangle from x = 10 to 30 and 5 high gives 2250 - 250 = 2000.
      sums.ofInside += (x * x + x * nextX + nextX * nextX) / 6 * (nextY - y);
      x = nextX, y = nextY;
    }
  }
  return sums;
}

VyrBody* SweptProfile::Make(VyrGeoFactory& factory, const VyrMathAxis& axis) const {
  PatchBody parts(factory);
  VyrPlane* const plane =
      factory.CreatePlane(VyrMathPlane(axis.GetOrigin(), axis.GetFirstDirection(), axis.GetThirdDirection()));
  PatchBody::Loop loop;
  for (std::size_t i = 0; i < corners_.size(); ++i) {
    const Corner &from = corners_[i], &to = corners_[(i + 1) % corners_.size()];
    if (from.bulge == 0) {
      loop.push_back({factory.CreatePLine(plane, {from.x, from.y, plane}, {to.x, to.y, plane})});
    } else {
      const Arc arc(from, to);
      // The circle is made with rising angles; an arc that runs clockwise is entered in the loop
      // with sense -1, so that the loop stays connected.
      const short sense = arc.start < arc.end ? 1 : -1;
      loop.push_back({factory.CreatePCircle(plane, {arc.x, arc.y, plane}, arc.radius, std::min(arc.start, arc.end),
                                            std::max(arc.start, arc.end)),
                      sense});
    }
  }
  parts.AddFace(plane, {loop});
  return parts.MakeShell();
}
