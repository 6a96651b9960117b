#pragma once
#include <array>
#include <vector>

#include "VyrForward.h"

// Which triangles meet at the vertices and edges of a mesh: one table, made once and read by all.
class VyrMeshAdjacency {
public:
  // Triangles with negative corners are left out.
  VyrMeshAdjacency(const std::vector<std::array<int, 3>>& triangles, int nbVertices);

  // False for a vertex that the mesh does not have. Answers are appended in the order of the triangles.
  bool GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const;
  bool GetTrianglesOfVertex(int vertex, VyrRawCollint& triangles) const;
  // Two at an inner edge, one on the border.
  void GetTrianglesOfEdge(int a, int b, VyrRawCollint& triangles) const;
  bool IsBorderEdge(int a, int b) const;
  bool IsBorderVertex(int vertex) const;

private:
  struct Corner {
    int triangle, next, previous;  // the other two vertices
  };
  int CountTrianglesOfEdge(int a, int b) const;

  std::vector<int> starts_;  // corners of vertex v: from starts_[v] to starts_[v + 1]
  std::vector<Corner> corners_;
};
