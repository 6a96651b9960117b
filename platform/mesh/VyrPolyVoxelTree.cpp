/*
 * Sorts the ids of points, triangles and boxes into the cells of a grid and makes a voxel record
 * when something is first stored in its cell. An insertion finds its cell with FindCell and passes
 * it to Store, which gets the record from Require and widens the boxes on the way up to the root.
 * The records lie in voxels_, and places_ leads from level and cell to their index. Callers see
 * numbers from 1: in a tree the index plus one, in a flat grid a number worked out from the cell,
 * which exists even without a record.
 */
#include "VyrPolyVoxelTree.h"

#include "VyrMathConstants.h"

namespace {
// Whether the triangle meets the box: their shadows overlap on every axis that could part them, with room for rounding.
bool TriangleMeetsBox(const VyrMathPoint corners[3], const VyrMathBox& box) {
  // Measured from the center, the box casts a shadow from -reach to reach on any axis, so one
  // comparison on each side is enough.
  const VyrMathPoint center = box.GetCenter();
  const VyrMathVector half = box.GetSize() / 2;
  const VyrMathVector v[3] = {corners[0] - center, corners[1] - center, corners[2] - center};
  const VyrMathVector sides[3] = {v[1] - v[0], v[2] - v[1], v[0] - v[2]};
  // The distance of the box from the origin counts too, because the subtractions above lose more
  // digits the larger the coordinates are.
  const double scale = std::max({v[0].Norm(), v[1].Norm(), v[2].Norm(), half.Norm(), (center - VyrMathO).Norm()});

  const auto isParted = [&](const VyrMathVector& axis) {
    const double reach =
        half.GetX() * std::abs(axis.GetX()) + half.GetY() * std::abs(axis.GetY()) + half.GetZ() * std::abs(axis.GetZ());
    const double a = axis * v[0], b = axis * v[1], c = axis * v[2];
    // The axes are not unit vectors, so the room grows with their length. A zero axis, from a side
    // parallel to a box axis or a degenerate triangle, gives 0 > 0 and parts nothing.
    const double room = 1e-14 * scale * axis.Norm();
    return std::min({a, b, c}) > reach + room || std::max({a, b, c}) < -reach - room;
  };
  const VyrMathVector axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const VyrMathVector& axis : axes) {
    if (isParted(axis)) return false;
    for (const VyrMathVector& side : sides) {
      if (isParted(axis ^ side)) return false;
    }
  }
  return !isParted(sides[0] ^ sides[1]);
}

// Each coordinate takes 19 bits, which is why an axis may have at most 1 << 19 cells. The level
// sits above these 57 bits, and with at most 31 levels the key stays below 63 bits.
std::uint64_t GetKey(int level, const std::array<int, 3>& cell) {
  return (((static_cast<std::uint64_t>(level) << 19 | cell[0]) << 19 | cell[1]) << 19) | cell[2];
}
}  // namespace

VyrPolyVoxelTree* VyrPolyVoxelTree::CreatePolyVoxelTree(const VyrMathBox& box, int form, const int counts[3], int depth,
                                                        int) {
  const bool isFlat = form == 4;
  if ((!isFlat && form != 8) || box.IsEmpty() || (!isFlat && depth < 1)) return nullptr;
  const int deepest = isFlat ? 1 : depth;
  // Counted in double, so that large powers do not overflow before they are compared. With count
  // 2, depth 19 gives exactly the 524288 cells allowed on an axis, and depth 20 gives null.
  double nbVoxels = 1;
  for (int i = 0; i < 3; ++i) {
    const double cells = std::pow(counts[i], deepest);
    if (counts[i] < 1 || cells > kMaxCellsPerAxis) return nullptr;
    nbVoxels *= cells;
  }
  // The limit on depth matters when all counts are 1, since the cells then do not grow. The
  // numbers of a flat grid have to fit an int.
  if (deepest > 31 || (isFlat && nbVoxels > std::numeric_limits<int>::max() - 1)) return nullptr;
  return new VyrPolyVoxelTree(box, isFlat, {counts[0], counts[1], counts[2]}, deepest);
}

void VyrPolyVoxelTree::RemovePolyVoxelTree(VyrPolyVoxelTree*& tree) {
  delete tree;
  tree = nullptr;
}

