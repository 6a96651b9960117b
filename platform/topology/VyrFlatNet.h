#pragma once
#include <span>
#include <vector>

#include "VyrMathPlane.h"
#include "VyrMathPoint.h"

// What a polyhedral body is made from: points, straight edges between them, and flat pieces, all by numbers from 0.
// Points and edges stand in the order in which the pieces first name them.
struct VyrFlatNet {
  struct Edge {
    int start, end;
  };
  // Lists of numbers, one behind the other.
  struct Lists {
    std::vector<int> items;
    std::vector<int> ends;  // the first entry is 0
    int Size() const { return static_cast<int>(ends.size()) - 1; }
    std::span<const int> operator[](int i) const { return {items.data() + ends[i], items.data() + ends[i + 1]}; }
  };

  // The corners run round it counter-clockwise; as long as twice the area.
  VyrMathVector FindNormal(int piece) const;
  VyrMathPlane FindPlane(int piece) const;

  std::vector<VyrMathPoint> points;
  std::vector<Edge> edges;
  Lists corners;            // of the pieces
  Lists piecesAt;           // the edges
  std::vector<int> planes;  // for each piece the first one in its plane
};
