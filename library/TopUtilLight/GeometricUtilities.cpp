/*
 * Measures boxes along a direction, samples curves, prints transformations and answers two
 * questions about places on a surface. The box length and the enclosing cylinder share one helper
 * that projects the eight corners on the direction. The surface limits carry a box into parameter
 * space through the tangent plane, with a guarded division by the speed of the surface. The test
 * for a place on a parameter line has two ways of working, chosen by the configuration level.
 */
#include "GeometricUtilities.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numbers>

#include "VyrCurve.h"
#include "VyrCurveTessellator.h"
#include "VyrGeoFactory.h"
#include "VyrInclusionPtCrv.h"
#include "VyrIsAtLevel.h"
#include "VyrIsMissing.h"
#include "VyrKroOutput.h"
#include "VyrKronull.h"
#include "VyrMathBox.h"
#include "VyrMathLine.h"
#include "VyrMathPlane.h"
#include "VyrMathSetOfPointsND.h"
#include "VyrMathTransformation.h"
#include "VyrPLine.h"
#include "VyrScratch.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// Extent of a box along a direction, from its low corner.
struct Extent {
  // The low and high values are relative to the least corner and base is that corner's own
  // position, so low <= 0 <= high. A box from (1,1,1) to (3,2,2) along (-1,0,0) has base -1, low
  // -2 and high 0, and so reaches from -3 to -1.
  double base = 0, low = 0, high = 0;

  Extent(const VyrMathBox& box, const VyrMathDirection& direction) {
    VyrMathPoint corners[8], least, most;
    // A box without extremities leaves all three values at zero.
    if (!box.GetExtremities(corners) || !box.GetExtremities(least, most)) return;
    base = direction * (least - VyrMathO);
    for (const VyrMathPoint& corner : corners) {
      const double at = direction * (corner - least);
      low = std::min(low, at), high = std::max(high, at);
    }
  }
};

// x / d without overflow; false when it has no value.
bool DivideSafely(double x, double d, double& result) {
  d = std::abs(d);
  // For a divisor below 1 the product with the largest double cannot overflow, so the test is made
  // before dividing. A zero divisor with a nonzero x fails here.
  if (d < 1 && std::abs(x) > d * std::numeric_limits<double>::max()) return false;
  // A quotient too small for a normal double becomes 0: 1e-300 by 1e10 takes this way. Zero by
  // zero also comes here and is told apart by the returned d > 0.
  if (x == 0 || (d > 1 && d * std::numeric_limits<double>::min() > std::abs(x))) {
    result = 0;
    return d > 0;
  }
  result = x / d;
  return true;
}

void CopySet(const VyrMathSetOfPointsND& from, VyrMathSetOfPointsND*& to) {
  to = new VyrMathSetOfPointsND(from);
}

}  // namespace

void ComputeBoxExtension(VyrMathDirection& direction, VyrMathBox& box, double& length, double* lowest, double* highest,
                         VyrMathVector* origin) {
  const Extent extent(box, direction);
  length = extent.high - extent.low;
  // An origin only shifts the two ends and never the length. Without one they are measured from
  // the world origin.
  const double base = extent.base - (origin ? direction * *origin : 0.0);
  if (lowest) *lowest = base + extent.low;
  if (highest) *highest = base + extent.high;
}

void ComputeBoxWithinMaxLimits(VyrMathBox& box, double limit) {
  double sides[6];
  if (!box.GetExtremities(sides[0], sides[1], sides[2], sides[3], sides[4], sides[5])) return;
  bool isCut = false;
  for (int i = 0; i < 6; i += 2) {
    // Each low side is held against -limit and each high side against +limit: from -10 to 4 with a
    // limit of 5 becomes -5 to 4.
    if (sides[i] <= -limit) sides[i] = -limit, isCut = true;
    if (sides[i + 1] >= limit) sides[i + 1] = limit, isCut = true;
  }
  // A box that reaches no limit is not written back.
  if (isCut) box.SetExtremities(sides[0], sides[1], sides[2], sides[3], sides[4], sides[5]);
}

void ComputeCylinderBox(const VyrMathBox& box, const VyrMathDirection& direction, VyrMathPoint& basePoint,
                        double& radius, double& height) {
  // The outputs are set first, so a box without corners gives a cylinder of no size at the world
  // origin.
  basePoint = VyrMathO;
  radius = height = 0;
  VyrMathPoint corners[8];
  if (!box.GetExtremities(corners)) return;
  const Extent extent(box, direction);
  height = extent.high - extent.low;

  const VyrMathPlane plane(VyrMathO, direction);
  double u[8], v[8], centreU = 0, centreV = 0;
  for (int i = 0; i < 8; ++i) {
    plane.Project(corners[i], u[i], v[i]);
    // The axis goes through the mean of the eight projected corners.
    centreU += 0.125 * u[i], centreV += 0.125 * v[i];
  }
  // The farthest corner sets the radius, so all the others lie within it.
  for (int i = 0; i < 8; ++i) radius = std::max(radius, std::hypot(u[i] - centreU, v[i] - centreV));
  // The plane passes through the world origin, so the lift needs base plus low. A box from (0,0,0)
  // to (2,2,5) along Z gives the base point (1,1,0), radius 1.414 and height 5.
  basePoint = plane.Eval(centreU, centreV) + direction * (extent.base + extent.low);
}

