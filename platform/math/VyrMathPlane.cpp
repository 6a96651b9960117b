/*
 * Builds right-angled unit frames for planes, projects points onto them and intersects planes with
 * lines and with each other. The queries rely on unit directions, so input that gives no normal is
 * refused when the frame is set. Intersections answer a count and fill their outputs only when it
 * is 1.
 */
#include "VyrMathPlane.h"

#include "VyrErrors.h"
#include "VyrMathLine.h"
#include "VyrTolerance.h"

namespace {
// A quarter turn on from the frame that round shapes have: x and y for the normal z.
VyrMathAxis MakeFrame(const VyrMathPoint& origin, const VyrMathVector& normal) {
  const VyrMathAxis frame = VyrMathAxis::FromNormal(origin, normal);
  // The minus sign keeps the first direction times the second equal to the normal; a bare swap
  // would flip it.
  return {origin, frame.GetSecondDirection(), -frame.GetFirstDirection(), frame.GetThirdDirection()};
}

bool SpanPlane(const VyrMathVector& u, const VyrMathVector& v) {
  // Compares the sine of the angle with 1e-10, whatever the lengths; a null vector gives 0 > 0 and
  // fails.
  return (u ^ v).Norm() > 1e-10 * u.Norm() * v.Norm();
}
}  // namespace

VyrMathPlane::VyrMathPlane(const VyrMathPoint& origin, const VyrMathVector& normal)
    : frame_(MakeFrame(origin, normal)) {
  // Normalises a copy to learn the length, which is infinite when the squares overflow.
  const double length = VyrMathVector(normal).Normalize();
  if (length == 0 || std::isinf(length)) throw VyrMathInputError("MathPlaneNullNormal", "VyrMathematics");
}

VyrMathPlane::VyrMathPlane(const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v)
    : frame_(origin, u, v, u ^ v) {
  if (!SpanPlane(u, v)) throw VyrMathInputError("MathPlaneParallelVectors", "VyrMathematics");
}

bool VyrMathPlane::Set(const VyrMathPoint& origin, const VyrMathVector& u, const VyrMathVector& v) {
  if (!SpanPlane(u, v)) return false;
  frame_ = VyrMathAxis(origin, u, v, u ^ v);
  return true;
}

VyrMathPoint VyrMathPlane::Project(const VyrMathPoint& point) const {
  return point - GetNormal() * ((point - GetOrigin()) * GetNormal());
}

void VyrMathPlane::Project(const VyrMathPoint& point, double& u, double& v) const {
  u = (point - GetOrigin()) * GetFirstDirection();
  v = (point - GetOrigin()) * GetSecondDirection();
}

int VyrMathPlane::Intersect(const VyrMathLine& line, double& t, double& u, double& v, double tolerance) const {
  const double slope = line.GetDirection() * GetNormal();
  const double height = (line.GetOrigin() - GetOrigin()) * GetNormal();
  const double change = std::abs(slope) * VyrGetDefaultTolerance().GetModelSize();
  if (change == 0 || change <= tolerance || line.GetScale() == 0) {
    return std::abs(height) <= tolerance ? 2 : 0;
  }
  // Height 6, slope -0.5 and scale 2 give t = -6 / -1 = 6.
  t = -height / (slope * line.GetScale());
  Project(line.Eval(t), u, v);
  return 1;
}

int VyrMathPlane::Intersect(const VyrMathPlane& other, VyrMathLine& line) const {
  const VyrTolerance& tolerance = VyrGetDefaultTolerance();
  const VyrMathVector direction = GetNormal() ^ other.GetNormal();
  if (direction.SquareNorm() <= tolerance.GetRelativePrecision()) {
    return DistanceTo(other.GetOrigin()) <= tolerance.GetResolution() ? 2 : 0;
  }
  // From this origin along this plane, straight towards the other plane.
  const VyrMathVector towards = direction ^ GetNormal();
  // The divisor is the squared sine between the normals, kept from 0 by the test above. From z = 0
  // at the origin to the plane x = 3, the step is 3 along (1, 0, 0).
  const double step = (other.GetOrigin() - GetOrigin()) * other.GetNormal() / (towards * other.GetNormal());
  line.Set(GetOrigin() + towards * step, VyrMathDirection(direction));
  return 1;
}
