#pragma once
#include "VyrForward.h"

// Makes empty meshes. A mesh made here is removed here, all others are released.
class VyrPolyFactory {
public:
  VyrIPolyMesh* CreateMesh(int kind = 0);
  void RemoveMesh(VyrIPolyMesh* mesh);
};

class VyrPolyFactoryRetriever {
public:
  // Always the same one.
  static VyrPolyFactory* GetPolyFactory();
};
