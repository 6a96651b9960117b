#pragma once
#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "VyrForward.h"
#include "VyrMathBox.h"

// Grid of voxels over a box, for points, triangles or boxes with an id. One form is a flat grid with the given counts;
// the other divides every voxel again, down to a depth. Only voxels that hold something take memory. No element is ever
// lost: one beyond the outer border goes to the nearest border voxel, whose box grows to hold it.
class VyrPolyVoxelTree {
public:
  // Form 4: one flat grid. Form 8: each voxel is divided by the counts again, down to the depth. Null when that cannot
  // be.
  static VyrPolyVoxelTree* CreatePolyVoxelTree(const VyrMathBox& box, int form, const int counts[3], int depth, int);
  static void RemovePolyVoxelTree(VyrPolyVoxelTree*& tree);

  void Insert(int id, const VyrMathPoint& point);
  // A triangle enters every voxel that it touches.
  void Insert(int id, const VyrMathPoint corners[3]);
  // Once, in the smallest voxel that holds the whole box, or in every smallest voxel that the box meets.
  void Insert(int id, const VyrMathBox& box, bool everyVoxel);

  // Voxels of the flat grid, from 1; empty ones count.
  int GetNbVoxels() const;
  bool IsEmpty(int voxel) const;
  // Holds everything in and below the voxel.
  void GetBox(int voxel, VyrMathBox& box) const;
  int GetRootVoxel() const { return kRoot; }
  // Those below that hold something.
  void GetSubVoxels(int voxel, VyrRawCollint& voxels) const;
  // Ids stored directly in the voxel, in the order of insertion; valid until the next insertion. Null when there are
  // none.
  const int* GetElements(int voxel, int& count) const;

private:
  using Cell = std::array<int, 3>;
  struct Voxel {
    int level;
    Cell cell;
    VyrMathBox box;
    std::vector<int> elements, children;
  };
  static constexpr int kRoot = 1;
  static constexpr int kMaxCellsPerAxis = 1 << 19;

  VyrPolyVoxelTree(const VyrMathBox& box, bool isFlat, const Cell& counts, int depth);

  Cell GetNbCells(int level) const;
  // Of the nearest voxel for a point beyond the border.
  Cell FindCell(int level, const VyrMathPoint& point) const;
  // What belongs to a cell: its box, unbounded on the outer border.
  VyrMathBox GetRegion(int level, const Cell& cell, bool unbounded) const;

  // Flat grids number all their cells, trees the voxels that they made.
  const Voxel* Find(int voxel) const;
  Cell GetFlatCell(int voxel) const;
  int Require(int level, const Cell& cell);
  void Store(int id, int level, const Cell& cell, const VyrMathBox& extent);
  template <class Meets>
  void StoreInEveryCell(int id, const VyrMathBox& extent, Meets meets);

  VyrMathBox box_;
  VyrMathPoint low_;
  VyrMathVector size_;
  bool isFlat_;
  Cell counts_;
  int depth_;  // of the smallest voxels; 0 is the whole box
  std::vector<Voxel> voxels_;
  std::unordered_map<std::uint64_t, int> places_;  // from level and cell to the voxel
};
