#pragma once
#include "VyrIPolyMesh.h"
#include "VyrPolyNeighbourhoodLayer.h"
#include "VyrPolySurfaceParamLayer.h"
#include "VyrRef.h"

// Tessellation of one face. Each answer comes with a reference for the caller; a layer that was not asked for is null.
class VyrKroFaceTess {
public:
  VyrKroFaceTess(VyrRef<VyrIPolyMesh> mesh, VyrRef<VyrPolySurfaceParamLayer> params,
                 VyrRef<VyrPolyNeighbourhoodLayer> neighbourhood)
      : mesh_(std::move(mesh)), params_(std::move(params)), neighbourhood_(std::move(neighbourhood)) {}
  VyrIPolyMesh* GetMesh() const { return Handed(mesh_); }
  VyrPolySurfaceParamLayer* GetSurfaceParamLayer() const { return Handed(params_); }
  VyrPolyNeighbourhoodLayer* GetNeighbourhoodLayer() const { return Handed(neighbourhood_); }

private:
  template <class T>
  static T* Handed(const VyrRef<T>& object) {
    if (object) object->AddRef();
    return object.get();
  }

  VyrRef<VyrIPolyMesh> mesh_;
  VyrRef<VyrPolySurfaceParamLayer> params_;
  VyrRef<VyrPolyNeighbourhoodLayer> neighbourhood_;
};