VyrPolyVoxelTree::VyrPolyVoxelTree(const VyrMathBox& box, bool isFlat, const Cell& counts, int depth)
    : box_(box), size_(box.GetSize()), isFlat_(isFlat), counts_(counts), depth_(depth) {
  VyrMathPoint high;
  box.GetExtremities(low_, high);
  // The root has to be the first record so that its number is kRoot. It needs low_, from which
  // Require works out the region.
  if (!isFlat) Require(0, {0, 0, 0});
}

VyrPolyVoxelTree::Cell VyrPolyVoxelTree::GetNbCells(int level) const {
  Cell cells = {1, 1, 1};
  for (int i = 0; i < level; ++i) {
    for (int axis = 0; axis < 3; ++axis) cells[axis] *= counts_[axis];
  }
  return cells;
}

// With 4 cells from 0 to 10, the point 7 gives 2.8 and thus cell 2; 10 gives 4 and is clamped to
// 3; -5 is clamped to 0. An axis without extent has everything in cell 0.
VyrPolyVoxelTree::Cell VyrPolyVoxelTree::FindCell(int level, const VyrMathPoint& point) const {
  const Cell count = GetNbCells(level);
  double from[3], size[3];
  (point - low_).GetCoord(from);
  size_.GetCoord(size);
  Cell cell;
  for (int i = 0; i < 3; ++i) {
    const double place = size[i] > 0 ? from[i] / size[i] * count[i] : 0;
    cell[i] = static_cast<int>(std::clamp(place, 0.0, count[i] - 1.0));
  }
  return cell;
}

VyrMathBox VyrPolyVoxelTree::GetRegion(int level, const Cell& cell, bool unbounded) const {
  const Cell count = GetNbCells(level);
  double low[3], size[3], bounds[2][3];
  low_.GetCoord(low);
  size_.GetCoord(size);
  for (int i = 0; i < 3; ++i) {
    // A point on a border may be counted to either side.
    const double rounding = 4 * std::numeric_limits<double>::epsilon() * (std::abs(low[i]) + size[i]);
    bounds[0][i] = low[i] + size[i] * cell[i] / count[i] - rounding;
    bounds[1][i] = low[i] + size[i] * (cell[i] + 1) / count[i] + rounding;
    if (unbounded && cell[i] == 0) bounds[0][i] = -VyrMathInfinite;
    if (unbounded && cell[i] == count[i] - 1) bounds[1][i] = VyrMathInfinite;
  }
  return VyrMathBox({bounds[0][0], bounds[0][1], bounds[0][2]}, {bounds[1][0], bounds[1][1], bounds[1][2]});
}

// Returns the index of the record and makes it, with all missing ones above, when there is none.
// The index is copied first and used instead of references, because the recursive call can rehash
// places_ and move voxels_.
int VyrPolyVoxelTree::Require(int level, const Cell& cell) {
  const auto [place, isNew] = places_.try_emplace(GetKey(level, cell), static_cast<int>(voxels_.size()));
  const int index = place->second;
  if (!isNew) return index;
  voxels_.push_back({level, cell, GetRegion(level, cell, false), {}, {}});
  if (!isFlat_ && level > 0) {
    // With 2 cells per division, cell 5 lies in cell 2 of the level above. A voxel is entered as a
    // child once, when it is new.
    const int parent = Require(level - 1, {cell[0] / counts_[0], cell[1] / counts_[1], cell[2] / counts_[2]});
    voxels_[parent].children.push_back(index);
  }
  return index;
}

// The boxes of the voxel and of all above it grow to hold what belongs to the voxel.
void VyrPolyVoxelTree::Store(int id, int level, const Cell& cell, const VyrMathBox& extent) {
  voxels_[Require(level, cell)].elements.push_back(id);
  for (Cell above = cell; level >= 0; --level) {
    voxels_[Require(level, above)].box.AddInside(extent);
    if (isFlat_) return;
    for (int i = 0; i < 3; ++i) above[i] /= counts_[i];
  }
}

