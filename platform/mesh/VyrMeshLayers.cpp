/*
 * Answers questions about the vertices and edges of a mesh from data kept beside it. The
 * neighbourhood layer shares the adjacency table and turns its answers into status values, while
 * the other two look up parameter pairs by vertex index, one per vertex or a growing set of them.
 */
#include "VyrErrors.h"
#include "VyrMeshAdjacency.h"
#include "VyrPolyNeighbourhoodLayer.h"
#include "VyrPolySurfaceParamLayer.h"
#include "VyrStatus.h"
#include "VyrTessPolyMeshVertexAttributeLayer.h"

// Holds the table as it is now: later changes give the mesh a new table and do not reach this
// layer.
VyrPolyNeighbourhoodLayer::VyrPolyNeighbourhoodLayer(const VyrIPolyMesh& mesh) : adjacency_(mesh.GetAdjacency()) {
  if (!adjacency_) throw VyrKroInputError("MeshIsNotFinalised");
}

int VyrPolyNeighbourhoodLayer::GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const {
  return adjacency_->GetVertexNeighbours(vertex, neighbours) ? S_OK : E_FAIL;
}

int VyrPolyNeighbourhoodLayer::GetTrianglesOfVertex(int vertex, VyrRawCollint& triangles) const {
  return adjacency_->GetTrianglesOfVertex(vertex, triangles) ? S_OK : E_FAIL;
}

int VyrPolyNeighbourhoodLayer::GetTrianglesOfEdge(int a, int b, VyrRawCollint& triangles) const {
  // The table reports no failure for an edge, so growth of the list tells whether anything was
  // found, whatever it held before.
  const int before = triangles.Size();
  adjacency_->GetTrianglesOfEdge(a, b, triangles);
  return triangles.Size() > before ? S_OK : E_FAIL;
}

bool VyrPolyNeighbourhoodLayer::IsBorderEdge(int a, int b) const {
  return adjacency_->IsBorderEdge(a, b);
}
bool VyrPolyNeighbourhoodLayer::IsBorderVertex(int vertex) const {
  return adjacency_->IsBorderVertex(vertex);
}

int VyrPolySurfaceParamLayer::GetUV(int vertex, double& u, double& v) const {
  if (vertex < 0 || vertex >= static_cast<int>(params_.size())) return E_FAIL;
  u = params_[vertex].GetX();
  v = params_[vertex].GetY();
  return S_OK;
}

const VyrMathSetOfPoints2D& VyrTessPolyMeshVertexAttributeLayer::GetUVs(int vertex) const {
  // The answer is a reference, so the empty set must outlive the call.
  static const VyrMathSetOfPoints2D none;
  return vertex >= 0 && vertex < static_cast<int>(uvs_.size()) ? uvs_[vertex] : none;
}

void VyrTessPolyMeshVertexAttributeLayer::AddUV(int vertex, const VyrMathPoint2D& uv) {
  if (vertex < 0) return;
  // Vertices may come in any order: starting with vertex 5 makes empty sets for 0 to 4.
  if (vertex >= static_cast<int>(uvs_.size())) uvs_.resize(vertex + 1);
  uvs_[vertex].push_back(uv);
}
