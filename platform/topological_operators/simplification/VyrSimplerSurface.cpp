/*
 * Recognises a NURBS surface that is really a plane or a cylinder and creates that simpler
 * surface, or returns nullptr when neither fits within the tolerance. Samples evaluates points and
 * normals on a grid over the whole surface. The plane is tried first, from the middle sample, and
 * is checked against the poles; the cylinder is worked out from two normals and checked against
 * each sample.
 */
#include "VyrSimplerSurface.h"

#include "VyrAs.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrNurbsSurface.h"
#include "VyrPlane.h"
#include "VyrTolerance.h"

namespace {

// Places and normals of a surface, so dense that its shape shows between the knots.
class Samples {
public:
  explicit Samples(const VyrNurbsSurface& surface) {
    const std::vector<double> u = GetSteps(surface, 1), v = GetSteps(surface, 2);
    rowSize = static_cast<int>(v.size());
    for (const double atU : u) {
      // v runs fastest, so sample i has i - rowSize as its neighbour in u; MakeCylinder counts on
      // this layout.
      for (const double atV : v) {
        const VyrSurParam at(atU, atV, &surface);
        points.push_back(surface.EvalPoint(at));
        surface.EvalNormal(at, normals.emplace_back());
      }
    }
  }

  std::vector<VyrMathPoint> points;
  std::vector<VyrMathVector> normals;
  int rowSize;

private:
  static std::vector<double> GetSteps(const VyrNurbsSurface& surface, int direction) {
    double low[2], high[2];
    surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    const double from = low[direction - 1], to = high[direction - 1];
    std::vector<double> breaks, steps{from};
    surface.GetBreaks(direction, from, to, breaks);
    breaks.push_back(to);
    const int perSpan = 2 * surface.GetDegree(direction) + 2;
    for (const double next : breaks) {
      const double last = steps.back();
      // A span of degree 3 gets 8 steps, so limits 0 and 1 with one break at 0.5 give 17 values. A
      // break equal to the last step adds nothing.
      for (int i = 1; next > last && i <= perSpan; ++i) steps.push_back(last + (next - last) * i / perSpan);
    }
    return steps;
  }
};

// The poles hold the surface, so they decide.
VyrPlane* MakePlane(const VyrNurbsSurface& surface, const Samples& samples, double tolerance) {
  // The steps per span are even, so each direction has an odd number of values and this is the
  // centre of the grid: 144 of 17 x 17.
  const std::size_t middle = samples.points.size() / 2;
  if (samples.normals[middle].Norm() < 0.5) return nullptr;
  const VyrMathPlane plane(samples.points[middle], samples.normals[middle]);
  for (int j = 1; j <= surface.GetNbPoles(2); ++j) {
    for (int i = 1; i <= surface.GetNbPoles(1); ++i) {
      if (plane.DistanceTo(surface.GetPole(i, j)) > tolerance) return nullptr;
    }
  }
  return surface.GetFactory()->CreatePlane(plane);
}

VyrCylinder* MakeCylinder(const VyrNurbsSurface& surface, const Samples& samples, double tolerance) {
  // Normals are square to the axis and meet it; the two that differ most tell where it runs.
  const VyrMathPoint& start = samples.points[0];
  const VyrMathVector& normal = samples.normals[0];
  std::size_t other = 0;
  VyrMathVector axis;
  for (std::size_t i = 1; i < samples.points.size(); ++i) {
    const VyrMathVector square = normal ^ samples.normals[i];
    // For unit normals the length is the sine of their angle, so a pair near a right angle wins
    // over an opposite pair.
    if (square.Norm() > axis.Norm()) axis = square, other = i;
  }
  constexpr double kLeastAngle = 1e-4;
  // Nearly parallel normals give no usable axis.
  if (axis.Norm() < kLeastAngle) return nullptr;
  const VyrMathVector across = axis ^ samples.normals[other];
  // Multiplying by across drops what runs along the axis or the other normal. For points (5,0,0)
  // and (0,5,0) with outward normals, across is (-1,0,0), way is 5 / -1 = -5 and the centre is the
  // origin. Inward normals make way positive.
  const double way = (samples.points[other] - start) * across / (normal * across);
  const VyrMathPoint centre = start + normal * way;
  const double radius = std::abs(way);
  if (radius < tolerance) return nullptr;

  // The first direction points to the first sample, which therefore has angle 0 and height 0.
  const VyrMathAxis frame(centre, start - centre, axis ^ (start - centre));
  double low = 0, high = 0, first = 0, last = 0;
  std::vector<double> angles;
  for (std::size_t i = 0; i < samples.points.size(); ++i) {
    const VyrMathVector from = samples.points[i] - centre;
    const double x = from * frame.GetFirstDirection(), y = from * frame.GetSecondDirection();
    if (std::abs(std::hypot(x, y) - radius) > tolerance) return nullptr;
    const double height = from * frame.GetThirdDirection();
    low = std::min(low, height), high = std::max(high, height);
    // Goes on from the neighbour, so that it counts turns.
    const std::size_t row = samples.rowSize;
    const double before = i == 0 ? 0 : angles[i % row ? i - 1 : i - row];
    // After 3.1, an atan2 of -3.1 differs by -6.2, which the remainder turns into 0.083, so the
    // angle goes on to 3.183. Neighbours must lie less than half a turn apart.
    angles.push_back(before + std::remainder(std::atan2(y, x) - before, Vyr2PI));
    first = std::min(first, angles.back()), last = std::max(last, angles.back());
  }
  // Somewhat larger, so that no border lies on its limits; a full turn begins where the surface does.
  const double margin = (high - low) / 100;
  // Half a turn gets 0.031 more at each end. Near a full turn, half of the open gap is the bound,
  // so the ends never overlap; with no gap left, spare is 0 and the range is exactly one turn.
  const double turn = std::min((last - first) / 100, (Vyr2PI - (last - first)) / 2);
  const double spare = turn > 1e-6 ? turn : 0;
  return surface.GetFactory()->CreateCylinder(frame, radius, first - spare, spare ? last + spare : first + Vyr2PI,
                                              low - margin, high + margin);
}

}  // namespace

VyrSurface* VyrMakeSimplerSurface(const VyrSurface* surface) {
  const auto* const nurbs = VyrAs<VyrNurbsSurface>(surface);
  // nullptr tells the caller to keep the surface it has.
  if (!nurbs) return nullptr;
  const double tolerance = nurbs->GetTolerance().GetResolution();
  const Samples samples(*nurbs);
  if (VyrSurface* const plane = MakePlane(*nurbs, samples, tolerance)) return plane;
  return MakeCylinder(*nurbs, samples, tolerance);
}
