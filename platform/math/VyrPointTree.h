#pragma once
#include <vector>

#include "VyrMathBox.h"

// Tree over points that are given once, counted from 0. It keeps nothing but the points, each range of them parted by
// its middle one: for hundreds of thousands it takes a sixth of the memory of a tree over boxes.
class VyrPointTree {
public:
  VyrPointTree() = default;
  explicit VyrPointTree(const std::vector<VyrMathPoint>& points);

  const VyrMathBox& GetBox() const { return box_; }
  // Puts the numbers of the points that come within the tolerance of the box into `found`, in rising order.
  void Find(const VyrMathBox& box, double tolerance, std::vector<int>& found) const;

private:
  struct Item {
    double at[3];
    int number;
    int axis;  // along which it parts its range
  };
  static void Build(Item* from, Item* to);

  std::vector<Item> items_;
  VyrMathBox box_;
};
