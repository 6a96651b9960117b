#pragma once
#include "VyrFaceAnalyzer.h"

class VyrGMLiveFilletUtilities {
public:
  // Radius of the arc through two points with their normals.
  static int ComputeConvexityAndRadius(VyrMathPoint points[2], VyrMathDirection normals[2], double tolerance,
                                       double value, VyrFilletRadiusType type, double& radius, void* = nullptr);
  // Direction in which the face's sections are circles; negative when there is none.
  static int GetCircularIsopar(VyrFace* face, const VyrCrvParam& at, VyrEdgeCurve* curve, VyrIsoParameter& iso,
                               void* = nullptr);
};
