/*
 * Cuts a triangulated scan with random tools and holds what the operators give against sums over
 * the scan's own triangles. Each check returns an empty string when the measure lies in its range
 * or the drawn case is not fit to be judged, and otherwise the numbers in words. The cuts meet in
 * CheckHalves, which takes the tool twice, as a body and as a height function, and both must
 * describe the same shape with the same positive side. Sections and projections are compared by
 * length instead. Faulty bodies and operator errors leave as exceptions, save for the one error
 * that MeasureHalf reads as no cut.
 */
#include "ScanScene.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "BodyMeasures.h"
#include "Cutting.h"
#include "HybridFactories.h"
#include "SplitFactories.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCreatePolyBody.h"
#include "VyrDomain.h"
#include "VyrError.h"
#include "VyrGeoFactory.h"
#include "VyrHybIntersect.h"
#include "VyrHybProject.h"
#include "VyrHybSplit.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrTessSettings.h"
#include "VyrVertex.h"

namespace {
constexpr double kResolution = 1e-3;
constexpr double kFar = 50;  // beyond all scans
const VyrMathVector kUp(0, 0, 1);

// Where the height passes zero between two places.
VyrMathPoint FindPassage(const VyrMathPoint& from, double fromHeight, const VyrMathPoint& to, double toHeight) {
  // The heights must differ in sign, or the divisor could be zero. Heights 3 and -1 put the
  // passage at 3/4 of the way.
  return from + (to - from) * (fromHeight / (fromHeight - toHeight));
}

// Area of what has a height above the level. Each division halves the sides of triangles that a curved tool may cross.
double MeasureAbove(const ScanScene::Triangle& triangle, const ScanScene::Height& height, double level, int divisions) {
  const auto& [a, b, c] = triangle;
  const std::array<double, 3> heights{height(a) - level, height(b) - level, height(c) - level};
  const double longest = std::max({a.DistanceTo(b), b.DistanceTo(c), c.DistanceTo(a)});
  // This rests on heights that change by no more than the distance walked, as those of planes,
  // pins and balls do. If the highest corner is deeper than the longest side, nothing in the
  // triangle can reach the level.
  if (std::ranges::max(heights) < -longest) return 0;
  // By the same rule a triangle whose lowest corner is higher than its longest side lies wholly
  // above and needs no division.
  if (divisions > 0 && std::ranges::min(heights) < longest) {
    const VyrMathPoint ab = VyrMathPoint::Middle(a, b), bc = VyrMathPoint::Middle(b, c),
                       ca = VyrMathPoint::Middle(c, a);
    double area = 0;
    for (const ScanScene::Triangle& part : {ScanScene::Triangle{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}}) {
      area += MeasureAbove(part, height, level, divisions - 1);
    }
    return area;
  }
  // Walks round the triangle and gathers corners above the level and passages in order, so they
  // form a convex outline. Heights 2, -1, -1 give one corner and two passages; with one corner
  // below there are four points.
  std::vector<VyrMathPoint> above;
  for (int i = 0; i < 3; ++i) {
    const int next = (i + 1) % 3;
    if (heights[i] > 0) above.push_back(triangle[i]);
    if ((heights[i] > 0) == (heights[next] > 0)) continue;
    above.push_back(FindPassage(triangle[i], heights[i], triangle[next], heights[next]));
  }
  VyrMathVector normal;
  // Sums a fan of triangles from the first point. With fewer than three points the loop does not
  // run and the area is 0.
  for (std::size_t i = 2; i < above.size(); ++i) normal += (above[i - 1] - above[0]) ^ (above[i] - above[0]);
  return normal.Norm() / 2;
}

std::string Compare(const std::string& what, double value, double least, double most) {
  // Both bounds are exclusive, and a value that is not a number fails the test and is reported.
  if (value > least && value < most) return "";
  return what + ": " + std::to_string(value) + ", not " + std::to_string(least) + " to " + std::to_string(most);
}

VyrBody* MakeLevel(VyrGeoFactory& factory, double level) {
  return MakeSheet(factory, {-kFar, -kFar, level}, {2 * kFar, 0, 0}, {0, 2 * kFar, 0});
}

// The tool may pass between the bits of a scan.
bool HasShellOnBothSides(const VyrBody& scan, const ScanScene::Height& height, double room) {
  VyrListPtrVyrDomain shells;
  scan.GetAllDomains(shells, 2, 2);
  // One and the same shell must have corners beyond the room on both sides; a shell above and
  // another below do not count.
  return std::ranges::any_of(shells, [&](const VyrDomain* shell) {
    const VyrListPtrVyrVertex corners = VyrCellsOf<VyrVertex>(shell);
    const auto isAbove = [&](const VyrVertex* corner) { return height(corner->GetMathPoint()) > room; };
    const auto isBelow = [&](const VyrVertex* corner) { return height(corner->GetMathPoint()) < -room; };
    return std::ranges::any_of(corners, isAbove) && std::ranges::any_of(corners, isBelow);
  });
}

// No result counts as a measure of 0, so the caller's range decides whether that is acceptable.
// Faults in a result are thrown before it is measured.
template <class Operator, class Measure>
double RunAndMeasure(Operator& op, const Measure& measure) {
  op.Run();
  VyrBody* const result = op.GetResult();
  if (!result) return 0;
  if (const std::string faults = FindFaults(result); !faults.empty()) throw std::runtime_error(faults);
  return measure(result);
}
}  // namespace

