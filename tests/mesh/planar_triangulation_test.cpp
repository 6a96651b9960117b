/*
 * Tests an integer triangulation with forced sides by comparing it with areas and circles computed
 * independently. Region feeds it closed lines and keeps its own record of places and signed area,
 * and after FindWindings the triangles must add up to that area. Coordinates are whole numbers
 * from 0 to kRange, so most comparisons are exact. Other tests look at the Delaunay property,
 * crossing sides and refused points.
 */
#include <gtest/gtest.h>

#include <random>

#include "VyrPlanarTriangulation.h"

namespace {
constexpr int kRange = VyrPlanarTriangulation::kRange;

struct Place {
  long x, y;
};
// Twice the area to the left of a closed line.
long GetArea(const std::vector<Place>& line) {
  // Counter-clockwise lines come out positive and clockwise ones negative: the unit square gives
  // 2, reversed -2. Region relies on this sign to subtract holes.
  long area = 0;
  for (size_t i = 0; i < line.size(); ++i) {
    const Place &a = line[i], &b = line[(i + 1) % line.size()];
    area += a.x * b.y - a.y * b.x;
  }
  return area;
}

class Region {
public:
  void AddLoop(const std::vector<Place>& line) {
    std::vector<int> points;
    for (const Place& place : line) points.push_back(Add(place));
    for (size_t i = 0; i < points.size(); ++i) {
      // The weight of 1 is what a winding changes by across the side. A hole running clockwise
      // therefore brings the winding inside it back to 0.
      triangulation.AddSegment(points[i], points[(i + 1) % points.size()], 1);
    }
    area += GetArea(line);
  }
  int Add(const Place& place) {
    // A place given twice yields the index it had before, so the map keeps one entry for it.
    const int point = triangulation.AddPoint(static_cast<int>(place.x), static_cast<int>(place.y));
    places[point] = place;
    return point;
  }
  // The triangles with winding 1 cover the region exactly, and all are turned alike.
  void Check() {
    triangulation.FindWindings();
    long sum = 0;
    for (const auto& triangle : triangulation.GetTriangles()) {
      if (triangle.winding == 0) continue;
      ASSERT_EQ(triangle.winding, 1);
      const auto& [a, b, c] = triangle.corners;
      // at() throws if a corner was never added here, so Check suits regions without crossing
      // sides. A point made by the triangulation itself would have no entry.
      const long one = GetArea({places.at(a), places.at(b), places.at(c)});
      ASSERT_GT(one, 0);
      sum += one;
    }
    EXPECT_EQ(sum, area);
  }

  VyrPlanarTriangulation triangulation;
  std::map<int, Place> places;
  long area = 0;
};

// A star with spikes of random length: its sides cross many others of the first triangulation.
std::vector<Place> MakeStar(std::mt19937& random, int count, double least, double greatest, bool isHole) {
  std::vector<Place> star;
  std::uniform_real_distribution<double> radius(least, greatest);
  for (int i = 0; i < count; ++i) {
    // Outer and inner star use the same angles, so the hole stays inside although straight sides
    // come nearer to the middle than their ends. With 3 spikes of radius 0.5 a side passes at
    // 0.25, less than the hole's 0.45, but the hole's sides lie between the same rays.
    const double angle = 2 * M_PI * i / count, r = radius(random) * kRange / 2;
    star.push_back({std::lround(kRange / 2 + r * std::cos(angle)), std::lround(kRange / 2 + r * std::sin(angle))});
  }
  if (isHole) std::reverse(star.begin(), star.end());
  return star;
}
}  // namespace

TEST(PlanarTriangulation, CoversRegionsWithHolesExactly) {
  std::mt19937 random(3);
  for (int count : {3, 4, 10, 100, 1000, 5000}) {
    Region region;
    region.AddLoop(MakeStar(random, count, 0.5, 0.99, false));
    region.AddLoop(MakeStar(random, count, 0.05, 0.45, true));
    region.Check();
  }
}

// Points in rows and columns: nothing but ties and points on sides.
TEST(PlanarTriangulation, SurvivesGrids) {
  Region region;
  const long step = kRange / 20;
  for (int i = 0; i <= 20; ++i) {
    for (int j = 0; j <= 20; ++j) region.Add({i * step, j * step});
  }
  region.AddLoop({{0, 0}, {20 * step, 0}, {20 * step, 20 * step}, {0, 20 * step}});
  region.AddLoop(
      {{2 * step, 2 * step}, {2 * step, 18 * step}, {18 * step, 18 * step}});  // slanted, through many points
  // The hole is clockwise and covers half of 16 * 16 squares, so twice the area is 800 - 256 = 544
  // squares. Its slanted side passes 15 grid points and has to be split at them.
  region.Check();
}

