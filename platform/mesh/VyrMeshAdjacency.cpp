/*
 * Sorts the corners of all triangles by vertex into one flat array, in two passes: the first
 * counts the corners of each vertex and turns the counts into offsets, the second puts the corners
 * in place. Queries read the range of one vertex, so an edge is looked up among the corners at its
 * first end.
 */
#include "VyrMeshAdjacency.h"

VyrMeshAdjacency::VyrMeshAdjacency(const std::vector<std::array<int, 3>>& triangles, int nbVertices)
    : starts_(nbVertices + 1, 0) {
  for (const auto& triangle : triangles) {
    if (triangle[0] < 0) continue;
    // Counted one place further on, so that summing up yields the starts: triangles (0,1,2) and
    // (0,2,3) on four vertices give 0, 2, 3, 5, 6.
    for (int vertex : triangle) ++starts_[vertex + 1];
  }
  for (int vertex = 0; vertex < nbVertices; ++vertex) starts_[vertex + 1] += starts_[vertex];
  corners_.resize(starts_.back());
  // The next free place of each vertex; starts_ itself must stay as it is for the queries.
  std::vector<int> filled(starts_.begin(), starts_.end() - 1);
  for (int t = 0; t < static_cast<int>(triangles.size()); ++t) {
    if (triangles[t][0] < 0) continue;
    for (int i = 0; i < 3; ++i) {
      corners_[filled[triangles[t][i]]++] = {t, triangles[t][(i + 1) % 3], triangles[t][(i + 2) % 3]};
    }
  }
}

bool VyrMeshAdjacency::GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const {
  if (vertex < 0 || vertex + 1 >= static_cast<int>(starts_.size())) return false;
  // Only what this call appends is searched for duplicates, not what the caller's list already
  // held.
  const int first = neighbours.Size() + 1;
  for (int i = starts_[vertex]; i < starts_[vertex + 1]; ++i) {
    // Both are needed, since at a border a neighbour appears in one triangle only; at an inner
    // edge it appears twice and is kept once.
    for (int other : {corners_[i].next, corners_[i].previous}) {
      if (!neighbours.Locate(other, first)) neighbours.Append(other);
    }
  }
  return true;
}

bool VyrMeshAdjacency::GetTrianglesOfVertex(int vertex, VyrRawCollint& triangles) const {
  if (vertex < 0 || vertex + 1 >= static_cast<int>(starts_.size())) return false;
  for (int i = starts_[vertex]; i < starts_[vertex + 1]; ++i) triangles.Append(corners_[i].triangle);
  return true;
}

void VyrMeshAdjacency::GetTrianglesOfEdge(int a, int b, VyrRawCollint& triangles) const {
  if (a < 0 || a + 1 >= static_cast<int>(starts_.size())) return;
  for (int i = starts_[a]; i < starts_[a + 1]; ++i) {
    if (corners_[i].next == b || corners_[i].previous == b) triangles.Append(corners_[i].triangle);
  }
}

int VyrMeshAdjacency::CountTrianglesOfEdge(int a, int b) const {
  int count = 0;
  // Does not check a, so callers have to; an unknown b simply matches nothing.
  for (int i = starts_[a]; i < starts_[a + 1]; ++i) count += corners_[i].next == b || corners_[i].previous == b;
  return count;
}

bool VyrMeshAdjacency::IsBorderEdge(int a, int b) const {
  // Exactly one triangle: an edge that no triangle has, or that more than two share, is no border.
  return a >= 0 && a + 1 < static_cast<int>(starts_.size()) && CountTrianglesOfEdge(a, b) == 1;
}

bool VyrMeshAdjacency::IsBorderVertex(int vertex) const {
  if (vertex < 0 || vertex + 1 >= static_cast<int>(starts_.size())) return false;
  for (int i = starts_[vertex]; i < starts_[vertex + 1]; ++i) {
    if (CountTrianglesOfEdge(vertex, corners_[i].next) == 1 ||
        CountTrianglesOfEdge(vertex, corners_[i].previous) == 1) {
      return true;
    }
  }
  return false;
}