std::string ScanScene::CutByLevel() {
  const double level = Pick().GetZ();
  return CheckHalves(MakeLevel(*factory_, level), [&](const VyrMathPoint& place) { return place.GetZ() - level; });
}

std::string ScanScene::CutByWall() {
  const VyrMathPoint from = Pick(), to = Pick();
  const VyrMathVector along(to.GetX() - from.GetX(), to.GetY() - from.GetY(), 0);
  // Places nearly above each other give no usable direction for a vertical plane.
  if (along.Norm() < 0.1) return "";
  return CutByPlane(from, along, kUp);
}

std::string ScanScene::CutByTiltedPlane() {
  const VyrMathPoint a = Pick(), b = Pick(), c = Pick();
  const VyrMathVector normal = (b - a) ^ (c - a);
  // The length of the normal is twice the area of the triangle, so three places almost in line are
  // left out.
  if (normal.Norm() < 0.5 || a.DistanceTo(b) < 0.3) return "";
  return CutByPlane(a, b - a, normal ^ (b - a));
}

std::string ScanScene::CheckSection() {
  const double level = Pick().GetZ();
  const std::unique_ptr<VyrHybIntersect> op(
      VyrCreateTopIntersect(factory_, &data_, scan_, MakeTriangles(MakeLevel(*factory_, level))));
  const double length = RunAndMeasure(*op, MeasureLength);
  // Near a flat part of the scan a tiny shift of the level can change the contour a lot. The range
  // therefore spans the contours at the level and at up to two resolutions above and below.
  double least = MeasureContour(level), most = least, touching = 0;
  for (const double off : {-2 * kResolution, -kResolution, kResolution, 2 * kResolution}) {
    const double contour = MeasureContour(level + off);
    least = std::min(least, contour);
    most = std::max(most, contour);
  }
  const auto isInLevel = [&](const VyrMathPoint& place) { return std::abs(place.GetZ() - level) < 1.1 * kResolution; };
  for (const Triangle& triangle : triangles_) {
    if (std::ranges::all_of(triangle, isInLevel)) return "";  // the section holds all of it, or its border
    for (int i = 0; i < 3; ++i) {
      const VyrMathPoint &from = triangle[i], &to = triangle[(i + 1) % 3];
      // Sides that lie in the level may or may not be in the section, so they widen just the upper
      // bound. A side shared by two triangles is added twice.
      if (isInLevel(from) && isInLevel(to)) touching += from.DistanceTo(to);
    }
  }
  // Contours of 10 to 10.2 with nothing touching allow 9.4 to 10.806.
  return Compare("section", length, least * 0.97 - 0.3, (most + touching) * 1.03 + 0.3);
}