void CurveTessellation(VyrGeoFactory* factory, VyrCurve* curve, VyrMathSetOfPointsND*& points,
                       VyrMathSetOfPointsND*& parameters, double sag) {
  // Both pointers must be null or point to sets made with new. They are null again before the
  // first return.
  delete points;
  delete parameters;
  points = parameters = nullptr;
  if (VyrIsMissing({curve})) return;
  const double resolution = factory ? factory->GetTolerance().GetResolution() : 0;
  // A sag below the resolution is replaced by 30 times the resolution: with 0.001, a sag of 0.0005
  // becomes 0.03 while 0.002 stays.
  VyrCurveTessellator tessellator(resolution > sag ? 30 * resolution : sag, 0.25 * std::numbers::pi);
  tessellator.AddCurve(curve, curve->GetLimits());
  tessellator.Run();
  // Both sets are tested before either is copied, so the caller gets both or none.
  if (!tessellator.GetPoints() || !tessellator.GetParameters()) {
    VyrKronull();
    return;
  }
  CopySet(*tessellator.GetPoints(), points);
  CopySet(*tessellator.GetParameters(), parameters);
}

void DumpTransformation(const VyrMathTransformation& transformation, VyrKroOutput& output) {
  double angle = 0;
  VyrMathLine axis;
  // The axis and angle are an extra line for rotations; the full transformation is printed in
  // either case.
  if (transformation.IsRotation(0, angle, axis)) {
    const VyrMathDirection& v = axis.GetDirection();
    const VyrMathPoint& o = axis.GetOrigin();
    output << "Rotation A[" << angle << "] V[" << v.GetX() << "," << v.GetY() << "," << v.GetZ() << "] O[" << o.GetX()
           << "," << o.GetY() << "," << o.GetZ() << "]\n";
  }
  transformation.Print(output.GetStream());
}

bool GetExtrapolSurfaceHeuristicLimits(VyrSurface* surface, VyrSurLimits& limitsToInclude, VyrSurParam& parameter,
                                       const VyrMathBox& box, VyrSurLimits& limits) {
  if (VyrIsMissing({surface})) return false;
  VyrSurEvalLocal local;
  surface->Eval(parameter, 1 + 2, local);
  VyrMathPlane plane;
  VyrMathPoint corners[8];
  // The plane needs two usable derivatives; where it cannot be set, the limits stay untouched.
  if (!plane.Set(local.point, local.du, local.dv) || !box.GetExtremities(corners)) return false;

  constexpr double kFar = std::numeric_limits<double>::max();
  double low[2] = {kFar, kFar}, high[2] = {-kFar, -kFar};
  for (const VyrMathPoint& corner : corners) {
    double at[2];
    plane.Project(corner, at[0], at[1]);
    for (int i = 0; i < 2; ++i) low[i] = std::min(low[i], at[i]), high[i] = std::max(high[i], at[i]);
  }
  // The plane measures lengths, and dividing by the speed turns them into parameter steps. Corners
  // from -4 to 10 with speed 2 give -2 to 5, which around u = 1 means limits from -1 to 6.
  const double speeds[2] = {local.du.Norm(), local.dv.Norm()};
  for (int i = 0; i < 2; ++i) {
    if (!DivideSafely(low[i], speeds[i], low[i]) || !DivideSafely(high[i], speeds[i], high[i])) return false;
  }
  const double u = parameter.GetU(), v = parameter.GetV();
  VyrSurLimits wanted({u + low[0], v + low[1], surface}, {u + high[0], v + high[1], surface}, 1);
  wanted.AddInside(limitsToInclude);
  limits.AddInside(wanted);
  return true;
}

bool IsParamIncludedInPLine(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration, VyrSurface* surface,
                            double tolerance, VyrSurParam& parameter, VyrSurParam& from, VyrSurParam& to) {
  if (VyrIsAtLevel(configuration, VyrKroVersionLevel_Fillet_R16SP3)) {
    if (VyrIsMissing({surface})) return false;
    const VyrMathVector2D start(from.GetU(), from.GetV());
    const VyrMathVector2D along = VyrMathVector2D(to.GetU(), to.GetV()) - start;
    const VyrMathVector2D offset = VyrMathVector2D(parameter.GetU(), parameter.GetV()) - start;
    const double square = along.SquareNorm();
    // The part of the offset across the line, times `square`.
    const VyrMathVector2D across = offset * square - along * (offset * along);
    VyrMathVector du, dv;
    surface->EvalFirstDerivatives(parameter, du, dv);
    const VyrMathVector inSpace = du * across.GetX() + dv * across.GetY();
    // Both sides carry `square` twice. From (0,0) to (2,0) with the place (1,0.1), `square` is 4
    // and the across part (0,0.4); with dv of length 1 and tolerance 0.2, 0.16 < 0.64 holds. The
    // line has no ends here, and coinciding ends give false.
    return inSpace.SquareNorm() < tolerance * tolerance * square * square;
  }
  if (VyrIsMissing({factory, configuration, surface})) return false;
  const VyrScratch<VyrPLine> line(factory, factory->CreatePLine(surface, from, to));
  const std::unique_ptr<VyrInclusionPtCrv> inclusion(
      VyrCreateInclusion(factory, configuration, parameter, line.Get(), tolerance, VyrSkillAdvanced));
  if (!inclusion) return false;  // a line without a length
  inclusion->SetTolerance(tolerance);
  inclusion->Run();
  return inclusion->GetNumberOfPoints() > 0;
}
