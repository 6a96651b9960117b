#pragma once
#include "VyrForward.h"

// Meshes one face, or all faces of a body one after the other. The caller finalises the mesh. 0 on success, another
// value for an infinite face.
class VyrTessPolyMeshTessellator {
public:
  int Compute(const VyrTessSettings& settings, int, VyrFace* face, VyrBody* body, VyrIPolyMesh* mesh,
              VyrTessPolyMeshVertexAttributeLayer* layer, VyrSoftwareConfiguration*, const char* label = "");
  int Compute(const VyrTessSettings& settings, int, VyrBody* body, VyrIPolyMesh* mesh,
              VyrTessPolyMeshVertexAttributeLayer* layer, VyrSoftwareConfiguration*, const char* label = "");
};