std::string ScanScene::CutByPin() {
  VyrMathPoint foot = dice_.Chance(0.5) ? Pick() : VyrMathPoint::Middle(Pick(), Pick());
  // Foot and height span the whole range from -kFar to kFar, so the height function can leave z
  // out.
  foot = {foot.GetX(), foot.GetY(), -kFar};
  const double radius = PickRadius();
  VyrBody* const pin = MakeCylinder(*factory_, VyrMathAxis::FromNormal(foot, kUp), radius, 2 * kFar);
  return CheckCurvedHalves(pin, [&](const VyrMathPoint& place) {
    return radius - std::hypot(place.GetX() - foot.GetX(), place.GetY() - foot.GetY());
  });
}

std::string ScanScene::CutByBall() {
  const VyrMathPoint centre = Pick();
  const double radius = PickRadius();
  VyrBody* const ball = MakeSphere(*factory_, VyrMathAxis::FromNormal(centre, kUp), radius);
  return CheckCurvedHalves(ball, [&](const VyrMathPoint& place) { return radius - place.DistanceTo(centre); });
}

std::string ScanScene::CheckProjection() {
  VyrMathPoint from = Pick(), to = Pick();
  from = {from.GetX(), from.GetY(), kFar};
  to = {to.GetX(), to.GetY(), kFar};
  if (from.DistanceTo(to) < 0.2) return "";
  VyrMathDirection down(0, 0, -1);
  const std::unique_ptr<VyrHybProject> op(
      VyrCreateTopProject(factory_, &data_, MakePolyline(*factory_, {from, to}), scan_, &down));
  const double found = RunAndMeasure(*op, MeasureLength);
  // The line is walked in small steps, each dropped on the scan, and the chords between neighbours
  // that both land are added up.
  constexpr int kSteps = 20000;
  double length = 0, room = 0.01;
  std::optional<VyrMathPoint> last;
  for (int i = 0; i <= kSteps; ++i) {
    const std::optional<VyrMathPoint> place = DropOnScan(from + (to - from) * (static_cast<double>(i) / kSteps));
    if (place && last) length += place->DistanceTo(*last);
    // The border of the scan lies somewhere between two samples, so each arrival or departure
    // allows another 0.01. The first landing counts too, as there is no place before it.
    if (place.has_value() != last.has_value()) room += 0.01;
    last = place;
  }
  return Compare("projection", found, length - room, length + room);
}

double ScanScene::PickRadius() {
  // Half of the radii are multiples of 0.5 from 0.5 to 3.
  return dice_.Chance(0.5) ? (1 + dice_.Below(6)) / 2. : dice_.Between(0.1, 4);
}

VyrBody* ScanScene::MakeTriangles(VyrBody* exact) {
  return VyrCreatePolyBody(factory_, &data_, exact, VyrTessSettings(0.01, VyrMathInfinite, VyrPI));
}

double ScanScene::MeasureContour(double level) const {
  double length = 0;
  for (const Triangle& triangle : triangles_) {
    std::vector<VyrMathPoint> ends;
    for (int i = 0; i < 3; ++i) {
      const VyrMathPoint &from = triangle[i], &to = triangle[(i + 1) % 3];
      const double fromHeight = from.GetZ() - level, toHeight = to.GetZ() - level;
      // A corner exactly in the level counts as not above, so going round a triangle changes sides
      // either twice or not at all. That is why a second end exists whenever there is a first.
      if ((fromHeight > 0) != (toHeight > 0)) ends.push_back(FindPassage(from, fromHeight, to, toHeight));
    }
    if (!ends.empty()) length += ends[0].DistanceTo(ends[1]);
  }
  return length;
}

