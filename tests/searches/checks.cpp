// Sound and broken bodies for the body checker: borders and wires that cross themselves or do not, holes that reach
// over the border or lie beside it, skins of two solids that cross or are apart. KIND=1 runs one of the checks only.
#include <algorithm>
#include <cmath>

#include "Cutting.h"
#include "KnownSolid.h"
#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrBody.h"
#include "VyrCellsOf.h"
#include "VyrCheckerBody.h"
#include "VyrDomain.h"
#include "VyrFace.h"
#include "VyrGeoFactory.h"
#include "VyrKroTessBody.h"
#include "VyrMathConstants.h"
#include "VyrPlane.h"
#include "VyrRef.h"

namespace {
// Compares the verdict of the body checker with one worked out by plain geometry. Each check
// builds a body from random input and reduces it to one signed number, the room: above 0 is how
// far its parts stay apart, below 0 how far they reach over each other. Judge then decides from
// the room whether the checker had to complain, and leaves cases near 0 open. Polygons are
// measured exactly in their plane, solids through triangles of their skins, so the latter need a
// wider band without a verdict.
constexpr double kResolution = 1e-3;
// Used both for how fine the skins are meshed and for the band in which two skins are not judged,
// so the two have to change together.
constexpr double kSag = 0.01;  // by the size of a solid

struct Place {
  double x, y;
};
using Polygon = std::vector<Place>;

// The foot of the perpendicular is held between the two ends. From (5, 3) to the side from (0, 0)
// to (4, 0) the ratio 20/16 becomes 1, and the distance is that to (4, 0), about 3.16. The ends
// must differ, since the squared length is a divisor.
double GetDistance(const Place& at, const Place& from, const Place& to) {
  const double dx = to.x - from.x, dy = to.y - from.y, square = dx * dx + dy * dy;
  const double ratio = std::clamp(((at.x - from.x) * dx + (at.y - from.y) * dy) / square, 0.0, 1.0);
  return std::hypot(at.x - from.x - ratio * dx, at.y - from.y - ratio * dy);
}

// Twice the signed area of the triangle: above 0 if c lies to the left of the way from a to b, 0
// if all three are in line.
double GetTurn(const Place& a, const Place& b, const Place& c) {
  return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Below 0 by as much as they reach over each other where they cross.
double GetDistance(const Place& a, const Place& b, const Place& c, const Place& d) {
  // Two sides that do not cross are nearest at an end of one of them, so four distances from ends
  // are enough.
  const double least =
      std::min({GetDistance(a, c, d), GetDistance(b, c, d), GetDistance(c, a, b), GetDistance(d, a, b)});
  // They cross only if each has its ends strictly on both sides of the other. For (0, 0) to (4, 0)
  // and (3, -1) to (3, 5) the distances are 3, 1, 1 and 5, so the result is -1. Sides that only
  // touch give 0.
  return GetTurn(a, b, c) * GetTurn(a, b, d) < 0 && GetTurn(c, d, a) * GetTurn(c, d, b) < 0 ? -least : least;
}

// The least one of sides that are no neighbours, and of the far ends of those that are.
double GetRoom(const Polygon& polygon, bool isClosed) {
  const int corners = static_cast<int>(polygon.size()), sides = isClosed ? corners : corners - 1;
  // The remainder takes the last side of a closed polygon back to the first corner. An open one
  // never gets that far.
  const auto at = [&](int i) { return polygon[i % corners]; };
  double least = 1e9;
  for (int i = 0; i < sides; ++i) {
    for (int k = i + 1; k < sides; ++k) {
      // Neighbours share a corner, so their plain distance would be 0 at all times. Their far ends
      // show instead how nearly one folds back on the other. In a closed triangle (0, 0), (4, 0),
      // (0, 3) this gives 2.4, its least height.
      const bool follows = k == i + 1, closes = isClosed && i == 0 && k == sides - 1;
      if (follows)
        least = std::min({least, GetDistance(at(k + 1), at(i), at(i + 1)), GetDistance(at(i), at(k), at(k + 1))});
      if (closes)
        least = std::min({least, GetDistance(at(k), at(i), at(i + 1)), GetDistance(at(i + 1), at(k), at(k + 1))});
      if (!follows && !closes) least = std::min(least, GetDistance(at(i), at(i + 1), at(k), at(k + 1)));
    }
  }
  return least;
}

// Above 0 for a polygon that runs counterclockwise. The two halves of a figure eight count against
// each other.
double GetArea(const Polygon& polygon) {
  double area = 0;
  for (std::size_t i = 2; i < polygon.size(); ++i) area += GetTurn(polygon[0], polygon[i - 1], polygon[i]) / 2;
  return area;
}

bool IsInside(const Polygon& polygon, const Place& at) {
  bool isInside = false;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const Place &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    // Counts the sides that a ray to the right crosses. A corner at the height of the ray belongs
    // to one side of the comparison only, so it is not counted twice, and level sides are left out
    // before the division by their height.
    if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + (at.y - a.y) / (b.y - a.y) * (b.x - a.x)) isInside = !isInside;
  }
  return isInside;
}

