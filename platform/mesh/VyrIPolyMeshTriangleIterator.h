#pragma once
#include "VyrIPolyMesh.h"
#include "VyrRef.h"

// Walks the triangles of a mesh in rising order, again and again. Several walks do not disturb each other.
class VyrIPolyMeshTriangleIterator : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrIPolyMeshTriangleIterator, VyrKroUseCounted)
  explicit VyrIPolyMeshTriangleIterator(VyrIPolyMesh* mesh) : mesh_(mesh) { Begin(); }

  void Begin();
  void Next();
  bool IsAtEnd() const { return index_ > mesh_->GetMaxTriangleIndex(); }
  int GetIndex() const { return index_; }

private:
  VyrRef<VyrIPolyMesh> mesh_;
  int index_ = 0;
};
