#pragma once
#include <vector>

#include "VyrMathSets.h"

// Surface parameters that a tessellator leaves for each vertex: one pair, several at a pole, where the first one agrees
// with the triangles around.
class VyrTessPolyMeshVertexAttributeLayer {
public:
  virtual ~VyrTessPolyMeshVertexAttributeLayer() = default;
  // Empty for a vertex that was not tessellated.
  const VyrMathSetOfPoints2D& GetUVs(int vertex) const;
  void AddUV(int vertex, const VyrMathPoint2D& uv);

private:
  std::vector<VyrMathSetOfPoints2D> uvs_;
};
