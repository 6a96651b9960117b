/*
 * Makes point-to-mesh distance calculators through one registered creator, so that this code need
 * not know their class.
 */
#include "VyrDistancePolyPointMeshDistance.h"

namespace {

VyrDistancePolyPointMeshDistance::Creator* registered = nullptr;

}  // namespace

void VyrDistancePolyPointMeshDistance::Creator::Register(Creator* creator) {
  registered = creator;
}

VyrDistancePolyPointMeshDistance::Creator* VyrDistancePolyPointMeshDistance::Creator::Get() {
  return registered;
}

std::unique_ptr<VyrDistancePolyPointMeshDistance> VyrDistancePolyPointMeshDistance::New(
    VyrIPolyMesh* mesh, VyrIPolyMeshTriangleIterator* triangles) {
  std::unique_ptr<VyrDistancePolyPointMeshDistance> made(registered ? registered->Create() : nullptr);
  // Null if no creator is registered, if it makes nothing or if Init fails.
  return made && made->Init(mesh, triangles) ? std::move(made) : nullptr;
}
