#pragma once
#include "VyrMathAxis.h"

class VyrMathLine;

// Plane with a frame: its coordinates u and v are lengths along two unit directions at right angles. The normal is the
// first direction times the second one.
class VyrMathPlane {
public:
  // The axes depend on the normal alone: x and y for the normal z. A null normal throws a VyrMathInputError.
  VyrMathPlane(const VyrMathPoint& origin = VyrMathO, const VyrMathVector& normal = VyrMathVector(0, 0, 1));
  // The first direction follows u. Null or parallel vectors throw a VyrMathInputError.
  VyrMathPlane(const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v);
  // The same without an error: false leaves the plane as it was.
  bool Set(const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v);

  const VyrMathPoint& GetOrigin() const { return frame_.GetOrigin(); }
  const VyrMathDirection& GetNormal() const { return frame_.GetThirdDirection(); }
  const VyrMathDirection& GetFirstDirection() const { return frame_.GetFirstDirection(); }
  const VyrMathDirection& GetSecondDirection() const { return frame_.GetSecondDirection(); }

  // Orthogonal foot of a point, and its coordinates.
  VyrMathPoint Project(const VyrMathPoint& point) const;
  void Project(const VyrMathPoint& point, double& u, double& v) const;
  VyrMathPoint Eval(double u, double v) const { return frame_.FromFrame(u, v); }
  double DistanceTo(const VyrMathPoint& point) const { return std::abs((point - GetOrigin()) * GetNormal()); }

  // Number of common points: 1 with the line's parameter and the plane's coordinates, 0 for a parallel line, 2 for a
  // line in the plane. Parallel: the distance to the plane changes by less than the tolerance over the model size.
  int Intersect(const VyrMathLine& line, double& t, double& u, double& v, double tolerance) const;
  // 1 one line, 0 parallel, 2 the same plane.
  int Intersect(const VyrMathPlane& other, VyrMathLine& line) const;

private:
  VyrMathAxis frame_;
};
