#pragma once
#include "VyrKroUseCounted.h"
#include "VyrMathSets.h"

// Surface parameters of the vertices of a mesh, one pair each. They agree inside each triangle.
class VyrPolySurfaceParamLayer : public VyrKroUseCounted {
public:
  VYR_META_CLASS(VyrPolySurfaceParamLayer, VyrKroUseCounted)
  explicit VyrPolySurfaceParamLayer(VyrMathSetOfPoints2D params) : params_(std::move(params)) {}
  // 0, or E_FAIL for a vertex that the mesh does not have.
  int GetUV(int vertex, double& u, double& v) const;

private:
  VyrMathSetOfPoints2D params_;
};