class Scene : SearchScene {
public:
  explicit Scene(int seed) : SearchScene(seed) {
    const auto vector = [&] { return VyrMathVector(dice_.Between(-1, 1), dice_.Between(-1, 1), dice_.Between(-1, 1)); };
    // Half of the scenes keep the frame as it is by default, the others get a tilted one away from
    // the origin.
    if (dice_.Chance(0.5)) return;
    const VyrMathVector x = vector(), z = vector();
    axis_ = VyrMathAxis(VyrMathO + vector() * 50, x, z ^ x, z);
  }

  std::string CheckBorder() {
    Polygon outer = Draw(3 + dice_.Below(4), 10);
    double room = GetRoom(outer, true);
    // Without a clear sign of the area it could not be said which way the loop runs, so such
    // scenes are dropped.
    if (std::abs(GetArea(outer)) < 0.1) return "";
    // The border has to run counterclockwise and the hole clockwise. Turning them round changes
    // none of the distances.
    if (GetArea(outer) < 0) std::ranges::reverse(outer);
    std::vector<Polygon> loops{outer};
    bool isHoleInside = true;
    if (dice_.Chance(0.4)) {
      Polygon hole = Draw(3, 3);
      const double x = dice_.Between(-1, 8), y = dice_.Between(-1, 8);
      // The hole is drawn between 0 and 3 and then moved, so its corners come to lie between -1
      // and 11, while the border stays within 0 and 10. It may be inside, reach over the border or
      // lie beside it.
      for (Place& corner : hole) corner.x += x, corner.y += y;
      if (std::abs(GetArea(hole)) < 0.1) return "";
      if (GetArea(hole) > 0) std::ranges::reverse(hole);
      // One corner is enough: if the loops do not cross, the others are on the same side of the
      // border, and if they do, the room is below 0 and decides alone.
      isHoleInside = IsInside(outer, hole[0]);
      room = std::min(room, GetRoom(hole, true));
      for (std::size_t i = 0; i < outer.size(); ++i) {
        for (std::size_t k = 0; k < 3; ++k) {
          room = std::min(room, GetDistance(outer[i], outer[(i + 1) % outer.size()], hole[k], hole[(k + 1) % 3]));
        }
      }
      loops.push_back(hole);
    }
    PatchBody parts(*factory_);
    // The plane has the same origin and directions as the frame, so the drawn coordinates serve as
    // its parameters.
    VyrPlane* const plane =
        factory_->CreatePlane(VyrMathPlane(axis_.GetOrigin(), axis_.GetFirstDirection(), axis_.GetSecondDirection()));
    std::vector<PatchBody::Loop> borders;
    for (const Polygon& loop : loops) {
      std::vector<VyrSurParam> corners;
      for (const Place& at : loop) corners.emplace_back(at.x, at.y, plane);
      borders.push_back(parts.MakePolygon(plane, corners));
    }
    parts.AddFace(plane, borders);
    return Judge(FindFaults(parts.MakeShell()), room, isHoleInside);
  }

  std::string CheckWire() {
    const bool isClosed = dice_.Chance(0.5);
    const Polygon polygon = Draw(3 + dice_.Below(4), 10);
    std::vector<VyrMathPoint> points;
    for (const Place& at : polygon) points.push_back(axis_.FromFrame(at.x, at.y, 0));
    VyrBody* const wire = MakePolyline(*factory_, points, isClosed);
    VyrListPtrVyrCell edges;  // wires may cross themselves, unless their edges are asked for
    wire->GetAllCells(edges, 1);
    // Declared before the checker, which gets its address, so that it is destroyed after it.
    VyrTopData data;
    const std::unique_ptr<VyrCheckerBody> checker(VyrCreateBodyChecker(factory_, &data, wire, &edges));
    checker->Run();
    return Judge(checker->GetLogicalResult() ? "" : "edges that cross", GetRoom(polygon, isClosed), true);
  }

