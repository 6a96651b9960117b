#pragma once
#include "VyrFaceAnalyzer.h"

class VyrGMLiveFilletUtilities {
public:
  // Radius of the arc through two points with their normals.
  static int ComputeConvexityAndRadius(VyrMathPoint points[2], VyrMathDirection normals[2], double tolerance,
                                       double value, VyrFilletRadiusType type, double& radius, void* = nullptr);
  // The only direction in which the face's sections are arcs; negative when there is none, or both are.
  static int GetCircularIsopar(VyrFace* face, const VyrCrvParam& at, VyrEdgeCurve* curve, VyrIsoParameter& iso,
                               void* = nullptr);
};
