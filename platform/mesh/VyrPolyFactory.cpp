/*
 * Creates empty meshes, whatever the kind asked for, and releases them, with one shared factory on
 * offer.
 */
#include "VyrPolyFactory.h"

#include "VyrIPolyMesh.h"

VyrIPolyMesh* VyrPolyFactory::CreateMesh(int) {
  return new VyrIPolyMesh;
}

void VyrPolyFactory::RemoveMesh(VyrIPolyMesh* mesh) {
  if (mesh) mesh->Release();
}

VyrPolyFactory* VyrPolyFactoryRetriever::GetPolyFactory() {
  static VyrPolyFactory factory;
  return &factory;
}
