#pragma once
#include "VyrForward.h"
#include "VyrRef.h"
#include "VyrSoftwareConfiguration.h"

// What is known of a fillet's radius and section.
enum VyrFilletRadiusType : int { VyrFilletRadiusUnknown = 0, VyrFilletRadiusConstant = 1, VyrFilletRadiusVariable = 2 };
enum VyrFilletSectionType : int { VyrFilletSectionUnknown = 0, VyrFilletSectionCircle = 1 };

// Recognises fillets among faces: a strip of a cylinder or torus that runs on smoothly at both sides.
class VyrFaceAnalyzer {
public:
  VyrFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face);

  // 0 is success.
  int GetFillet(double& radius, VyrFilletRadiusType& radiusType, VyrFilletSectionType& sectionType, double* ratio);
  // Radii at the two sides of the strip.
  int GetSection(double radius, double& a, double& b);

private:
  VyrRef<VyrSoftwareConfiguration> configuration_;
  VyrFace* face_;
};

// Null: cannot tell.
VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrFace* face, int = 1,
                                       void* = nullptr);
VyrFaceAnalyzer* VyrCreateFaceAnalyzer(VyrSoftwareConfiguration* configuration, VyrCellManifold* manifold,
                                       VyrLiveBody* body, int = 1);
