#pragma once
#include "VyrForward.h"

// What is known of a fillet's radius and section.
enum VyrFilletRadiusType : int { VyrFilletRadiusUnknown = 0, VyrFilletRadiusConstant = 1, VyrFilletRadiusVariable = 2 };
enum VyrFilletSectionType : int { VyrFilletSectionUnknown = 0, VyrFilletSectionCircle = 1 };

// Recognises fillets among faces: a cylinder or torus strip tangent to both neighbours.
class VyrFaceAnalyzer {
public:
  VyrFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face);

  // 0 is success.
  int GetFillet(double& radius, VyrFilletRadiusType& radiusType, VyrFilletSectionType& sectionType, double* ratio);
  int GetSection(double radius, double& a, double& b);

private:
  VyrFace* face_;
};

// Null: cannot tell.
VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face, int = 1,
                                       void* = nullptr);
VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrCellManifold* manifold,
                                       VyrLiveBody* body, int = 1);
