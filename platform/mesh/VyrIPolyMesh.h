#pragma once
#include <array>
#include <memory>
#include <vector>

#include "VyrForward.h"
#include "VyrKroUseCounted.h"
#include "VyrMathPoint.h"

class VyrMeshAdjacency;

// Triangle mesh of one face or body. Vertices and triangles count from 0 in the order of adding; removed triangles
// leave gaps, so arrays are as long as the greatest index plus 1. All triangles are turned alike. Neighbours and
// borders are known from Finalise on. Status answers are 0 or E_FAIL.
class VyrIPolyMesh : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrIPolyMesh, VyrKroUseCounted)
  VyrIPolyMesh();
  ~VyrIPolyMesh() override;

  int AddVertex(const VyrMathPoint& point);
  // -1 for a triangle whose corners are no three distinct vertices.
  int AddTriangle(int v0, int v1, int v2);
  int RemoveTriangle(int triangle);
  void Finalise();

  int GetNbTriangles() const { return nbTriangles_; }
  int GetMaxTriangleIndex() const { return static_cast<int>(triangles_.size()) - 1; }
  int GetNbVertices() const { return static_cast<int>(points_.size()); }
  int GetMaxVertexIndex() const { return GetNbVertices() - 1; }
  // In rising order; the caller releases them.
  VyrIPolyMeshTriangleIterator* CreateTriangleIterator();
  VyrIPolyMeshVertexIterator* CreateVertexIterator();
  // Fails on an empty mesh.
  int GetBox(VyrMathBox& box) const;

  int GetVertexPoint(int vertex, VyrMathPoint& point) const;
  // The marks tell whether the edges 0-1, 1-2 and 2-0 bound the mesh; asking for them fails before Finalise.
  int GetTriangleVertices(int triangle, int vertices[3], bool* border = nullptr) const;
  // Each once. Fails before Finalise.
  int GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const;

  // Null before Finalise.
  const std::shared_ptr<const VyrMeshAdjacency>& GetAdjacency() const { return adjacency_; }

private:
  bool IsTriangle(int triangle) const;

  std::vector<VyrMathPoint> points_;
  std::vector<std::array<int, 3>> triangles_;  // (-1, -1, -1) where one was removed
  int nbTriangles_ = 0;
  std::shared_ptr<const VyrMeshAdjacency> adjacency_;
};
