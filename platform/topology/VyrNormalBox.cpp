/*
 * Bounds all normals of a face by interval arithmetic and tells from such bounds whether two boxes
 * can lie opposite each other. The slopes of the surface in its two directions become ranges, and
 * their cross product becomes the box of normals. VyrMayFace then crosses that box with the box of
 * differences between two places. Every doubt widens the answer: the box becomes all directions,
 * the test says true.
 */
#include "VyrNormalBox.h"

#include <cmath>

#include "VyrFace.h"
#include "VyrGeoViews.h"
#include "VyrPieceTree.h"
#include "VyrSurface.h"
#include "VyrWiden.h"

namespace {

// Range of a number that is not known exactly.
struct Range {
  double low, high;
  bool HoldsZero() const { return low <= 0 && high >= 0; }
};
// The lowest difference takes the highest b: 1 to 2 minus 0 to 3 gives -2 to 2.
Range operator-(const Range& a, const Range& b) {
  return {a.low - b.high, a.high - b.low};
}
// Signs decide which corner product is extreme, so all four are tried: -1 to 2 times 3 to 4 gives
// -4 to 8.
Range operator*(const Range& a, const Range& b) {
  const auto [low, high] = std::minmax({a.low * b.low, a.low * b.high, a.high * b.low, a.high * b.high});
  return {low, high};
}

struct Ranges {
  explicit Ranges(const VyrMathBox& box) { box.GetExtremities(x.low, x.high, y.low, y.high, z.low, z.high); }
  Ranges(const Range& a, const Range& b, const Range& c) : x(a), y(b), z(c) {}
  bool HoldZero() const { return x.HoldsZero() && y.HoldsZero() && z.HoldsZero(); }
  Range x{}, y{}, z{};
};
Ranges operator-(const Ranges& a, const Ranges& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
Ranges operator^(const Ranges& a, const Ranges& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

}  // namespace

VyrMathBox VyrGetNormalBox(const VyrFace& face) {
  const VyrMathBox all({-1, -1, -1}, {1, 1, 1});
  VyrSurface* const surface = face.GetSurface();
  if (!surface) return all;
  VyrSurLimits limits;
  face.GetParamLimits(limits);
  limits = VyrWiden(*surface, limits);
  VyrPieceTree pieces(VyrMakeView(surface, &limits));
  const VyrGeoView& view = pieces.GetView();
  // A crease is square to all ways between its sides.
  if (!view.GetCorners(0).empty() || !view.GetCorners(1).empty()) return all;
  const Ranges normals =
      Ranges(pieces.GetSlopes(VyrPieceTree::kWhole, 0)) ^ Ranges(pieces.GetSlopes(VyrPieceTree::kWhole, 1));
  // With zero in all three ranges the normal may vanish or turn any way.
  if (normals.HoldZero()) return all;
  // Alike in length and sign, so that the normals of neighbours fill a small box.
  const VyrMathVector middle(normals.x.low + normals.x.high, normals.y.low + normals.y.high,
                             normals.z.low + normals.z.high);
  const double parts[3] = {middle.GetX(), middle.GetY(), middle.GetZ()};
  // The sign is kept, so dividing by it makes opposite normals alike: x from 2 to 4 and x from -4
  // to -2, each the largest part, both become 2/3 to 4/3.
  const double largest = *std::ranges::max_element(parts, {}, [](double part) { return std::abs(part); });
  if (!std::isfinite(1 / largest)) return all;
  const auto scale = [&](double x, double y, double z) { return VyrMathO + VyrMathVector(x, y, z) * (2 / largest); };
  return VyrMathBox(scale(normals.x.low, normals.y.low, normals.z.low),
                    scale(normals.x.high, normals.y.high, normals.z.high));
}

bool VyrMayFace(const VyrMathBox& from, const VyrMathBox& normals, const VyrMathBox& to) {
  // Parallel vectors have a zero cross product, whatever their sign. A step of (1, 0, 0) against
  // the normal (0, 0, 1) gives (0, -1, 0), so the answer is false.
  return ((Ranges(to) - Ranges(from)) ^ Ranges(normals)).HoldZero();
}
