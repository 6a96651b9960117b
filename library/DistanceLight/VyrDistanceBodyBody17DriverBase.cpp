/*
 * Holds one polygon mesh for each of the two bodies and offers what the drivers built on it share:
 * a tolerance for both meshes and the faces around a mesh vertex.
 */
#include "VyrDistanceBodyBody17DriverBase.h"

#include "VyrCldPolygon.h"
#include "VyrIsMissing.h"

// A null topData is allowed for here: the meshes are then made without a configuration.
VyrDistanceBodyBody17DriverBase::VyrDistanceBodyBody17DriverBase(VyrGeoFactory* factory, VyrTopData* topData,
                                                                 VyrBody* body1, VyrBody* body2)
    : VyrDistanceBodyBodyDriverBase(factory, topData, body1, body2),
      meshes_{{factory, body1, topData ? topData->GetSoftwareConfiguration() : nullptr},
              {factory, body2, topData ? topData->GetSoftwareConfiguration() : nullptr}} {}

double VyrDistanceBodyBody17DriverBase::GetMeshTolerance() const {
  // Both meshes count, so lengths of 0.1 and 0.2 give 0.3.
  return meshes_[0].GetTessellationLength() + meshes_[1].GetTessellationLength();
}

// Walks the linked records of the vertex. Faces and parameters are added in step, so entries at
// the same place belong together; records without a face are passed over.
bool VyrDistanceBodyBody17DriverBase::GetVertexFaces(const VyrDistanceBodyPolygonMesh& mesh, int vertex,
                                                     VyrListPtrVyrFace& faces, VyrMathSetOfPoints2D& params) const {
  faces.RemoveAll();
  params.clear();
  if (VyrIsMissing({mesh.GetPolygon()})) return false;
  const VyrCldVertexRecord* const first = mesh.GetPolygon()->GetVertexRecords(vertex);
  for (const VyrCldVertexRecord* record = first; record; record = record->next) {
    if (!record->face) continue;
    faces.Append(record->face);
    params.push_back({record->u, record->v});
  }
  // True as soon as the vertex has a record, even if none names a face and both lists stay empty.
  return first;
}
