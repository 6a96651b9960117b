#pragma once
#include <map>
#include <vector>

#include "VyrBody.h"

// Cells without geometry, for tests of what bounds what. Vertices and edges are made once for each number.
class BareCells {
public:
  explicit BareCells(VyrBody* body) : body_(body) {}

  VyrVertex* Vertex(int number);
  // The edge between two vertices; asked the other way round it is the same edge.
  VyrEdge* Edge(int from, int to);
  // A face whose outer loop runs through the corners.
  VyrFace* Face(const std::vector<int>& corners);

private:
  VyrBody* body_;
  std::map<int, VyrVertex*> vertices_;
  std::map<std::pair<int, int>, VyrEdge*> edges_;
};
