/*
 * Meshes the faces of a body when they are first asked for and hands out the kept result
 * afterwards. Faces and edges draw on the same edge cuts, so neighbouring faces are built on the
 * same edge points. The nodes of the mesher become a finalised mesh, with the layers that the
 * parameters ask for beside it.
 */
#include "VyrKroTessBody.h"

#include "VyrBody.h"
#include "VyrFaceMesher.h"
#include "VyrIsMissing.h"
#include "VyrMathConstants.h"
#include "VyrStatus.h"

VyrKroTessBody::VyrKroTessBody(VyrBody* body, const VyrKroTessellateParam& param)
    : param_(param), settings_(param.GetSag(), VyrMathInfinite, VyrPIBY4), edges_(body, settings_) {}

VyrKroTessBody::~VyrKroTessBody() = default;

int VyrKroTessBody::GetFaceTess(VyrFace* face, VyrKroFaceTess*& tess) {
  tess = nullptr;
  if (!face) return E_FAIL;
  const auto [place, isNew] = faces_.try_emplace(face);
  // A failed face stays in the map as null, so later requests fail at once without meshing again.
  if (isNew) place->second = Mesh(face);
  tess = place->second.get();
  return tess ? S_OK : E_FAIL;
}

std::unique_ptr<VyrKroFaceTess> VyrKroTessBody::Mesh(VyrFace* face) {
  VyrFaceMesher mesher(face, edges_, settings_);
  if (!mesher.Run()) return nullptr;
  const VyrRef<VyrIPolyMesh> mesh = VyrRef<VyrIPolyMesh>::Adopt(new VyrIPolyMesh);
  VyrMathSetOfPoints2D params;
  for (const VyrFaceMesher::Node& node : mesher.GetNodes()) {
    mesh->AddVertex(node.point);
    // A node may carry several parameter pairs; the first one is taken, so that params has one
    // entry per vertex under the same index.
    params.push_back(node.uvs.front());
  }
  for (const auto& [a, b, c] : mesher.GetTriangles()) mesh->AddTriangle(a, b, c);
  // Has to follow the last triangle, since adding one drops the adjacency, and precede the
  // neighbourhood layer, which throws without it.
  mesh->Finalise();
  VyrRef<VyrPolySurfaceParamLayer> paramLayer;
  VyrRef<VyrPolyNeighbourhoodLayer> neighbourhood;
  if (param_.HasSurfaceParams()) {
    paramLayer = VyrRef<VyrPolySurfaceParamLayer>::Adopt(new VyrPolySurfaceParamLayer(std::move(params)));
  }
  if (param_.HasNeighbourhood()) {
    neighbourhood = VyrRef<VyrPolyNeighbourhoodLayer>::Adopt(new VyrPolyNeighbourhoodLayer(*mesh));
  }
  return std::make_unique<VyrKroFaceTess>(mesh, paramLayer, neighbourhood);
}

int VyrKroTessBody::GetEdgeTess(VyrEdge* edge, const VyrKroEdgeTess*& tess) {
  tess = edge ? edges_.Get(edge) : nullptr;
  return tess ? S_OK : E_FAIL;
}

VyrKroTessBody* VyrKroCreateTessBody(VyrBody* body, VyrSoftwareConfiguration*, const VyrKroTessellateParam& param, int,
                                     int) {
  return VyrIsMissing({body}) ? nullptr : new VyrKroTessBody(body, param);
}
