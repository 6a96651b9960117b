/*
 * Computes squared distances and nearest points between a point and a triangle and between two
 * triangles. For two triangles, corners against faces, sides passing through faces and sides
 * against sides are offered in turn to one NearestPair, which keeps the smallest.
 */
#include "VyrDistanceMeshTriangle.h"

#include <algorithm>
#include <utility>

#include "VyrMathConstants.h"
#include "VyrPolyPointTriangleDistance.h"
#include "VyrStatus.h"

namespace {

// On equal distance the first offer stays. The points have no meaning until an offer has been
// taken.
struct NearestPair {
  double squaredDistance = VyrdoubleMax;
  VyrMathPoint points[2];

  void Offer(const VyrMathPoint& onFirst, const VyrMathPoint& onSecond) {
    const double offered = onFirst.SquareDistanceTo(onSecond);
    if (offered < squaredDistance) squaredDistance = offered, points[0] = onFirst, points[1] = onSecond;
  }
};

// Nearest points of two segments, each clamped to its ends.
void OfferSegments(const VyrMathPoint& a0, const VyrMathPoint& a1, const VyrMathPoint& b0, const VyrMathPoint& b1,
                   NearestPair& nearest) {
  const VyrMathVector a = a1 - a0, b = b1 - b0, between = a0 - b0;
  const double aa = a.SquareNorm(), bb = b.SquareNorm(), ab = a * b;
  const double determinant = aa * bb - ab * ab;
  double s = 0.0;
  // Solves for the nearest points of the two unbounded lines. Parallel segments give no single
  // solution, so s stays 0 and the next two steps settle the result.
  if (determinant > 0) s = std::clamp((ab * (b * between) - bb * (a * between)) / determinant, 0.0, 1.0);
  const double t = std::clamp((b * between + s * ab) / bb, 0.0, 1.0);
  // Clamping t can move the best s, so s is solved again. For a from (0,0,0) to (4,0,0) and b from
  // (1,1,0) to (2,2,0), s is first 0 and t is clamped from -1 to 0; now s becomes 0.25, which
  // gives (1,0,0) and distance 1.
  s = std::clamp((t * ab - a * between) / aa, 0.0, 1.0);
  nearest.Offer(a0 + a * s, b0 + b * t);
}

// Where a side of the second triangle passes through the first one.
bool FindCrossing(const VyrDistanceMeshTriangle& triangle, const VyrDistanceMeshTriangle& other, VyrMathPoint& common) {
  const auto& [p0, p1, p2] = triangle.vertices;
  const VyrMathVector normal = (p1 - p0) ^ (p2 - p0);
  for (int i = 0; i < 3; ++i) {
    const VyrMathPoint &start = other.vertices[i], &end = other.vertices[(i + 1) % 3];
    const double before = (start - p0) * normal, after = (end - p0) * normal;
    // Heights of like sign mean that the side stays on one side of the plane; equal ones mean it
    // runs parallel to it or within it. This also keeps the division below from having a zero
    // divisor: heights 2 and -1 put the crossing at 2/3 of the side.
    if (before * after > 0 || before == after) continue;
    common = start + (end - start) * (before / (before - after));
    bool isInside = true;
    for (int k = 0; k < 3; ++k) {
      const VyrMathPoint& corner = triangle.vertices[k];
      const VyrMathVector side = triangle.vertices[(k + 1) % 3] - corner;
      // The point must lie on the inner side of all three edges, the border included. As common is
      // overwritten before this test, it counts only when the result is true.
      isInside = isInside && (side ^ (common - corner)) * normal >= 0;
    }
    if (isInside) return true;
  }
  return false;
}

}  // namespace

VyrMathBox VyrDistanceMeshTriangle::GetBox() const {
  VyrMathBox box;
  for (const VyrMathPoint& vertex : vertices) box.AddInside(vertex);
  return box;
}

bool VyrDistancePointTriangle::ComputeSquaredDistance(double bound, double& squaredDistance, VyrMathPoint& nearest) {
  squaredDistance = VyrdoubleMax;
  // The box encloses the triangle, so its distance cannot exceed the real one and the exact
  // computation can be skipped. The bound is squared too, and nearest is left untouched here.
  if (triangle_.GetBox().SquareDistanceTo(point_) > bound) return false;
  const auto& [p0, p1, p2] = triangle_.vertices;
  VyrPolyPointTriangleDistance distance(tolerance_, tolerance_);
  if (distance.Run(point_, p0, p1, p2) != S_OK) return false;
  squaredDistance = distance.GetSquaredDistance();
  nearest = distance.GetClosestPoint();
  return squaredDistance < bound;
}

// Returns the squared distance, or VyrdoubleMax with both points untouched if a point to triangle
// computation fails.
double TriangleTriangleDistance(const VyrDistanceMeshTriangle& triangle1, const VyrDistanceMeshTriangle& triangle2,
                                VyrMathPoint& point1, VyrMathPoint& point2, double tolerance) {
  VyrMathPoint common;
  NearestPair nearest;
  VyrPolyPointTriangleDistance distance(tolerance, tolerance);
  for (const bool isExchanged : {false, true}) {
    const VyrDistanceMeshTriangle &own = isExchanged ? triangle2 : triangle1,
                                  &other = isExchanged ? triangle1 : triangle2;
    for (const VyrMathPoint& corner : other.vertices) {
      if (distance.Run(corner, own.vertices[0], own.vertices[1], own.vertices[2]) != S_OK) return VyrdoubleMax;
      const VyrMathPoint foot = distance.GetClosestPoint();
      // The roles of the triangles are exchanged in the second pass, so the points are swapped
      // back to keep the first one on triangle1.
      nearest.Offer(isExchanged ? corner : foot, isExchanged ? foot : corner);
    }
    if (FindCrossing(own, other, common)) nearest.Offer(common, common);
  }
  for (int i = 0; i < 3; ++i) {
    for (int k = 0; k < 3; ++k) {
      OfferSegments(triangle1.vertices[i], triangle1.vertices[(i + 1) % 3], triangle2.vertices[k],
                    triangle2.vertices[(k + 1) % 3], nearest);
    }
  }
  point1 = nearest.points[0], point2 = nearest.points[1];
  return nearest.squaredDistance;
}
