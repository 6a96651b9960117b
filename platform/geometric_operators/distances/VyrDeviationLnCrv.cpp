/*
 * Finds the place where a curve lies farthest from a line and keeps it as the single solution.
 */
#include "VyrDeviationLnCrv.h"

#include "VyrCurve.h"
#include "VyrFindGreatest.h"
#include "VyrMakeOperator.h"

VyrDeviationLnCrv::VyrDeviationLnCrv(VyrGeoFactory* factory, const VyrMathLine& line, VyrCurve* curve)
    : VyrGeoSolutions(factory, nullptr), line_(line) {
  AddInput(curve);
}

void VyrDeviationLnCrv::Solve() {
  const VyrGeoView& view = GetTree(0).GetView();
  // Both ends are listed beside the breaks, since the greatest distance may lie at an end. A range
  // from 0 to 3 with a break at 1 gives 0, 1, 3.
  std::vector<double> places{view.GetRange().low[0]};
  places.insert(places.end(), view.GetBreaks(0).begin(), view.GetBreaks(0).end());
  places.push_back(view.GetRange().high[0]);
  VyrGeoPlace place;
  place.distance = VyrFindGreatest([&](double t) { return line_.DistanceTo(view.EvalPoint(&t)); }, places, &place.a[0]);
  place.onA = view.EvalPoint(place.a);
  // The line is no input, hence the -1 for its side.
  AddPlaces({place}, 0, -1);
}

VyrDeviationLnCrv* CreateDeviationLnCrv(VyrGeoFactory* factory, const VyrMathLine& line, VyrCurve* curve,
                                        VyrSkillValue skill) {
  return VyrMakeOperator<VyrDeviationLnCrv>(skill, {curve}, factory, line, curve);
}
