#pragma once
#include <map>
#include <vector>

#include "VyrForward.h"
#include "VyrMathPoint.h"

// Takes triangles out of a mesh of which one corner lies on the side across from it, but for the resolution: that side
// gives way to the other two, and what else it bounds is parted there.
class VyrFlatTriangles {
public:
  // The owners, one for each triangle, follow them.
  VyrFlatTriangles(const std::vector<VyrMathPoint>& points, std::vector<std::vector<int>>& triangles,
                   std::vector<VyrFace*>& owners, double resolution);
  void Drop();

  // A line of points with those in between for each side that has gone.
  std::vector<int> Refine(const std::vector<int>& line) const;

private:
  using Side = std::pair<int, int>;  // the lower number first

  // The corner across from the longest side, and its distance from that.
  int FindTip(const std::vector<int>& triangle) const;
  double GetHeight(const std::vector<int>& triangle) const;
  bool IsFlat(const std::vector<int>& triangle) const { return GetHeight(triangle) < resolution_; }
  void Note(int triangle);
  // False when it has to wait for others.
  bool DropIfFlat(int triangle, bool mayPartFlats);

  const std::vector<VyrMathPoint>& points_;
  std::vector<std::vector<int>>& triangles_;  // empty ones have gone
  std::vector<VyrFace*>& owners_;
  double resolution_;
  std::map<Side, std::vector<int>> atSides_;
  std::map<Side, int> between_;
  std::vector<int> waiting_;  // triangles
};
