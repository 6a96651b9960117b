/*
 * Sorts the vertices or the triangles of a mesh into a grid of voxels, so that nearby elements can
 * be found together. The constructor reads the index lists, Build sizes the grid and fills the
 * tree, and the iterator then walks the voxels that are not empty. Build must have succeeded
 * before iterating, since the iterator reads the tree directly.
 */
#include "VyrDistanceMeshVoxels.h"

#include <algorithm>
#include <cmath>

#include "VyrBody.h"
#include "VyrDistanceBodyMesh.h"
#include "VyrKroOutput.h"
#include "VyrMathBox.h"
#include "VyrPolyVoxelTree.h"

namespace {

// Triangles, or vertices, along the side of a voxel.
constexpr double kElementsAlongVoxel = 5.0;
// Area of a square that holds one triangle of a good mesh, for one unit of that triangle's area.
constexpr double kRoomForElement = 2.31;

}  // namespace

// PrepareQueries is matched by ReleaseQueries in the destructor, so the mesh must outlive this
// object.
VyrDistanceMeshVoxels::VyrDistanceMeshVoxels(VyrDistanceBodyMesh* mesh, Mode mode) : mesh_(mesh), mode_(mode) {
  mesh->PrepareQueries();
  if (mode == Vertices) {
    mesh->GetVertexIndices(vertices_);
  } else {
    mesh->QueryElement(vertices_, corners_);
  }
}

VyrDistanceMeshVoxels::~VyrDistanceMeshVoxels() {
  VyrPolyVoxelTree::RemovePolyVoxelTree(tree_);
  mesh_->ReleaseQueries();
}

bool VyrDistanceMeshVoxels::Build() {
  const int count = GetElementCount();
  VyrMathBox box;
  if (count == 0 || !mesh_->GetBody() || !mesh_->GetBody()->GetBoundingBox(box)) return false;
  // With GetBoxMaxFaceArea() of 100 and 231 elements the side is 5, so extents of 12, 11 and 3
  // give 2, 2 and 1 voxels. A thin direction still gets one voxel, and a side of 0 is kept out of
  // the division.
  const double side = kElementsAlongVoxel * std::sqrt(kRoomForElement * mesh_->GetBoxMaxFaceArea() / count);
  double extents[3];
  box.GetSize().GetCoord(extents);
  for (int axis : {0, 1, 2}) counts_[axis] = side > 0 ? std::max(1, static_cast<int>(extents[axis] / side)) : 1;
  tree_ = VyrPolyVoxelTree::CreatePolyVoxelTree(box, 4, counts_, 2, 1);
  if (!tree_) return false;
  for (int element = 0; element < count; ++element) {
    VyrMathPoint point;
    VyrDistanceMeshTriangle triangle;
    // The number inserted is the one GetPoint or GetTriangle takes. Elements whose points cannot
    // be read are left out of the tree.
    if (mode_ == Vertices && GetPoint(element, point)) tree_->Insert(element, point);
    if (mode_ == Triangles && GetTriangle(element, triangle)) tree_->Insert(element, triangle.vertices);
  }
  return true;
}

int VyrDistanceMeshVoxels::GetVoxelCount() const {
  return tree_ ? tree_->GetNbVoxels() : 0;
}

void VyrDistanceMeshVoxels::PrintCounts(VyrKroOutput& out) const {
  out << counts_[0] << " ; " << counts_[1] << " ; " << counts_[2] << "\n";
}

bool VyrDistanceMeshVoxels::GetPoint(int element, VyrMathPoint& point) const {
  return mesh_->GetVertexPoint(vertices_[element], point);
}

bool VyrDistanceMeshVoxels::GetTriangle(int element, VyrDistanceMeshTriangle& triangle) const {
  for (int i : {0, 1, 2}) {
    // Corners are positions in vertices_, not mesh indices, which is why they go through GetPoint.
    // Element 2 uses corners_[6] to corners_[8].
    if (!GetPoint(corners_[3 * element + i], triangle.vertices[i])) return false;
  }
  return true;
}

// Voxels are numbered from 1. Begin and Next both end on a voxel with content or past the last
// one.
void VyrDistanceVoxelIterator::Begin() {
  voxel_ = 1;
  SkipEmpty();
}

void VyrDistanceVoxelIterator::Next() {
  ++voxel_;
  SkipEmpty();
}

void VyrDistanceVoxelIterator::SkipEmpty() {
  while (!IsDone() && grid_.tree_->IsEmpty(voxel_)) ++voxel_;
}

VyrMathBox VyrDistanceVoxelIterator::GetBox() const {
  VyrMathBox box;
  grid_.tree_->GetBox(voxel_, box);
  return box;
}

const int* VyrDistanceVoxelIterator::GetElements(int& count) const {
  return grid_.tree_->GetElements(voxel_, count);
}