TEST(PlanarTriangulation, IsDelaunaysWhereNothingIsForced) {
  std::mt19937 random(5);
  std::uniform_int_distribution<int> coordinate(0, kRange);
  Region region;
  for (int i = 0; i < 300; ++i) region.Add({coordinate(random), coordinate(random)});
  int inner = 0;
  for (const auto& triangle : region.triangulation.GetTriangles()) {
    const auto& [a, b, c] = triangle.corners;
    // The first four indexes belong to the frame the triangulation starts with, not to places
    // recorded here.
    if (std::min({a, b, c}) < 4) continue;
    ++inner;
    const auto at = [&](int i) { return std::pair<long double, long double>(region.places[i].x, region.places[i].y); };
    const auto [ax, ay] = at(a);
    const auto [bx, by] = at(b);
    const auto [cx, cy] = at(c);
    // Circumcentre of the corners. For a Delaunay triangle no place may lie inside that circle,
    // and the small factor admits the corners themselves despite rounding.
    const long double d = 2 * (ax * (by - cy) + bx * (cy - ay) + cx * (ay - by));
    const long double sa = ax * ax + ay * ay, sb = bx * bx + by * by, sc = cx * cx + cy * cy;
    const long double x = (sa * (by - cy) + sb * (cy - ay) + sc * (ay - by)) / d;
    const long double y = (sa * (cx - bx) + sb * (ax - cx) + sc * (bx - ax)) / d;
    const long double radius = std::hypot(ax - x, ay - y);
    for (const auto& [i, place] : region.places) ASSERT_GE(std::hypot(place.x - x, place.y - y), radius * (1 - 1e-9L));
  }
  // A triangulation of 300 places has 2 * 300 - 2 triangles less the number on its border, so this
  // guards against a loop that skipped nearly everything.
  EXPECT_GT(inner, 500);
}

// Borders that cross get a common point, and windings are still right.
TEST(PlanarTriangulation, GivesCrossingSidesACommonPoint) {
  Region region;
  const int s = 1 << 20;
  region.AddLoop({{0, 0}, {4 * s, 0}, {4 * s, 4 * s}, {0, 4 * s}});
  region.AddLoop({{2 * s, s}, {6 * s, s}, {6 * s, 3 * s}, {2 * s, 3 * s}});
  region.triangulation.FindWindings();
  std::map<int, double> areas;
  for (const auto& triangle : region.triangulation.GetTriangles()) {
    std::vector<Place> corners;
    for (int point : triangle.corners) {
      int x, y;
      // Corners at crossings were made by the triangulation, so their places are asked for instead
      // of looked up in the region.
      region.triangulation.GetPlace(point, x, y);
      corners.push_back({x, y});
    }
    // Dividing by s twice keeps the arithmetic in doubles, where s * s = 2^40 would overflow an
    // int.
    areas[triangle.winding] += GetArea(corners) / 2.0 / s / s;
  }
  // In units of s the overlap is 2 * 2 = 4, and what is covered once is (16 - 4) + (8 - 4) = 16.
  // The third entry is the outside with winding 0.
  EXPECT_EQ(areas[2], 4);
  EXPECT_EQ(areas[1], 16);
  EXPECT_EQ(areas.size(), 3u);
}

TEST(PlanarTriangulation, KeepsItsSidesWholeWhenRefined) {
  Region region;
  const int a = region.Add({0, 0}), b = region.Add({100, 100});
  EXPECT_EQ(region.Add({100, 100}), b);
  region.triangulation.AddSegment(a, b, 0);
  // (50, 50) lies on the forced side and (100, 100) is a corner already, so both are refused with
  // -1. One unit beside the side is accepted.
  EXPECT_EQ(region.triangulation.AddInnerPoint(50, 50, 0), -1);
  EXPECT_EQ(region.triangulation.AddInnerPoint(100, 100, 0), -1);
  EXPECT_GE(region.triangulation.AddInnerPoint(50, 51, 0), 0);
}