// Tries all the smallest cells between the corners of the extent, so one id may be stored in
// several voxels. Each voxel grows by the part of the extent in its own cell, not by the whole,
// which keeps the boxes of neighbours tight.
template <class Meets>
void VyrPolyVoxelTree::StoreInEveryCell(int id, const VyrMathBox& extent, Meets meets) {
  VyrMathPoint low, high;
  if (!extent.GetExtremities(low, high)) return;
  const Cell first = FindCell(depth_, low), last = FindCell(depth_, high);
  for (int x = first[0]; x <= last[0]; ++x) {
    for (int y = first[1]; y <= last[1]; ++y) {
      for (int z = first[2]; z <= last[2]; ++z) {
        VyrMathBox part;
        part.SetToIntersection(extent, GetRegion(depth_, {x, y, z}, true));
        // With a single cell there is no choice, and taking the whole extent keeps rounding in the
        // intersection from losing the element.
        if (first == last) part = extent;
        if (!part.IsEmpty() && meets(part)) Store(id, depth_, {x, y, z}, part);
      }
    }
  }
}

void VyrPolyVoxelTree::Insert(int id, const VyrMathPoint& point) {
  Store(id, depth_, FindCell(depth_, point), VyrMathBox(point, point));
}

void VyrPolyVoxelTree::Insert(int id, const VyrMathPoint corners[3]) {
  VyrMathBox extent(corners[0], corners[1]);
  extent.AddInside(corners[2]);
  StoreInEveryCell(id, extent, [&](const VyrMathBox& part) { return TriangleMeetsBox(corners, part); });
}

void VyrPolyVoxelTree::Insert(int id, const VyrMathBox& box, bool everyVoxel) {
  if (everyVoxel) return StoreInEveryCell(id, box, [](const VyrMathBox&) { return true; });
  VyrMathPoint low, high;
  if (!box.GetExtremities(low, high)) return;
  // The center alone chooses the voxel here, and its box then reaches beyond the cell.
  if (isFlat_) return Store(id, depth_, FindCell(depth_, box.GetCenter()), box);
  // Climbs until both corners fall into one cell, at the latest at level 0. With counts of 2 and
  // depth 3, a tiny box across cells 3 and 4 passes 1 and 2, then 0 and 1, and ends in the root.
  int level = depth_;
  while (FindCell(level, low) != FindCell(level, high)) --level;
  Store(id, level, FindCell(level, low), box);
}

int VyrPolyVoxelTree::GetNbVoxels() const {
  return isFlat_ ? counts_[0] * counts_[1] * counts_[2] : static_cast<int>(voxels_.size());
}

// The first axis runs fastest. With counts 4, 3, 2, voxel 18 has index 17 and thus cell 1, 1, 1.
VyrPolyVoxelTree::Cell VyrPolyVoxelTree::GetFlatCell(int voxel) const {
  const int index = voxel - 1;
  return {index % counts_[0], index / counts_[0] % counts_[1], index / counts_[0] / counts_[1]};
}

// Null for a number out of range and for a flat cell in which nothing was stored. The pointer
// leads into voxels_, so an insertion may invalidate it.
const VyrPolyVoxelTree::Voxel* VyrPolyVoxelTree::Find(int voxel) const {
  if (voxel < 1 || voxel > GetNbVoxels()) return nullptr;
  if (!isFlat_) return &voxels_[voxel - 1];
  const auto place = places_.find(GetKey(depth_, GetFlatCell(voxel)));
  return place == places_.end() ? nullptr : &voxels_[place->second];
}

bool VyrPolyVoxelTree::IsEmpty(int voxel) const {
  const Voxel* found = Find(voxel);
  return !found || (found->elements.empty() && found->children.empty());
}

void VyrPolyVoxelTree::GetBox(int voxel, VyrMathBox& box) const {
  if (const Voxel* found = Find(voxel)) {
    box = found->box;
  } else if (voxel >= 1 && voxel <= GetNbVoxels()) {
    // An empty flat cell has no record, so its box is worked out from the grid.
    box = GetRegion(depth_, GetFlatCell(voxel), false);
  } else {
    box.SetEmpty();
  }
}

void VyrPolyVoxelTree::GetSubVoxels(int voxel, VyrRawCollint& voxels) const {
  if (const Voxel* found = Find(voxel)) {
    // Children are kept as indices, callers count from 1. The list is added to, not cleared.
    for (int child : found->children) voxels.Append(child + 1);
  }
}

const int* VyrPolyVoxelTree::GetElements(int voxel, int& count) const {
  const Voxel* found = Find(voxel);
  count = found ? static_cast<int>(found->elements.size()) : 0;
  return count ? found->elements.data() : nullptr;
}
