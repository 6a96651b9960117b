/*
 * Finds the radius of an arc from two points and their normals, and tells which parameter line of
 * a face through a point on a curve is circular. For the second, the point is brought into the
 * face's parameters, and the sections in both directions are sampled and compared with a circle.
 */
#include "VyrGMLiveFilletUtilities.h"

#include <algorithm>
#include <cmath>

#include "VyrEdgeCurve.h"
#include "VyrFace.h"
#include "VyrMathConstants.h"
#include "VyrMathDirection.h"
#include "VyrStatus.h"
#include "VyrSurLimits.h"
#include "VyrSurface.h"
#include "VyrTolerance.h"

namespace {

// Of the face in one direction, as far as it goes. Free-form surfaces have arcs too.
bool IsSectionAnArc(const VyrFace& face, VyrSurParam at, VyrIsoParameter iso) {
  const VyrSurface& surface = *face.GetSurface();
  VyrSurLimits limits;
  face.GetParamLimits(limits);
  // Divisible by three, so that points 0, 3 and 6 can define the circle while the last point,
  // which may coincide with the first, stays out of it.
  constexpr int kSteps = 9;
  VyrMathPoint points[kSteps + 1];
  for (int i = 0; i <= kSteps; ++i) {
    const VyrSurParam along = limits.GetParam(double(i) / kSteps, double(i) / kSteps);
    // VyrIsoU holds U at the given point and moves V through the face's range; the other case
    // holds V.
    if (iso == VyrIsoU) {
      at.SetV(along.GetV());
    } else {
      at.SetU(along.GetU());
    }
    points[i] = surface.EvalPoint(at);
  }
  // The circle through three of them. Ends may be one point.
  const VyrMathVector a = points[kSteps / 3] - points[0], b = points[2 * kSteps / 3] - points[0], normal = a ^ b;
  const double resolution = face.GetTolerance().GetResolution();
  // The norm of a ^ b divided by that of b is the distance of the first point from the line along
  // b. Within the resolution the section counts as straight.
  if (normal.Norm() <= resolution * b.Norm()) return false;
  // The vector from points[0] to the circle's centre. For a = (1, 1, 0) and b = (2, 0, 0) the
  // normal is (0, 0, -2) and the sum (8, 0, 0) is divided by 8, giving (1, 0, 0): radius 1.
  const VyrMathVector way = ((normal ^ a) * (b * b) + (b ^ normal) * (a * a)) / (2 * (normal * normal));
  const VyrMathPoint centre = points[0] + way;
  return std::ranges::all_of(points, [&](const VyrMathPoint& point) {
    const VyrMathVector spoke = point - centre;
    // Each sample must lie at the right distance from the centre and also in the circle's plane,
    // or a space curve on a sphere around the centre would pass.
    return std::abs(spoke.Norm() - way.Norm()) <= resolution && std::abs(spoke * normal) <= resolution * normal.Norm();
  });
}

}  // namespace

// Along an arc the normal's tip moves as the point does, smaller by the radius.
int VyrGMLiveFilletUtilities::ComputeConvexityAndRadius(VyrMathPoint points[2], VyrMathDirection normals[2],
                                                        double tolerance, double, VyrFilletRadiusType, double& radius,
                                                        void*) {
  const double chord = points[0].DistanceTo(points[1]), turn = (normals[1] - normals[0]).Norm();
  // Normals that do not turn would mean a division by zero; the product tests this without
  // dividing. For a quarter of a circle of radius 5, the chord is about 7.07 and the turn 1.414,
  // which gives 5.
  if (chord <= tolerance || turn * VyrMathInfinite <= chord) return E_FAIL;
  radius = chord / turn;
  return 0;
}

int VyrGMLiveFilletUtilities::GetCircularIsopar(VyrFace* face, const VyrCrvParam& at, VyrEdgeCurve* curve,
                                                VyrIsoParameter& iso, void*) {
  VyrSurParam onFace;
  if (!face || !curve || face->GetSurface()->GetParam(curve->EvalPoint(at), onFace) == 0) return E_FAIL;
  const bool isArc[2] = {IsSectionAnArc(*face, onFace, VyrIsoU), IsSectionAnArc(*face, onFace, VyrIsoV)};
  // The answer must be unique. A plane has no arc in either direction and a sphere has arcs in
  // both, so both fail; on a cylinder whose U runs round the circle, the answer is VyrIsoV.
  if (isArc[0] == isArc[1]) return E_FAIL;
  iso = isArc[0] ? VyrIsoU : VyrIsoV;
  return 0;
}
