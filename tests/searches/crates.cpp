// Crates: lattices of single sheets with gaps, straight or round an axis, joined into a solid for each cell. MISSING is
// the share of sheets that are left out, TWICE that of those that are there twice, SLIP how far they slip against each
// other, as a share of the tolerance.
#include <cmath>
#include <map>

#include "JoinedSolids.h"
#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrCylinder.h"
#include "VyrGeoFactory.h"
#include "VyrMathConstants.h"
#include "VyrMathPlane.h"
#include "VyrPCircle.h"
#include "VyrPLine.h"
#include "VyrPlane.h"
#include "VyrUnitedSets.h"

namespace {

// Places along x, y and z, or of the radius, the angle and the height.
struct Crate {
  // Each list goes upwards and holds one place more than there are cells along that axis.
  std::vector<double> at[3];
  bool isRound = false;

  int Count(int axis) const { return static_cast<int>(at[axis].size()) - 1; }
  // 0 is what is around the crate.
  int GetCell(const int (&place)[3]) const {
    // The neighbour beyond an outer wall has a place of -1 or Count, so it becomes the
    // surroundings without a special case.
    for (const int k : {0, 1, 2}) {
      if (place[k] < 0 || place[k] >= Count(k)) return 0;
    }
    // With two cells along x and three along y, place (1, 2, 1) gives 1 + 1 + 2 * (2 + 3 * 1) =
    // 12.
    return 1 + place[0] + Count(0) * (place[1] + Count(1) * place[2]);
  }
  double GetVolume(int i, int j, int k) const {
    // For a round cell the mean radius makes the product exact. Radii 1 and 3 give 2 * 2 = 4, the
    // same as (9 - 1) / 2, to be multiplied by angle and height.
    const double width = isRound ? (at[0][i + 1] + at[0][i]) / 2 : 1;
    return width * (at[0][i + 1] - at[0][i]) * (at[1][j + 1] - at[1][j]) * (at[2][k + 1] - at[2][k]);
  }
  // At place i of an axis, from place j and k of the two that follow.
  VyrBody* MakeWall(VyrGeoFactory& factory, const VyrMathAxis& frame, int axis, int i, int j, int k) const {
    // The two other axes in cyclic order. For axis 1 this means that u is z or the height, and v
    // is x or the radius.
    const std::vector<double>&u = at[(axis + 1) % 3], &v = at[(axis + 2) % 3];
    const VyrMathVector ways[] = {frame.GetFirstDirection() * 1.0, frame.GetSecondDirection() * 1.0,
                                  frame.GetThirdDirection() * 1.0};
    const double height = at[axis][i], du = u[j + 1] - u[j], dv = v[k + 1] - v[k];
    if (!isRound) {
      const VyrMathVector &x = ways[(axis + 1) % 3], &y = ways[(axis + 2) % 3];
      return MakeSheet(factory, frame.GetOrigin() + ways[axis] * height + x * u[j] + y * v[k], x * du, y * dv);
    }
    if (axis == 0) {
      // Here u is the angle and v the height, so the wall is a piece of a cylinder with the place
      // as its radius.
      return MakeSurfaceBody(factory, factory.CreateCylinder(frame, height, u[j], u[j + 1], v[k], v[k + 1]));
    }
    if (axis == 1) {
      // A wall at a fixed angle is flat and points away from the axis, with v as the radius along
      // it.
      const VyrMathVector out = ways[0] * std::cos(height) + ways[1] * std::sin(height);
      return MakeSheet(factory, frame.GetOrigin() + out * v[k] + ways[2] * u[j], out * dv, ways[2] * du);
    }
    VyrPlane* const plane = factory.CreatePlane(VyrMathPlane(frame.GetOrigin() + ways[2] * height, ways[0], ways[1]));
    const auto place = [](double radius, double angle) {
      return VyrSurParam(radius * std::cos(angle), radius * std::sin(angle));
    };
    PatchBody parts(factory);
    // A sector of a ring: out along the first angle, along the outer arc, back in along the second
    // angle. The inner arc is made with rising angle as well, so it is passed backwards to close
    // the loop.
    parts.AddFace(plane, {{{factory.CreatePLine(plane, place(u[j], v[k]), place(u[j + 1], v[k]))},
                           {factory.CreatePCircle(plane, {0, 0}, u[j + 1], v[k], v[k + 1])},
                           {factory.CreatePLine(plane, place(u[j + 1], v[k + 1]), place(u[j], v[k + 1]))},
                           {factory.CreatePCircle(plane, {0, 0}, u[j], v[k], v[k + 1]), -1}}});
    return parts.MakeShell();
  }
};

// Of what the walls enclose. Cells without a wall between them are one.
std::vector<double> GetVolumes(const Crate& crate, VyrUnitedSets& cells) {
  std::map<int, double> volumes;
  for (int i = 0; i < crate.Count(0); ++i) {
    for (int j = 0; j < crate.Count(1); ++j) {
      for (int k = 0; k < crate.Count(2); ++k) {
        const int cell = cells.Find(crate.GetCell({i, j, k}));
        // Cells that were united have the same representative, so their volumes add up under one
        // key. A group that is open to the surroundings encloses nothing and is left out.
        if (cell != cells.Find(0)) volumes[cell] += crate.GetVolume(i, j, k);
      }
    }
  }
  std::vector<double> all;
  for (const auto& [cell, volume] : volumes) all.push_back(volume);
  return all;
}

}  // namespace

