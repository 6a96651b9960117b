#pragma once
#include "VyrForward.h"

// Box of the region where two faces on one surface differ. Never too small.
class VyrDiffMathBoxForFaces {
public:
  VyrDiffMathBoxForFaces(VyrGeoFactory* factory, VyrFace* old, VyrFace* now);
  void Run();
  void GetBox(VyrMathBox& box) const;

private:
  VyrFace* old_;
  VyrFace* now_;
};
