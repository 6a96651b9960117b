#pragma once
#include "VyrMathVector.h"
#include "VyrSurParam.h"

// Local shape of a surface. A singular place throws when it is asked for.
class VyrLocalAnalysis2D {
public:
  VyrLocalAnalysis2D(VyrSurface* surface, const VyrSurParam& at);
  // Components in the parameter plane of the vector's part along the surface.
  void ProjectVector(const VyrMathVector& vector, double& du, double& dv) const;
  // Normal curvature, signed by the surface normal.
  double GetCurvatureAlongDirection(double du, double dv) const;
  // Shifts a singular place to a regular one close by.
  void MovePoint(VyrSurParam& param);

private:
  VyrSurface* surface_;
  VyrSurParam at_;
};
