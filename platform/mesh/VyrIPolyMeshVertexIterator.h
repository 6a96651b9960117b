#pragma once
#include "VyrIPolyMesh.h"
#include "VyrRef.h"

// Walks the vertices of a mesh in rising order, again and again. Several walks do not disturb each other.
class VyrIPolyMeshVertexIterator : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrIPolyMeshVertexIterator, VyrKroUseCounted)
  explicit VyrIPolyMeshVertexIterator(VyrIPolyMesh* mesh) : mesh_(mesh) { Begin(); }

  void Begin();
  void Next();
  bool IsAtEnd() const { return index_ > mesh_->GetMaxVertexIndex(); }
  int GetIndex() const { return index_; }

private:
  VyrRef<VyrIPolyMesh> mesh_;
  int index_ = 0;
};
