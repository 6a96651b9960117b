/*
 * Keeps points and index triples, and makes the adjacency table from them only in Finalise. Adding
 * or removing drops the table, so neighbours and border marks are refused until Finalise runs
 * again. A removed triangle keeps its slot, which leaves the other indices valid and makes the
 * triangle iterator step over gaps.
 */
#include "VyrIPolyMesh.h"

#include "VyrIPolyMeshTriangleIterator.h"
#include "VyrIPolyMeshVertexIterator.h"
#include "VyrMathBox.h"
#include "VyrMeshAdjacency.h"
#include "VyrStatus.h"

VyrIPolyMesh::VyrIPolyMesh() = default;
VyrIPolyMesh::~VyrIPolyMesh() = default;

int VyrIPolyMesh::AddVertex(const VyrMathPoint& point) {
  // Only this mesh lets go of the table; whoever shares it keeps the old state.
  adjacency_.reset();
  points_.push_back(point);
  return GetMaxVertexIndex();
}

int VyrIPolyMesh::AddTriangle(int v0, int v1, int v2) {
  for (int vertex : {v0, v1, v2}) {
    if (vertex < 0 || vertex > GetMaxVertexIndex()) return -1;
  }
  // Refused triangles return before the reset below, so they leave a finalised mesh finalised.
  if (v0 == v1 || v1 == v2 || v2 == v0) return -1;
  adjacency_.reset();
  triangles_.push_back({v0, v1, v2});
  ++nbTriangles_;
  return GetMaxTriangleIndex();
}

bool VyrIPolyMesh::IsTriangle(int triangle) const {
  return triangle >= 0 && triangle <= GetMaxTriangleIndex() && triangles_[triangle][0] >= 0;
}

int VyrIPolyMesh::RemoveTriangle(int triangle) {
  if (!IsTriangle(triangle)) return E_FAIL;
  adjacency_.reset();
  // The three corners are set together, so IsTriangle needs to look at the first one only.
  triangles_[triangle] = {-1, -1, -1};
  --nbTriangles_;
  return S_OK;
}

void VyrIPolyMesh::Finalise() {
  // A table still present is up to date, so a repeated call costs nothing.
  if (!adjacency_) adjacency_ = std::make_shared<VyrMeshAdjacency>(triangles_, GetNbVertices());
}

VyrIPolyMeshTriangleIterator* VyrIPolyMesh::CreateTriangleIterator() {
  return new VyrIPolyMeshTriangleIterator(this);
}
VyrIPolyMeshVertexIterator* VyrIPolyMesh::CreateVertexIterator() {
  return new VyrIPolyMeshVertexIterator(this);
}

int VyrIPolyMesh::GetBox(VyrMathBox& box) const {
  if (points_.empty()) return E_FAIL;
  box.SetEmpty();
  for (const VyrMathPoint& point : points_) box.AddInside(point);
  return S_OK;
}

int VyrIPolyMesh::GetVertexPoint(int vertex, VyrMathPoint& point) const {
  if (vertex < 0 || vertex > GetMaxVertexIndex()) return E_FAIL;
  point = points_[vertex];
  return S_OK;
}

int VyrIPolyMesh::GetTriangleVertices(int triangle, int vertices[3], bool* border) const {
  if (!IsTriangle(triangle) || (border && !adjacency_)) return E_FAIL;
  std::copy_n(triangles_[triangle].begin(), 3, vertices);
  // Edge i runs from corner i to the next one, and the remainder closes the ring: i = 2 gives the
  // edge 2-0.
  for (int i = 0; border && i < 3; ++i) border[i] = adjacency_->IsBorderEdge(vertices[i], vertices[(i + 1) % 3]);
  return S_OK;
}

int VyrIPolyMesh::GetVertexNeighbours(int vertex, VyrRawCollint& neighbours) const {
  return adjacency_ && adjacency_->GetVertexNeighbours(vertex, neighbours) ? S_OK : E_FAIL;
}

void VyrIPolyMeshTriangleIterator::Begin() {
  // Starting before the first index lets Next do the search: with triangle 0 removed, it passes 0
  // and stops at 1. On an empty mesh it stops at 0, which is already the end.
  index_ = -1;
  Next();
}

void VyrIPolyMeshTriangleIterator::Next() {
  int vertices[3];
  do {
    ++index_;
  } while (!IsAtEnd() && mesh_->GetTriangleVertices(index_, vertices) != S_OK);
}

void VyrIPolyMeshVertexIterator::Begin() {
  index_ = 0;
}
void VyrIPolyMeshVertexIterator::Next() {
  // Vertices cannot be removed, so there are no gaps to skip.
  ++index_;
}
