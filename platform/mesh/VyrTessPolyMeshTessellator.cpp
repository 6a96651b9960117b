/*
 * Appends the triangles of meshed faces to a mesh, for one face or for the faces of a body in
 * turn. Both entry points build one set of edge cuts and pass it with each face to the same
 * helper, so all faces of a call share these cuts. The first failure ends the call, and what
 * earlier faces added stays in the mesh.
 */
#include "VyrTessPolyMeshTessellator.h"

#include "VyrBody.h"
#include "VyrFace.h"
#include "VyrFaceMesher.h"
#include "VyrIPolyMesh.h"
#include "VyrTessPolyMeshVertexAttributeLayer.h"

namespace {
constexpr int kNoMesh = 1;

int AddFace(VyrFace* face, VyrEdgeCuts& cuts, const VyrTessSettings& settings, VyrIPolyMesh& mesh,
            VyrTessPolyMeshVertexAttributeLayer* layer) {
  VyrFaceMesher mesher(face, cuts, settings);
  // Runs before the mesh is touched, so a face that fails adds nothing.
  if (!mesher.Run()) return kNoMesh;
  // Triangles number the nodes within their face. With 100 vertices already there, node 3 becomes
  // vertex 103.
  const int first = mesh.GetNbVertices();
  for (const VyrFaceMesher::Node& node : mesher.GetNodes()) {
    const int vertex = mesh.AddVertex(node.point);
    if (!layer) continue;
    for (const VyrMathPoint2D& uv : node.uvs) layer->AddUV(vertex, uv);
  }
  for (const auto& [a, b, c] : mesher.GetTriangles()) mesh.AddTriangle(first + a, first + b, first + c);
  return 0;
}
}  // namespace

int VyrTessPolyMeshTessellator::Compute(const VyrTessSettings& settings, int, VyrFace* face, VyrBody* body,
                                        VyrIPolyMesh* mesh, VyrTessPolyMeshVertexAttributeLayer* layer,
                                        VyrSoftwareConfiguration*, const char*) {
  if (!face || !mesh) return kNoMesh;
  VyrEdgeCuts cuts(body, settings);
  return AddFace(face, cuts, settings, *mesh, layer);
}

int VyrTessPolyMeshTessellator::Compute(const VyrTessSettings& settings, int, VyrBody* body, VyrIPolyMesh* mesh,
                                        VyrTessPolyMeshVertexAttributeLayer* layer, VyrSoftwareConfiguration*,
                                        const char*) {
  if (!body || !mesh) return kNoMesh;
  VyrEdgeCuts cuts(body, settings);
  VyrListPtrVyrCell faces;
  body->GetAllCells(faces, 2);
  for (VyrCell* face : faces) {
    const int diagnostic = AddFace(static_cast<VyrFace*>(face), cuts, settings, *mesh, layer);
    if (diagnostic != 0) return diagnostic;
  }
  return 0;
}