// The place below or above on the scan, if it has one there.
std::optional<VyrMathPoint> ScanScene::DropOnScan(const VyrMathPoint& place) const {
  constexpr double kHair = 1e-7;
  for (const auto& [a, b, c] : triangles_) {
    const VyrMathVector ab = b - a, ac = c - a, to = place - a;
    // u and v are shares of the two sides as seen from above. A triangle that stands upright has
    // area 0, its shares are not finite, and the test below passes it over. The first triangle
    // that covers the place wins, so the scan should have one height at each place.
    const double area = (ab ^ ac).GetZ(), u = (to ^ ac).GetZ() / area, v = (ab ^ to).GetZ() / area;
    if (u > -kHair && v > -kHair && u + v < 1 + kHair) return a + ab * u + ac * v;
  }
  return {};
}

// None when the tool does not part the scan.
std::optional<double> ScanScene::MeasureHalf(VyrBody* tool, VyrHybSelectionMode side) {
  const std::unique_ptr<VyrHybSplit> op(VyrCreateTopSplitShell(factory_, &data_, scan_, tool, side, NO_EXTRAPOLATION));
  try {
    return RunAndMeasure(*op, MeasureArea);
  } catch (const VyrError& error) {
    // Just an error whose id ends so is taken as the tool not parting the scan; others go on to
    // the caller.
    if (!std::string(error.GetMsgId()).ends_with("7550")) throw;
    return {};
  }
}

std::string ScanScene::CutByPlane(const VyrMathPoint& through, VyrMathVector x, VyrMathVector y) {
  // Unit directions that are square to each other make the height a true distance, which the
  // shortcuts in MeasureAbove and the room need.
  x.Normalize();
  y.Normalize();
  const VyrMathVector normal = x ^ y;
  return CheckHalves(MakeSheet(*factory_, through - (x + y) * kFar, x * (2 * kFar), y * (2 * kFar)),
                     [&](const VyrMathPoint& place) { return (place - through) * normal; });
}

std::string ScanScene::CheckCurvedHalves(VyrBody* solid, const Height& height) {
  // Five divisions split a triangle near the tool into up to 4^5 = 1024 pieces.
  return CheckHalves(MakeTriangles(MakeFreeShells(solid)), height, 0.03, 5);
}

// The tool's places may be off by the room.
std::string ScanScene::CheckHalves(VyrBody* tool, const Height& height, double room, int divisions) {
  double least = 0, most = 0, parted = 0;
  for (const Triangle& triangle : triangles_) {
    // Raising the level by the room gives area that is surely above, and lowering it gives all
    // that may be above. The turned height does the same for the other side.
    const double above = MeasureAbove(triangle, height, room, divisions);
    const double below = MeasureAbove(
        triangle, [&](const VyrMathPoint& at) { return -height(at); }, room, divisions);
    least += above;
    most += MeasureAbove(triangle, height, -room, divisions);
    // Grows just where a single triangle has area on both sides, so it measures how clearly the
    // tool cuts through triangles.
    parted += std::min(above, below);
  }
  const double whole = MeasureArea(scan_), slack = kResolution * (whole + 1);
  const std::optional<double> above = MeasureHalf(tool, POSITIVE_POSITIVE_SIDE);
  const std::optional<double> below = MeasureHalf(tool, NEGATIVE_POSITIVE_SIDE);
  // Two missing halves are accepted only if no triangle is clearly parted and no shell reaches to
  // both sides.
  if (!above && !below && parted < 0.01 && !HasShellOnBothSides(*scan_, height, room)) return "";
  const double areaAbove = above.value_or(0), areaBelow = below.value_or(0);
  std::string fault = Compare("above", areaAbove, least - slack, most + slack);
  // With whole 100, least 40, most 42 and slack 0.101 the half above may be 39.899 to 42.101, the
  // one below 57.899 to 60.101, and both together 99.899 to 102.101.
  if (fault.empty()) fault = Compare("below", areaBelow, whole - most - slack, whole - least + slack);
  // What lies in the tool's faces may belong to one half or to both.
  if (fault.empty()) fault = Compare("both", areaAbove + areaBelow, whole - slack, whole + most - least + slack);
  return fault;
}
