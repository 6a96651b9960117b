#pragma once
#include "VyrForward.h"
#include "VyrIPolyMesh.h"

// Neighbours in a finalised mesh. Its border is that of the face. Status answers are 0 or E_FAIL.
class VyrPolyNeighbourhoodLayer : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrPolyNeighbourhoodLayer, VyrKroUseCounted)
  // Throws for a mesh that is not finalised.
  explicit VyrPolyNeighbourhoodLayer(const VyrIPolyMesh& mesh);

  int GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const;
  int GetTrianglesOfVertex(int vertex, VyrRawCollint& triangles) const;
  // Two at an inner edge, one at a border edge.
  int GetTrianglesOfEdge(int a, int b, VyrRawCollint& triangles) const;
  bool IsBorderEdge(int a, int b) const;
  bool IsBorderVertex(int vertex) const;

private:
  std::shared_ptr<const VyrMeshAdjacency> adjacency_;
};
