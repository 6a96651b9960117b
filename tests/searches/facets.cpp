// Bodies of flat faces that touch themselves along edges and in corners, as some systems write them; in facets, or
// exact with EXACT=1. They are cut through their own corners, by planes and by blocks, wedges and double pyramids. What
// is left on each side is known from the convex cells that fill them.
#include <algorithm>
#include <cmath>
#include <set>

#include "PatchBody.h"
#include "Search.h"
#include "TestBodies.h"
#include "VyrGeoFactory.h"
#include "VyrMathDirection.h"
#include "VyrPlane.h"

namespace {
// Fills random places of a small, possibly skew-lying lattice with blocks, builds one body from
// their outer faces and compares what the modeller makes of it with sums over the blocks. A plane
// or a convex tool cuts the body, while Clip cuts each block by the same planes and Measure adds
// up what remains. Both ways start from the same polygons, whose corners must run
// counter-clockwise from outside, since volumes and clipping planes take their sign from that. All
// random choices come from the Workshop's Dice, so the order of the draws decides what a seed
// stands for.
constexpr double kResolution = 1e-3;

using Polygon = std::vector<VyrMathPoint>;
// Its faces run counter-clockwise as seen from outside.
using Convex = std::vector<Polygon>;

// Adds signed tetrahedra from the origin to a fan of triangles on each face, so the cell must be
// closed but may lie anywhere. For a unit cube with a corner at the origin three faces give 0 and
// the others 1/3 each. An empty cell gives 0.
double Measure(const Convex& cell) {
  double volume = 0;
  for (const Polygon& face : cell) {
    const VyrMathVector from = face[0] - VyrMathO;
    for (std::size_t i = 2; i < face.size(); ++i) {
      volume += from * ((face[i - 1] - face[0]) ^ (face[i] - face[0])) / 6;
    }
  }
  return volume;
}

// What lies behind a plane.
Convex Clip(const Convex& cell, const VyrMathPoint& at, const VyrMathDirection& normal) {
  constexpr double kHair = 1e-9;
  Convex clipped;
  Polygon cap;
  // Neighbouring faces share their edges, so the same crossing turns up more than once; a doubled
  // corner would spoil the cap.
  const auto addToCap = [&](const VyrMathPoint& corner) {
    const auto isHere = [&](const VyrMathPoint& other) { return other.DistanceTo(corner) < kHair; };
    if (std::ranges::none_of(cap, isHere)) cap.push_back(corner);
  };
  for (const Polygon& face : cell) {
    Polygon kept;
    for (std::size_t i = 0; i < face.size(); ++i) {
      const VyrMathPoint &from = face[i], &to = face[(i + 1) % face.size()];
      // Heights over the plane, negative behind it. With a = -2 and b = 3 the edge is cut at a /
      // (a - b) = 0.4 of its length.
      const double a = (from - at) * normal, b = (to - at) * normal;
      if (a < kHair) kept.push_back(from);
      if (std::abs(a) < kHair) addToCap(from);
      // Only an edge with one end clearly behind and the other clearly in front has a crossing.
      // Ends on the plane were taken as corners above.
      if (std::min(a, b) > -kHair || std::max(a, b) < kHair) continue;
      kept.push_back(from + (to - from) * (a / (a - b)));
      addToCap(kept.back());
    }
    const auto isOn = [&](const VyrMathPoint& corner) { return std::abs((corner - at) * normal) < kHair; };
    // A face within the plane is left out because the cap replaces it. So a cell that lies in
    // front and touches the plane with one face leaves nothing.
    if (kept.size() > 2 && !std::ranges::all_of(kept, isOn)) clipped.push_back(kept);
  }
  // Fewer than three corners on the plane mean that it misses the cell or touches it in a corner
  // or an edge, and there is nothing to close.
  if (clipped.empty() || cap.size() < 3) return clipped;
  // x, y and normal are right-handed, so rising angles run counter-clockwise as seen from the
  // normal's tip, which is the outside of what is kept.
  const VyrMathVector x = normal ^ (cap[1] - cap[0]), y = normal ^ x;
  VyrMathVector middle;
  // The mean of the corners lies inside the convex cap, so each corner has an angle of its own.
  for (const VyrMathPoint& corner : cap) middle = middle + (corner - VyrMathO) * (1. / static_cast<double>(cap.size()));
  const auto angle = [&](const VyrMathPoint& corner) {
    const VyrMathVector out = corner - VyrMathO - middle;
    return std::atan2(out * y, out * x);
  };
  std::ranges::sort(cap, {}, angle);
  clipped.push_back(cap);
  return clipped;
}

// The exact way gives each polygon a plane of its own; the other shares points between facets by
// index. Either way the first three corners of an exact face must not lie on one line, as they set
// its plane.
VyrBody* MakeBody(VyrGeoFactory& factory, const std::vector<Polygon>& faces, bool isExact) {
  if (isExact) {
    PatchBody parts(factory);
    for (const Polygon& face : faces) {
      VyrPlane* const plane = factory.CreatePlane(
          VyrMathPlane(face[0], face[1] - face[0], (face[1] - face[0]) ^ (face[2] - face[0]) ^ (face[1] - face[0])));
      std::vector<VyrSurParam> corners;
      for (const VyrMathPoint& corner : face) plane->GetParam(corner, corners.emplace_back());
      parts.AddFace(plane, {parts.MakePolygon(plane, corners)});
    }
    return MakeFreeShells(parts.MakeSolid());
  }
  std::vector<VyrMathPoint> points;
  std::vector<std::vector<int>> pieces;
  for (const Polygon& face : faces) {
    std::vector<int>& piece = pieces.emplace_back();
    for (const VyrMathPoint& corner : face) {
      const auto isHere = [&](const VyrMathPoint& other) { return other.DistanceTo(corner) < kResolution; };
      const auto found = std::ranges::find_if(points, isHere);
      // For a new corner the iterator is at the end, which is just the index that the push below
      // gives it. The index must be taken first, since the push may invalidate the iterator.
      piece.push_back(static_cast<int>(found - points.begin()));
      if (found == points.end()) points.push_back(corner);
    }
    std::ranges::reverse(piece);  // free shells look into the matter
  }
  return factory.CreatePolyBody(points, pieces);
}

class Lattice {
public:
  // Keeps a reference to the dice for Pick, so they must outlive the lattice.
  explicit Lattice(Dice& dice) : dice_(dice) {
    for (double& size : sizes_) size = dice.Chance(0.5) ? 10 : dice.Between(3, 20);
    if (dice.Chance(0.5)) return;
    const auto vector = [&] { return VyrMathVector(dice.Between(-1, 1), dice.Between(-1, 1), dice.Between(-1, 1)); };
    const VyrMathVector x = vector(), z = vector();
    axis_ = VyrMathAxis(VyrMathO + vector() * 50, x, z ^ x, z);
  }

