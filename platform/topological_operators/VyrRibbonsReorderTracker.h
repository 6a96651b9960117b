#pragma once
#include "VyrFaceAnalyzer.h"

// What is remembered of fillet faces. A negative answer is failure.
class VyrRibbonsReorderTracker {
public:
  int GetRadius(VyrFace* face, double& radius);
  int GetRadiusType(VyrFace* face, VyrFilletRadiusType& type);
  int GetSectionType(VyrFace* face, VyrFilletSectionType& type);
};