int main(int argc, char** argv) {
  return SearchSeeds(argc, argv, [](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    Crate crate;
    crate.isRound = dice.Chance(0.4);
    const double size = dice.Chance(0.5) ? 5 : 100, tolerance = std::pow(10, dice.Between(-2.5, -1));
    // Two sheets may slip in opposite ways by this much along each of three axes, which puts them
    // 2 * sqrt(3) = sqrt(12) times as far apart. By default that is at most 0.8 of the tolerance.
    const double slip = tolerance * GetSetting("SLIP", 0.8) / std::sqrt(12.0);
    for (std::vector<double>& places : crate.at) {
      // Round crates start away from the axis, so that the inner radius is never 0.
      places.push_back(crate.isRound ? size : 0);
      for (int k = 1 + dice.Below(3); k > 0; --k) places.push_back(places.back() + size * dice.Between(0.2, 1));
    }
    if (crate.isRound) {
      const double first = crate.at[1].front(), all = crate.at[1].back() - first, turn = dice.Between(0.5, 5);
      // Scaled to run from 0 to the drawn turn. Places 5, 7 and 10 with a turn of 2 become 0, 0.8
      // and 2. A turn is at most 5, less than a full circle, so first and last wall stay apart.
      for (double& angle : crate.at[1]) angle = (angle - first) / all * turn;
    }
    const VyrMathAxis frame =
        VyrMathAxis::FromNormal(VyrMathO, {dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(0.1, 1)});
    VyrUnitedSets cells(1 + crate.Count(0) * crate.Count(1) * crate.Count(2));
    VyrListPtrVyrBody walls;
    const auto build = [&](int axis, int i, int j, int k) {
      // Drawn anew for each sheet, so the two of a double one slip against each other too.
      const VyrMathVector move(dice.Between(-slip, slip), dice.Between(-slip, slip), dice.Between(-slip, slip));
      const VyrMathAxis own(frame.GetOrigin() + move, frame.GetFirstDirection(), frame.GetSecondDirection(),
                            frame.GetThirdDirection());
      walls.Append(crate.MakeWall(*shop.GetFactory(), own, axis, i, j, k));
    };
    for (const int axis : {0, 1, 2}) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      for (int wall = 0; wall < (crate.Count(axis) + 1) * crate.Count(u) * crate.Count(v); ++wall) {
        int place[3];
        // The number of the wall is split into its three places. With two cells along u and three
        // along v, wall 11 is at u = 1, v = 2 and the second place of its axis.
        place[u] = wall % crate.Count(u);
        place[v] = wall / crate.Count(u) % crate.Count(v);
        place[axis] = wall / crate.Count(u) / crate.Count(v);
        // The cell behind the wall has to be taken before the step down, after which the place is
        // that of the cell in front of it.
        const int i = place[axis], cell = crate.GetCell(place);
        --place[axis];
        if (dice.Chance(GetSetting("MISSING", 0.1))) {
          // Without the sheet the two cells are one, or open to the surroundings if it was an
          // outer wall.
          cells.Unite(cell, crate.GetCell(place));
          continue;
        }
        for (int n = dice.Chance(GetSetting("TWICE", 0.05)) ? 2 : 1; n > 0; --n) build(axis, i, place[u], place[v]);
      }
    }
    try {
      VyrBody* const joined = JoinSolids(walls, tolerance);
      const std::string fault =
          CompareVolumes(GetVolumes(joined), GetVolumes(crate, cells), 200 * size * size * tolerance);
      return fault.empty() ? FindFaults(joined) : fault;
    } catch (const std::string& fault) {
      // A fault that is thrown as text becomes the result of this seed, other exceptions pass
      // through.
      return fault;
    }
  });
}
