#pragma once
#include "VyrForward.h"
#include "VyrMathBox.h"

// Box of the region where two faces on one surface differ. Never too small; empty when they have the same border.
class VyrDiffMathBoxForFaces {
public:
  VyrDiffMathBoxForFaces(VyrGeoFactory* factory, VyrFace* old, VyrFace* now);
  void Run();
  void GetBox(VyrMathBox& box) const;

private:
  VyrFace* old_;
  VyrFace* now_;
  VyrMathBox box_;
};
