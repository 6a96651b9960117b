/*
 * Intersects two curves, registered as inputs 0 and 1. Solve first tries a closed formula for two
 * straight lines; where that cannot decide, it searches the piece trees of both curves for common
 * places and stretches. Either way the results go to the base through AddPlaces and AddStretches.
 */
#include "VyrIntersectionCrvCrv.h"

#include <cmath>

#include "VyrCurve.h"
#include "VyrMakeOperator.h"
#include "VyrMathConstants.h"

VyrIntersectionCrvCrv::VyrIntersectionCrvCrv(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2)
    : VyrGeoSolutions(factory, configuration) {
  AddInput(c1);
  AddInput(c2);
}

void VyrIntersectionCrvCrv::SetReconvergence(int) {}

void VyrIntersectionCrvCrv::SetOther(VyrCurve* curve, const VyrCrvLimits& limits) {
  // Inputs count from 0 but SetLimits counts from 1, so 1 here and 2 below both mean the second
  // curve.
  ReplaceInput(1, curve);
  SetLimits(limits, 2);
}

// True means that the question is settled, also when no place was added; false leaves it to the
// search.
bool VyrIntersectionCrvCrv::SolveForLines() {
  constexpr double kSquaredSine = 1e-4, kRoom = 100;
  double params[2][2];
  VyrMathPoint starts[2];
  VyrMathVector ways[2];
  for (const int i : {0, 1}) {
    const VyrCurve& line = *inputs_[i].curve;
    if (!line.IsStraight()) return false;
    const VyrCrvLimits limits = inputs_[i].curveLimits.GetState() == 0 ? inputs_[i].curveLimits : line.GetLimits();
    params[i][0] = limits.GetLow().GetParam(), params[i][1] = limits.GetHigh().GetParam();
    starts[i] = line.EvalPoint({params[i][0], line.GetParamOwner()});
    // Each way spans the whole range between the limits, so ratios from 0 to 1 lie inside them.
    ways[i] = line.EvalPoint({params[i][1], line.GetParamOwner()}) - starts[i];
  }
  const VyrMathVector between = starts[1] - starts[0];
  const double aa = ways[0].SquareNorm(), bb = ways[1].SquareNorm(), ab = ways[0] * ways[1];
  const double determinant = aa * bb - ab * ab;
  // The determinant is aa * bb times the squared sine of the angle, so lines less than about 0.57
  // degrees apart are left to the search. The negated comparison also turns away lines of no
  // length, where both sides are 0.
  if (!(determinant > kSquaredSine * aa * bb)) return false;
  // Ratios of the closest points. From (0,0,0) along (4,0,0) and from (1,-1,0) along (0,2,0): aa =
  // 16, bb = 4, ab = 0, the determinant is 64, and the ratios are 16/64 = 0.25 and 32/64 = 0.5,
  // both at (1,0,0).
  const double ratios[] = {((between * ways[0]) * bb - (between * ways[1]) * ab) / determinant,
                           ((between * ways[0]) * ab - (between * ways[1]) * aa) / determinant};
  const VyrMathPoint points[] = {starts[0] + ways[0] * ratios[0], starts[1] + ways[1] * ratios[1]};
  const double distance = points[0].DistanceTo(points[1]), room = kRoom * (tolerance_ + GetResolution());
  double beyond = -VyrMathInfinite;
  // How far the closest points lie past an end, as a length in space; negative when both are
  // inside.
  for (const int i : {0, 1}) beyond = std::max({beyond, -ratios[i] * ways[i].Norm(), (ratios[i] - 1) * ways[i].Norm()});
  // Only a clear miss is settled without a place. If tolerance and resolution add up to 0.001, the
  // room is 0.1: 0.5 past an end is a miss, while 0.05 past it goes to the search.
  if (beyond > room || distance > room) return true;
  if (beyond > 0 || distance > std::max(tolerance_, GetResolution())) return false;
  AddPlaces({{{std::lerp(params[0][0], params[0][1], ratios[0])},
              {std::lerp(params[1][0], params[1][1], ratios[1])},
              points[0],
              points[1],
              distance}},
            0, 1);
  return true;
}

void VyrIntersectionCrvCrv::Solve() {
  if (SolveForLines()) return;
  std::vector<VyrGeoPlace> places;
  std::vector<VyrGeoStretch> stretches;
  VyrFindCommon(GetTree(0), GetTree(1), tolerance_, GetResolution(), places, stretches);
  AddPlaces(places, 0, 1);
  AddStretches(stretches, 0, 1);
}

VyrIntersectionCrvCrv* VyrCreateIntersection(VyrGeoFactory* factory, VyrSoftwareConfiguration* configuration,
                                             VyrCurve* c1, VyrCurve* c2, VyrSkillValue skill) {
  return VyrMakeOperator<VyrIntersectionCrvCrv>(skill, {c1, c2}, factory, configuration, c1, c2);
}