  VyrMathPoint At(double i, double j, double k) const {
    return axis_.FromFrame(i * sizes_[0], j * sizes_[1], k * sizes_[2]);
  }
  VyrMathPoint Pick() const {
    // Gives 0 to 3, or up to 3.5 with the half step. The blocks end at 3, so most picks are
    // lattice corners and some lie within a block or outside.
    const auto step = [&] { return dice_.Below(4) + (dice_.Chance(0.2) ? 0.5 : 0); };
    return At(step(), step(), step());
  }
  // Faces come as near and far along each of the three directions, so face 2 * k + 1 is the far
  // one along k. Cells and PickTool rely on this order.
  Convex MakeBlock(const std::array<double, 3>& from, const std::array<double, 3>& to) const {
    Convex block;
    for (int k = 0; k < 3; ++k) {
      for (const bool isFar : {false, true}) {
        std::array<double, 3> at = from;
        at[k] = isFar ? to[k] : from[k];
        Polygon face;
        // Taken in cyclic order, the corners run counter-clockwise as seen from the far side, so a
        // near face has to be reversed to look outward.
        const int u = (k + 1) % 3, v = (k + 2) % 3;
        for (const auto& [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
          at[u] = a ? to[u] : from[u], at[v] = b ? to[v] : from[v];
          face.push_back(At(at[0], at[1], at[2]));
        }
        if (!isFar) std::ranges::reverse(face);
        block.push_back(face);
      }
    }
    return block;
  }

private:
  Dice& dice_;
  VyrMathAxis axis_;
  double sizes_[3];
};

// Blocks of the lattice; where two lie side by side there is no face.
struct Cells {
  Cells(const Lattice& lattice, Dice& dice) {
    std::set<std::array<int, 3>> filled;
    const int count = 1 + dice.Below(8);
    while (static_cast<int>(filled.size()) < count) filled.insert({dice.Below(3), dice.Below(3), dice.Below(3)});
    for (const auto& [i, j, k] : filled) {
      const std::array<double, 3> from{1. * i, 1. * j, 1. * k}, to{i + 1., j + 1., k + 1.};
      cells.push_back(lattice.MakeBlock(from, to));
      for (int side = 0; side < 6; ++side) {
        std::array<int, 3> next{i, j, k};
        // Sides 0 and 1 are near and far along the first direction, and so on, as MakeBlock orders
        // them. Two blocks side by side lose a face each and leave 10.
        next[side / 2] += side % 2 ? 1 : -1;
        if (!filled.contains(next)) faces.push_back(cells.back()[side]);
      }
    }
  }
  std::vector<Convex> cells;
  std::vector<Polygon> faces;
};

Convex PickTool(const Lattice& lattice, Dice& dice) {
  std::array<double, 3> from, to;
  for (int k = 0; k < 3; ++k) {
    // Starts from -0.5 to 2 and sizes from 0.5 to 2, in half steps, so faces of the tool often
    // fall onto lattice planes or stick out of the body.
    from[k] = dice.Below(6) / 2. - 0.5, to[k] = from[k] + (1 + dice.Below(4)) / 2.;
  }
  const Convex block = lattice.MakeBlock(from, to);
  const int kind = dice.Below(3);
  if (kind == 0) return block;
  // Through opposite edges, or with its corners in the middles of the faces.
  if (kind == 1) return Clip(block, block[0][0], (block[1][2] - block[0][0]) ^ (block[0][1] - block[0][0]));
  VyrMathPoint middles[6];
  // Corners 0 and 2 are opposite each other, so this is the centre of the face.
  for (int side = 0; side < 6; ++side) middles[side] = VyrMathPoint::Middle(block[side][0], block[side][2]);
  Convex pyramids;
  for (int corner = 0; corner < 8; ++corner) {
    Polygon face{middles[corner & 1], middles[2 + (corner >> 1 & 1)], middles[4 + (corner >> 2)]};
    // The bits of corner choose near or far in each direction. Each switch mirrors the triangle,
    // so an even number of far sides needs a swap to face outward. The eight faces enclose a sixth
    // of the block.
    if (((corner & 1) + (corner >> 1 & 1) + (corner >> 2)) % 2 == 0) std::swap(face[0], face[1]);
    pyramids.push_back(face);
  }
  return pyramids;
}

// Cuts a copy of each cell behind every face of the tool, which must be convex and face outward.
// An empty tool cuts nothing, so the result is then the whole volume.
double MeasureInside(const std::vector<Convex>& cells, const Convex& tool) {
  double volume = 0;
  for (Convex cell : cells) {
    for (const Polygon& face : tool) cell = Clip(cell, face[0], (face[1] - face[0]) ^ (face[2] - face[0]));
    volume += Measure(cell);
  }
  return volume;
}
}  // namespace

int main(int argc, char** argv) {
  const bool isExact = GetSetting("EXACT", 0) > 0;
  return SearchSeeds(argc, argv, [&](int seed) -> std::string {
    Workshop shop(seed);
    Dice& dice = shop.GetDice();
    VyrGeoFactory& factory = *shop.GetFactory();
    const Lattice lattice(dice);
    const Cells cells(lattice, dice);
    try {
      VyrBody* const body = MakeBody(factory, cells.faces, isExact);
      // The room is 5 units of volume, while the smallest lattice block has 27.
      const double room = kResolution * 5e3, whole = MeasureInside(cells.cells, {});
      shop.Expect("the body", shop.GetVolume(body), whole, room);
      if (dice.Chance(0.5)) {
        const VyrMathPoint at = lattice.Pick();
        const VyrMathVector u = lattice.Pick() - at, v = lattice.Pick() - at, normal = u ^ v;
        // The three places coincide or lie nearly on one line and set no plane. The added 1 also
        // catches u or v of length zero.
        if (normal.Norm() < 1e-3 * (u.Norm() * v.Norm() + 1)) return "";
        // A sheet of 400 by 400 about the place. No corner of the body is further off than about
        // 121, as 3.5 steps of 20 along three directions give, so the sheet reaches past it. x ^ y
        // points along the normal, which makes the lower half the one that Clip keeps.
        const VyrMathVector x = u * (400 / u.Norm()), y = (normal ^ x) * (1 / normal.Norm());
        const auto [above, below] = shop.Part(body, MakeSheet(factory, at - x * 0.5 - y * 0.5, x, y));
        double expected = 0;
        bool isParted = false;
        for (const Convex& cell : cells.cells) {
          const double behind = Measure(Clip(cell, at, normal));
          expected += behind;
          // A plane beside the body or between its blocks need not part it, so only a block with
          // more than the room on both sides proves that it must.
          isParted = isParted || (behind > room && behind < Measure(cell) - room);
        }
        if (below) shop.Expect("the half below", shop.GetVolume(below), expected, room);
        if (!below && isParted) return "not parted";
      } else {
        const Convex tool = PickTool(lattice, dice);
        VyrBody* const other = MakeBody(factory, tool, dice.Chance(0.5));
        shop.Expect("the tool", shop.GetVolume(other), Measure(tool), room);
        VyrBody* const common = shop.Common(body, other);
        // No common body counts as a volume of 0, which is right where the tool misses all blocks.
        shop.Expect("the common part", common ? shop.GetVolume(common) : 0, MeasureInside(cells.cells, tool), room);
      }
    } catch (const Workshop::Fault& fault) {
      return fault;
    }
    return "";
  });
}