  // Two skins in one body.
  std::string CheckSkins() {
    const KnownSolid first(static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_),
        second = KnownSolid(static_cast<KnownSolid::Kind>(dice_.Below(5)), dice_).PutOn(first, dice_);
    VyrBody *const body = MakeFreeShells(first.Make(*factory_)), *const other = MakeFreeShells(second.Make(*factory_));
    // Measured before the second skin is added, since FindReach goes through all faces of the body
    // it gets.
    const auto [low, high] = FindReach(body, second);
    const auto [otherLow, otherHigh] = FindReach(other, first);
    body->AddDomain(other->GetDomain(1));
    // A skin that reaches into the other solid and out of it crosses its skin.
    const double crossing = std::max(std::min(-low, high), std::min(-otherLow, otherHigh));
    // Either both skins are outside the other solid, or one is wholly within it. For a solid 1
    // deep inside the other, with reach -4 to -1, the second term gives 1.
    const double apart = std::max(std::min(low, otherLow), std::max(-high, -otherHigh));
    const double room = crossing > 0 ? -crossing : apart;
    const double sag = kSag * std::max(first.GetSize(), second.GetSize());  // of the triangles that are measured
    return std::abs(room) < sag ? "" : Judge(FindFaults(body), room, true);
  }

private:
  Polygon Draw(int count, double size) {
    Polygon polygon;
    // The grid has five places each way, 0, 2.5, 5, 7.5 and 10 for a size of 10, and often gives
    // sides in line and corners that lie on other sides.
    const bool isOnGrid = dice_.Chance(0.5);
    while (static_cast<int>(polygon.size()) < count) {
      const Place at = isOnGrid ? Place{size / 4 * dice_.Below(5), size / 4 * dice_.Below(5)}
                                : Place{dice_.Between(0, size), dice_.Between(0, size)};
      const auto isHere = [&](const Place& other) { return std::hypot(other.x - at.x, other.y - at.y) < 0.01; };
      // Corners too near to one already there are drawn again, so that no side has length 0 where
      // GetDistance divides by it.
      if (std::ranges::none_of(polygon, isHere)) polygon.push_back(at);
    }
    return polygon;
  }

  // In smaller triangles as long as one may reach farther than its middle by more than a little.
  static void FindReach(const VyrMathPoint (&at)[3], const KnownSolid& solid, double& low, double& high) {
    const VyrMathPoint middle = VyrMathO + ((at[0] - VyrMathO) + (at[1] - VyrMathO) + (at[2] - VyrMathO)) * (1. / 3);
    const double distance = solid.GetDistance(middle);
    const double radius = std::max({middle.DistanceTo(at[0]), middle.DistanceTo(at[1]), middle.DistanceTo(at[2])});
    low = std::min(low, distance), high = std::max(high, distance);
    // Within the triangle the distance differs from that of the middle by no more than the radius.
    // With 1 at the middle, radius 2 and a reach of -2 to 5 so far, it stays within -1 to 3 and
    // can add nothing. The limit by size ends the division in any case.
    if (radius < 0.002 * solid.GetSize() || (distance - radius > low && distance + radius < high)) return;
    const VyrMathPoint sides[3] = {VyrMathPoint::Middle(at[1], at[2]), VyrMathPoint::Middle(at[2], at[0]),
                                   VyrMathPoint::Middle(at[0], at[1])};
    FindReach({sides[0], sides[1], sides[2]}, solid, low, high);
    // The three triangles at the corners. For k = 0 the sides taken are the middles next to corner
    // 0. All four parts are half as large, and share low and high, so what one finds can spare the
    // next.
    for (int k = 0; k < 3; ++k) FindReach({at[k], sides[(k + 2) % 3], sides[(k + 1) % 3]}, solid, low, high);
  }

  // How far the skin of a body reaches into a solid, and out of it.
  static std::pair<double, double> FindReach(VyrBody* body, const KnownSolid& solid) {
    const auto mesh = VyrRef<VyrKroTessBody>::Adopt(
        VyrKroCreateTessBody(body, nullptr, VyrKroTessellateParam(kSag * solid.GetSize())));
    double low = 1e9, high = -1e9;
    for (VyrFace* const face : VyrCellsOf<VyrFace>(body)) {
      VyrKroFaceTess* tess = nullptr;
      // A face without triangles is left out of the reach.
      if (mesh->GetFaceTess(face, tess) != 0) continue;
      const auto triangles = VyrRef<VyrIPolyMesh>::Adopt(tess->GetMesh());
      for (int i = 0; i <= triangles->GetMaxTriangleIndex(); ++i) {
        int corners[3];
        VyrMathPoint at[3];
        // Indices run up to the greatest one, and those that yield no triangle are passed over.
        if (triangles->GetTriangleVertices(i, corners) != 0) continue;
        for (int k = 0; k < 3; ++k) triangles->GetVertexPoint(corners[k], at[k]);
        FindReach(at, solid, low, high);
      }
    }
    return {low, high};
  }

  // With a room above 0.002 the checker must be silent on a sound body and complain about a hole
  // outside its border. Below -0.002 it must complain whatever isSound says.
  static std::string Judge(const std::string& faults, double room, bool isSound) {
    // Between these a body touches itself.
    const bool isClear = room > 2 * kResolution, crosses = room < -2 * kResolution;
    if (isClear && isSound && !faults.empty()) return "false alarm: " + faults;
    if ((crosses || (isClear && !isSound)) && faults.empty()) return "missed, room " + std::to_string(room);
    return "";
  }

  VyrMathAxis axis_;
};
}  // namespace

int main(int argc, char** argv) {
  return SearchScenes<Scene>(argc, argv, {&Scene::CheckBorder, &Scene::CheckWire, &Scene::CheckSkins});
}
